#include "vantile/rows/derived.h"

namespace vn {

namespace {

DerivedRowsRegistration::Lookup derivedRowsLookup = nullptr;

}  // namespace

DerivedRowsRegistration::DerivedRowsRegistration(Lookup lookup) { derivedRowsLookup = lookup; }

DerivedRows* derivedRowsOf(VnInstance& vantile) { return derivedRowsLookup(vantile); }

}  // namespace vn
