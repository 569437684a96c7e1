#include "vantile/window/painting/mousepointer.h"

#include "mbcs/mbcs.h"
#include "platform/window/input.h"
#include "platform/window/messages.h"
#include "vantile/expr/attributes.h"
#include "vantile/rows/owner.h"
#include "vantile/rows/store/view.h"
#include "vantile/window/editing/celleditor.h"
#include "vantile/window/scrolling/hittest.h"

namespace vn {

using namespace platform;

namespace {

constexpr std::pair<std::string_view, CursorShape> shapes[] = {
    {"arrow!", IDC_ARROW},
    {"beam!", IDC_IBEAM},
    {"ibeam!", IDC_IBEAM},
    {"hourglass!", IDC_WAIT},
    {"cross!", IDC_CROSS},
    {"uparrow!", IDC_UPARROW},
    {"size!", IDC_SIZEALL},
    {"icon!", IDC_ARROW},
    {"sizenwse!", IDC_SIZENWSE},
    {"sizenesw!", IDC_SIZENESW},
    {"sizewe!", IDC_SIZEWE},
    {"sizens!", IDC_SIZENS},
    {"no!", IDC_NO},
    {"appstarting!", IDC_APPSTARTING},
    {"help!", IDC_HELP},
    {"hyperlink!", IDC_HAND},
};

Cursor cursorOf(VnInstance& vantile, const PointerAttr& pointer, long row) {
  if (!pointer) return {};
  Evaluation at(vantile, viewOf(vantile), row);
  const std::string_view name = evalText(pointer, at);
  for (const auto& [known, shape] : shapes)
    if (mbcs::compareNoCase(name, known) == 0) return shape;
  return {};
}

}  // namespace

Cursor mousePointerAt(VnInstance& vantile, Point point) {
  const HitResult hit = hitTest(vantile, point);
  if (hit.object)
    if (const Cursor found = cursorOf(vantile, hit.object->pointer, hit.row)) return found;
  if (hit.band)
    if (const Cursor found = cursorOf(vantile, hit.band->pointer, hit.row)) return found;
  return cursorOf(vantile, vantile.pointer, currentCell(vantile).row);
}

Param onSetCursor(VnInstance& vantile, Param over, Param hit) {
  const Window window = windowOf(vantile);
  const bool isOurs = getCapture() == window || (Window(over) == window && std::int16_t(loWord(hit)) == HTCLIENT);
  if (!isOurs) return defWindowProc(window, WM_SETCURSOR, over, hit);
  const Cursor pointer = mousePointerAt(vantile, window.screenToClient(getCursorPos()));
  setCursor(pointer ? pointer : window.getClass().cursor);
  return 1;
}

}  // namespace vn
