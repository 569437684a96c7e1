#pragma once
// Follows what the user types into the edit window, or chooses from the drop-down list.

#include "platform/draw/geometry.h"
#include "vantile/record/instance.h"

namespace vn {

// Handles WM_COMMAND from the edit window, from the drop-down list, and from a Vantile inside this window.
Param onCommand(VnInstance& vantile, Param idAndCode, Param control);

}  // namespace vn
