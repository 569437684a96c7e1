#include "vantile/window/drag.h"

#include "platform/window/input.h"
#include "vantile/rows/owner.h"

namespace vn {

namespace {

constexpr std::array<Grip, 0> grips{};  // the first that answers

struct Held {
  std::shared_ptr<Drag> drag;  // shared with the call that runs: what it does may break it off
};
Held& heldOf(VnInstance& vantile) { return vantile.state.get<Held>(); }

std::shared_ptr<Drag> release(VnInstance& vantile) {
  const auto drag = std::exchange(heldOf(vantile).drag, nullptr);
  const Window window = windowOf(vantile);
  window.killTimer(dragTimer);
  if (drag && getCapture() == window) releaseCapture();
  return drag;
}

}  // namespace

bool isDragging(VnInstance& vantile) { return heldOf(vantile).drag != nullptr; }

void beginDrag(VnInstance& vantile, Point point) {
  for (const Grip grip : grips) {
    const auto drag = grip(vantile, point);
    if (!drag) continue;
    heldOf(vantile).drag = drag;
    windowOf(vantile).setCapture();
    return windowOf(vantile).setTimer(dragTimer, 100);
  }
}

void followDrag(VnInstance& vantile, Point point) {
  if (const auto drag = heldOf(vantile).drag) drag->follow(point);
}

void endDrag(VnInstance& vantile, Point point) {
  if (const auto drag = release(vantile)) drag->drop(point);
}

void breakDrag(VnInstance& vantile) { release(vantile); }

void tickDrag(VnInstance& vantile) {
  if (const auto drag = heldOf(vantile).drag) drag->tick();
}

}  // namespace vn
