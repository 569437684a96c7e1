#pragma once
// Shows a Menu as a pop-up in which the user chooses a command with the mouse, the arrow keys or a mnemonic.

#include "platform/window/menu.h"
#include "platform/window/window.h"

namespace platform {

// Shows the menu with a corner at a point of the screen until the user chooses an item or dismisses it. The focus stays where it is.
// Returns the id of the chosen item, which is also posted to `owner` as WM_COMMAND, or 0. Any window may be gone when this returns.
int trackPopupMenu(const Menu& menu, Point screen, Window owner);

}  // namespace platform
