// A window with the style VNS_SPLITSCROLL has child windows in place of its own scroll bars: a horizontal bar for each pane, the split box
// between them, a vertical bar, and a box that fills the corner. They lie inside the client area and take their space from the rows.
// This module creates and places them; scrollbars.h decides which are needed and sets their thumbs.
#pragma once

#include "platform/draw/geometry.h"
#include "platform/window/window.h"
#include "vantile/record/instance.h"

namespace vn {

// The values are the control ids.
enum class ChildBar { left = 1, right, vertical, splitBox, cornerBox };

// Returns a null window if the window's style does not ask for this child.
platform::Window childBarOf(const VnInstance& vantile, ChildBar bar);

// Creates and destroys the children according to the window's style.
void updateChildBarsForStyle(VnInstance& vantile);

// The client area without the space that the children take.
Rect contentArea(const VnInstance& vantile);

// `direction` is SB_HORZ or SB_VERT. Reserving the space changes contentArea at once; the children appear in placeChildBars.
bool hasSpaceForChildBar(const VnInstance& vantile, int direction);
void reserveSpaceForChildBar(VnInstance& vantile, int direction, bool isReserved);

// The rectangle of a child in the client area. It is empty if the child is not displayed.
Rect childBarRect(const VnInstance& vantile, ChildBar bar);

void placeChildBars(VnInstance& vantile);

}  // namespace vn
