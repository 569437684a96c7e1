#pragma once
// Moves through the sheets of the print preview, for the vertical scroll bar, the keys and the VNM_SCROLL messages. The current cell does
// not move. During a retrieve as needed, rows are fetched until the sheet that is wanted is full. The owner may be notified.

#include "vantile/record/instance.h"
#include "vantile/window/scrolling/navigationaction.h"

namespace vn {

// Carries out an SB_ request. For the requests that name a position, such as SB_THUMBTRACK, `position` is that position in pixels.
void scrollPreview(VnInstance& vantile, int code, long position);

// The actions that follow the tab order have no meaning in the preview, and report an edge.
NavigationResult navigatePreview(VnInstance& vantile, NavigationAction action, long argument);

// Removes the box that displays the page number while the user drags the thumb.
void closePageTip(VnInstance& vantile);

}  // namespace vn
