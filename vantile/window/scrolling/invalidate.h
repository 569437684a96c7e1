#pragma once
// Invalidates parts of a window whose contents have changed. While redraw is off (WM_SETREDRAW), this is only recorded.

#include <functional>
#include <optional>

#include "vantile/expr/dependents.h"
#include "vantile/record/instance.h"

namespace vn {

// Code that needs a rectangle only to invalidate it must check this first, because computing a rectangle lays out the rows.
bool isRedrawOn(VnInstance& vantile);

// Says which objects display which data. The result is valid until the definition changes.
const Dependents& dependentsOf(VnInstance& vantile);

// Reports a change of the definition after which the same objects display the same data, so that the dependents need not be found again.
void keepDependents(VnInstance& vantile, const std::function<void()>& reportChange);

// Invalidates a row, counted from 0, if it is visible. The row need not exist.
void invalidateRow(VnInstance& vantile, long row);

// Invalidates the objects wherever a change to `changedRow` can affect them, or everywhere if no row is given.
void invalidateObjects(VnInstance& vantile, Dependents::List objects, std::optional<long> changedRow = {});

}  // namespace vn
