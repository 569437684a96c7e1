#include "vantile/window/viewport/hittest.h"

#include <cstdlib>
#include <optional>

#include "platform/window/messages.h"
#include "platform/window/window.h"
#include "vantile/children/child.h"
#include "vantile/record/gridtable.h"
#include "vantile/render/layout/objectplacer.h"
#include "vantile/rows/database/retrieve.h"
#include "vantile/window/taborder.h"
#include "vantile/window/viewport/bandgeometry.h"
#include "vantile/window/viewport/contentarea.h"
#include "vantile/window/viewport/selectedcells.h"

namespace vn {

using namespace platform;

namespace {

// A line is too thin to be hit exactly, so any point near it counts.
bool isNearLine(const LineEnds& line, const Rect& bounds, Point point) {
  constexpr int minTargetSize = 8;
  constexpr int maxDistance = 8;

  // The bounds of a short, horizontal or vertical line are enlarged to make a target for the mouse.
  Rect target{bounds.left, bounds.top, bounds.right - 1, bounds.bottom - 1};
  target = target.inflateRect(target.width() == 0 ? 1 : 0, target.height() == 0 ? 1 : 0);
  target =
      target.inflateRect(target.width() < minTargetSize ? minTargetSize / 2 : 0, target.height() < minTargetSize ? minTargetSize / 2 : 0);
  if (!target.ptInRect(point)) return false;

  // The distance is measured horizontally and vertically, and the smaller of the two counts.
  const long dx = line.end.x == line.start.x ? 1 : line.end.x - line.start.x;
  const long dy = line.end.y == line.start.y ? 1 : line.end.y - line.start.y;
  const long pointX = point.x - line.start.x;
  const long pointY = point.y - line.start.y;
  return std::abs(pointY * dx / dy - pointX) <= maxDistance || std::abs(pointX * dy / dx - pointY) <= maxDistance;
}

bool isGroupBox(const VnObject& object) { return object.type == VnObjectType::groupBox; }
bool isSolidObject(const VnObject& object) { return !isGroupBox(object) && object.type != VnObjectType::crosstab; }

class HitTester {
 public:
  HitTester(VnInstance& vantile, const WindowGeometry& geometry, Point point) : vantile_(vantile), geometry_(geometry), point_(point) {}

  // Returns the last object of the band that satisfies `filter` and contains the point, or null. The search ends at a report that is not
  // ready.
  VnObject* lastObjectIn(const PlacedBand& placed, bool (*filter)(const VnObject&)) const {
    const auto& objects = placed.band->objects;
    for (auto object = objects.rbegin(); object != objects.rend(); ++object) {
      if (isUnreadyReport(**object, placed)) return nullptr;
      if (filter(**object) && contains(**object, placed)) return object->get();
    }
    return nullptr;
  }

  // A group box never hides the objects inside it.
  VnObject* topmostObjectIn(const PlacedBand& placed) const {
    VnObject* const object = lastObjectIn(placed, isSolidObject);
    return object ? object : lastObjectIn(placed, isGroupBox);
  }

  VnObject* topmostObjectInLayer(VnBand* layer) const { return layer ? topmostObjectIn(geometry_.page().layer(*layer)) : nullptr; }

  // In a grid a cell is as tall as its row. Where the mouse selects cells, the rim of a cell does not count.
  VnObject* gridCellIn(const PlacedBand& placed) const {
    const GridTable* const table = gridTableOf(vantile_);
    if (!table || placed.band != &vantile_.detail) return nullptr;

    const int rim = allowsSelectingCells(vantile_) ? 3 : 0;
    const Rect row = geometry_.toClient(placed.rect);
    if (point_.y < row.top + rim || point_.y > row.bottom - rim) return nullptr;
    for (const GridTable::Entry& entry : table->entries()) {
      const std::optional<Rect> rect = geometry_.objectRect(*entry.column, placed);
      if (rect && rect->width() > 0 && point_.x >= rect->left + rim && point_.x <= rect->right - rim) return entry.column;
    }
    return nullptr;
  }

  // A row that grows with one of its texts leaves space below the others, and an empty text may have no height at all. Returns the cell
  // that somebody can enter by a click into the space below it, or null.
  VnObject* enteredCellAbove(const PlacedBand& placed) const {
    if (placed.band != &vantile_.detail) return nullptr;

    VnObject* nearest = nullptr;
    int nearestBottom = 0;
    for (const auto& object : placed.band->objects) {
      const std::optional<Rect> rect = isSolidObject(*object) ? geometry_.objectRect(*object, placed) : std::nullopt;
      const bool isAbove = rect && rect->left <= point_.x && point_.x < rect->right && rect->bottom <= point_.y;
      if (!isAbove || (nearest && rect->bottom <= nearestBottom)) continue;

      nearest = object.get();
      nearestBottom = rect->bottom;
    }

    const auto* const column = cast<VnColumnObject>(nearest);
    const bool canBeLower = column && (column->heightAutosize || vantile_.detail.heightAutosize);
    return canBeLower && isTabStop(vantile_, *column) ? nearest : nullptr;
  }

 private:
  // Whether the object is a visible report whose definition could not be loaded, or whose rows are being retrieved through its window.
  bool isUnreadyReport(const VnObject& object, const PlacedBand& placed) const {
    if (object.type != VnObjectType::report) return false;

    VnInstance* const child = childOf(object);
    return (!child || retrievalOf(*child).isReceivingRows()) && geometry_.objectRect(object, placed);
  }

  bool contains(const VnObject& object, const PlacedBand& placed) const {
    const std::optional<Rect> rect = geometry_.objectRect(object, placed);
    if (!rect) return false;
    if (object.type == VnObjectType::line) return isNearLine(lineEndsOf(appearanceOf(vantile_, object, placed.row), *rect), *rect, point_);

    const int frame = object.resizeable ? getSystemMetrics(SM_CXFRAME) : 0;
    return rect->inflateRect(frame, frame).ptInRect(point_);
  }

  VnInstance& vantile_;
  const WindowGeometry& geometry_;
  const Point point_;
};

}  // namespace

bool isCellObject(const VnObject& object) { return object.type == VnObjectType::column || object.type == VnObjectType::tableBlob; }

HitResult hitTest(VnInstance& vantile, Point point) {
  const WindowGeometry geometry(vantile, paneAt(vantile, point));
  if (!geometry.page().viewport().deviceRect.ptInRect(geometry.toTarget(point)) || !contentArea(vantile).ptInRect(point)) return {};
  const HitTester tester(vantile, geometry, point);
  const std::optional<PlacedBand> placed = geometry.bandAt(point);

  HitResult hit;
  hit.topmostObject = tester.topmostObjectInLayer(vantile.foreground.get());
  if (!hit.topmostObject && placed) hit.topmostObject = tester.topmostObjectIn(*placed);
  if (!hit.topmostObject) hit.topmostObject = tester.topmostObjectInLayer(vantile.background.get());
  hit.object = hit.topmostObject;
  if (!placed) return hit;

  hit.band = placed->band;
  hit.row = placed->row;
  VnObject* cell = tester.lastObjectIn(*placed, isCellObject);
  const bool isFreeSpace = !hit.object || hit.object->band->kind == VnBand::background || isGroupBox(*hit.object);
  if (!cell && isFreeSpace) {
    cell = tester.gridCellIn(*placed);
    if (!cell) cell = tester.enteredCellAbove(*placed);
  }
  if (cell) {
    hit.object = cell;
    hit.row = dataRowOf(*cell, placed->row);
  }
  return hit;
}

}  // namespace vn
