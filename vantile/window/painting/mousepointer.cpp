#include "vantile/window/painting/mousepointer.h"

#include <cstdint>
#include <optional>
#include <span>
#include <string>
#include <string_view>

#include "hostapi/picture.h"
#include "mbcs/mbcs.h"
#include "platform/window/input.h"
#include "platform/window/messages.h"
#include "vantile/expr/attributes.h"
#include "vantile/rows/owner.h"
#include "vantile/rows/store/view.h"
#include "vantile/window/currentcell.h"
#include "vantile/window/dragging/handles.h"
#include "vantile/window/viewport/hittest.h"
#include "vantile/window/viewport/windowviewport.h"

namespace vn {

using namespace platform;

namespace {

struct SystemPointer {
  std::string_view name;
  CursorShape shape;
};

constexpr SystemPointer systemPointers[] = {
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

// A failure is not cached, because the file or its library may become available later.
Cursor loadPointerFile(VnInstance& vantile, const std::string& name) {
  auto& loaded = viewportOf(vantile).loadedPointers;
  if (const auto found = loaded.find(name); found != loaded.end()) return found->second;

  std::span<const std::string> libraries;
  if (vantile.host) libraries = vantile.host->libraries;
  const std::optional<Cursor> pointer = vm::loadCursor(name, libraries);
  if (pointer) loaded.emplace(name, *pointer);
  return pointer.value_or(Cursor());
}

// Returns a null cursor if the property is not set or its file cannot be loaded.
Cursor evaluatePointer(VnInstance& vantile, const PointerAttr& attribute, long row) {
  if (!attribute) return {};
  Evaluation evaluation(vantile, viewOf(vantile), row);
  const std::string name(evalText(attribute, evaluation));
  if (name.empty()) return {};

  for (const SystemPointer& pointer : systemPointers) {
    if (mbcs::compareNoCase(name, pointer.name) == 0) return pointer.shape;
  }
  return loadPointerFile(vantile, name);
}

}  // namespace

Cursor mousePointerAt(VnInstance& vantile, Point point) {
  if (const Cursor cursor = dragCursor(vantile)) return cursor;
  const std::optional<Handle> handle = isDragging(vantile) ? std::nullopt : handleAt(vantile, point);
  if (handle && handle->cursor) return handle->cursor;

  const HitResult hit = hitTest(vantile, point);

  Cursor pointer;
  if (hit.topmostObject) pointer = evaluatePointer(vantile, hit.topmostObject->pointer, hit.row);
  if (!pointer && hit.band) pointer = evaluatePointer(vantile, hit.band->pointer, hit.row);
  return pointer ? pointer : evaluatePointer(vantile, vantile.pointer, currentCell(vantile).row);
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
