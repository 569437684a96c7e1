#pragma once
// A window with the style VNS_SPLITSCROLL has child windows in place of its own scroll bars: a horizontal bar for each pane, the split box
// between them, a vertical bar, and a box that fills the corner. They lie inside the client area and take their space from the rows.
// contentarea.h says where they are; scrolling/refresh.h decides which are needed, places them and sets their thumbs.

#include "platform/window/window.h"
#include "vantile/record/instance.h"

namespace vn {

// The values are the control ids.
enum class ChildBar { left = 1, right, vertical, splitBox, cornerBox };

// Returns a null window if the window's style does not ask for this child.
platform::Window childBarOf(const VnInstance& vantile, ChildBar bar);

// Creates and destroys the children according to the window's style.
void updateChildBarsForStyle(VnInstance& vantile);

// `direction` is SB_HORZ or SB_VERT. Reserving the space changes contentArea at once; the children appear when they are placed.
bool hasSpaceForChildBar(const VnInstance& vantile, int direction);
void reserveSpaceForChildBar(VnInstance& vantile, int direction, bool isReserved);

}  // namespace vn
