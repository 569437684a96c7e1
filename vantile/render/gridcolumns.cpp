#include "vantile/render/gridcolumns.h"

#include <algorithm>
#include <tuple>

namespace vn {

namespace {

bool definesGridColumn(const VnObject& object) {
  return object.band->kind == VnBand::detail && (object.type == VnObjectType::column || object.type == VnObjectType::compute);
}

bool isAlwaysHidden(const VnObject& object) { return object.visible && !object.visible->expression && object.visible.integer(1) == 0; }

// Returns the columns at the positions that the definition gives them, without members.
std::vector<GridColumn> definedColumns(const VnInstance& vantile, const Scale& scale) {
  std::vector<GridColumn> columns;
  for (const auto& object : vantile.detail.objects) {
    if (!definesGridColumn(*object)) continue;
    columns.push_back({.object = object.get(),
                       .left = scale.toPixelsX(object->x.integer()),
                       .width = scale.toPixelsX(object->width.integer()),
                       .isHidden = isAlwaysHidden(*object)});
  }
  std::ranges::stable_sort(columns, {}, [](const GridColumn& column) { return std::tuple(column.isHidden, column.left); });
  return columns;
}

// An object belongs to a column that overlaps its left half. `columns` must not be empty.
GridColumn& columnContaining(const VnObject& object, std::vector<GridColumn>& columns, const VnInstance& vantile, const Scale& scale) {
  if (definesGridColumn(object)) return *std::ranges::find(columns, &object, &GridColumn::object);

  const int left = scale.toPixelsX(object.x.integer());
  const int halfWidth = std::max(scale.toPixelsX(object.width.integer()), 0) / 2;
  const auto overlaps = [&](const GridColumn& column) { return column.left <= left + halfWidth && column.left + column.width >= left; };

  // With several header bands a heading may span columns and belongs to the first of them, or else to the last column.
  if (object.band->kind == VnBand::header && vantile.headers.size() > 1) return *std::find_if(columns.begin(), columns.end() - 1, overlaps);

  // Any other object belongs to the last such column, or else to the first column. A column without width takes only objects without width.
  return *std::find_if(columns.rbegin(), columns.rend() - 1,
                       [&](const GridColumn& column) { return overlaps(column) && (halfWidth > 0) == (column.width > 0); });
}

// A column that would cross the edge of a sheet moves to the next sheet. `sheetWidth` is 0 if there are no sheets.
void placeSideBySide(std::vector<GridColumn>& columns, int gap, int sheetWidth) {
  int x = gap;
  int sheetRight = sheetWidth;
  for (GridColumn& column : columns) {
    if (column.isHidden) continue;
    if (sheetWidth > 0 && &column != &columns.front() && x + column.width > sheetRight) {
      x = sheetRight + gap;
      sheetRight += sheetWidth;
    }
    column.left = std::min(x, Scale::maxPixels);
    if (column.width <= 0) continue;

    x = column.left + column.width + gap;
    while (sheetWidth > 0 && column.left + column.width > sheetRight) sheetRight += sheetWidth;
  }
}

}  // namespace

bool isGrid(const VnInstance& vantile) { return vantile.processing == gridStyle || vantile.processing == crosstabStyle; }

bool movesWithGridColumn(const VnObject& object) {
  return object.type == VnObjectType::column || object.type == VnObjectType::compute || object.type == VnObjectType::text ||
         object.type == VnObjectType::tableBlob;
}

int gapBetweenColumns(const Scale& scale) {
  constexpr int gapOnScreen = 2;
  return scale.printing ? gapOnScreen * scale.deviceDpiX / scale.screenDpiX : gapOnScreen;
}

std::vector<GridColumn> gridColumnsOf(const VnInstance& vantile, const Target& target) {
  if (!isGrid(vantile)) return {};
  std::vector<GridColumn> columns = definedColumns(vantile, target.scale);
  if (columns.empty()) return {};

  for (const VnBand* band : vantile.bands()) {
    for (const auto& object : band->objects) {
      if (object->type != VnObjectType::crosstab) columnContaining(*object, columns, vantile, target.scale).members.push_back(object.get());
    }
  }

  placeSideBySide(columns, gapBetweenColumns(target.scale), target.hasSheets() ? target.page.cx : 0);
  return columns;
}

}  // namespace vn
