#include "vantile/render/coveredcolumns.h"

#include <algorithm>

#include "vantile/record/gridtable.h"
#include "vantile/render/strips.h"

namespace vn {

namespace {

// What stands in the background or the foreground belongs to the page, except for the shapes behind the texts of other bands.
bool followsColumns(const VnObject& object) {
  const bool isInLayer = object.band->kind == VnBand::background || object.band->kind == VnBand::foreground;
  return isShape(object) || (!isInLayer && !movesWithGridColumn(object));
}

// A frame around a column may reach over the gap beside it.
int overlapOfFrames(Scale scale) {
  constexpr int screenPixels = 2 * gridColumnGap;
  scale.units = pixelUnits;
  return scale.toPixelsX(screenPixels);
}

}  // namespace

CoveredColumns::CoveredColumns(std::span<const GridColumn> columns, const Target& target)
    : start_(target.start.x), sheetWidth_(target.hasSheets() ? target.page.cx : 0), overlapOfNeighbours_(overlapOfFrames(target.scale)) {
  for (const GridColumn& column : columns) {
    if (!column.takesUpSpace()) continue;
    const int left = target.scale.toPixelsX(column.object->x.integer());
    columns_.push_back({.defined = {left, left + column.width - column.addedWidth}, .placed = {column.left, column.right()}});
  }
}

// A point in a column that has another width on this target keeps its share of it.
int CoveredColumns::Column::toPlaced(int x) const {
  if (x <= defined.left) return x - defined.left + placed.left;
  if (x >= defined.right) return x - defined.right + placed.right;
  return placed.left + int(long(x - defined.left) * placed.width() / defined.width());
}

CoveredColumns::Range CoveredColumns::columnsUnder(Span shape) const {
  const int overlap = std::min(overlapOfNeighbours_, shape.width() / 2);
  const int left = shape.left + overlap;
  const int right = std::max(shape.right - overlap, left + 1);
  const auto behind = std::ranges::partition_point(columns_, [&](const Column& column) { return column.defined.left < right; });
  const auto first = std::ranges::partition_point(columns_, [&](const Column& column) { return column.defined.right <= left; });

  // What stands between two columns follows the one before it.
  const std::size_t last = std::size_t(std::max(behind - columns_.begin(), std::ptrdiff_t(1))) - 1;
  return {std::min(std::size_t(first - columns_.begin()), last), last};
}

// Returns the first column that the object covers to a great part, or else the one below its middle.
std::size_t CoveredColumns::columnOf(Span object) const {
  const auto isCovered = [&](const Column& column) {
    const int overlap = std::min(object.right, column.defined.right) - std::max(object.left, column.defined.left);
    return 2 * overlap > std::min(object.width(), column.defined.width());
  };
  const auto covered = std::ranges::find_if(columns_, isCovered);
  if (covered != columns_.end()) return std::size_t(covered - columns_.begin());

  const int middle = object.left + object.width() / 2;
  return columnsUnder({middle, middle}).first;
}

// A frame may reach over the edges of its column, and a rule may stand beside it. At the edge of a sheet they do not leave the sheet.
Span CoveredColumns::onSheetsOf(Range columns, Span shape) const {
  if (sheetWidth_ <= 0) return shape;

  const int sheetsLeft = sheetAt(columns_[columns.first].placed.left) * sheetWidth_ - start_;
  const int columnsRight = columns_[columns.last].placed.right;
  const bool goesOnBehindGrid = columns.last + 1 == columns_.size() && shape.right - columnsRight > overlapOfNeighbours_;
  const int lastSheet = sheetAt((goesOnBehindGrid ? shape.right : columnsRight) - 1);
  const int sheetsRight = (lastSheet + 1) * sheetWidth_ - start_;

  const int smallestWidth = std::min({shape.width(), overlapOfNeighbours_, sheetWidth_});
  const int left = std::clamp(shape.left, sheetsLeft, sheetsRight - smallestWidth);
  return {left, std::clamp(shape.right, left + smallestWidth, sheetsRight)};
}

std::vector<Span> CoveredColumns::placesOfShape(Span defined) const {
  const Range columns = columnsUnder(defined);
  const auto [first, last] = columns;
  const auto [left, right] = onSheetsOf(columns, {columns_[first].toPlaced(defined.left), columns_[last].toPlaced(defined.right)});

  // A shape that reaches beyond the first or the last column of the grid does so on each sheet.
  const int beforeGrid = std::max(columns_.front().placed.left - left, 0);
  const int behindGrid = std::max(right - columns_.back().placed.right, 0);
  std::vector<Span> places{{left, right}};
  for (std::size_t index = first + 1; index <= last; index++) {
    const int end = columns_[index - 1].placed.right;
    const int next = columns_[index].placed.left;
    if (sheetAt(next) == sheetAt(end - 1)) continue;

    places.back().right = std::min(end + behindGrid, (sheetAt(end - 1) + 1) * sheetWidth_ - start_);
    places.push_back({std::max(next - beforeGrid, sheetAt(next) * sheetWidth_ - start_), right});
  }
  return places;
}

std::vector<Span> CoveredColumns::placesOf(const VnObject& object, Span defined) const {
  if (columns_.empty() || !followsColumns(object)) return {};
  if (isShape(object)) return placesOfShape(defined);

  const int left = columns_[columnOf(defined)].toPlaced(defined.left);
  return {{left, left + defined.width()}};
}

}  // namespace vn
