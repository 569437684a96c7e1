#pragma once

#include <string_view>

#include "platform/window/window.h"

namespace platform {

constexpr int IDOK = 1, IDCANCEL = 2, IDYES = 6, IDNO = 7;
constexpr unsigned MB_OK = 0, MB_OKCANCEL = 1, MB_YESNOCANCEL = 3, MB_YESNO = 4, MB_ICONSTOP = 0x10, MB_ICONQUESTION = 0x20,
                   MB_ICONEXCLAMATION = 0x30, MB_DEFBUTTON2 = 0x100, MB_TASKMODAL = 0x2000;

int messageBox(Window owner, std::string_view text, std::string_view caption, unsigned style);  // the button pressed

}  // namespace platform
