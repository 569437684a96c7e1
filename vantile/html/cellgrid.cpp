#include "vantile/html/cellgrid.h"

#include <algorithm>
#include <cstddef>
#include <map>
#include <optional>
#include <set>
#include <tuple>
#include <utility>

namespace vn::html {

namespace {

// ---- Moving objects apart ----

// The left or right edge of an object.
struct Edge {
  int x;
  bool isLeft;
  int top;
  std::size_t object;

  // Where one object ends and the next begins, the end comes first, so that they do not overlap.
  auto operator<=>(const Edge&) const = default;
};

bool overlapsVertically(const Rect& a, const Rect& b) { return a.top < b.bottom && b.top < a.bottom; }

// Returns which quarter of `length` a position is in, from 0 to 3.
int quarterOf(int position, int length) { return position * 4 / length; }

// Sweeps over the edges from left to right. Where two objects overlap, one of them moves or is taken out, and the sweep goes on at the
// place that this has changed.
class OverlapResolver {
 public:
  explicit OverlapResolver(PlacedObjects& objects);
  void resolveAll();

 private:
  // Objects move to the right or downwards, which need not come to an end. After so many moves they only move right, which does.
  static constexpr int maxMovesInBothDirections = 1000000;

  Rect& rectOf(std::size_t object) { return objects_[object].rect; }
  Edge leftEdgeOf(std::size_t object) { return {rectOf(object).left, true, rectOf(object).top, object}; }
  Edge rightEdgeOf(std::size_t object) { return {rectOf(object).right, false, rectOf(object).top, object}; }
  void insertEdges(std::size_t object);
  void removeEdges(std::size_t object);

  std::optional<std::size_t> findOverlapping(std::size_t object);
  void resolve(std::size_t first, std::size_t second);
  bool movesDown(const Rect& first, const Rect& second) const;
  void returnTo(const Edge& edge);

  PlacedObjects& objects_;

  // Hidden objects, and those inside another one, do not take part.
  std::set<Edge> edges_;

  // The edge that the sweep has reached.
  std::set<Edge>::const_iterator position_;

  // The objects whose left edge has been passed, but not their right edge.
  std::vector<std::size_t> open_;
  int moveCount_ = 0;
};

OverlapResolver::OverlapResolver(PlacedObjects& objects) : objects_(objects) {
  for (std::size_t object = 0; object < objects.size(); object++)
    if (!objects[object].isHidden) insertEdges(object);
}

void OverlapResolver::insertEdges(std::size_t object) { edges_.insert({leftEdgeOf(object), rightEdgeOf(object)}); }

void OverlapResolver::removeEdges(std::size_t object) {
  edges_.erase(leftEdgeOf(object));
  edges_.erase(rightEdgeOf(object));
}

void OverlapResolver::returnTo(const Edge& edge) {
  position_ = edges_.lower_bound(edge);
  open_.clear();
  for (auto passed = edges_.cbegin(); passed != position_; ++passed)
    if (passed->isLeft && rightEdgeOf(passed->object) >= edge) open_.push_back(passed->object);
}

// Of several candidates, this returns the one that a binary tree finds if it is ordered by top and filled in the given order.
std::optional<std::size_t> OverlapResolver::findOverlapping(std::size_t object) {
  const Rect& rect = rectOf(object);
  const auto overlaps = [&](std::size_t other) { return overlapsVertically(rectOf(other), rect); };
  const auto found = std::ranges::find_if(open_, overlaps);
  if (found == open_.end()) return std::nullopt;
  if (std::find_if(found + 1, open_.end(), overlaps) == open_.end()) return *found;

  std::vector<std::size_t> subtree = open_;
  while (!overlaps(subtree.front())) {
    const int top = rectOf(subtree.front()).top;
    const auto isLeft = [&](std::size_t other) { return rectOf(other).top < top; };
    const bool goesLeft =
        std::ranges::any_of(subtree, [&](std::size_t other) { return isLeft(other) && rectOf(other).bottom >= rect.top; });
    subtree.erase(subtree.begin());
    std::erase_if(subtree, [&](std::size_t other) { return isLeft(other) != goesLeft; });
    if (subtree.empty()) return *found;
  }
  return subtree.front();
}

// `first` begins at or before the left edge of `second`. The direction depends on which quarters of `first` the other one reaches.
bool OverlapResolver::movesDown(const Rect& first, const Rect& second) const {
  constexpr const char* directionsFromBelow[] = {"RRRR", "DRRR", "DDRR", "DDDR"};
  constexpr const char* directionsFromAbove[] = {"DDDR", "DDRR", "RRRR", "RRRR"};

  const bool beginsBelow = second.top >= first.top;
  const bool reachesAcross = !beginsBelow && second.bottom >= first.bottom;
  if (reachesAcross || moveCount_ > maxMovesInBothDirections) return false;

  const int edge = beginsBelow ? second.top : second.bottom;
  const int column = first.right - second.left == 1 ? 3 : quarterOf(second.left - first.left, first.right - first.left);
  const int row = edge - first.top == 1 ? 0 : first.bottom - edge == 1 ? 3 : quarterOf(edge - first.top, first.bottom - first.top);
  return (beginsBelow ? directionsFromBelow : directionsFromAbove)[row][column] == 'D';
}

// Takes one of two overlapping objects out if it is inside the other one, and otherwise moves one of them.
void OverlapResolver::resolve(std::size_t first, std::size_t second) {
  const Rect a = rectOf(first);
  const Rect b = rectOf(second);
  const Rect& preciseA = objects_[first].preciseRect;
  const Rect& preciseB = objects_[second].preciseRect;
  const bool isNested = contains(preciseA, preciseB) || contains(preciseB, preciseA);
  const bool goesDown = !isNested && movesDown(a, b);
  const bool changesFirst = isNested ? a.left == b.left && a.right < b.right : goesDown && b.top < a.top;

  const std::size_t changed = changesFirst ? first : second;
  const Edge oldEdge = leftEdgeOf(changed);
  removeEdges(changed);
  if (!isNested) {
    const int right = goesDown ? 0 : a.right - b.left;
    const int down = !goesDown ? 0 : changesFirst ? b.bottom - a.top : a.bottom - b.top;
    rectOf(changed) = rectOf(changed).offsetRect(right, down);
    insertEdges(changed);
  }
  moveCount_++;

  // What is open does not depend on the second object.
  if (changesFirst)
    returnTo(oldEdge);
  else
    position_ = edges_.lower_bound(oldEdge);
}

void OverlapResolver::resolveAll() {
  position_ = edges_.cbegin();
  while (position_ != edges_.cend()) {
    const Edge edge = *position_;
    if (const auto other = edge.isLeft ? findOverlapping(edge.object) : std::nullopt) {
      resolve(*other, edge.object);
      continue;
    }

    if (edge.isLeft)
      open_.push_back(edge.object);
    else
      std::erase(open_, edge.object);
    ++position_;
  }
}

// ---- Tables ----

// Returns the index of the column or row that begins at `position`.
int indexAt(const std::vector<int>& borders, int position) { return int(std::ranges::lower_bound(borders, position) - borders.begin()); }

void sortBorders(std::vector<int>& borders) {
  std::ranges::sort(borders);
  borders.erase(std::ranges::unique(borders).begin(), borders.end());
}

// ---- Text ----

// Whether the middle of the shorter range lies within the longer one.
bool shareMiddle(int beginA, int endA, int beginB, int endB) {
  if (endA - beginA < endB - beginB) return shareMiddle(beginB, endB, beginA, endA);
  return 2 * beginA <= beginB + endB && beginB + endB <= 2 * endA;
}

bool areOnOneLine(const PlacedObject& a, const PlacedObject& b) {
  return shareMiddle(a.preciseRect.top, a.preciseRect.bottom, b.preciseRect.top, b.preciseRect.bottom);
}

bool areSideBySide(const PlacedObject& a, const PlacedObject& b) {
  return areOnOneLine(a, b) && !shareMiddle(a.preciseRect.left, a.preciseRect.right, b.preciseRect.left, b.preciseRect.right);
}

// An object that needs a column of text.
struct TextObject {
  PlacedObject* placed;
  const PlacedObjects* band;
};

struct TextColumn {
  int begin;
  int end;
  std::vector<TextObject> objects;

  bool hasObjectBeside(const TextObject& object) const {
    return std::ranges::any_of(
        objects, [&](const TextObject& other) { return other.band == object.band && areSideBySide(*other.placed, *object.placed); });
  }
};

void placeInTextColumn(std::vector<TextColumn>& columns, const TextObject& object, bool mayWidenColumn) {
  const Rect& rect = object.placed->rect;
  const int doubledMiddle = rect.left + rect.right;
  for (auto column = columns.begin(); column != columns.end(); ++column) {
    const bool beginsBefore = rect.left < column->begin;
    const bool endsNear = doubledMiddle <= 2 * column->end;
    const bool isNear = beginsBefore ? doubledMiddle >= 2 * column->begin : endsNear || rect.left == column->begin;
    const bool joins = isNear && !column->hasObjectBeside(object);
    if (!joins && !beginsBefore) continue;

    if (!joins) column = columns.insert(column, TextColumn{rect.left, column->begin, {}});
    const bool widens = joins && !beginsBefore && endsNear && mayWidenColumn;
    if (widens) column->end = std::max(column->end, column->begin + rect.width());
    column->objects.push_back(object);
    return;
  }
  columns.push_back({rect.left, rect.right, {object}});
}

void numberTextColumns(const std::vector<TextColumn>& columns) {
  for (std::size_t index = 0; index < columns.size(); index++) {
    for (const TextObject& object : columns[index].objects) {
      object.placed->firstColumn = int(index);
      object.placed->endColumn = int(index) + 1;
    }
  }
}

std::vector<TextObject> sortedByLeft(std::span<PlacedObjects> bands) {
  std::vector<TextObject> objects;
  for (PlacedObjects& band : bands)
    for (PlacedObject& object : band)
      if (!object.isHidden) objects.push_back({&object, &band});
  std::ranges::stable_sort(objects, {}, [](const TextObject& object) {
    const Rect& rect = object.placed->rect;
    return std::tuple(rect.left, rect.right, rect.top);
  });
  return objects;
}

struct TextLine {
  int top;
  int bottom;
  std::vector<const PlacedObject*> objects;
};

// How much two objects must have in common to share a line of text.
enum class LineRule {
  // The middle of the object lies above the lower end of the line, or both begin at the same height.
  nearLine,

  // The object is beside all others in the line.
  besideAll
};

bool fitsInLine(const PlacedObject& object, const TextLine& line, LineRule rule) {
  if (rule == LineRule::besideAll)
    return std::ranges::all_of(line.objects, [&](const PlacedObject* other) { return areOnOneLine(object, *other); });
  return object.rect.top + object.rect.height() / 2 <= line.bottom || object.rect.top == line.top;
}

std::vector<TextLine> makeTextLines(const PlacedObjects& objects, LineRule rule) {
  std::vector<const PlacedObject*> sorted;
  for (const PlacedObject& object : objects) sorted.push_back(&object);
  std::ranges::stable_sort(sorted, {},
                           [](const PlacedObject* object) { return std::tuple(object->rect.top, object->rect.bottom, object->rect.left); });

  std::vector<TextLine> lines;
  for (const PlacedObject* object : sorted) {
    const Rect& rect = object->rect;
    const auto line = std::ranges::find_if(lines, [&](const TextLine& candidate) { return fitsInLine(*object, candidate, rule); });
    if (line == lines.end()) {
      lines.push_back({rect.top, rect.bottom, {object}});
      continue;
    }
    if (rect.top + rect.height() / 2 <= line->bottom) line->bottom = std::max(line->bottom, line->top + rect.height());
    line->objects.push_back(object);
  }
  return lines;
}

// Whether some line has two objects in one column although one is below the other.
bool losesObject(const std::vector<TextLine>& lines) {
  const auto isLost = [](const PlacedObject* object, const PlacedObject* other) {
    return !object->isHidden && !other->isHidden && object->firstColumn == other->firstColumn && !areOnOneLine(*object, *other);
  };
  for (const TextLine& line : lines)
    for (const PlacedObject* object : line.objects)
      if (std::ranges::any_of(line.objects, [&](const PlacedObject* other) { return isLost(object, other); })) return true;
  return false;
}

// ---- Cells ----

// An object together with its rows in the grid.
struct GridPlace {
  const PlacedObject* object;
  int firstRow;
  int endRow;

  template <class Visitor>
  void forEachCell(Visitor visit) const {
    for (int row = firstRow; row < endRow; row++)
      for (int column = object->firstColumn; column < object->endColumn; column++) visit(row, column);
  }
};

CellGrid fillGrid(std::vector<GridPlace> places, int rowCount, int columnCount) {
  // Each object takes its cells from those before it, so the hidden ones come first.
  std::ranges::stable_partition(places, [](const GridPlace& place) { return place.object->isHidden; });

  std::vector<const GridPlace*> owners(std::size_t(rowCount) * std::size_t(columnCount));
  const auto ownerAt = [&](int row, int column) -> const GridPlace*& {
    return owners[std::size_t(row) * std::size_t(columnCount) + std::size_t(column)];
  };
  for (const GridPlace& place : places) {
    place.forEachCell([&](int row, int column) {
      if (const GridPlace* const previous = ownerAt(row, column)) previous->forEachCell([&](int r, int c) { ownerAt(r, c) = nullptr; });
    });
    place.forEachCell([&](int row, int column) { ownerAt(row, column) = &place; });
  }

  CellGrid grid;
  grid.resize(std::size_t(rowCount));
  for (std::vector<GridCell>& cells : grid) cells.resize(std::size_t(columnCount));
  for (int row = 0; row < rowCount; row++) {
    for (int column = 0; column < columnCount; column++) {
      const GridPlace* const owner = ownerAt(row, column);
      if (!owner) continue;
      GridCell& cell = grid[std::size_t(row)][std::size_t(column)];
      if (row == owner->firstRow && column == owner->object->firstColumn)
        cell = {owner->object, owner->object->endColumn - column, owner->endRow - row};
      else
        cell.isCovered = true;
    }
  }
  return grid;
}

}  // namespace

bool contains(const Rect& outer, const Rect& inner) {
  return outer.left <= inner.left && outer.top <= inner.top && outer.right >= inner.right && outer.bottom >= inner.bottom;
}

void moveApart(PlacedObjects& objects) { OverlapResolver(objects).resolveAll(); }

std::vector<int> makeTableColumns(std::span<PlacedObjects> bands) {
  std::vector<int> borders{0};
  for (const PlacedObjects& band : bands)
    for (const PlacedObject& object : band) borders.insert(borders.end(), {object.rect.left, object.rect.right});
  sortBorders(borders);

  for (PlacedObjects& band : bands) {
    for (PlacedObject& object : band) {
      object.firstColumn = indexAt(borders, object.rect.left);
      object.endColumn = indexAt(borders, object.rect.right);
    }
  }
  return borders;
}

int makeTextColumns(PlacedObjects& detail, std::span<PlacedObjects> otherBands) {
  std::vector<TextColumn> columns;
  for (const TextObject& object : sortedByLeft({&detail, 1})) placeInTextColumn(columns, object, /*mayWidenColumn=*/true);
  for (const TextObject& object : sortedByLeft(otherBands)) placeInTextColumn(columns, object, /*mayWidenColumn=*/false);
  numberTextColumns(columns);
  return int(columns.size());
}

CellGrid tableRows(const PlacedObjects& objects, int columnCount) {
  std::vector<int> borders{0};
  for (const PlacedObject& object : objects) borders.insert(borders.end(), {object.rect.top, object.rect.bottom});
  sortBorders(borders);

  std::vector<GridPlace> places;
  for (const PlacedObject& object : objects)
    places.push_back({&object, indexAt(borders, object.rect.top), indexAt(borders, object.rect.bottom)});

  CellGrid grid = fillGrid(std::move(places), int(borders.size()) - 1, columnCount);
  for (std::size_t row = 0; row < grid.size(); row++) {
    for (GridCell& cell : grid[row]) {
      cell.top = borders[row];
      cell.bottom = borders[row + std::size_t(cell.rows)];
    }
  }
  return grid;
}

CellGrid textLines(const PlacedObjects& objects, int columnCount) {
  std::vector<TextLine> lines = makeTextLines(objects, LineRule::nearLine);
  if (losesObject(lines)) lines = makeTextLines(objects, LineRule::besideAll);

  std::map<const PlacedObject*, int> lineOf;
  for (std::size_t index = 0; index < lines.size(); index++)
    for (const PlacedObject* object : lines[index].objects) lineOf[object] = int(index);
  std::vector<GridPlace> places;
  for (const PlacedObject& object : objects) places.push_back({&object, lineOf[&object], lineOf[&object] + 1});
  return fillGrid(std::move(places), int(lines.size()), columnCount);
}

}  // namespace vn::html
