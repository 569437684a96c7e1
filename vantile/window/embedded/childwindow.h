#pragma once
// The window of a child Vantile (children/child.h), through which the application reaches the child and the user sees a drop-down list.
// It is a hidden pop-up of the parent's window. Unlike other windows it only borrows its Vantile, and is destroyed with it.

#include "platform/window/window.h"
#include "vantile/record/instance.h"
#include "vantile/rows/store/rows.h"

namespace vn {

// Returns the child's window. The first call creates it with these VnWindowStyle bits, which may throw VantileGone if that destroys the
// parent. The result is null if the parent has no window, or if the child cannot have one.
Window childWindowOf(VnInstance& child, unsigned style);

// Declares that the parent already shows these rows, which the child is about to display, so that updateParentOf has nothing to do.
void noteShownInParent(VnInstance& child, const Rows& rows);

// Repaints the parent if this Vantile is a child whose rows or definition have changed since the last call. Returns whether the rows have
// changed. The owner may be notified.
bool updateParentOf(VnInstance& vantile);

}  // namespace vn
