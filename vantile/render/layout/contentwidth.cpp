#include "vantile/render/layout/contentwidth.h"

#include <algorithm>
#include <vector>

#include "vantile/children/child.h"
#include "vantile/children/nestedrows.h"
#include "vantile/expr/attributes.h"
#include "vantile/record/gridtable.h"
#include "vantile/render/appearance/border.h"
#include "vantile/render/appearance/gridcolumns.h"
#include "vantile/render/layout/labels.h"
#include "vantile/render/layout/nestedtarget.h"
#include "vantile/rows/store/view.h"

namespace vn {

namespace {

// The right edge in pixels that the constants of the definition give to an object.
int definedRightEdge(const VnObject& object, const Scale& scale) {
  if (object.sizeToDisplay || object.type == VnObjectType::crosstab) return 0;
  if (const auto* line = cast<VnLine>(&object)) return scale.toPixelsX(std::max(line->x1.integer(), line->x2.integer()));
  return scale.toPixelsX(long(object.x.integer()) + object.width.integer());
}

// On paper only what a nested report draws is worth another sheet.
int drawnRightEdge(const VnObject& object, const Target& target) {
  const auto* const report = cast<VnReport>(&object);
  if (!report) return definedRightEdge(object, target.scale);

  const int left = target.scale.toPixelsX(object.x.integer());
  const int objectWidth = definedRightEdge(object, target.scale) - left;
  const int width = target.hasSheets() ? drawnReportWidth(*report, target, objectWidth) : reportWidth(*report, target, objectWidth);
  return width > 0 ? left + width : 0;
}

bool countsAsVisible(const VnObject& object, VnInstance& vantile, const Target& target) {
  if (!object.visible || !object.visible->expression) return object.visible.integer(1) != 0;
  if (target.mode != Target::picture || target.isNested) return true;

  const View& view = viewOf(vantile);
  const long rowsToTry = std::max(view.rowCount(), 1L);
  Evaluation evaluation(vantile, view);
  for (long row = 0; row < rowsToTry; row++) {
    evaluation.moveTo(row);
    if (evalInt(object.visible, evaluation, 1)) return true;
  }
  return false;
}

}  // namespace

int contentWidth(VnInstance& vantile, const Target& target) {
  // Labels beyond the right margin are cut off and get no sheet of their own.
  if (vantile.processing == labelStyle) {
    const int width = labelSheetWidth(vantile.label, target.scale);
    return target.hasSheets() && !target.isNested ? std::min(width, target.page.cx) : width;
  }

  int width = 0;
  const auto include = [&](const VnObject& object) {
    const int right = drawnRightEdge(object, target);
    if (right > width && countsAsVisible(object, vantile, target)) width = right;
  };

  const std::vector<GridColumn> columns = gridColumnsOf(vantile, target);
  if (columns.empty()) {
    for (const VnBand* band : vantile.bands()) {
      for (const auto& object : band->objects) include(*object);
    }
    return width;
  }

  // A window can scroll far enough to show the grid line after the last column, and the end of a line below the headings. These alone are
  // not worth another sheet of paper.
  const int closingLine = target.mode == Target::screen ? 1 : 0;
  const auto isWorthASheet = [&](const VnObject& object) { return !target.hasSheets() || object.type != VnObjectType::line; };
  for (const GridColumn& column : columns) {
    if (column.isHidden) continue;
    if (column.takesUpSpace()) width = std::max(width, column.right() + closingLine);
    for (const VnObject* member : column.members) {
      if (!movesWithGridColumn(*member) && isWorthASheet(*member)) include(*member);
    }
  }
  for (const VnBand* layer : {vantile.background.get(), vantile.foreground.get()}) {
    if (!layer) continue;
    for (const auto& object : layer->objects) include(*object);
  }
  return width;
}

int definedWidth(const VnInstance& vantile, const Scale& scale) {
  if (vantile.processing == labelStyle) return labelSheetWidth(vantile.label, scale);

  using enum VnObjectType;
  int width = 0;
  forEachObject(vantile, [&](const VnObject& object) {
    if (!object.band || object.sizeToDisplay) return;

    const bool countsBorder = object.type != button && object.type != groupBox && object.type != ole;
    const int border = countsBorder ? borderWidths(object.border.integer(), scale).right : 0;
    width = std::max(width, definedRightEdge(object, scale) + border);
  });
  return width;
}

int reportWidth(const VnReport& report, const Target& parent, int objectWidth) {
  VnInstance* const child = childOf(report);
  if (!child || child->processing != crosstabStyle) return objectWidth;

  // The line behind the last column is in the middle of its gap.
  return contentWidth(*child, nestedTarget(report, *child, parent)) + gapBetweenColumns(parent.scale) / 2;
}

int drawnReportWidth(const VnReport& report, const Target& parent, int objectWidth) {
  VnInstance* const child = childOf(report);
  if (!child) return 0;

  const int width = reportWidth(report, parent, objectWidth);
  if (fillsObject(*child) || report.border.integer() != 0) return width;

  const Target target = nestedTarget(report, *child, parent);
  const NewspaperColumns columns = newspaperColumnsOf(report, *child, parent, target);
  return std::min(width, (columns.count - 1) * columns.width + contentWidth(*child, target));
}

}  // namespace vn
