#include "vantile/window/viewport/bandgeometry.h"

#include <algorithm>
#include <cstddef>
#include <vector>

#include "vantile/expr/attributes.h"
#include "vantile/render/appearance/border.h"
#include "vantile/render/layout/layoutcache.h"
#include "vantile/render/layout/objectplacer.h"
#include "vantile/rows/owner.h"
#include "vantile/window/currentcell.h"
#include "vantile/window/viewport/contentarea.h"
#include "vantile/window/viewport/screentarget.h"
#include "vantile/window/viewport/scroll.h"
#include "vantile/window/windowstyle.h"

namespace vn {

namespace {

Viewport scrolledViewport(VnInstance& vantile, const Pane& pane) {
  const ScrollPosition position = scrollPositionOf(vantile);
  return {.deviceRect = pane.area, .scrollY = position.y + position.offsetInRow, .scrollX = pane.scrollX};
}

// The column may be gone, because the pane may have been found before the rows changed.
Viewport viewportOnSheet(const Preview& preview, const Pane& pane) {
  const std::vector<Viewport> columns = preview.sheets().viewportsOf(preview.sheet());
  return columns[std::min(std::size_t(pane.newspaperColumn), columns.size() - 1)];
}

// Rows lie at the same height in all panes, so the panes can be treated as one where only rows matter.
WindowGeometry geometryAcrossPanes(VnInstance& vantile) { return WindowGeometry(vantile, {.area = contentArea(vantile)}); }

// Cuts a rectangle off at the side where `cover` overlaps it. The result may be empty.
Rect besideCover(Rect rect, const Rect& cover) {
  if (cover.intersectRect(rect).isRectEmpty()) return rect;

  if (cover.left > rect.left) {
    rect.right = cover.left;
  } else {
    rect.left = cover.right;
  }
  return rect;
}

}  // namespace

WindowGeometry::WindowGeometry(VnInstance& vantile, const Pane& pane)
    : vantile_(vantile),
      preview_(isInPreview(vantile) ? std::optional(Preview(vantile)) : std::nullopt),
      target_(displayedTargetOf(vantile)),
      layout_(layoutOf(vantile, target_)),
      page_(vantile, target_, *layout_, preview_ ? viewportOnSheet(*preview_, pane) : scrolledViewport(vantile, pane)) {}

std::optional<Rect> WindowGeometry::objectRect(const VnObject& object, const PlacedBand& placed) const {
  const std::optional<Rect> rect = objectRectOnTarget(object, placed);
  return rect ? std::optional(toClient(*rect)) : std::nullopt;
}

std::optional<Rect> WindowGeometry::objectRectOnTarget(const VnObject& object, const PlacedBand& placed) const {
  if (preview_ && object.type == VnObjectType::button && !vantile_.print.previewButtons) return std::nullopt;

  const long dataRow = dataRowOf(object, placed.row);
  if (dataRow >= placed.endRow) return std::nullopt;

  Evaluation evaluation(vantile_, viewOf(vantile_), dataRow);
  if (!evalInt(object.visible, evaluation, 1)) return std::nullopt;
  if (object.sizeToDisplay) return page_.viewport().deviceRect;

  const std::shared_ptr<BandObjects> objects = bandObjectsOf(vantile_, *placed.band, target_);
  placeObjects(objects, placed);
  const Appearance& frame = objects->appearances.frameOf(object, evaluation);
  if (frame.isHidden) return std::nullopt;
  return page_.toDevice(objects->placer.rectOf(object, frame), placed);
}

void WindowGeometry::placeObjects(const std::shared_ptr<BandObjects>& objects, const PlacedBand& placed) const {
  if (lastLine_ == PlacedLine{objects, placed.row, objects->placer.placementNumber()}) return;

  Evaluation evaluation(vantile_, viewOf(vantile_), placed.row);
  objects->placer.placeObjects(evaluation, placed.endRow);
  lastLine_ = {objects, placed.row, objects->placer.placementNumber()};
}

Rect detailArea(VnInstance& vantile) {
  const WindowGeometry geometry = geometryAcrossPanes(vantile);
  return geometry.toClient(geometry.page().rowsArea());
}

std::optional<Rect> rowRect(VnInstance& vantile, long row) {
  if (row < 0 || row >= viewOf(vantile).rowCount() || isInPreview(vantile)) return std::nullopt;

  const WindowGeometry geometry = geometryAcrossPanes(vantile);
  if (row >= geometry.page().layout().rowCount()) return std::nullopt;
  const Rect rect = geometry.page().detailRect(row);
  const Rect area = geometry.page().rowsArea();
  return rect.top < area.bottom && rect.bottom > area.top ? std::optional(rect) : std::nullopt;
}

std::optional<Rect> objectRect(VnInstance& vantile, const VnObject& object, long row) {
  const WindowGeometry geometry(vantile);
  const std::optional<PlacedBand> placed = geometry.page().findBand(*object.band, row);
  return placed ? geometry.objectRect(object, *placed) : std::nullopt;
}

std::optional<Rect> wholeCellRect(VnInstance& vantile, const VnColumnObject& column, long row) {
  std::optional<Rect> cell = objectRect(vantile, column, row);
  if (!cell) return std::nullopt;

  // A text that grows has no height while it is empty, but its cell has room for the first line.
  constexpr int minCellHeight = 2;
  const int leastHeight = column.heightAutosize ? appearanceOf(vantile, column, row).font.getTextMetrics().height : minCellHeight;
  cell->bottom = std::max(cell->bottom, cell->top + leastHeight);
  return cell;
}

std::optional<Rect> cellRect(VnInstance& vantile, const VnColumnObject& column, long row) {
  const std::optional<Rect> line = rowRect(vantile, row);
  std::optional<Rect> cell = line ? wholeCellRect(vantile, column, row) : std::nullopt;
  if (!cell) return std::nullopt;

  // The user may have made the row too low to display any of the cell.
  if (cell->top >= line->bottom || cell->bottom <= line->top) return std::nullopt;
  if (!vantile.foreground) return cell;

  const WindowGeometry geometry(vantile);
  for (const auto& object : vantile.foreground->objects) {
    const std::optional<Rect> cover = geometry.objectRect(*object, geometry.page().layer(*vantile.foreground));
    if (cover) cell = besideCover(*cell, withBorder(*cover, appearanceOf(vantile, *object, row).border, screenTargetOf(vantile).scale));
  }
  return cell->isRectEmpty() ? std::nullopt : cell;
}

std::optional<Rect> currentCellRect(VnInstance& vantile) {
  const CellPosition cell = currentCell(vantile);
  return cell.object ? cellRect(vantile, *cell.object, cell.firstRowOfLine()) : std::nullopt;
}

Appearance appearanceOf(VnInstance& vantile, const VnObject& object, long row) {
  Evaluation evaluation(vantile, viewOf(vantile), row);
  return bandObjectsOf(vantile, *object.band, screenTargetOf(vantile))->appearances.of(object, evaluation);
}

}  // namespace vn
