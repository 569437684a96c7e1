#include "vantile/window/input/drag.h"

#include <memory>
#include <utility>

#include "include/kqvne80.h"
#include "platform/window/input.h"
#include "platform/window/messages.h"
#include "vantile/rows/notifications.h"
#include "vantile/window/editing/celleditor.h"
#include "vantile/window/input/buttons.h"
#include "vantile/window/input/inputstate.h"
#include "vantile/window/input/navigation.h"
#include "vantile/window/lifecycle.h"
#include "vantile/window/scrolling/hittest.h"

namespace vn {

using namespace platform;

namespace {

constexpr unsigned dragTimerInterval = 100;

// In a window that acts as a list, the row under the pointer is the current one until the release chooses it.
class RowChoiceDrag : public Drag {
 public:
  explicit RowChoiceDrag(VnInstance& vantile) : vantile_(vantile) {}

  void moveTo(Point point) override {
    pointer_ = point;
    const HitResult hit = hitTest(vantile_, point);
    if (hit.band != &vantile_.detail || hit.row == currentRow(vantile_)) return;
    if (moveToRow(vantile_, hit.row, currentCell(vantile_).object)) scrollCurrentRowIntoView(vantile_);
  }

  void onTimer() override {
    if (pointer_.y < 0) {
      performNavigation(vantile_, NavigationAction::priorRow);
    } else if (pointer_.y >= windowOf(vantile_).getClientRect().height()) {
      performNavigation(vantile_, NavigationAction::nextRow);
    }
  }

  void drop(Point) override {
    notify(vantile_, rowChosen);
    const unsigned style = windowStyleOf(vantile_);
    if ((style & VNS_DROPDOWNCHILD) && !(style & VNS_STAYOPEN)) callForeign(vantile_, [&] { windowOf(vantile_).showWindow(SW_HIDE); });
  }

 private:
  VnInstance& vantile_;
  Point pointer_{};
};

std::shared_ptr<Drag> beginRowChoice(VnInstance& vantile, Point) {
  if (!(windowStyleOf(vantile) & VNS_SELECTCURRENTROW)) return nullptr;
  return std::make_shared<RowChoiceDrag>(vantile);
}

// The first starter that returns a drag wins.
constexpr DragStarter dragStarters[] = {beginButtonPress, beginRowChoice};

// Removes the running drag from the window, releases the mouse, and returns the drag.
std::shared_ptr<Drag> detachDrag(VnInstance& vantile) {
  std::shared_ptr<Drag> drag = std::exchange(mouseStateOf(vantile).drag, nullptr);
  if (!drag) return nullptr;

  const Window window = windowOf(vantile);
  window.killTimer(dragTimerId);
  if (getCapture() == window) releaseCapture();
  return drag;
}

}  // namespace

const Drag* currentDrag(const VnInstance& vantile) {
  const auto* const state = vantile.state.find<InputState>();
  return state ? state->mouse.drag.get() : nullptr;
}

bool isDragging(const VnInstance& vantile) { return currentDrag(vantile) != nullptr; }

void beginDrag(VnInstance& vantile, Point point) {
  for (const DragStarter start : dragStarters) {
    std::shared_ptr<Drag> drag = start(vantile, point);
    if (!drag) continue;

    mouseStateOf(vantile).drag = std::move(drag);
    windowOf(vantile).setCapture();
    windowOf(vantile).setTimer(dragTimerId, dragTimerInterval);
    return;
  }
}

void continueDrag(VnInstance& vantile, Point point) {
  if (const std::shared_ptr<Drag> drag = mouseStateOf(vantile).drag) drag->moveTo(point);
}

void endDrag(VnInstance& vantile, Point point) {
  if (const std::shared_ptr<Drag> drag = detachDrag(vantile)) drag->drop(point);
}

void cancelDrag(VnInstance& vantile) { detachDrag(vantile); }

void onDragTimer(VnInstance& vantile) {
  if (const std::shared_ptr<Drag> drag = mouseStateOf(vantile).drag) drag->onTimer();
}

}  // namespace vn
