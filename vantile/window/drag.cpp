#include "vantile/window/drag.h"

#include <utility>

#include "platform/window/input.h"
#include "vantile/rows/owner.h"
#include "vantile/rows/store/view.h"

namespace vn {

using namespace platform;

namespace {

constexpr unsigned dragTimerInterval = 100;

struct DragState {
  // The pointer is shared with the running call, because the owner may cancel the drag during a notification.
  std::shared_ptr<Drag> drag{};

  Cursor handleCursor{};

  // The version of the definition at which the drag began.
  long definitionVersion = 0;
};

// Removes the drag from the window and releases the mouse. Returns the drag unless it is outdated.
std::shared_ptr<Drag> detachDrag(VnInstance& vantile) {
  const bool isValid = isDragging(vantile);
  const std::shared_ptr<Drag> drag = std::exchange(vantile.state.get<DragState>().drag, nullptr);
  if (!drag) return nullptr;

  const Window window = windowOf(vantile);
  window.killTimer(dragTimerId);
  if (getCapture() == window) releaseCapture();

  // The next paint removes the feedback and brings the edit window back.
  if (drag->hidesEditWindow()) window.invalidateRect();
  return isValid ? drag : nullptr;
}

// Returns the running drag, after cancelling one that a change of the definition has outdated.
std::shared_ptr<Drag> validDrag(VnInstance& vantile) {
  if (!isDragging(vantile)) cancelDrag(vantile);
  return vantile.state.get<DragState>().drag;
}

}  // namespace

const Drag* currentDrag(const VnInstance& vantile) {
  const auto* const state = vantile.state.find<DragState>();
  if (!state || !state->drag) return nullptr;

  const bool isValid = state->drag->survivesDefinitionChange() || state->definitionVersion == definitionVersion(vantile);
  return isValid ? state->drag.get() : nullptr;
}

bool isDragging(const VnInstance& vantile) { return currentDrag(vantile) != nullptr; }

Cursor dragCursor(const VnInstance& vantile) {
  const Drag* const drag = currentDrag(vantile);
  if (!drag) return {};

  const Cursor cursor = drag->cursor();
  return cursor ? cursor : vantile.state.find<DragState>()->handleCursor;
}

void startDrag(VnInstance& vantile, std::shared_ptr<Drag> drag, Cursor handleCursor) {
  vantile.state.get<DragState>() = {
      .drag = std::move(drag), .handleCursor = std::move(handleCursor), .definitionVersion = definitionVersion(vantile)};
  windowOf(vantile).setCapture();
  windowOf(vantile).setTimer(dragTimerId, dragTimerInterval);
}

void continueDrag(VnInstance& vantile, Point point) {
  if (const std::shared_ptr<Drag> drag = validDrag(vantile)) drag->moveTo(point);
}

void endDrag(VnInstance& vantile, Point point) {
  if (const std::shared_ptr<Drag> drag = detachDrag(vantile)) drag->drop(point);
}

void endDragWithoutRelease(VnInstance& vantile, Point point) {
  const std::shared_ptr<Drag> drag = detachDrag(vantile);
  if (drag && drag->dropsWhenReleaseIsMissed()) drag->drop(point);
}

void cancelDrag(VnInstance& vantile) { detachDrag(vantile); }

void onDragTimer(VnInstance& vantile) {
  if (const std::shared_ptr<Drag> drag = validDrag(vantile)) drag->onTimer();
}

}  // namespace vn
