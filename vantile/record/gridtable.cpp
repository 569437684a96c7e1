#include "vantile/record/gridtable.h"

#include <algorithm>
#include <iterator>
#include <memory>
#include <string_view>
#include <tuple>
#include <unordered_set>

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

// What differs between the parts of a shape.
constexpr std::string_view propertiesOfPart[] = {"name", "band", "x", "width", "x1", "x2"};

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

// A text cannot be divided, and stands over the widest run.
const ColumnRun& mainRun(const std::vector<ColumnRun>& runs, const VnObject& object) {
  if (isShape(object)) return runs.front();
  return *std::ranges::max_element(runs, {}, [](const ColumnRun& run) { return run.right - run.left; });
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
  const bool hasLostParts = updateSpread();
  std::vector<VnObject*> changed;
  forEachObject(vantile_, [&](VnObject& object) {
    if (canBeGridMember(object) && !isUpToDate(object) && &wholeOf(object) == &object) changed.push_back(&object);
  });
  if (changed.empty() && !hasLostObject_ && !hasLostParts) return false;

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
  placeWithSpread();
  return true;
}

void GridTable::placeWithSpread() {
  std::vector<Follower> followers;
  for (const Spread& spread : spread_) followers.push_back({spread.object, spread.covered, /*hasExtentOfColumns=*/true});
  placeWith(followers);
}

std::optional<GridTable::Arrangement> GridTable::arrangement() const {
  const auto isMoved = [&](const VnObject* member) {
    return !isShape(*member) && std::ranges::count(spread_, member, &Spread::object) == 0 && member->x != placed_.at(member).x;
  };
  if (std::ranges::any_of(entries_, [&](const Entry& entry) { return std::ranges::any_of(entry.members, isMoved); })) return std::nullopt;

  Arrangement result{.entries = entries_, .spread = spread_};
  for (const Entry& entry : entries_)
    if (placed_.at(entry.column).isClosedByProgram) result.closedByProgram.push_back(entry.column);
  return result;
}

bool GridTable::arrange(Arrangement arrangement) {
  if (!isArrangementOfTheseObjects(arrangement)) return false;

  entries_ = std::move(arrangement.entries);
  spread_ = std::move(arrangement.spread);
  for (Spread& spread : spread_) {
    spread.place = gridSpanOf(*spread.object);
    spread.covered.before = limitedLength(spread.covered.before);
    spread.covered.behind = limitedLength(spread.covered.behind);
    for (const VnObject* part : spread.parts) placed_.erase(part);
  }
  for (const VnObject* column : arrangement.closedByProgram) placed_.at(column).isClosedByProgram = true;

  sortByX();
  placeWithSpread();
  return true;
}

// The arrangement may come from a damaged file.
bool GridTable::isArrangementOfTheseObjects(const Arrangement& arrangement) const {
  using Objects = std::vector<const VnObject*>;
  const auto append = [](Objects& all, const auto& objects) { all.insert(all.end(), objects.begin(), objects.end()); };
  const auto sorted = [](Objects objects) {
    std::ranges::sort(objects);
    return objects;
  };
  const auto columnsOf = [&](const std::vector<Entry>& entries) {
    Objects columns;
    for (const Entry& entry : entries) columns.push_back(entry.column);
    return sorted(std::move(columns));
  };
  const auto membersOf = [&](const std::vector<Entry>& entries) {
    Objects members;
    for (const Entry& entry : entries) append(members, entry.members);
    return members;
  };

  // Each object has exactly one place.
  const Objects columns = columnsOf(entries_);
  const Objects members = sorted(membersOf(arrangement.entries));
  Objects placed = members;
  Objects spread;
  for (const Spread& each : arrangement.spread) {
    append(placed, each.parts);
    spread.push_back(each.object);
  }
  if (columnsOf(arrangement.entries) != columns || sorted(std::move(placed)) != sorted(membersOf(entries_))) return false;

  const auto areDistinctAndIn = [&](const Objects& all, const Objects& objects) {
    const Objects some = sorted(objects);
    return std::ranges::adjacent_find(some) == some.end() && std::ranges::includes(all, some);
  };
  const auto hasItsColumn = [](const Entry& entry) { return std::ranges::count(entry.members, entry.column) > 0; };
  const auto isPossible = [&](const Spread& each) {
    const auto canBePart = [&](const VnObject* part) {
      return isShape(*part) && part->type == each.object->type && part->band == each.object->band;
    };
    return canStandOverColumns(*each.object) && !each.covered.columns.empty() && areDistinctAndIn(columns, each.covered.columns) &&
           std::ranges::all_of(each.parts, canBePart);
  };
  return areDistinctAndIn(members, spread) && areDistinctAndIn(columns, arrangement.closedByProgram) &&
         std::ranges::all_of(arrangement.entries, hasItsColumn) && std::ranges::all_of(arrangement.spread, isPossible);
}

void GridTable::remove(const VnObject& object) {
  forgetSpread(object);
  for (Spread& spread : spread_) {
    std::erase(spread.covered.columns, &object);
    std::erase(spread.parts, &object);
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

  // A crosstab places the headings of its keys and the bars behind them itself.
  std::vector<Follower> objects = followers();
  std::erase_if(objects, [](const Follower& follower) { return follower.object->state.find<StandsOverKeys>(); });

  const auto at = [&](std::size_t index) { return entries_.begin() + std::ptrdiff_t(index); };
  if (from < before) {
    std::rotate(at(from), at(from + 1), at(before));
  } else {
    std::rotate(at(before), at(from), at(from + 1));
  }
  placeWith(objects);
  return true;
}

// The columns must have been placed, so that their middles are in order.
std::span<const GridTable::Entry> GridTable::entriesUnder(const VnObject& object) const {
  if (!canStandOverColumns(object)) return {};

  const GridSpan span = gridSpanOf(object);
  const std::span<const Entry> visible = std::span(entries_).first(visibleCount_);
  const auto first = std::ranges::partition_point(visible, [&](const Entry& entry) { return middleOfColumn(*entry.column) < span.left; });
  const auto end =
      std::partition_point(first, visible.end(), [&](const Entry& entry) { return middleOfColumn(*entry.column) <= span.right(); });
  return span.width > 0 ? std::span(first, end) : std::span<const Entry>();
}

std::vector<const VnObject*> GridTable::openColumnsUnder(const VnObject& object) const {
  // A frame may touch a very narrow column beside it.
  const int right = gridSpanOf(object).right();
  std::vector<const VnObject*> columns;
  for (const Entry& entry : entriesUnder(object))
    if (!isClosed(*entry.column) && entry.column->x.integer() < right) columns.push_back(entry.column);
  return columns;
}

// Returns the members that do not simply take the place of their column. Whatever covers no column follows its own.
std::vector<GridTable::Follower> GridTable::followers() const {
  std::unordered_set<const VnObject*> known;
  std::vector<Follower> result;
  for (const Spread& spread : spread_) {
    known.insert(spread.object);
    result.push_back({spread.object, spread.covered, /*hasExtentOfColumns=*/true});
  }

  for (const Entry& entry : entries_) {
    for (VnObject* member : entry.members) {
      const bool isHeading = isUpperHeading(vantile_, *member);
      if ((movesWithGridColumn(*member) && !isHeading) || known.contains(member)) continue;

      Covered covered = coveredBy(*member);
      const bool hasExtentOfColumns = covered.columns.size() > (isHeading ? 1 : 0);
      if (covered.columns.empty()) covered = {{entry.column}, entry.column->x.integer() - gridSpanOf(*member).left, 0};
      if (hasExtentOfColumns || !isHeading) result.push_back({member, std::move(covered), hasExtentOfColumns});
    }
  }
  return result;
}

// A shape covers the closed columns in a gap if it reaches over the whole gap.
GridTable::Covered GridTable::coveredBy(const VnObject& object) const {
  const std::vector<const VnObject*> open = openColumnsUnder(object);
  if (open.empty()) return {};

  const GridSpan span = gridSpanOf(object);
  const bool isText = movesWithGridColumn(object);
  const int before = isText ? 0 : open.front()->x.integer() - span.left;
  Covered covered{{}, before, span.right() - gridSpanOf(*open.back()).right()};
  const std::size_t first = placed_.at(open.front()).index;
  const std::size_t last = placed_.at(open.back()).index;
  const ClosedColumns closedBefore = closedBeside(first, Side::before);
  const ClosedColumns closedBehind = closedBeside(last, Side::behind);
  const std::size_t start = covered.before >= closedBefore.gap ? first - closedBefore.count : first;
  const std::size_t end = last + 1 + (covered.behind >= closedBehind.gap ? closedBehind.count : 0);
  const std::span<const Entry> under = entriesUnder(object);
  for (std::size_t index = first - closedBefore.count; index < last + 1 + closedBehind.count; index++) {
    const VnObject& column = *entries_[index].column;

    // A heading begins with its first open column, and a program that closes a column leaves the shapes where they are.
    const bool isClosedByProgram = placed_.at(&column).isClosedByProgram;
    const bool isKept = index < first ? open.size() > 1 && (isText || isClosedByProgram) : isClosedByProgram;
    const bool isReached = index >= start && index < end;
    if (isReached || (isKept && std::ranges::count(under, &column, &Entry::column) > 0)) covered.columns.push_back(&column);
  }
  return covered;
}

GridTable::ClosedColumns GridTable::closedBeside(std::size_t index, Side side) const {
  const auto isVisibleAndClosed = [&](std::size_t other) { return other < visibleCount_ && isClosed(*entries_[other].column); };
  const VnObject& column = *entries_[index].column;
  ClosedColumns closed;
  if (side == Side::behind) {
    while (isVisibleAndClosed(index + closed.count + 1)) closed.count++;
    if (closed.count > 0) closed.gap = entries_[index + 1].column->x.integer() - gridSpanOf(column).right();
  } else {
    while (closed.count < index && isVisibleAndClosed(index - closed.count - 1)) closed.count++;
    const std::size_t firstClosed = index - closed.count;
    closed.gap = column.x.integer() - (firstClosed > 0 ? gridSpanOf(*entries_[firstClosed - 1].column).right() : 0);
  }
  closed.gap = std::max(closed.gap, 1);
  return closed;
}

std::vector<ColumnRun> GridTable::runsOf(std::span<const VnObject* const> columns, bool areDividedByClosed) const {
  const auto isOther = [&](const Entry& entry) {
    return !isClosed(*entry.column) || (areDividedByClosed && std::ranges::count(columns, entry.column) == 0);
  };
  std::vector<std::size_t> indexes;
  for (const VnObject* column : columns) {
    const auto placed = placed_.find(column);
    if (placed != placed_.end() && placed->second.index < visibleCount_ && !isClosed(*column)) indexes.push_back(placed->second.index);
  }
  std::ranges::sort(indexes);

  std::vector<ColumnRun> runs;
  std::size_t behindLast = 0;
  for (const std::size_t index : indexes) {
    const VnObject& column = *entries_[index].column;
    const int right = limitedLength(long(column.x.integer()) + column.width.integer());
    const bool isApart =
        runs.empty() || std::any_of(entries_.begin() + std::ptrdiff_t(behindLast), entries_.begin() + std::ptrdiff_t(index), isOther);
    if (isApart) runs.push_back({&column, column.x.integer(), right});
    runs.back().right = right;
    behindLast = index + 1;
  }
  return runs;
}

// Places the columns, and then the objects that follow them.
void GridTable::placeWith(std::span<const Follower> followers) {
  place();

  // What covers columns is hidden with the first of them.
  bool hasChanged = false;
  for (const auto& [object, covered, hasExtentOfColumns] : followers) {
    const std::vector<ColumnRun> runs = hasExtentOfColumns ? runsOf(covered.columns) : std::vector<ColumnRun>();
    if (!runs.empty() && joinColumn(*mainRun(runs, *object).first, *object)) hasChanged = true;
  }
  if (hasChanged) place();
  for (const Follower& follower : followers) follow(follower);
}

// Returns false if the object is a member of the column already.
bool GridTable::joinColumn(const VnObject& column, VnObject& object) {
  std::vector<VnObject*>& members = entries_[placed_.at(&column).index].members;
  if (std::ranges::count(members, &object) > 0) return false;

  for (Entry& entry : entries_) std::erase(entry.members, &object);
  members.push_back(&object);
  return true;
}

// Returns the places of an object over its open columns, from left to right. A shape also has a place without width over each closed column
// that the others do not reach, so that a saved definition says what it covers.
std::vector<ColumnRun> GridTable::placesOver(const Covered& covered, bool isText) const {
  std::vector<ColumnRun> places = runsOf(covered.columns, /*areDividedByClosed=*/!isText);
  const bool areApart = places.size() > 1;
  const int gap = scale_.toUnitsX(gridColumnGap);
  const auto isCovered = [&](std::size_t index) { return std::ranges::count(covered.columns, entries_[index].column) > 0; };

  // A frame around the columns may reach into the gap beside them, but not over another column that follows there.
  std::unordered_set<const VnObject*> reached;
  const auto reachBeside = [&](std::size_t index, Side side, int frame) {
    const ClosedColumns closed = closedBeside(index, side);
    const auto neighbour = [&](std::size_t distance) { return side == Side::behind ? index + distance : index - distance; };
    if (areApart && frame < -2 * gap) frame = 0;
    if (areApart || neighbour(closed.count + 1) < visibleCount_) frame = std::min(frame, gap);
    if (closed.count == 0) return frame;

    std::size_t count = 0;
    while (count < closed.count && isCovered(neighbour(count + 1))) count++;
    if (count < closed.count) {
      // Two parts with only closed columns between them look like one.
      const std::size_t next = neighbour(closed.count + 1);
      return next < visibleCount_ && isCovered(next) ? closed.gap - 1 : std::min(frame, closed.gap - 1);
    }

    for (std::size_t distance = 1; distance <= count; distance++) reached.insert(entries_[neighbour(distance)].column);
    return std::max(frame, closed.gap);
  };
  for (ColumnRun& place : places) {
    const std::size_t first = placed_.at(place.first).index;
    std::size_t last = first;
    for (std::size_t index = first; index < visibleCount_ && entries_[index].column->x.integer() < place.right; index++) {
      if (!isClosed(*entries_[index].column)) last = index;
      reached.insert(entries_[index].column);
    }
    const int left = isText ? place.left : place.left - reachBeside(first, Side::before, covered.before);
    place = {place.first, left, place.right + reachBeside(last, Side::behind, covered.behind)};
  }

  const auto addClosed = [&](const VnObject& column) { places.push_back({&column, column.x.integer(), column.x.integer()}); };
  for (std::size_t index = 0; index < visibleCount_ && !isText; index++) {
    const VnObject& column = *entries_[index].column;
    if (isClosed(column) && isCovered(index) && !reached.contains(&column)) addClosed(column);
  }
  if (places.empty()) addClosed(*covered.columns.front());
  return places;
}

void GridTable::follow(const Follower& follower) {
  const auto& [object, covered, hasExtentOfColumns] = follower;
  if (!hasExtentOfColumns) {
    const long shift = long(covered.columns.front()->x.integer()) - covered.before - gridSpanOf(*object).left;
    if (shift != 0) shiftGridMember(*object, shift);
    return;
  }

  forgetSpread(*object);
  if (covered.columns.empty()) return;

  const std::vector<ColumnRun> places = placesOver(covered, movesWithGridColumn(*object));
  const ColumnRun& main = mainRun(places, *object);
  placeBetween(main.left, main.right, *object);

  const auto isOpen = [&](const VnObject* column) { return !isClosed(*column) && placed_.at(column).index < visibleCount_; };
  const bool isPlaceClear = places.size() == 1 && std::ranges::all_of(covered.columns, isOpen) && coveredBy(*object) == covered;
  if (isPlaceClear || object->state.find<StandsOverKeys>()) return;

  Spread spread{object, covered, gridSpanOf(*object)};
  if (isShape(*object)) {
    for (const ColumnRun& place : std::span(places).subspan(1))
      spread.parts.push_back(&repeatBetween(place.left, place.right, *object, vantile_));
  }
  spread_.push_back(std::move(spread));
}

VnObject& GridTable::wholeOf(VnObject& object) const {
  const auto whole = std::ranges::find_if(spread_, [&](const Spread& spread) { return std::ranges::count(spread.parts, &object) > 0; });
  return whole == spread_.end() ? object : *whole->object;
}

void GridTable::forgetSpread(const VnObject& object) {
  const auto found = std::ranges::find(spread_, &object, &Spread::object);
  if (found == spread_.end()) return;

  const std::vector<VnObject*> parts = std::move(found->parts);
  spread_.erase(found);
  for (VnObject* part : parts) vantile_.removeObject(*part);
}

// Gives the parts of each shape its present properties. Returns whether an object has lost them because the application has placed it anew.
bool GridTable::updateSpread() {
  std::vector<const VnObject*> moved;
  for (const Spread& spread : spread_) {
    const VnObject& whole = *spread.object;
    if (gridSpanOf(whole) != spread.place) moved.push_back(&whole);

    const PropertyTable& properties = propertiesOf(whole.type);
    for (VnObject* part : spread.parts) copyProperties(properties, whole, properties, *part, propertiesOfPart);
  }
  for (const VnObject* object : moved) forgetSpread(*object);
  return !moved.empty();
}

void GridTable::resize(std::size_t index, int width) {
  const VnObject* const column = entries_[index].column;
  const int delta = limitedLength(long(width) - column->width.integer());
  const std::vector<Follower> objects = followers();

  // Whatever has the extent of its columns is placed with them.
  std::vector<VnObject*> widened = entries_[index].members;
  for (const auto& [object, covered, hasExtentOfColumns] : objects) {
    std::erase(widened, object);
    if (!hasExtentOfColumns && covered.columns.front() == column) widened.push_back(object);
  }
  for (VnObject* object : widened) widenGridMember(*object, delta);
  placed_.at(column).width = column->width;
  placed_.at(column).isClosedByProgram = false;
  placeWith(objects);
}

bool GridTable::canStandOverColumns(const VnObject& object) const { return isShape(object) || isUpperHeading(vantile_, object); }

// Returns whether a heading or a bar that can stand over several columns reaches over the column at `index`.
bool GridTable::standsOver(const VnObject& object, std::size_t index) const {
  if (!canStandOverColumns(object)) return false;

  const GridSpan span = gridSpanOf(object);
  const int middle = middleOfColumn(*entries_[index].column);
  return span.width > 0 && span.left <= middle && span.left + span.width >= middle;
}

void GridTable::place() {
  int x = gridColumnGap;
  for (std::size_t index = 0; index < entries_.size(); index++) {
    const Entry& entry = entries_[index];
    placed_[entry.column].index = index;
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
  const bool wasOpen = placed.width && placed.width.integer() > 0;
  placed.isClosedByProgram = isClosed(column) && (wasOpen || placed.isClosedByProgram);
  placed.x = member.x;
  placed.width = member.width;
  placed.visible = member.visible;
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
    const bool isPoint = line->x1.integer() == line->x2.integer() && line->y1.integer() == line->y2.integer();
    if (line->x1.integer() < line->x2.integer() || isPoint)
      return addToLength(line->x2, std::max<long>(delta, long(line->x1.integer()) - line->x2.integer()));
    if (line->x2.integer() < line->x1.integer())
      return addToLength(line->x1, std::max<long>(delta, long(line->x2.integer()) - line->x1.integer()));
    return;
  }
  addToLength(object.width, std::max<long>(delta, -long(object.width.integer())));
}

void placeBetween(int left, int right, VnObject& object) {
  const GridSpan span = gridSpanOf(object);
  const auto* const line = cast<VnLine>(&object);
  const bool isSloping = line && line->y1.integer() != line->y2.integer();
  const int width = std::max(right - left, isSloping ? 1 : 0);
  if (left != span.left) shiftGridMember(object, long(left) - span.left);
  if (width != span.width) widenGridMember(object, long(width) - span.width);
}

VnObject& repeatBetween(int left, int right, const VnObject& object, VnInstance& vantile) {
  std::unique_ptr<VnObject> copy = object.clone();
  copy->name.clear();
  placeBetween(left, right, *copy);

  VnBand& band = *object.band;
  VnObject& repeated = vantile.addObject(band, std::move(copy));
  band.moveLastObjectTo(band.positionOf(object) + 1);
  return repeated;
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
