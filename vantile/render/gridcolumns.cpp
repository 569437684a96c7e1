#include "vantile/render/gridcolumns.h"

namespace vn {

namespace {

bool isGrid(const VnInstance& vantile) {
  constexpr int grid = 1, crosstab = 4;
  return vantile.processing == grid || vantile.processing == crosstab;
}
bool isColumn(const VnObject& object) {
  return object.band->kind == VnBand::detail && (object.type == VnObjectType::column || object.type == VnObjectType::compute);
}
bool isHidden(const VnObject& object) { return object.visible && !object.visible->expression && object.visible.integer(1) == 0; }

class Table {
 public:
  Table(const VnInstance& vantile, const Scale& scale) : vantile_(vantile), scale_(scale) {
    for (const auto& object : vantile.detail.objects)
      if (isColumn(*object)) columns.push_back({object.get(), left(*object), width(*object), isHidden(*object)});
    std::stable_sort(columns.begin(), columns.end(), [](const GridColumn& a, const GridColumn& b) {
      return std::pair(a.isHidden, a.left) < std::pair(b.isHidden, b.left);
    });
    if (columns.empty()) return;
    for (const VnBand* band : vantile.bands())
      for (const auto& object : band->objects)
        if (object->type != VnObjectType::crosstab) columnOf(*object).members.push_back(object.get());
  }
  std::vector<GridColumn> columns{};

 private:
  int left(const VnObject& object) const { return scale_.toPixelsX(object.x.integer()); }
  int width(const VnObject& object) const { return scale_.toPixelsX(object.width.integer()); }
  GridColumn& columnOf(const VnObject& object) {
    const int x = left(object), half = std::max(width(object), 0) / 2;
    const auto begins = [&](const GridColumn& column) { return column.left <= x + half && column.left + column.width >= x; };
    if (isColumn(object))
      return *std::find_if(columns.begin(), columns.end(), [&](const GridColumn& column) { return column.object == &object; });
    if (object.band->kind == VnBand::header && vantile_.headers.size() > 1) {
      const auto found = std::find_if(columns.begin(), columns.end() - 1, begins);
      return *found;
    }
    const auto found = std::find_if(columns.rbegin(), columns.rend() - 1,
                                    [&](const GridColumn& column) { return begins(column) && (half > 0) == (column.width > 0); });
    return *found;
  }

  const VnInstance& vantile_;
  const Scale& scale_;
};

// A column stands whole on a page, unless it is wider.
void placeSideBySide(std::vector<GridColumn>& columns, int gap, int pageWidth) {
  int x = gap, pageEnd = pageWidth;
  for (GridColumn& column : columns) {
    if (column.isHidden) continue;
    if (pageWidth > 0 && &column != &columns.front() && x + column.width > pageEnd) {
      x = pageEnd + gap;
      pageEnd += pageWidth;
    }
    column.left = x;
    if (column.width <= 0) continue;
    x += column.width + gap;
    while (pageWidth > 0 && column.left + column.width > pageEnd) pageEnd += pageWidth;
  }
}

}  // namespace

int gapBetweenColumns(const Scale& scale) { return scale.printing ? 2 * scale.deviceDpiX / scale.screenDpiX : 2; }

std::vector<GridColumn> gridColumnsOf(const VnInstance& vantile, const Target& target) {
  if (!isGrid(vantile)) return {};
  std::vector<GridColumn> columns = Table(vantile, target.scale).columns;
  const bool hasPages = target.mode == Target::paper || target.mode == Target::preview;
  placeSideBySide(columns, gapBetweenColumns(target.scale), hasPages ? target.page.cx : 0);
  return columns;
}

int contentWidth(const VnInstance& vantile, const Target& target) {
  int width = 0;
  for (const GridColumn& column : gridColumnsOf(vantile, target))
    if (!column.isHidden) width = std::max(width, column.left + column.width);
  return width ? width : target.scale.toPixelsX(vantile.rightmostEdge);
}

}  // namespace vn
