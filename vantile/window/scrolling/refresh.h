#pragma once
// Brings a window in step with rows and definition.

#include "vantile/expr/dependents.h"
#include "vantile/record/effects.h"
#include "vantile/record/instance.h"
#include "vantile/record/value.h"

namespace vn {

void refresh(VnInstance& vantile, Effects effects);  // the one place that does it; what is touched while redraw is off waits
void setRedraw(VnInstance& vantile, bool on);
void listenToRows(VnInstance& vantile);  // from now on the window follows them

const Dependents& dependentsOf(VnInstance& vantile);                                                  // good until the definition changes
void invalidateObjects(VnInstance& vantile, Dependents::List objects, std::optional<long> row = {});  // on this row, or on all

}  // namespace vn
