#include "vantile/window/mouse/columndrag.h"

#include <algorithm>
#include <cstddef>
#include <memory>
#include <span>
#include <utility>
#include <vector>

#include "platform/window/messages.h"
#include "vantile/crosstab/expand.h"
#include "vantile/record/gridtable.h"
#include "vantile/record/objectnames.h"
#include "vantile/render/appearance/gridcolumns.h"
#include "vantile/rows/notifications.h"
#include "vantile/rows/owner.h"
#include "vantile/rows/store/view.h"
#include "vantile/window/currentcell.h"
#include "vantile/window/editing/celleditor.h"
#include "vantile/window/editing/selection.h"
#include "vantile/window/input/keyboard.h"
#include "vantile/window/scrolling/refresh.h"
#include "vantile/window/viewport/bandgeometry.h"
#include "vantile/window/viewport/panes.h"
#include "vantile/window/viewport/screentarget.h"
#include "vantile/window/viewport/selectedcells.h"

namespace vn {

using namespace platform;

namespace {

// Returns the columns that are not hidden, at their positions in the client area.
std::vector<GridColumn> columnsInPane(VnInstance& vantile, const Pane& pane) {
  const WindowGeometry geometry(vantile, pane);
  std::vector<GridColumn> columns = gridColumnsOf(vantile, geometry.target());
  std::erase_if(columns, [](const GridColumn& column) { return column.isHidden; });

  const Viewport& viewport = geometry.page().viewport();
  for (GridColumn& column : columns) {
    const Rect rect = geometry.toClient(Rect{column.left, 0, column.right(), 0}.offsetRect(viewport.deviceRect.left - viewport.scrollX, 0));
    column.left = rect.left;
    column.width = rect.width();
  }
  return columns;
}

// Brings the window up to date after a drag has changed the GridTable.
void showChangedColumns(VnInstance& vantile) {
  if (vantile.processing == crosstabStyle) crosstab::fitHeadingsToColumns(vantile);
  vantile.isSyntaxModified = true;
  markDefinitionChanged(vantile);

  // The user may have closed the current column, and goes on in another one that can be seen.
  const bool hadColumn = currentCell(vantile).object;
  updateEditorForDefinition(vantile);
  if (hadColumn && !currentCell(vantile).object) moveToRow(vantile, currentRow(vantile), nullptr);
  refresh(vantile, Effects::layout | Effects::names);
}

class ColumnResizeDrag : public Drag {
 public:
  ColumnResizeDrag(VnInstance& vantile, std::size_t index, Point start) : vantile_(vantile), index_(index), start_(start), x_(start.x) {}

  bool dropsWhenReleaseIsMissed() const override { return true; }

  void moveTo(Point point) override {
    windowOf(vantile_).invalidateRect(line());
    x_ = std::max(point.x, 0);
    windowOf(vantile_).invalidateRect(line());
  }

  void paint(Dc& dc) const override { dc.invertRgn(line()); }

  // The border goes where the line was last shown. A click without a move leaves it alone, although it is rarely exactly on the border.
  void drop(Point) override {
    const GridColumn column = columnsInPane(vantile_, paneAt(vantile_, start_))[index_];
    const int width = std::max(x_ - column.left, 0);
    if (x_ == start_.x || (width == 0 && column.width == 0)) return;

    const WaitCursor waitCursor;
    gridTableOf(vantile_)->resize(index_, clientScaleOf(vantile_).toUnitsX(width));
    showChangedColumns(vantile_);
    notify(vantile_, objectPlaced);
    notify(vantile_, gridColumnResized);
  }

 private:
  Rect line() const { return {x_, 0, x_ + 1, paneAt(vantile_, start_).area.bottom}; }

  VnInstance& vantile_;
  const std::size_t index_;
  const Point start_;
  int x_;
};

class ColumnMoveDrag : public Drag {
 public:
  ColumnMoveDrag(VnInstance& vantile, std::size_t index, Point start) : vantile_(vantile), index_(index), pointer_(start) {}

  bool dropsWhenReleaseIsMissed() const override { return true; }
  bool keepsSelectedCells() const override { return true; }

  void moveTo(Point point) override {
    const int previousX = insertionPoint().x;
    pointer_ = point;
    if (insertionPoint().x != previousX) windowOf(vantile_).invalidateRect();
  }

  // The marker is a vertical bar with a short crossbar at each end.
  void paint(Dc& dc) const override {
    constexpr Color markerColor = 0xC1C1C1;
    const int thickness = getSystemMetrics(SM_CXFRAME) - getSystemMetrics(SM_CXBORDER);
    const int reach = getSystemMetrics(SM_CXSIZE) / 2;
    const int x = insertionPoint().x;
    const Rect area = paneAt(vantile_, pointer_).area;

    const Rect bar{x - thickness / 2, area.top, x - thickness / 2 + thickness, area.bottom};
    const Rect topBar{x - reach, area.top, x + reach + 1, area.top + thickness};
    const Rect bottomBar = topBar.offsetRect(0, area.height() - thickness);
    for (const Rect& part : {bar, topBar, bottomBar}) dc.fillRect(part.intersectRect(area), markerColor);
  }

  void drop(Point) override {
    if (!gridTableOf(vantile_)->move(index_, insertionPoint().before)) return;
    showChangedColumns(vantile_);
    notify(vantile_, objectPlaced);
  }

 private:
  struct InsertionPoint {
    // The index of the column in front of which the dragged one would go, and the position of that border in the client area.
    std::size_t before;
    int x;
  };

  // The column goes to the border that is nearest to the pointer.
  InsertionPoint insertionPoint() const {
    const std::vector<GridColumn> columns = columnsInPane(vantile_, paneAt(vantile_, pointer_));
    for (std::size_t index = 0; index < columns.size(); index++) {
      const GridColumn& column = columns[index];
      if (!column.takesUpSpace() || pointer_.x > column.right()) continue;
      if (pointer_.x < column.left + column.width / 2) return {index, column.left - gridColumnGap};
      return {index + 1, column.right()};
    }
    return {columns.size(), columns.back().right()};
  }

  VnInstance& vantile_;
  const std::size_t index_;
  Point pointer_;
};

// Ctrl adds the column to the selection. Shift stretches the last range over all rows, and adds the columns from there to this one.
void selectWholeColumn(VnInstance& vantile, std::size_t index) {
  const GridTable& table = *gridTableOf(vantile);
  if (VnObject& column = *table.entries()[index].column; column.name.empty()) {
    giveUniqueName(vantile, column);
    markDefinitionChanged(vantile);
  }

  const long lastRow = viewOf(vantile).rowCount() - 1;
  if (lastRow < 0) return;

  const ModifierKeys modifiers = ModifierKeys::current();
  CellSelection selection = modifiers.shift || modifiers.control ? selectedCellsOf(vantile) : CellSelection{};
  std::size_t anchor = index;
  if (modifiers.shift && !selection.ranges.empty()) {
    CellRange& last = selection.ranges.back();
    last = {.lastRow = lastRow, .columns = last.columns};
    anchor = std::min(table.indexOf(last.columns.front().get()).value_or(index), table.visibleCount() - 1);
  }

  CellRange& range = selection.ranges.emplace_back(CellRange{.lastRow = lastRow});
  for (std::size_t i = std::min(anchor, index); i <= std::max(anchor, index); i++) range.columns.emplace_back(table.entries()[i].column);
  selectCells(vantile, std::move(selection));
}

std::optional<Handle> headingHandle(VnInstance& vantile, std::size_t index, Point point) {
  if (!vantile.gridColumnMove) return std::nullopt;

  const auto begin = [&vantile, index, point]() -> std::shared_ptr<Drag> {
    if (allowsSelectingCells(vantile)) selectWholeColumn(vantile, index);

    // Selecting may have notified the owner, who may have taken columns away.
    return index < gridTableOf(vantile)->visibleCount() ? std::make_shared<ColumnMoveDrag>(vantile, index, point) : nullptr;
  };
  return Handle{.begin = begin, .needsUnusedClick = true};
}

// Just right of the border, the handle is that of the last closed column there, so that dragging opens it again.
Handle borderHandle(VnInstance& vantile, std::span<const GridColumn> columns, std::size_t index, Point point) {
  if (point.x >= columns[index].right()) {
    while (index + 1 < columns.size() && columns[index + 1].width == 0) index++;
  }
  return {.cursor = loadDragPointer(DragPointer::columnBorder),
          .begin = [&vantile, index, point] { return std::make_shared<ColumnResizeDrag>(vantile, index, point); },
          .needsUnusedClick = true};
}

}  // namespace

std::optional<Handle> findGridColumnHandle(VnInstance& vantile, Point point) {
  if (!showsGridLines(vantile, displayedTargetOf(vantile))) return std::nullopt;

  const Pane pane = paneAt(vantile, point);
  if (!pane.area.ptInRect(point) || point.y >= detailArea(vantile).top) return std::nullopt;

  const int reach = getSystemMetrics(SM_CXFRAME);
  const std::vector<GridColumn> columns = columnsInPane(vantile, pane);
  for (std::size_t index = 0; index < columns.size(); index++) {
    const GridColumn& column = columns[index];
    if (column.width == 0 && index > 0) continue;
    if (point.x >= column.left + reach && point.x < column.right() - reach) return headingHandle(vantile, index, point);
    if (point.x >= column.right() - reach && point.x < column.right() + reach) return borderHandle(vantile, columns, index, point);
  }
  return std::nullopt;
}

}  // namespace vn
