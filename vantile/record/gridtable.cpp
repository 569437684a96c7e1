#include "vantile/record/gridtable.h"

#include <algorithm>
#include <memory>
#include <tuple>

#include "platform/draw/device.h"
#include "vantile/record/lengths.h"

namespace vn {

namespace {

constexpr int tabSequenceStep = 10;

bool definesGridColumn(const VnObject& object) { return object.band->kind == VnBand::detail && displaysValue(object); }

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

// The horizontal extent of an object in pixels.
struct GridSpan {
  int left;
  int width;

  bool operator==(const GridSpan&) const = default;
};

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

void widenGridMember(VnObject& object, long delta) {
  if (auto* const line = cast<VnLine>(&object)) {
    // The right end of a line follows the border, and a vertical line stays vertical.
    if (line->x1.integer() < line->x2.integer())
      return addToLength(line->x2, std::max<long>(delta, long(line->x1.integer()) - line->x2.integer()));
    if (line->x2.integer() < line->x1.integer())
      return addToLength(line->x1, std::max<long>(delta, long(line->x2.integer()) - line->x1.integer()));
    return;
  }
  addToLength(object.width, std::max<long>(delta, -long(object.width.integer())));
}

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
  return !displaysValue(object) || (object.x == placed.x && object.width == placed.width && object.visible == placed.visible);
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
}

bool GridTable::move(std::size_t from, std::size_t before) {
  if (before == from || before == from + 1) return false;

  const auto at = [&](std::size_t index) { return entries_.begin() + std::ptrdiff_t(index); };
  if (from < before) {
    std::rotate(at(from), at(from + 1), at(before));
  } else {
    std::rotate(at(before), at(from), at(from + 1));
  }
  place();
  return true;
}

void GridTable::resize(std::size_t index, int width) {
  const int delta = limitedLength(long(width) - entries_[index].column->width.integer());
  widenSpanningHeadings(index, delta);
  for (VnObject* member : entries_[index].members) widenGridMember(*member, delta);

  // The later columns shift by more than `delta` if this one opens or closes, because a closed column has no gap.
  std::vector<int> oldPositions;
  for (const Entry& entry : entries_) oldPositions.push_back(entry.column->x.integer());
  place();

  for (std::size_t later = index + 1; later < entries_.size(); later++) {
    const long shift = long(entries_[later].column->x.integer()) - oldPositions[later];
    for (VnObject* member : entries_[later].members)
      if (!movesWithGridColumn(*member)) shiftGridMember(*member, shift);
  }
}

// Widens the headings of earlier columns that reach over the column at `index`.
void GridTable::widenSpanningHeadings(std::size_t index, int delta) {
  const int left = gridSpanOf(*entries_[index].column, scale_).left;
  for (const Entry& entry : entries().first(index)) {
    for (VnObject* member : entry.members) {
      const GridSpan span = gridSpanOf(*member, scale_);
      const bool isUpperHeading = member->type == VnObjectType::text && isInUpperHeader(vantile_, *member);
      if (isUpperHeading && span.width > 0 && span.left + span.width >= left) widenGridMember(*member, delta);
    }
  }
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

bool movesWithGridColumn(const VnObject& object) {
  return displaysValue(object) || object.type == VnObjectType::text || object.type == VnObjectType::tableBlob;
}

}  // namespace vn
