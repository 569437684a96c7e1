#pragma once
// Nested reports in a window: loading them when the window needs them, and the hidden windows through which the application reaches them.
//
// The window of a nested report is "bound" to the child of the parent's current row: both views display the same Rows, so whatever the
// application does to the window's rows happens to that child. The functions here may throw VantileGone.

#include "platform/window/window.h"
#include "vantile/record/instance.h"

namespace vn {

// Loads the children that the rows need, and binds the windows again. Returns whether the layout may have changed. A missing connection is
// reported only during a retrieve, because the application may be about to supply one.
bool updateNestedReports(VnInstance& vantile);

// Loads what the window is about to paint, and refreshes it if that changes the layout.
void loadVisibleReports(VnInstance& vantile);

// Binds the existing windows of the Vantile's nested reports, at every depth, to the current rows.
void bindNestedWindows(VnInstance& vantile);

// Returns the bound window of the report's child, or null if the definition cannot be nested.
Window nestedWindowOf(VnInstance& parent, VnReport& report);

// Makes sure that rows added through the window of a nested report belong to the parent's current row, even if nothing could be loaded
// for that row. Returns false if the parent has no row.
bool bindForNewRows(VnInstance& child);

// Passes the arguments of the window's last retrieve on to the bound child, and scrolls the root to the top.
void onNestedRowsChanged(VnInstance& child);

}  // namespace vn
