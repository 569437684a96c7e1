#include "vantile/window/input/drag.h"

#include "platform/window/input.h"
#include "platform/window/messages.h"
#include "vantile/rows/notifications.h"
#include "vantile/window/editing/celleditor.h"
#include "vantile/window/input/buttons.h"
#include "vantile/window/input/navigation.h"
#include "vantile/window/lifecycle.h"
#include "vantile/window/scrolling/hittest.h"

namespace vn {

using namespace platform;

namespace {

class Choice : public Drag {  // of a row in a list: the one under the pointer is the current one
 public:
  explicit Choice(VnInstance& vantile) : vantile_(vantile) {}
  void moveTo(Point point) override {
    point_ = point;
    const HitResult hit = hitTest(vantile_, point);
    if (hit.band == &vantile_.detail && hit.row != currentCell(vantile_).row) performNavigation(vantile_, toRow, hit.row + 1);
  }
  void onTimer() override {
    const int height = windowOf(vantile_).getClientRect().height();
    if (point_.y < 0) performNavigation(vantile_, priorRow);
    if (point_.y >= height) performNavigation(vantile_, nextRow);
  }
  void drop(Point) override {
    const unsigned style = windowStyleOf(vantile_);
    notify(vantile_, rowChosen);
    if (style & styleDropDownChild && !(style & styleStayOpen)) windowOf(vantile_).showWindow(SW_HIDE);
  }

 private:
  VnInstance& vantile_;
  Point point_{};
};

std::shared_ptr<Drag> chooseRow(VnInstance& vantile, Point) {
  return windowStyleOf(vantile) & styleSelectCurrentRow ? std::make_shared<Choice>(vantile) : nullptr;
}

constexpr DragStarter grips[] = {beginButtonPress, chooseRow};  // the first that answers

struct Hand {
  std::shared_ptr<Drag> drag;  // shared with the call that runs: what it does may break it off
};
Hand& heldOf(VnInstance& vantile) { return vantile.state.get<Hand>(); }

std::shared_ptr<Drag> release(VnInstance& vantile) {
  const auto drag = std::exchange(heldOf(vantile).drag, nullptr);
  if (!drag) return nullptr;
  const Window window = windowOf(vantile);
  window.killTimer(dragTimerId);
  if (getCapture() == window) releaseCapture();
  return drag;
}

}  // namespace

bool isDragging(VnInstance& vantile) { return heldOf(vantile).drag != nullptr; }

const Drag* currentDrag(const VnInstance& vantile) {
  const auto* const held = vantile.state.find<Hand>();
  return held ? held->drag.get() : nullptr;
}

void beginDrag(VnInstance& vantile, Point point) {
  for (const DragStarter grip : grips) {
    const auto drag = grip(vantile, point);
    if (!drag) continue;
    heldOf(vantile).drag = drag;
    windowOf(vantile).setCapture();
    return windowOf(vantile).setTimer(dragTimerId, 100);
  }
}

void continueDrag(VnInstance& vantile, Point point) {
  if (const auto drag = heldOf(vantile).drag) drag->moveTo(point);
}

void endDrag(VnInstance& vantile, Point point) {
  if (const auto drag = release(vantile)) drag->drop(point);
}

void cancelDrag(VnInstance& vantile) { release(vantile); }

void onDragTimer(VnInstance& vantile) {
  if (const auto drag = heldOf(vantile).drag) drag->onTimer();
}

}  // namespace vn
