#pragma once
// How a retrieve reaches a Vantile whose rows are computed from the rows that the database returns, as those of a crosstab are.
// The fetched rows go into a second Vantile without a window, the source. The displayed rows stay as they are until all have come.

#include <span>

#include "hostapi/database/dbblock.h"
#include "vantile/record/instance.h"

namespace vn {

class DerivedRows {
 public:
  virtual ~DerivedRows() = default;

  // Returns null until rows have come or the statement has been described. Foreign code may replace the source.
  virtual VnInstance* source() = 0;

  // Makes a source with one column for each column of the result. It takes over the rows of the last one if the types are the same.
  virtual VnInstance& makeSourceFor(std::span<const DbColumnInfo> result) = 0;

  virtual void discardSourceRows() = 0;

  // Computes and arranges the displayed rows. Returns false, after telling the user and leaving no rows, if the definition does not fit
  // the source. May throw VantileGone.
  virtual bool derive() = 0;
};

// Returns null for a Vantile that displays the fetched rows themselves.
DerivedRows* derivedRowsOf(VnInstance& vantile);

// The module that implements DerivedRows has one static object of this type.
struct DerivedRowsRegistration {
  using Lookup = DerivedRows* (*)(VnInstance& vantile);
  explicit DerivedRowsRegistration(Lookup lookup);
};

}  // namespace vn
