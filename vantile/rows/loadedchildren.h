#pragma once
// The filter of nested reports and drop-down Vantiles whose rows are saved and loaded. The rows of each parent know whether they have
// been arranged with the filter that the child has now.

#include "vantile/record/instance.h"
#include "vantile/rows/operations.h"

namespace vn {

bool isFilterApplied(const VnInstance& child, const View& childView);

// Call this when rows have been loaded, before they are arranged.
void noteLoadedRows(const VnInstance& child, View& childView, LoadedRows state);

// Does the same as `arrangeChildRows`, but does not test rows again that were saved with the same filter.
void arrangeLoadedChildRows(VnInstance& child, View& childView);

}  // namespace vn
