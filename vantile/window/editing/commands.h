#pragma once
// Handles WM_COMMAND, with which the child windows of a Vantile report what the user does in them.

#include "platform/draw/geometry.h"
#include "vantile/record/instance.h"

namespace vn {

// The message can come from the edit window, from the drop-down list, or from a Vantile inside this window.
Param onCommand(VnInstance& vantile, Param idAndCode, Param control);

}  // namespace vn
