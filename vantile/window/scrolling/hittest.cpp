#include "vantile/window/scrolling/hittest.h"

#include "platform/window/messages.h"
#include "vantile/expr/attributes.h"
#include "vantile/rows/owner.h"
#include "vantile/window/scrolling/bandgeometry.h"
#include "vantile/window/scrolling/screentarget.h"
#include "vantile/window/scrolling/scroll.h"

namespace vn {

using namespace platform;

namespace {

// A line is thin: near it is on it.
bool isOnLine(Point from, Point to, Point point) {
  const auto [left, right] = std::minmax({from.x, to.x});
  const auto [top, bottom] = std::minmax({from.y, to.y});
  Rect around{left, top, right, bottom};
  around = around.inflateRect(right == left, bottom == top);
  around = around.inflateRect(around.width() < 8 ? 4 : 0, around.height() < 8 ? 4 : 0);
  if (!around.ptInRect(point)) return false;
  const long down = from.y == to.y ? 1 : from.y - to.y, across = from.x == to.x ? 1 : to.x - from.x;
  return std::abs((from.y - point.y) * across / down + from.x - point.x) < 9 ||
         std::abs(from.y - (point.x - from.x) * down / across - point.y) < 9;
}

bool isHit(VnInstance& vantile, const VnObject& object, long row, Point point) {
  const auto place = objectRect(vantile, object, row);
  if (!place) return false;
  if (const auto* line = cast<VnLine>(&object)) {
    Evaluation at(vantile, viewOf(vantile), row);
    const bool isFalling = (evalInt(line->x1, at) < evalInt(line->x2, at)) == (evalInt(line->y1, at) < evalInt(line->y2, at));
    const Point left{place->left, isFalling ? place->top : place->bottom - 1},
        right{place->right - 1, isFalling ? place->bottom - 1 : place->top};
    return isOnLine(left, right, point);
  }
  const int frame = object.resizeable ? getSystemMetrics(SM_CXFRAME) : 0;
  return place->inflateRect(frame, frame).ptInRect(point);
}

// The last one lies on top; a group box never covers what stands in it.
VnObject* objectAt(VnInstance& vantile, const VnBand* band, long row, Point point) {
  if (!band) return nullptr;
  for (const bool boxes : {false, true})
    for (auto object = band->objects.rbegin(); object != band->objects.rend(); ++object) {
      const bool isBox = (**object).type == VnObjectType::groupBox;
      if (isBox == boxes && (**object).type != VnObjectType::crosstab && isHit(vantile, **object, row, point)) return object->get();
    }
  return nullptr;
}

}  // namespace

HitResult hitTest(VnInstance& vantile, Point point) {
  if (!windowOf(vantile).getClientRect().ptInRect(point)) return {};
  const PlacedBand place = bandAt(vantile, point);
  HitResult hit{.row = place.row, .band = place.band};
  const std::pair<VnBand*, long> bands[] = {
      {vantile.foreground.get(), place.row}, {place.band, place.row}, {vantile.background.get(), place.row}};
  for (const auto& [band, row] : bands) {
    hit.object = objectAt(vantile, band, row, point);
    if (!hit.object) continue;
    hit.band = band;
    break;
  }
  const auto* const column = cast<VnColumnObject>(hit.object);
  if (column && hit.band == &vantile.detail) hit.row += column->rowInDetail - 1;
  return hit;
}

std::optional<Rect> rowRect(VnInstance& vantile, long row) {
  const auto layout = screenLayout(vantile);
  if (row < 0 || row >= layout->rowCount()) return {};
  const Rect area = detailArea(vantile);
  const ScrollPosition& scrolled = scrollPositionOf(vantile);
  const long top = area.top + layout->detailTop(row) - scrolled.y - scrolled.offsetInRow, bottom = top + layout->rowHeight(row);
  if (top >= area.bottom || bottom <= area.top) return {};
  return Rect{area.left, int(top), area.right, int(bottom)};
}

std::optional<Rect> cellRect(VnInstance& vantile, const VnColumnObject& column, long row) {
  if (!rowRect(vantile, row)) return {};
  auto cell = objectRect(vantile, column, row);
  if (!cell) return {};
  cell->bottom = std::max(cell->bottom, cell->top + 2);
  if (!vantile.foreground) return cell;
  for (const auto& object : vantile.foreground->objects) {  // the edit window stands beside what lies in front
    const auto cover = objectRect(vantile, *object, row);
    if (!cover || cover->intersectRect(*cell).isRectEmpty()) continue;
    (cover->left > cell->left ? cell->right : cell->left) = cover->left > cell->left ? cover->left : cover->right;
    if (cell->left >= cell->right) return {};
  }
  return cell;
}

}  // namespace vn
