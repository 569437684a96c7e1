#pragma once
// Message boxes: modal dialogs that show a text and wait until the user presses one of a few standard buttons.

#include <string_view>

#include "platform/window/window.h"

namespace platform {

// The ids of the standard buttons, in message boxes and in other dialogs.
constexpr int IDOK = 1;
constexpr int IDCANCEL = 2;
constexpr int IDYES = 6;
constexpr int IDNO = 7;

// The sets of buttons, in the MB_TYPEMASK bits of the style.
constexpr unsigned MB_OK = 0;
constexpr unsigned MB_OKCANCEL = 1;
constexpr unsigned MB_YESNOCANCEL = 3;
constexpr unsigned MB_YESNO = 4;
constexpr unsigned MB_TYPEMASK = 0xF;

// The icons, in the MB_ICONMASK bits of the style.
constexpr unsigned MB_ICONSTOP = 0x10;
constexpr unsigned MB_ICONQUESTION = 0x20;
constexpr unsigned MB_ICONEXCLAMATION = 0x30;
constexpr unsigned MB_ICONMASK = 0xF0;

// Makes the second button the default instead of the first.
constexpr unsigned MB_DEFBUTTON2 = 0x100;

// Disables all top-level windows while the box is open, not only the owner's. A box without an owner always does so.
constexpr unsigned MB_TASKMODAL = 0x2000;

// Shows a message box and returns the id of the button pressed. Closing the box counts as pressing its last button.
// Messages are dispatched while the box is open, so any window may be gone when this returns.
int messageBox(Window owner, std::string_view text, std::string_view caption, unsigned style);

}  // namespace platform
