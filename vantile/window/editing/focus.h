#pragma once
// Handles the messages by which the Vantile or its edit window gains and loses the keyboard focus.

#include "platform/draw/geometry.h"
#include "vantile/record/instance.h"

namespace vn {

// These handle WM_SETFOCUS and WM_KILLFOCUS, also on behalf of the edit window.
Param onSetFocus(VnInstance& vantile, Param, Param);
Param onKillFocus(VnInstance& vantile, Param newFocus, Param);

}  // namespace vn
