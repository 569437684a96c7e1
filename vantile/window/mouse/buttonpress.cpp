#include "vantile/window/mouse/buttonpress.h"

#include <memory>
#include <string>

#include "vantile/rows/owner.h"
#include "vantile/rows/store/trackedrow.h"
#include "vantile/rows/store/view.h"
#include "vantile/window/input/inputstate.h"
#include "vantile/window/mouse/objectdrag.h"
#include "vantile/window/viewport/hittest.h"

namespace vn {

namespace {

class ButtonPress : public Drag {
 public:
  // `movement` says how far the handlers of the press have moved the button away from the pointer.
  ButtonPress(VnInstance& vantile, const ObjectOnRow& button, Point movement)
      : vantile_(vantile),
        window_(windowOf(vantile)),
        movement_(movement),
        row_(*viewOf(vantile).displayedRows(), button.row),
        state_{.button = button, .isUnderPointer = true},
        name_(button.object->name) {
    window_.invalidateRect();
  }

  ~ButtonPress() override { window_.invalidateRect(); }

  void moveTo(Point point) override {
    const bool isUnderPointer = pressedButtonAt(point) != nullptr;
    if (isUnderPointer == state_.isUnderPointer) return;

    state_.isUnderPointer = isUnderPointer;
    window_.invalidateRect();
  }

  void drop(Point point) override {
    if (const VnButton* const button = pressedButtonAt(point))
      clickButton(vantile_, *button, state_.button.row, mouseStateOf(vantile_).lastPress->currentRow);
  }

  bool survivesDefinitionChange() const override { return true; }
  bool hidesEditWindow() const override { return false; }

  const PressedButton& state() const { return state_; }
  const std::string& name() const { return name_; }

 private:
  // Returns the pressed button if it still exists and is at `point`, otherwise null. In the meantime another row may have taken the place
  // of the one that the user has seen.
  const VnButton* pressedButtonAt(Point point) const {
    const HitResult hit = hitTest(vantile_, {point.x + movement_.x, point.y + movement_.y});
    if (hit.band == &vantile_.detail && TrackedRow(*viewOf(vantile_).displayedRows(), hit.row) != row_) return nullptr;
    return ObjectOnRow{hit.object, hit.row} == state_.button ? cast<VnButton>(hit.object) : nullptr;
  }

  VnInstance& vantile_;

  // The destructor needs the window when the Vantile may be gone.
  const Window window_;

  const Point movement_;
  const TrackedRow row_;
  PressedButton state_;
  const std::string name_;
};

const ButtonPress* currentButtonPress(const VnInstance& vantile) { return dynamic_cast<const ButtonPress*>(currentDrag(vantile)); }

}  // namespace

std::optional<Handle> findButtonHandle(VnInstance& vantile, Point point) {
  const HitResult hit = hitTest(vantile, point);
  if (!cast<VnButton>(hit.object)) return std::nullopt;

  // A button that can be dragged is clicked by that drag, if it ends without a movement.
  if (std::optional<Handle> handle = findObjectHandle(vantile, point)) return handle;
  return Handle{.begin = [&vantile, hit] {
    const Point movement = mouseStateOf(vantile).lastPress->spot.distanceFromPointer(vantile);
    return std::make_shared<ButtonPress>(vantile, ObjectOnRow{hit.object, hit.row}, movement);
  }};
}

PressedButton pressedButton(const VnInstance& vantile) {
  const ButtonPress* const press = currentButtonPress(vantile);
  return press ? press->state() : PressedButton{};
}

ActiveButton activeButton(VnInstance& vantile) {
  const ButtonPress* const press = currentButtonPress(vantile);
  return press ? ActiveButton{press->name(), press->state().button.row} : buttonInAction(vantile);
}

}  // namespace vn
