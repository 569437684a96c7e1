#include "vantile/window/dragging/handles.h"

#include <optional>
#include <string>

#include "platform/files/library.h"
#include "vantile/window/dragging/columndrag.h"
#include "vantile/window/dragging/objectdrag.h"
#include "vantile/window/dragging/rangedrag.h"
#include "vantile/window/dragging/rowchoicedrag.h"
#include "vantile/window/dragging/rowheightdrag.h"
#include "vantile/window/dragging/splitdrag.h"
#include "vantile/window/input/buttons.h"
#include "vantile/window/preview/margindrag.h"

namespace vn {

using namespace platform;

namespace {

// Where handles overlap, the one that is listed first wins.
constexpr HandleFinder handleFinders[] = {
    findButtonHandle,    findGridColumnHandle, findMarginHandle,    findSplitBoxHandle,
    findRowChoiceHandle, findObjectHandle,     findRowBorderHandle, findCellRangeHandle,
};

}  // namespace

std::optional<Handle> handleAt(VnInstance& vantile, Point point) {
  for (const HandleFinder find : handleFinders) {
    if (std::optional<Handle> handle = find(vantile, point)) return handle;
  }
  return std::nullopt;
}

Cursor loadDragPointer(DragPointer pointer) { return Cursor::loadCursor(*Library::loadLibrary("kqvne80"), std::to_string(int(pointer))); }

}  // namespace vn
