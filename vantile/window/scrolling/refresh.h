#pragma once
// Brings a window up to date after its rows, its definition or its size have changed: its scroll position, its scroll bars, and what it
// paints.
//
// While redraw is off (WM_SETREDRAW), the functions here only record what has to be done. They neither lay out nor group the rows, so that
// an application can make many changes at the cost of one refresh.

#include "vantile/record/effects.h"
#include "vantile/record/instance.h"

namespace vn {

// Updates the scroll bars if `effects` require it, invalidates the whole window and moves the edit window to its cell. If more rows fit
// now, a retrieve as needed fetches them. The owner may be notified.
void refresh(VnInstance& vantile, Effects effects);

// Like refresh, but leaves the window of a child's parent as it is.
void refreshWithoutParent(VnInstance& vantile, Effects effects);

// Turning redraw on carries out whatever was postponed.
void setRedraw(VnInstance& vantile, bool on);

// Is notified of each refresh, so that the higher folders can bring the edit window and the nested reports up to date. The state of a
// Vantile holds at most one listener.
class RefreshListener {
 public:
  virtual ~RefreshListener() = default;

  // The rows are about to be laid out. Returns the effects of what the listener does before that.
  virtual Effects refreshStarting() = 0;

  // The rows have their final places, and the window has been invalidated.
  virtual void rowsPlaced() = 0;

  // The refresh is complete, or has been recorded while redraw is off. The parent of a child can follow now.
  virtual void refreshEnded() = 0;
};

// Fits the scroll position to the rows, sets the thumbs, and shows only the bars that have something to scroll. Showing or hiding a bar
// resizes the client area, so the owner may be notified.
void updateScrollBars(VnInstance& vantile);

// Returns whether everything would be visible if the window had no scroll bars.
bool fitsWithoutScrollBars(VnInstance& vantile);

// During a retrieve as needed, fetches rows until the sheet of the print preview with this number is full. The owner may be notified.
void fetchRowsThroughSheet(VnInstance& vantile, long sheetNumber);

// Returns whether a retrieve as needed has to fetch all rows, however many fit into the window.
bool needsAllRows(const VnInstance& vantile);

}  // namespace vn
