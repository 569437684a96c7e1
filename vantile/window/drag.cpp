#include "vantile/window/drag.h"

#include "platform/window/input.h"
#include "platform/window/messages.h"
#include "vantile/rows/notices.h"
#include "vantile/window/buttons.h"
#include "vantile/window/cell.h"
#include "vantile/window/hit.h"
#include "vantile/window/lifecycle.h"
#include "vantile/window/navigate.h"

namespace vn {

namespace {

class Choice : public Drag {  // of a row in a list: the one under the pointer is the current one
 public:
  explicit Choice(VnInstance& vantile) : vantile_(vantile) {}
  void follow(Point point) override {
    point_ = point;
    const Hit hit = hitAt(vantile_, point);
    if (hit.band == &vantile_.detail && hit.row != currentCell(vantile_).row) act(vantile_, toRow, hit.row + 1);
  }
  void tick() override {
    const int height = windowOf(vantile_).getClientRect().height();
    if (point_.y < 0) act(vantile_, priorRow);
    if (point_.y >= height) act(vantile_, nextRow);
  }
  void drop(Point) override {
    const unsigned style = styleOf(vantile_);
    notify(vantile_, rowChosen);
    if (style & dropDownChild && !(style & staysOpen)) windowOf(vantile_).showWindow(SW_HIDE);
  }

 private:
  VnInstance& vantile_;
  Point point_{};
};

std::shared_ptr<Drag> chooseRow(VnInstance& vantile, Point) {
  return styleOf(vantile) & selectionFollowsRow ? std::make_shared<Choice>(vantile) : nullptr;
}

constexpr Grip grips[] = {pressButton, chooseRow};  // the first that answers

struct Hand {
  std::shared_ptr<Drag> drag;  // shared with the call that runs: what it does may break it off
};
Hand& heldOf(VnInstance& vantile) { return vantile.state.get<Hand>(); }

std::shared_ptr<Drag> release(VnInstance& vantile) {
  const auto drag = std::exchange(heldOf(vantile).drag, nullptr);
  if (!drag) return nullptr;
  const Window window = windowOf(vantile);
  window.killTimer(dragTimer);
  if (getCapture() == window) releaseCapture();
  return drag;
}

}  // namespace

bool isDragging(VnInstance& vantile) { return heldOf(vantile).drag != nullptr; }

const Drag* dragOf(const VnInstance& vantile) {
  const auto* const held = vantile.state.find<Hand>();
  return held ? held->drag.get() : nullptr;
}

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
