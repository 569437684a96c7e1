#include "vantile/window/input/clickedspot.h"

#include <cstdlib>

#include "platform/window/doubleclick.h"
#include "vantile/record/columns.h"
#include "vantile/rows/store/view.h"
#include "vantile/rows/valuekey.h"
#include "vantile/window/cellposition.h"
#include "vantile/window/scrolling/scrollto.h"
#include "vantile/window/viewport/bandgeometry.h"
#include "vantile/window/viewport/hittest.h"
#include "vantile/window/viewport/scroll.h"
#include "vantile/window/windowstyle.h"

namespace vn {

namespace {

int topOfRow(VnInstance& vantile, long row) { return WindowGeometry(vantile).page().detailRect(row).top; }

// Returns the values of the key columns.
std::vector<std::string> keyOfRow(const VnInstance& vantile, const Rows& rows, long row) {
  std::vector<std::string> key;
  for (int column = 1; const VnColumn* const definition = columnAt(vantile, column); column++)
    if (definition->key) key.push_back(valueKey(rows.original(rows.row(row), column), definition->type.type));
  return key;
}

// Returns nullopt unless exactly one row has the key.
std::optional<long> findRowWithKey(const VnInstance& vantile, const Rows& rows, const std::vector<std::string>& key) {
  std::optional<long> found;
  for (long row = 0; row < rows.count(); row++) {
    if (keyOfRow(vantile, rows, row) != key) continue;
    if (found) return std::nullopt;
    found = row;
  }
  return found;
}

}  // namespace

ClickedSpot::ClickedSpot(VnInstance& vantile, Point point) : point_(point), scrollPosition_(scrollPositionOf(vantile)) {
  const HitResult hit = hitTest(vantile, point);
  if (hit.band != &vantile.detail || hit.row < 0 || hit.row >= viewOf(vantile).rowCount() || isInPreview(vantile)) return;

  rowIndex_ = hit.row;
  rowTop_ = topOfRow(vantile, hit.row);
  const Rows& rows = *viewOf(vantile).displayedRows();
  row_ = TrackedRow(rows, hit.row);
  key_ = keyOfRow(vantile, rows, hit.row);
}

bool ClickedSpot::isNear(Point point) const {
  return std::abs(point.x - point_.x) <= platform::doubleClickDistance && std::abs(point.y - point_.y) <= platform::doubleClickDistance;
}

void ClickedSpot::followRetrievedRows(VnInstance& vantile) {
  const Rows& rows = *viewOf(vantile).displayedRows();
  if (row_.belongsTo(rows) || key_.empty() || isInPreview(vantile)) return;

  const std::optional<long> row = findRowWithKey(vantile, rows, key_);
  if (!row) return;

  row_ = TrackedRow(rows, *row);
  ScrollPosition position = scrollPosition_;
  position.y = scrollPositionOf(vantile).y + topOfRow(vantile, *row) - rowTop_;
  scrollTo(vantile, position);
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
