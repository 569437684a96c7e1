#include "vantile/window/mouse/rowchoicedrag.h"

#include <memory>
#include <optional>

#include "include/kqvne80.h"
#include "platform/window/messages.h"
#include "vantile/rows/notifications.h"
#include "vantile/window/currentcell.h"
#include "vantile/window/editing/celleditor.h"
#include "vantile/window/editing/navigation.h"
#include "vantile/window/viewport/contentarea.h"
#include "vantile/window/viewport/hittest.h"
#include "vantile/window/windowstyle.h"

namespace vn {

using namespace platform;

namespace {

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
    } else if (pointer_.y >= contentArea(vantile_).height()) {
      performNavigation(vantile_, NavigationAction::nextRow);
    }
  }

  void drop(Point) override {
    notify(vantile_, rowChosen);
    const unsigned style = windowStyleOf(vantile_);
    if ((style & VNS_DROPDOWNCHILD) && !(style & VNS_STAYOPEN)) callForeign(vantile_, [&] { windowOf(vantile_).showWindow(SW_HIDE); });
  }

  bool survivesDefinitionChange() const override { return true; }
  bool hidesEditWindow() const override { return false; }

 private:
  VnInstance& vantile_;
  Point pointer_{};
};

}  // namespace

std::optional<Handle> findRowChoiceHandle(VnInstance& vantile, Point) {
  if (!(windowStyleOf(vantile) & VNS_SELECTCURRENTROW)) return std::nullopt;
  return Handle{.begin = [&vantile] { return std::make_shared<RowChoiceDrag>(vantile); }};
}

}  // namespace vn
