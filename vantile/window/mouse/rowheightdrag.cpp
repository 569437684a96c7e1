#include "vantile/window/mouse/rowheightdrag.h"

#include <algorithm>
#include <memory>
#include <optional>
#include <string>
#include <utility>
#include <variant>

#include "platform/window/messages.h"
#include "vantile/expr/attributepool.h"
#include "vantile/expr/nameresolver.h"
#include "vantile/rows/owner.h"
#include "vantile/rows/store/trackedrow.h"
#include "vantile/rows/store/view.h"
#include "vantile/window/scrolling/refresh.h"
#include "vantile/window/viewport/bandgeometry.h"
#include "vantile/window/viewport/contentarea.h"
#include "vantile/window/viewport/hittest.h"
#include "vantile/window/viewport/screentarget.h"

namespace vn {

using namespace platform;

namespace {

struct RowHeightState {
  bool fieldsFollowRows = false;
};

bool canFollowRowHeight(const VnObject& object) {
  const auto* const column = cast<VnColumnObject>(&object);
  if (!column) return object.type == VnObjectType::compute;

  const VnEditStyle& style = column->style;
  return std::holds_alternative<VnEdit>(style) || std::holds_alternative<VnCheckBox>(style) ||
         std::holds_alternative<VnRadioButtons>(style);
}

// A field that grew would cover the fields below it.
bool hasFieldBelow(const VnBand& band, const VnObject& field) {
  const int right = field.x.integer() + field.width.integer();
  const int bottom = field.y.integer() + field.height.integer();
  return std::ranges::any_of(band.objects, [&](const auto& other) {
    return displaysValue(*other) && other->y.integer() >= bottom && other->x.integer() < right &&
           other->x.integer() + other->width.integer() > field.x.integer();
  });
}

// Each of the lowest fields grows and shrinks by as much as its row, so that its distance from the upper and from the lower border stays.
void makeFieldsFollowRows(VnInstance& vantile) {
  AttributePool pool;
  for (const auto& object : vantile.detail.objects) {
    if (!canFollowRowHeight(*object) || hasFieldBelow(vantile.detail, *object)) continue;

    const long height = object->height.integer();
    const long rest = long(vantile.detail.height) - height;
    object->height = VerticalAttr(pool.intern(AttrKind::vertical, std::to_string(height) + "\trowheight()-(" + std::to_string(rest) + ")"));
  }
  pool.compilePending(*makeNameResolver(vantile));

  vantile.isSyntaxModified = true;
  markDefinitionChanged(vantile);
}

class RowHeightDrag : public Drag {
 public:
  RowHeightDrag(VnInstance& vantile, const PlacedBand& row, int y)
      : vantile_(vantile), row_(*viewOf(vantile).displayedRows(), row.row), startY_(y), minY_(y - row.rect.height()), y_(y) {}

  void moveTo(Point point) override {
    if (point.y < minY_) return;

    y_ = point.y;
    windowOf(vantile_).invalidateRect();
  }

  void drop(Point point) override {
    moveTo(point);
    View& view = viewOf(vantile_);
    const std::optional<long> row = row_.find(*view.displayedRows());
    if (!row || y_ == startY_) return;

    if (!std::exchange(vantile_.state.get<RowHeightState>().fieldsFollowRows, true)) makeFieldsFollowRows(vantile_);
    const int growth = clientScaleOf(vantile_).toUnitsY(y_ - startY_);
    view.setCustomHeight(*row, std::max(view.customHeight(*row).value_or(vantile_.detail.height) + growth, 0));
    refresh(vantile_, Effects::layout | Effects::bands);
  }

  void paint(Dc& dc) const override { dc.fillRect({0, y_, contentArea(vantile_).right, y_ + 1}, getSysColor(COLOR_WINDOWTEXT)); }

 private:
  VnInstance& vantile_;
  const TrackedRow row_;
  const int startY_;

  // With the pointer at this y the row has no height left.
  const int minY_;

  int y_;
};

}  // namespace

std::optional<Handle> findRowBorderHandle(VnInstance& vantile, Point point) {
  // Rows that size themselves have no height of their own, and neither have the rows of search criteria.
  if (!vantile.rowResize || vantile.detail.heightAutosize || viewOf(vantile).criteria) return std::nullopt;

  const HitResult hit = hitTest(vantile, point);
  if (hit.band != &vantile.detail) return std::nullopt;

  // Fields that follow their row can reach down to its border, which would then be out of reach. They leave a narrower strip to it.
  constexpr int stripOverFields = 2;
  const VnObject* const object = hit.topmostObject;
  if (object && !(vantile.state.get<RowHeightState>().fieldsFollowRows && canFollowRowHeight(*object))) return std::nullopt;
  const int strip = object ? stripOverFields : getSystemMetrics(SM_CYFRAME);

  const WindowGeometry geometry(vantile, paneAt(vantile, point));
  std::optional<PlacedBand> row = geometry.bandAt(point);
  if (row) row->rect = geometry.toClient(row->rect);
  if (!row || point.y + strip < row->rect.bottom) return std::nullopt;

  return Handle{.cursor = loadDragPointer(DragPointer::rowBorder),
                .begin = [&vantile, row, point] { return std::make_shared<RowHeightDrag>(vantile, *row, point.y); }};
}

}  // namespace vn
