#include "vantile/window/mouse/handles.h"

#include <memory>
#include <optional>

#include "vantile/window/mouse/buttonpress.h"
#include "vantile/window/mouse/columndrag.h"
#include "vantile/window/mouse/margindrag.h"
#include "vantile/window/mouse/objectdrag.h"
#include "vantile/window/mouse/rangedrag.h"
#include "vantile/window/mouse/rowchoicedrag.h"
#include "vantile/window/mouse/rowheightdrag.h"
#include "vantile/window/mouse/splitdrag.h"
#include "vantile/window/scrolling/refresh.h"

namespace vn {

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

void beginDrag(VnInstance& vantile, Point point, Click click) {
  cancelDrag(vantile);
  const std::optional<Handle> handle = handleAt(vantile, point);
  if (!handle || (handle->needsUnusedClick && click == Click::consumed)) return;

  const std::shared_ptr<Drag> drag = handle->begin();
  if (!drag) return;

  startDrag(vantile, drag, handle->cursor);
  if (drag->hidesEditWindow()) refresh(vantile, Effects::paint);
}

}  // namespace vn
