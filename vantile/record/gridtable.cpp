#include "vantile/record/gridtable.h"

#include <algorithm>
#include <iterator>
#include <memory>
#include <tuple>

#include "platform/draw/device.h"
#include "vantile/record/lengths.h"

namespace vn {

namespace {

constexpr int tabSequenceStep = 10;

bool showsValue(const VnObject& object) { return object.type == VnObjectType::column || object.type == VnObjectType::compute; }

bool definesGridColumn(const VnObject& object) { return object.band->kind == VnBand::detail && showsValue(object); }

// Buttons in the footer act on all columns. If they belonged to the column above them, a narrow column would cut or hide them.
bool canBeGridMember(const VnObject& object) {
  const VnBand* const band = object.band;
  if (!band || object.type == VnObjectType::crosstab) return false;
  const bool isFooterButton = band->kind == VnBand::footer && object.type == VnObjectType::button;
  return band->kind != VnBand::background && band->kind != VnBand::foreground && !isFooterButton;
}

bool isAlwaysHidden(const VnObject& object) { return object.visible && !object.visible->expression && object.visible.integer(1) == 0; }

// A heading in any header band but the last may span several columns.
bool isInUpperHeader(const VnInstance& vantile, const VnObject& object) {
  return object.band->kind == VnBand::header && object.band != vantile.headers.back().get();
}

bool isClosed(const VnObject& column) { return column.width.integer() <= 0; }

GridSpan gridSpanOf(const VnObject& object, const Scale& scale) {
  const auto* const line = cast<VnLine>(&object);
  if (!line) return {scale.toPixelsX(object.x.integer()), std::max(scale.toPixelsX(object.width.integer()), 0)};

  const int left = scale.toPixelsX(std::min(line->x1.integer(), line->x2.integer()));
  return {left, scale.toPixelsX(std::max(line->x1.integer(), line->x2.integer())) - left};
}

// Returns the index of a column with exactly the extent of the object. Neighbours that are closed all have the same extent, and take turns.
std::optional<std::size_t> columnMatching(const VnObject& object, std::span<const GridTable::Entry> entries, const Scale& scale) {
  const auto membersInBand = [&](std::size_t index) { return std::ranges::count(entries[index].members, object.band, &VnObject::band); };
  const GridSpan span = gridSpanOf(object, scale);

  std::optional<std::size_t> best;
  for (std::size_t index = 0; index < entries.size(); index++) {
    if (gridSpanOf(*entries[index].column, scale) == span && (!best || membersInBand(index) < membersInBand(*best))) best = index;
  }
  return best;
}

// Returns the index of a column that overlaps the left half of an object. `columns` must not be empty.
std::size_t columnContaining(const GridSpan& object, const std::vector<GridSpan>& columns, bool maySpanColumns) {
  const int halfWidth = object.width / 2;
  const auto overlaps = [&](const GridSpan& column) {
    return column.left <= object.left + halfWidth && column.left + column.width >= object.left;
  };

  // A heading that spans columns belongs to the first of them, or else to the last column.
  if (maySpanColumns) return std::size_t(std::find_if(columns.begin(), columns.end() - 1, overlaps) - columns.begin());

  // Any other object belongs to the last such column, or else to the first column. A column without width takes only objects without width.
  const auto fits = [&](const GridSpan& column) { return overlaps(column) && (halfWidth > 0) == (column.width > 0); };
  return std::size_t(columns.rend() - 1 - std::find_if(columns.rbegin(), columns.rend() - 1, fits));
}

// An attribute that has this constant already is left as it was written.
void makeConstant(VnAttr& attribute, int units) {
  if (!attribute || attribute->expression || attribute.integer() != units) setLength(attribute, units, OldExpression::drop);
}

// Lengths stay far enough from the limits of an int for sums of them not to overflow.
int limitedLength(long units) {
  constexpr long maxLength = 1 << 29;
  return int(std::clamp(units, -maxLength, maxLength));
}

void addToLength(VnAttr& attribute, long delta) { makeConstant(attribute, limitedLength(attribute.integer() + delta)); }

void shiftGridMember(VnObject& object, long delta) {
  auto* const line = cast<VnLine>(&object);
  if (!line) return addToLength(object.x, delta);

  addToLength(line->x1, delta);
  addToLength(line->x2, delta);
}

}  // namespace

GridTable::GridTable(VnInstance& vantile) : vantile_(vantile), scale_(gridScaleOf(vantile)) {}

std::optional<std::size_t> GridTable::indexOf(const VnObject* column) const {
  const auto entry = std::ranges::find(entries_, column, &Entry::column);
  return entry == entries_.end() ? std::nullopt : std::optional(std::size_t(entry - entries_.begin()));
}

// Only columns and computed fields are watched. A heading can be moved and widened freely until the next placement.
bool GridTable::isUpToDate(const VnObject& object) const {
  const auto found = placed_.find(&object);
  if (found == placed_.end()) return false;

  const Placed& placed = found->second;
  return !showsValue(object) || (object.x == placed.x && object.width == placed.width && object.visible == placed.visible);
}

bool GridTable::update() {
  std::vector<VnObject*> changed;
  forEachObject(vantile_, [&](VnObject& object) {
    if (canBeGridMember(object) && !isUpToDate(object)) changed.push_back(&object);
  });
  if (changed.empty() && !hasLostObject_) return false;

  std::vector<VnObject*> unassigned;
  for (VnObject* object : changed) {
    // A total that has been moved may now lie under another column.
    const auto placed = placed_.find(object);
    if (placed != placed_.end() && !definesGridColumn(*object) && object->x.integer() != placed->second.x.integer()) remove(*object);
    if (placed_.contains(object)) continue;

    if (definesGridColumn(*object)) {
      entries_.push_back({object, {object}});
    } else {
      unassigned.push_back(object);
    }
  }

  sortByX();
  assignMembers(unassigned);
  place();
  return true;
}

void GridTable::remove(const VnObject& object) {
  for (auto& [member, placed] : placed_) {
    if (placed.objectsOverClosed) std::erase(*placed.objectsOverClosed, &object);
    if (placed.draggedApart && std::ranges::count(placed.draggedApart->columns, &object) > 0) placed.draggedApart.reset();
  }

  const auto release = [&](VnObject* member) {
    followVisibility(*member, *member);
    placed_.erase(member);
    hasLostObject_ = true;
  };

  if (const auto index = indexOf(&object)) {
    std::ranges::for_each(entries_[*index].members, release);
    entries_.erase(entries_.begin() + std::ptrdiff_t(*index));
    if (*index < visibleCount_) visibleCount_--;
    return;
  }

  for (Entry& entry : entries_) {
    const auto member = std::ranges::find(entry.members, &object);
    if (member == entry.members.end()) continue;
    release(*member);
    entry.members.erase(member);
  }
}

// A column without width starts where the next one does, and comes before it. A column that is opened again keeps its place among those.
void GridTable::sortByX() {
  std::ranges::stable_sort(entries_, {}, [&](const Entry& entry) {
    const VnObject& column = *entry.column;
    const auto placed = placed_.find(&column);
    const int placedWidth = placed == placed_.end() ? column.width.integer() : placed->second.width.integer();
    return std::tuple(isAlwaysHidden(column), column.x.integer(), placedWidth > 0);
  });
  visibleCount_ = std::size_t(std::ranges::count_if(entries_, [](const Entry& entry) { return !isAlwaysHidden(*entry.column); }));
}

void GridTable::assignMembers(std::span<VnObject* const> objects) {
  if (entries_.empty()) return;

  std::vector<GridSpan> columns;
  for (const Entry& entry : entries_) columns.push_back(gridSpanOf(*entry.column, scale_));

  for (VnObject* object : objects) {
    const bool maySpanColumns = object->band->kind == VnBand::header && vantile_.headers.size() > 1;
    const std::optional<std::size_t> match = columnMatching(*object, entries_, scale_);
    entries_[match ? *match : columnContaining(gridSpanOf(*object, scale_), columns, maySpanColumns)].members.push_back(object);
  }

  // A bar over several columns stays in sight when one of them is hidden.
  const auto findVisibleColumnUnder = [&](const VnObject& bar) {
    std::size_t index = 0;
    while (index < visibleCount_ && !standsOver(bar, index)) index++;
    return index;
  };
  for (Entry& hidden : std::span(entries_).subspan(visibleCount_)) {
    std::erase_if(hidden.members, [&](VnObject* member) {
      if (!isShape(*member) || isAlwaysHidden(*member)) return false;

      const std::size_t other = findVisibleColumnUnder(*member);
      if (other == visibleCount_) return false;
      entries_[other].members.push_back(member);
      return true;
    });
  }
}

bool GridTable::move(std::size_t from, std::size_t before) {
  if (before == from || before == from + 1) return false;
  const auto followers = objectsThatFollow();

  // A heading is a member of the first column below it, which can be another one after the move. Crosstabs place their own headings.
  const std::size_t to = from < before ? before - 1 : before;
  const std::size_t first = std::min(from, to);
  std::vector<VnObject*> staying;
  const auto stays = [&](const VnObject* member) { return vantile_.processing == gridStyle && standsOver(*member, std::max(from, to)); };
  std::vector<VnObject*>& members = entries_[first].members;
  std::ranges::copy_if(members, std::back_inserter(staying), stays);
  std::erase_if(members, stays);

  const auto at = [&](std::size_t index) { return entries_.begin() + std::ptrdiff_t(index); };
  if (from < before) {
    std::rotate(at(from), at(from + 1), at(before));
  } else {
    std::rotate(at(before), at(from), at(from + 1));
  }
  entries_[first].members.insert(entries_[first].members.end(), staying.begin(), staying.end());
  place();

  for (const auto& [object, covered] : followers) follow(*object, covered);
  return true;
}

std::vector<const VnObject*> GridTable::openColumnsUnder(const VnObject& object) const {
  std::vector<const VnObject*> columns;
  for (std::size_t index = 0; index < visibleCount_; index++)
    if (!isClosed(*entries_[index].column) && standsOver(object, index)) columns.push_back(entries_[index].column);
  return columns;
}

// Returns the members that do not take the place of their column, with the columns that they cover. Whatever covers none follows its own.
std::vector<std::pair<VnObject*, GridTable::Covered>> GridTable::objectsThatFollow() const {
  std::vector<std::pair<VnObject*, Covered>> objects;
  for (const Entry& entry : entries_) {
    for (VnObject* member : entry.members) {
      if (movesWithGridColumn(*member)) continue;
      if (const auto& known = placed_.at(member).draggedApart) {
        objects.emplace_back(member, *known);
        continue;
      }

      std::vector<const VnObject*> columns = openColumnsUnder(*member);
      if (columns.empty()) columns.push_back(entry.column);
      const int distance = gridSpanOf(*member).left - columns.front()->x.integer();
      objects.emplace_back(member, Covered{std::move(columns), distance});
    }
  }
  return objects;
}

// Moves an object to the columns that it covers. If they no longer stand side by side, it stays where it is, except in an upper header
// band, where it follows the first of them as their heading does.
void GridTable::follow(VnObject& object, const Covered& covered) {
  const auto isCovered = [&](const Entry& entry) { return std::ranges::count(covered.columns, entry.column) > 0; };
  const auto isOther = [&](const Entry& entry) { return !isClosed(*entry.column) && !isCovered(entry); };
  const auto first = std::ranges::find_if(entries_, isCovered);
  const bool areTogether = std::count_if(first, std::find_if(first, entries_.end(), isOther), isCovered) == std::ssize(covered.columns);

  if (areTogether || isInUpperHeader(vantile_, object)) {
    const VnObject& column = areTogether ? *first->column : *covered.columns.front();
    const long shift = long(column.x.integer()) + covered.distance - gridSpanOf(object).left;
    if (shift != 0) shiftGridMember(object, shift);
  }
  placed_[&object].draggedApart = areTogether ? std::nullopt : std::optional(covered);
  if (covered.columns.size() > 1) joinColumnUnder(object);
}

// After a move, a bar may have left the column of which it was a member, and would get wider with it.
void GridTable::joinColumnUnder(VnObject& bar) {
  const std::vector<const VnObject*> columns = openColumnsUnder(bar);
  if (columns.empty()) return;

  for (Entry& entry : entries_) std::erase(entry.members, &bar);
  entries_[*indexOf(columns.front())].members.push_back(&bar);
}

void GridTable::resize(std::size_t index, int width) {
  const int oldWidth = entries_[index].column->width.integer();
  const int delta = limitedLength(long(width) - oldWidth);

  // The end of a heading or a bar over several columns moves by whole pixels, as the later columns do.
  const auto inWholePixels = [&](int units) { return scale_.toUnitsX(scale_.toPixelsX(units)); };
  const std::vector<VnObject*> spanning = objectsOfOthersOver(index);

  // While the column is closed, its own bars over several columns can become members of another one.
  std::vector<VnObject*> overClosed = spanning;
  std::ranges::copy_if(entries_[index].members, std::back_inserter(overClosed),
                       [&](const VnObject* member) { return isShape(*member) && openColumnsUnder(*member).size() > 1; });

  for (VnObject* object : spanning) widenGridMember(*object, inWholePixels(width) - inWholePixels(oldWidth));
  for (VnObject* member : entries_[index].members) widenGridMember(*member, delta);
  placed_[entries_[index].column].objectsOverClosed = std::move(overClosed);

  // The later columns shift by more than `delta` if this one opens or closes, because a closed column has no gap.
  std::vector<int> oldPositions;
  for (const Entry& entry : entries_) oldPositions.push_back(entry.column->x.integer());
  place();

  for (std::size_t later = index + 1; later < entries_.size(); later++) {
    const long shift = long(entries_[later].column->x.integer()) - oldPositions[later];
    for (VnObject* member : entries_[later].members)
      if (!movesWithGridColumn(*member) && std::ranges::count(spanning, member) == 0) shiftGridMember(*member, shift);
  }
}

// Returns whether a heading or a bar that can stand over several columns reaches over the column at `index`.
bool GridTable::standsOver(const VnObject& object, std::size_t index) const {
  if (!isUpperHeading(vantile_, object) && !isShape(object)) return false;

  const GridSpan span = gridSpanOf(object);
  const int middle = middleOfColumn(*entries_[index].column);
  return span.width > 0 && span.left <= middle && span.left + span.width >= middle;
}

// Returns the members of other columns that reach over the column at `index`. Over a closed column, the place of an object does not say
// whether it belongs to the next column only.
std::vector<VnObject*> GridTable::objectsOfOthersOver(std::size_t index) const {
  const VnObject& column = *entries_[index].column;
  const auto& known = placed_.at(&column).objectsOverClosed;
  const auto isOver = [&](VnObject* member) {
    if (known) return std::ranges::count(*known, member) > 0;
    if (!standsOver(*member, index) || !isClosed(column)) return standsOver(*member, index);

    const std::vector<const VnObject*> columns = openColumnsUnder(*member);
    return columns.size() != 1 || columns.front()->x.integer() < column.x.integer();
  };

  std::vector<VnObject*> objects;
  for (const Entry& entry : entries_) {
    if (&entry == &entries_[index]) continue;
    std::ranges::copy_if(entry.members, std::back_inserter(objects), isOver);
  }
  return objects;
}

void GridTable::place() {
  int x = gridColumnGap;
  for (const Entry& entry : entries_) {
    for (VnObject* member : entry.members) placeMember(*member, *entry.column, scale_.toUnitsX(x));

    const int width = gridSpanOf(*entry.column, scale_).width;
    if (width > 0) x = std::min(x + width + gridColumnGap, Scale::maxPixels);
  }
  renumberTabOrder();
  hasLostObject_ = false;
}

void GridTable::placeMember(VnObject& member, const VnObject& column, int x) {
  if (movesWithGridColumn(member)) {
    makeConstant(member.x, x);
    if (&member != &column && !isInUpperHeader(vantile_, member)) makeConstant(member.width, column.width.integer());
  }
  followVisibility(member, column);

  Placed& placed = placed_[&member];
  placed.x = member.x;
  placed.width = member.width;
  placed.visible = member.visible;
  if (!isClosed(column)) placed.objectsOverClosed.reset();
}

// Hides a member with its column, or gives it its own "visible" back. Passing the member as its own column always does the latter.
void GridTable::followVisibility(VnObject& member, const VnObject& column) {
  Placed& placed = placed_[&member];
  const bool isSetByApplication = member.visible != placed.visible;
  if (placed.ownVisible && !isSetByApplication) member.visible = *placed.ownVisible;
  placed.ownVisible.reset();
  if (&member == &column || !isAlwaysHidden(column)) return;

  // In a definition that was saved while the column was hidden, the members have the column's attribute and none of their own.
  placed.ownVisible = member.visible == column.visible ? IntAttr() : member.visible;
  member.visible = column.visible;
}

// The tab order of a grid with a right-to-left column is left to its author.
void GridTable::renumberTabOrder() {
  const auto isRightToLeft = [](const Entry& entry) { return entry.column->type == VnObjectType::column && entry.column->rightToLeft; };
  if (std::ranges::any_of(entries_, isRightToLeft)) return;

  int sequence = 0;
  for (const Entry& entry : entries_) {
    auto* const column = cast<VnColumnObject>(entry.column);
    if (column && column->tabSequence != 0) column->tabSequence = sequence += tabSequenceStep;
  }
}

GridSpan gridSpanOf(const VnObject& object) { return gridSpanOf(object, {.units = pixelUnits}); }

void widenGridMember(VnObject& object, long delta) {
  if (auto* const line = cast<VnLine>(&object)) {
    if (line->x1.integer() < line->x2.integer())
      return addToLength(line->x2, std::max<long>(delta, long(line->x1.integer()) - line->x2.integer()));
    if (line->x2.integer() < line->x1.integer())
      return addToLength(line->x1, std::max<long>(delta, long(line->x2.integer()) - line->x1.integer()));
    return;
  }
  addToLength(object.width, std::max<long>(delta, -long(object.width.integer())));
}

Scale gridScaleOf(const VnInstance& vantile) {
  const platform::Device& screen = platform::screenDevice();
  return {.units = vantile.units, .screenDpiX = screen.logPixelsX, .screenDpiY = screen.logPixelsY};
}

bool isGrid(const VnInstance& vantile) { return vantile.processing == gridStyle || vantile.processing == crosstabStyle; }

GridTable* gridTableOf(const VnInstance& vantile) { return vantile.state.find<GridTable>(); }

bool updateGridTable(VnInstance& vantile) {
  if (!isGrid(vantile)) return false;

  if (!gridTableOf(vantile)) vantile.state.set(std::make_shared<GridTable>(vantile));
  return gridTableOf(vantile)->update();
}

bool isUpperHeading(const VnInstance& vantile, const VnObject& object) {
  return object.type == VnObjectType::text && isGrid(vantile) && isInUpperHeader(vantile, object);
}

bool movesWithGridColumn(const VnObject& object) {
  return showsValue(object) || object.type == VnObjectType::text || object.type == VnObjectType::tableBlob;
}

}  // namespace vn
