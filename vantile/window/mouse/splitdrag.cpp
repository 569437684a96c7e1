#include "vantile/window/mouse/splitdrag.h"

#include <algorithm>
#include <memory>
#include <optional>

#include "vantile/rows/owner.h"
#include "vantile/window/scrolling/split.h"
#include "vantile/window/viewport/childbars.h"
#include "vantile/window/viewport/contentarea.h"
#include "vantile/window/windowstyle.h"

namespace vn {

namespace {

// The split bar begins one pixel to the left of the pointer.
class SplitDrag : public Drag {
 public:
  SplitDrag(VnInstance& vantile, int x) : vantile_(vantile), startX_(x), x_(x) {}

  void moveTo(Point point) override {
    x_ = point.x < contentArea(vantile_).right ? std::max(point.x, 0) : 0;
    windowOf(vantile_).invalidateRect();
  }

  // The style may have lost its split box in the meantime.
  void drop(Point point) override {
    if (point.x != startX_ && childBarOf(vantile_, ChildBar::splitBox)) setSplitPosition(vantile_, point.x - 1);
  }

  void paint(Dc& dc) const override { paintSplitBar(vantile_, dc, x_ - 1); }
  bool survivesDefinitionChange() const override { return true; }

 private:
  VnInstance& vantile_;
  const int startX_;
  int x_;
};

}  // namespace

std::optional<Handle> findSplitBoxHandle(VnInstance& vantile, Point point) {
  if (isInPreview(vantile) || !childBarRect(vantile, ChildBar::splitBox).inflateRect(-1, 0).ptInRect(point)) return std::nullopt;

  return Handle{.cursor = loadDragPointer(DragPointer::splitBar),
                .begin = [&vantile, point] { return std::make_shared<SplitDrag>(vantile, point.x); },
                .needsUnusedClick = true};
}

}  // namespace vn
