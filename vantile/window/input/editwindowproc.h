#pragma once
// What the edit window of a cell keeps for itself, and what it leaves to the Vantile around it.

#include "platform/window/window.h"
#include "vantile/record/instance.h"
#include "vantile/record/value.h"

namespace vn {

void rememberFirstClick(VnInstance& vantile);  // that leads into a cell: the next one may make it a double click
Param editWindowProc(Window window, unsigned message, Param wParam, Param lParam);

}  // namespace vn
