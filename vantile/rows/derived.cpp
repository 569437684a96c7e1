#include "vantile/rows/derived.h"

#include "vantile/rows/store/view.h"

namespace vn {

namespace {

DerivedRowsRegistration::Lookup derivedRowsLookup = nullptr;

}  // namespace

DerivedRowsRegistration::DerivedRowsRegistration(Lookup lookup) { derivedRowsLookup = lookup; }

DerivedRows* derivedRowsOf(VnInstance& vantile) { return derivedRowsLookup(vantile); }

bool showsComputedRows(VnInstance& vantile) {
  return vantile.processing == crosstabStyle || primaryVantile(vantile).processing == crosstabStyle;
}

}  // namespace vn
