#pragma once
// The dialog in which the engine reports an error. Unlike a message box it can show a text of any length, from which the user can copy,
// and only OK closes it. The engine calls it through showMessageBox.

#include <string_view>

#include "platform/window/window.h"

namespace vn {

// Messages are dispatched while the dialog is open, so any window may be gone when this returns.
void showErrorDialog(platform::Window owner, std::string_view text, std::string_view caption);

}  // namespace vn
