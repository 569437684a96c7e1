#include "vantile/window/mouse/rangedrag.h"

#include <algorithm>
#include <memory>
#include <utility>
#include <vector>

#include "vantile/render/appearance/gridcolumns.h"
#include "vantile/window/editing/selection.h"
#include "vantile/window/input/keyboard.h"
#include "vantile/window/viewport/bandgeometry.h"
#include "vantile/window/viewport/panes.h"
#include "vantile/window/viewport/selectedcells.h"

namespace vn {

namespace {

using SelectedColumns = std::vector<Tracked<const VnObject>>;

// The corners of `corners` are both inside it, so a rectangle without area can touch something. The right and the bottom edge of a cell
// already belong to what follows it, as they do when a click chooses the current row.
bool touchesCell(const Rect& corners, const Rect& cell) {
  return corners.left < cell.right && corners.right >= cell.left && corners.top < cell.bottom && corners.bottom >= cell.top;
}

// Finds the cells between two points of one pane. The rows that a function works on must exist. Only isAmongRows, beginAt
// and extend take pixels of the client area; everything else is in pixels of the target.
class RangeFinder {
 public:
  RangeFinder(VnInstance& vantile, const Pane& pane) : vantile_(vantile), geometry_(vantile, pane) {}

  bool hasRow(long row) const { return row < page().layout().rowCount(); }
  bool isAmongRows(Point point) const { return hasRow(0) && page().rowsArea().ptInRect(geometry_.toTarget(point)); }

  // Returns a range without columns that begins at `point`.
  CellRange beginAt(Point clientPoint) const {
    const Point point = geometry_.toTarget(clientPoint);
    const long row = rowAt(point.y);
    const Point origin = originOf(row);
    return {.firstRow = row, .lastRow = row, .anchor = Point{point.x - origin.x, point.y - origin.y}};
  }

  // A range that was not made with the mouse is anchored in its first cell.
  Point anchorOf(const CellRange& range) const {
    const Point origin = originOf(range.firstRow);
    if (range.anchor) return {origin.x + range.anchor->x, origin.y + range.anchor->y};

    const Rect cell = rectOf(*range.columns.front().get(), range.firstRow).value_or(Rect{origin.x, origin.y, origin.x, origin.y});
    return {(cell.left + cell.right) / 2, (cell.top + cell.bottom) / 2};
  }

  // Moves the free corner of a range. Beside the rows of the pane it stays at their edge, because the user does not see what follows there.
  void extend(CellRange& range, Point pointer) const {
    const Point target = geometry_.toTarget(pointer);
    const Rect area = page().rowsArea();
    const Point corner{std::max(std::min(target.x, area.right - 1), area.left), std::max(std::min(target.y, area.bottom - 1), area.top)};
    const Point anchor = anchorOf(range);
    const Rect corners{std::min(anchor.x, corner.x), std::min(anchor.y, corner.y), std::max(anchor.x, corner.x),
                       std::max(anchor.y, corner.y)};

    const Point origin = originOf(range.firstRow);
    range.anchor = Point{anchor.x - origin.x, anchor.y - origin.y};
    range.lastRow = rowAt(corner.y);
    range.columns = isGrid(vantile_) ? gridColumnsIn(corners, range) : objectsIn(corners, range);
  }

 private:
  const PageGeometry& page() const { return geometry_.page(); }

  // The result is the nearest row if none is at `y`.
  long rowAt(int y) const { return page().layout().rowAt(std::max(page().viewport().scrollY + y - page().rowsArea().top, 0L)); }

  // Where the top left corner of a row's band is.
  Point originOf(long row) const {
    const Rect band = page().detailRect(row);
    return {band.left - page().viewport().scrollX, band.top};
  }

  // The part of an object that lies in its row. Below the row, a click is not meant for it.
  std::optional<Rect> rectOf(const VnObject& object, long row) const {
    const std::optional<PlacedBand> placed = object.band == &vantile_.detail ? page().findBand(vantile_.detail, row) : std::nullopt;
    std::optional<Rect> rect = placed ? geometry_.objectRectOnTarget(object, *placed) : std::nullopt;
    if (rect) rect->bottom = std::min(rect->bottom, placed->rect.bottom);
    return rect;
  }

  // A cell of a grid is as tall as its row.
  SelectedColumns gridColumnsIn(const Rect& corners, const CellRange& range) const {
    const Point origin = originOf(range.topRow());
    const int bottom = page().detailRect(range.bottomRow()).bottom;

    SelectedColumns columns;
    for (const GridColumn& column : gridColumnsOf(vantile_, geometry_.target())) {
      const Rect cells{origin.x + column.left, origin.y, origin.x + column.right(), bottom};
      if (column.takesUpSpace() && touchesCell(corners, cells)) columns.emplace_back(column.object);
    }
    return columns;
  }

  // The rows between the first and the last lie wholly between the corners, so one of them stands for all.
  SelectedColumns objectsIn(const Rect& corners, const CellRange& range) const {
    const long rows[] = {range.topRow(), std::min(range.topRow() + 1, range.bottomRow()), range.bottomRow()};

    SelectedColumns columns;
    for (const auto& object : vantile_.detail.objects) {
      const auto isTouched = [&](long row) {
        const std::optional<Rect> cell = rectOf(*object, row);
        return cell && touchesCell(corners, *cell);
      };
      if (displaysValue(*object) && std::ranges::any_of(rows, isTouched)) columns.emplace_back(object.get());
    }
    return columns;
  }

  VnInstance& vantile_;
  const WindowGeometry geometry_;
};

// The selection is complete after every move, so it does not matter how the drag ends.
class RangeDrag : public Drag {
 public:
  // The last range of `selection` is the one that follows the pointer.
  RangeDrag(VnInstance& vantile, CellSelection selection, Point start)
      : vantile_(vantile), selection_(std::move(selection)), start_(start) {}

  bool keepsSelectedCells() const override { return true; }

  void moveTo(Point point) override {
    CellRange& range = selection_.ranges.back();
    const RangeFinder finder(vantile_, paneAt(vantile_, start_));
    if (!finder.hasRow(range.firstRow)) return;

    finder.extend(range, point);
    selectCells(vantile_, selection_);
  }

  void drop(Point) override {}

 private:
  VnInstance& vantile_;
  CellSelection selection_;
  const Point start_;
};

std::shared_ptr<Drag> beginRangeDrag(VnInstance& vantile, Point point) {
  const ModifierKeys modifiers = ModifierKeys::current();
  CellSelection selection = modifiers.shift || modifiers.control ? selectedCellsOf(vantile) : CellSelection{};
  if (modifiers.control || selection.ranges.empty())
    selection.ranges.push_back(RangeFinder(vantile, paneAt(vantile, point)).beginAt(point));

  const auto drag = std::make_shared<RangeDrag>(vantile, std::move(selection), point);
  drag->moveTo(point);
  return drag;
}

}  // namespace

std::optional<Handle> findCellRangeHandle(VnInstance& vantile, Point point) {
  if (!allowsSelectingCells(vantile) || !RangeFinder(vantile, paneAt(vantile, point)).isAmongRows(point)) return std::nullopt;
  return Handle{.begin = [&vantile, point] { return beginRangeDrag(vantile, point); }, .needsUnusedClick = true};
}

}  // namespace vn
