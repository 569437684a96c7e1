#pragma once
// Where the user types, even if he is away for a moment.

#include "platform/window/window.h"

namespace platform {

// Returns the window that has the keyboard focus. While the user is in another program, that is the window that regains the focus when he
// returns.
Window getFocusOnReturn();

}  // namespace platform
