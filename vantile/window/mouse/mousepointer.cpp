#include "vantile/window/mouse/mousepointer.h"

#include <cstdint>
#include <optional>

#include "platform/window/input.h"
#include "platform/window/messages.h"
#include "vantile/rows/owner.h"
#include "vantile/window/mouse/definedpointer.h"
#include "vantile/window/mouse/handles.h"

namespace vn {

using namespace platform;

Cursor mousePointerAt(VnInstance& vantile, Point point) {
  if (const Cursor cursor = dragCursor(vantile)) return cursor;
  const std::optional<Handle> handle = isDragging(vantile) ? std::nullopt : handleAt(vantile, point);
  if (handle && handle->cursor) return handle->cursor;

  return definedPointerAt(vantile, point);
}

Param onSetCursor(VnInstance& vantile, Param windowUnderPointer, Param hitCodeAndMessage) {
  const Window window = windowOf(vantile);
  const bool isOverClientArea = Window(windowUnderPointer) == window && std::int16_t(loWord(hitCodeAndMessage)) == HTCLIENT;
  if (!isOverClientArea && getCapture() != window) {
    return callForeign(vantile, [&] { return defWindowProc(window, WM_SETCURSOR, windowUnderPointer, hitCodeAndMessage); });
  }

  const Cursor pointer = mousePointerAt(vantile, window.screenToClient(getCursorPos()));
  setCursor(pointer ? pointer : window.getClass().cursor);
  return 1;
}

}  // namespace vn
