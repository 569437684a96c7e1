#pragma once
// Requests that the engine makes through the messages of a Vantile's own window, as the application would make them.

#include "platform/window/window.h"
#include "vantile/rows/owner.h"

namespace vn {

// Sends a message to the window, which forwards it to the primary Vantile if that one holds the rows. The window of a rich text
// Vantile is a control that also understands the messages of kqrtc80.h. Throws VantileGone if the owner destroys the window meanwhile.
inline Param sendToWindow(VnInstance& vantile, unsigned message, Param wParam = 0, Param lParam = 0) {
  return callForeign(vantile, [&] { return windowOf(vantile).sendMessage(message, wParam, lParam); });
}

// Passes a message to the default window procedure. Throws VantileGone if that destroys the window.
inline Param callDefaultProc(VnInstance& vantile, unsigned message, Param wParam, Param lParam) {
  return callForeign(vantile, [&] { return platform::defWindowProc(windowOf(vantile), message, wParam, lParam); });
}

}  // namespace vn
