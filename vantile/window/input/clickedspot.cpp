#include "vantile/window/input/clickedspot.h"

#include <cstdlib>

#include "platform/window/doubleclick.h"
#include "vantile/rows/store/view.h"
#include "vantile/window/cellposition.h"
#include "vantile/window/viewport/bandgeometry.h"
#include "vantile/window/viewport/hittest.h"
#include "vantile/window/windowstyle.h"

namespace vn {

namespace {

int topOfRow(VnInstance& vantile, long row) { return WindowGeometry(vantile).page().detailRect(row).top; }

}  // namespace

ClickedSpot::ClickedSpot(VnInstance& vantile, Point point) : point_(point) {
  const HitResult hit = hitTest(vantile, point);
  if (hit.band != &vantile.detail || hit.row < 0 || hit.row >= viewOf(vantile).rowCount() || isInPreview(vantile)) return;

  rowIndex_ = hit.row;
  rowTop_ = topOfRow(vantile, hit.row);
  row_ = TrackedRow(*viewOf(vantile).displayedRows(), hit.row);
}

bool ClickedSpot::isNear(Point point) const {
  return std::abs(point.x - point_.x) <= platform::doubleClickDistance && std::abs(point.y - point_.y) <= platform::doubleClickDistance;
}

std::optional<Point> ClickedSpot::find(VnInstance& vantile) const {
  if (rowIndex_ < 0 || isInPreview(vantile)) return point_;

  // When rows stand side by side, other objects may display the row now, and the spot is no longer on the same one.
  const std::optional<long> row = row_.find(*viewOf(vantile).displayedRows());
  if (!row || (*row - rowIndex_) % rowsPerLine(vantile) != 0) return std::nullopt;

  const Point point{point_.x, point_.y + topOfRow(vantile, *row) - rowTop_};
  return detailArea(vantile).ptInRect(point) ? std::optional(point) : std::nullopt;
}

Point ClickedSpot::distanceFromPointer(VnInstance& vantile) const {
  const Point spot = find(vantile).value_or(point_);
  return {spot.x - point_.x, spot.y - point_.y};
}

}  // namespace vn
