#include "vantile/render/appearance/gridcolumns.h"

#include <algorithm>

#include "vantile/expr/attributes.h"
#include "vantile/record/lengths.h"
#include "vantile/record/lifetime.h"
#include "vantile/rows/store/view.h"

namespace vn {

namespace {

bool hasComputedWidth(const GridTable::Entry& entry) { return entry.column->width && entry.column->width->expression; }

// Returns where a column starts that would otherwise start at `x`. It moves to the next sheet if it would cross the edge of this one.
int leftEdgeOnSheets(int x, int width, int gap, int sheetWidth) {
  const int sheetLeft = (x - gap) / sheetWidth * sheetWidth;
  if (x + width <= sheetLeft + sheetWidth) return x;

  // A column that fits a sheet only without the gap before it gives up that gap.
  const int indent = width <= sheetWidth ? std::min(gap, sheetWidth - width) : gap;
  const bool isFirstOnSheet = x == sheetLeft + gap;
  return sheetLeft + (isFirstOnSheet ? 0 : sheetWidth) + indent;
}

}  // namespace

int gapBetweenColumns(const Scale& scale) { return scale.printing ? gridColumnGap * scale.deviceDpiX / scale.screenDpiX : gridColumnGap; }

std::vector<GridColumn> gridColumnsOf(const VnInstance& vantile, const Target& target) {
  const GridTable* const table = gridTableOf(vantile);
  if (!table) return {};

  const int gap = gapBetweenColumns(target.scale);
  const int sheetWidth = target.hasSheets() ? target.page.cx : 0;
  std::vector<GridColumn> columns;
  columns.reserve(table->entries().size());

  int x = gap;
  for (const GridTable::Entry& entry : table->entries()) {
    GridColumn column{.object = entry.column,
                      .left = x,
                      .width = std::max(target.scale.toPixelsX(entry.column->width.integer()), 0),
                      .isHidden = columns.size() >= table->visibleCount(),
                      .members = entry.members};
    if (column.takesUpSpace()) {
      if (sheetWidth > 0) column.left = leftEdgeOnSheets(x, column.width, gap, sheetWidth);
      x = std::min(column.right() + gap, Scale::maxPixels);
    }
    columns.push_back(column);
  }
  return columns;
}

bool hasComputedGridWidths(const VnInstance& vantile) {
  const GridTable* const table = gridTableOf(vantile);
  return table && std::ranges::any_of(table->entries(), hasComputedWidth);
}

bool evaluateGridWidths(VnInstance& vantile) {
  if (!hasComputedGridWidths(vantile) || viewOf(vantile).rowCount() == 0) return false;

  // An expression can call a function of the host, which must not change the columns meanwhile.
  const DefinitionInUse guard(vantile);
  Evaluation evaluation(vantile, viewOf(vantile), 0);
  for (const GridTable::Entry& entry : gridTableOf(vantile)->entries()) {
    if (!hasComputedWidth(entry)) continue;

    VnAttr& width = entry.column->width;
    const int units = std::max(evalInt(width, evaluation), 0);
    if (units != width.integer()) setLength(width, units, OldExpression::keep);
  }
  return updateGridTable(vantile);
}

bool showsGridLines(const VnInstance& vantile, const Target& target) {
  enum GridLinesProperty { always, never, onlyOnScreen, onlyOnPaper };
  return isGrid(vantile) && (vantile.gridLines == always || vantile.gridLines == (target.hasSheets() ? onlyOnPaper : onlyOnScreen));
}

}  // namespace vn
