#include "vantile/window/input/clickedspot.h"

#include <cstdlib>

#include "platform/window/doubleclick.h"
#include "vantile/rows/store/view.h"
#include "vantile/window/editing/cellposition.h"
#include "vantile/window/input/navigation.h"
#include "vantile/window/preview/preview.h"
#include "vantile/window/scrolling/bandgeometry.h"
#include "vantile/window/scrolling/hittest.h"
#include "vantile/window/scrolling/screentarget.h"

namespace vn {

namespace {

// Returns -1 if the point is on no row, or if a click there does not concern the row.
long rowAt(VnInstance& vantile, Point point) {
  const HitResult hit = hitTest(vantile, point);
  const bool isOnRow = hit.band == &vantile.detail && hit.row < viewOf(vantile).rowCount() && !isInPreview(vantile);
  return isOnRow ? hit.row : -1;
}

bool areNear(Point first, Point second) {
  constexpr int distance = platform::doubleClickDistance;
  return std::abs(first.x - second.x) <= distance && std::abs(first.y - second.y) <= distance;
}

int topOfRow(VnInstance& vantile, long row) { return WindowGeometry(vantile).page().detailRect(row).top; }

}  // namespace

ClickedSpot::ClickedSpot(VnInstance& vantile, Point point)
    : point_(point), scrollPosition_(scrollPositionOf(vantile)), rowIndex_(rowAt(vantile, point)), row_(vantile, rowIndex_) {
  if (rowIndex_ >= 0) rowTop_ = topOfRow(vantile, rowIndex_);
}

bool ClickedSpot::isNear(Point point) const { return areNear(point, point_); }

bool ClickedSpot::isStillAt(VnInstance& vantile, Point point) const {
  const std::optional<Point> spot = find(vantile);
  return spot && areNear(point, *spot);
}

std::optional<Point> ClickedSpot::find(VnInstance& vantile) const {
  if (rowIndex_ < 0 || isInPreview(vantile)) return point_;

  // When rows stand side by side, other objects may display the row now, and the spot is no longer on the same one.
  const std::optional<long> row = row_.find(vantile);
  if (!row || (*row - rowIndex_) % rowsPerLine(vantile) != 0) return std::nullopt;
  return Point{point_.x, point_.y + topOfRow(vantile, *row) - rowTop_};
}

void ClickedSpot::scrollBack(VnInstance& vantile) const {
  const bool hasReturnedToFirstRow = scrollPositionOf(vantile).y == 0 && scrollPosition_.y != 0;
  if (hasReturnedToFirstRow && find(vantile)) scrollTo(vantile, scrollPosition_);
}

void ClickedSpot::scrollIntoView(VnInstance& vantile) const {
  scrollBack(vantile);
  const std::optional<Point> spot = find(vantile);
  const std::optional<long> row = row_.find(vantile);
  if (spot && row && rowAt(vantile, *spot) != *row) scrollRowIntoView(vantile, screenLayout(vantile)->firstRowOfLine(*row));
}

Point ClickedSpot::distanceFromPointer(VnInstance& vantile) const {
  const Point spot = find(vantile).value_or(point_);
  return {spot.x - point_.x, spot.y - point_.y};
}

}  // namespace vn
