#include "vantile/crosstab/expand.h"

#include <algorithm>
#include <climits>
#include <cstddef>
#include <memory>
#include <string>
#include <unordered_map>
#include <unordered_set>
#include <utility>
#include <vector>

#include "mbcs/mbcs.h"
#include "vantile/crosstab/define.h"
#include "vantile/crosstab/roles.h"
#include "vantile/crosstab/substitution.h"
#include "vantile/crosstab/words.h"
#include "vantile/record/columns.h"
#include "vantile/record/gridtable.h"
#include "vantile/record/lengths.h"
#include "vantile/record/lifetime.h"
#include "vantile/syntax/objectstatements.h"

namespace vn::crosstab {

namespace {

using SubstitutionPtr = std::shared_ptr<const Substitution>;

// A designed object keeps this in its state.
struct Copies {
  struct Copy {
    Tracked<VnObject> object;
    SubstitutionPtr substitution;
  };
  std::vector<Copy> all{};
};

// A heading keeps this in its state if it stands over the columns of some keys.
struct CoveredColumns {
  std::vector<Tracked<VnObject>> all{};
};

// ---- Bands

void removeAllObjects(VnInstance& vantile) {
  // Without these links, removing an object does not search for another one to take its place.
  vantile.state.set<GridTable>(nullptr);
  for (VnColumn& column : vantile.table->columns) column.object = nullptr;

  for (VnBand* band : vantile.bands())
    while (!band->objects.empty()) vantile.removeObject(*band->objects.front());
  vantile.lastComputeId = VN_FIRST_COMPUTED_FIELD - 1;
}

// Returns the band that corresponds to one of the design, and makes it if the design has gained it since.
VnBand& bandLike(const VnBand& designed, VnInstance& shown) {
  if (designed.kind == VnBand::background && !shown.background) shown.background = std::make_unique<VnBand>(designed.kind);
  if (designed.kind == VnBand::foreground && !shown.foreground) shown.foreground = std::make_unique<VnBand>(designed.kind);
  for (VnBand* band : shown.bands())
    if (band->kind == designed.kind && band->index == designed.index) return *band;

  const auto next = std::ranges::find_if(shown.headers, [&](const auto& header) { return header->index > designed.index; });
  VnBand& header = **shown.headers.insert(next, std::make_unique<VnBand>(VnBand::header, designed.index));
  copyBandSettings(designed, header);
  return header;
}

// ---- Objects

// Lines have two ends instead of an x.
void shiftObject(VnObject& object, int distance) {
  if (distance == 0) return;

  const auto shift = [&](VnAttr& x) {
    setLength(x, int(std::clamp<long>(long(x.integer()) + distance, INT_MIN, INT_MAX)), OldExpression::keep);
  };
  auto* const line = cast<VnLine>(&object);
  shift(line ? line->x1 : object.x);
  if (line) shift(line->x2);
}

bool isValueRole(Role role) { return role == Role::valueColumn || role == Role::valueField; }

class Expander {
 public:
  Expander(VnInstance& design, const Lists& lists, VnInstance& shown);

  void expand(std::span<const ColumnKey> keys);

 private:
  // The newest copy of a heading in an upper header band.
  struct OpenHeading {
    VnObject* copy;
    int level;
  };

  std::string claimName(const std::string& name, int number);
  void addTableColumns(int key, Substitution& substitution);
  void nameMembers(const DesignedColumn& column, int number, Substitution& substitution);
  void copyKey(const ColumnKey& key, int number);
  void copySubtotals(const ColumnKey& key, Substitution ofKey);
  void copyOnce(Role role);
  VnObject& copyColumn(const DesignedColumn& column, const SubstitutionPtr& substitution);
  VnObject& copyObject(VnObject& designed, const SubstitutionPtr& substitution);
  bool isUpperHeading(const VnObject& designed) const;

  VnInstance& design_;
  VnInstance& shown_;
  const int rowColumnCount_;
  const int valueCount_;
  const Headers placeholders_;
  const std::vector<DesignedColumn> columns_;
  const Scale scale_;

  AttributePool attributes_;
  std::unordered_set<std::string> usedNames_;

  // How many copies have got a name of their own because their design has none.
  int namelessCopies_ = 0;

  std::unordered_map<const VnBand*, VnBand*> bandOfDesignBand_;
  std::unordered_map<const VnObject*, OpenHeading> openHeadings_;

  // For each number of closed levels, how often its subtotals have been copied.
  std::vector<int> subtotalCounts_;

  // Where the next grid column begins, in pixels.
  int x_ = gridColumnGap;
};

Expander::Expander(VnInstance& design, const Lists& lists, VnInstance& shown)
    : design_(design),
      shown_(shown),
      rowColumnCount_(int(lists.rows.size())),
      valueCount_(int(lists.values.size())),
      placeholders_(placeholderKey(lists).headers),
      columns_(designedColumnsOf(design, rowColumnCount_)),
      scale_(gridScaleOf(design)),
      subtotalCounts_(lists.columns.size()) {
  for (const VnColumn& column : design.table->columns) usedNames_.insert(column.name);
  for (const VnBand* band : design.bands()) bandOfDesignBand_[band] = &bandLike(*band, shown);
  forEachObject(design, [&](VnObject& object) {
    usedNames_.insert(object.name);
    object.state.set<Copies>(nullptr);
  });
}

// Returns "name_number", or the next such name that is free. A long name is cut to make room for the number.
std::string Expander::claimName(const std::string& name, int number) {
  constexpr std::size_t maxStemLength = 34;
  for (;; number++) {
    const std::string suffix = "_" + std::to_string(number);
    const bool fits = name.size() + suffix.size() <= maxNameLength;
    std::string candidate = (fits ? name : name.substr(0, mbcs::charStart(name, maxStemLength))) + suffix;
    if (usedNames_.insert(candidate).second) return candidate;
  }
}

void Expander::addTableColumns(int key, Substitution& substitution) {
  for (int number = rowColumnCount_ + 1; number <= rowColumnCount_ + valueCount_; number++) {
    VnColumn& column = shown_.table->columns.emplace_back(*columnAt(design_, number));
    column.object = nullptr;
    if (key == 0) continue;

    const bool keepsStem = !column.name.empty() && column.name.size() + 1 + std::to_string(key).size() <= maxNameLength;
    const std::string name = claimName(keepsStem ? column.name : "column_" + std::to_string(number), key);
    if (!column.name.empty()) substitution.names.emplace(column.name, name);
    column.name = column.dbName = name;
  }
}

// All names are settled before any object is copied, because the objects may name each other.
void Expander::nameMembers(const DesignedColumn& column, int number, Substitution& substitution) {
  if (number == 0) return;
  for (const VnObject* member : column.entry->members)
    if (!member->name.empty() && !substitution.names.contains(member->name))
      substitution.names.emplace(member->name, claimName(member->name, number));
}

bool Expander::isUpperHeading(const VnObject& designed) const {
  return designed.type == VnObjectType::text && designed.band->kind == VnBand::header && designed.band != design_.headers.back().get();
}

VnObject& Expander::copyObject(VnObject& designed, const SubstitutionPtr& substitution) {
  std::unique_ptr<VnObject> copy = adaptedCopy(designed, *substitution, attributes_);
  auto& copies = designed.state.get<Copies>().all;
  if (const auto name = substitution->names.find(copy->name); name != substitution->names.end()) copy->name = name->second;
  if (copy->name.empty() && !copies.empty()) copy->name = claimName("obj", ++namelessCopies_);
  if (int* const column = columnNumberField(*copy); column && *column > rowColumnCount_) *column += substitution->columnShift;

  copy->band = bandOfDesignBand_[designed.band];
  VnObject& placed = placeObject(shown_, std::move(copy));
  copies.push_back({Tracked(&placed), substitution});
  return placed;
}

// Returns the copy of the column's object in the detail band. An upper heading that is still open is not copied again.
VnObject& Expander::copyColumn(const DesignedColumn& column, const SubstitutionPtr& substitution) {
  const VnObject& designed = *column.entry->column;
  const int distance = scale_.toUnitsX(x_) - designed.x.integer();
  if (const int width = scale_.toPixelsX(designed.width.integer()); width > 0) x_ = std::min(x_ + width + gridColumnGap, Scale::maxPixels);

  VnObject* main = nullptr;
  for (VnObject* member : column.entry->members) {
    if (openHeadings_.contains(member)) continue;

    VnObject& copy = copyObject(*member, substitution);
    shiftObject(copy, distance);
    if (member == &designed) main = &copy;
    if (isValueRole(column.role) && isUpperHeading(*member))
      openHeadings_[member] = {&copy, placeholderLevelIn(*cast<VnText>(member), *substitution)};
  }
  return *main;
}

void Expander::copyKey(const ColumnKey& key, int number) {
  const auto substitution = std::make_shared<Substitution>(Substitution{.rowColumnCount = rowColumnCount_,
                                                                        .columnShift = number * valueCount_,
                                                                        .placeholders = placeholders_,
                                                                        .headers = key.headers,
                                                                        .joining = key.joining,
                                                                        .innermostLevel = key.headers.size() - 1});
  addTableColumns(number, *substitution);
  for (const DesignedColumn& column : columns_) {
    if (isValueRole(column.role)) nameMembers(column, number, *substitution);
  }

  std::vector<VnObject*> copies;
  for (const DesignedColumn& column : columns_) {
    if (isValueRole(column.role)) copies.push_back(&copyColumn(column, substitution));
  }

  // A heading without a placeholder has the level -1, and is never made again. It covers only its own column if others can stand beside it.
  // Otherwise it may use the space above the following keys, but only a left-aligned text stays where it is when its object is widened.
  for (const auto& [designed, heading] : openHeadings_) {
    const bool mayGrow = copies.size() == 1 && cast<VnText>(heading.copy)->alignment.integer() == 0;
    if (heading.level < 0 && !mayGrow) continue;
    for (VnObject* copy : copies) heading.copy->state.get<CoveredColumns>().all.emplace_back(copy);
  }
  const int outermostClosed = int(key.headers.size()) - 1 - key.closedLevels;
  std::erase_if(openHeadings_, [&](const auto& open) { return open.second.level >= outermostClosed; });

  copySubtotals(key, *substitution);
}

void Expander::copySubtotals(const ColumnKey& key, Substitution ofKey) {
  for (int closed = 0; closed <= key.closedLevels; closed++) {
    std::vector<DesignedColumn> subtotals = columns_;
    std::erase_if(subtotals, [&](const DesignedColumn& column) { return column.role != Role::subtotal || column.closedLevels != closed; });
    if (subtotals.empty()) continue;

    const int number = subtotalCounts_[std::size_t(closed)]++;
    ofKey.innermostLevel = key.headers.size() - 1 - std::size_t(closed);
    for (const DesignedColumn& column : subtotals) nameMembers(column, number, ofKey);

    const auto substitution = std::make_shared<const Substitution>(ofKey);
    for (const DesignedColumn& column : subtotals) copyColumn(column, substitution);
  }
}

void Expander::copyOnce(Role role) {
  const auto unchanged = std::make_shared<const Substitution>();
  for (const DesignedColumn& column : columns_) {
    if (column.role == role) copyColumn(column, unchanged);
  }
}

void Expander::expand(std::span<const ColumnKey> keys) {
  removeAllObjects(shown_);
  const std::vector<VnColumn>& designedColumns = design_.table->columns;
  shown_.table->columns.assign(designedColumns.begin(), designedColumns.begin() + rowColumnCount_);
  for (VnColumn& column : shown_.table->columns) column.object = nullptr;

  copyOnce(Role::rowSide);
  for (std::size_t key = 0; key < keys.size(); key++) copyKey(keys[key], int(key));
  copyOnce(Role::total);

  // What belongs to no column, such as a button in the footer, belongs to the whole crosstab.
  const auto unchanged = std::make_shared<const Substitution>();
  std::unordered_set<const VnObject*> members;
  for (const GridTable::Entry& entry : gridTableOf(design_)->entries()) members.insert(entry.members.begin(), entry.members.end());
  for (const VnBand* band : design_.bands()) {
    for (const auto& object : band->objects)
      if (!members.contains(object.get())) copyObject(*object, unchanged);
  }

  for (VnBand* band : shown_.bands()) renewExpressions(bandProperties(band->kind), *band, attributes_);
  for (const PropertyTable* table : {&vantileProperties(), &htmlSettingsProperties()}) renewExpressions(*table, shown_, attributes_);

  // An attribute whose expression names a column that has gone keeps its constant.
  attributes_.compilePending(*makeNameResolver(shown_));
  fitHeadingsToColumns(shown_);
}

}  // namespace

void copyBandSettings(const VnBand& from, VnBand& to) { copyProperties(bandProperties(from.kind), from, bandProperties(to.kind), to); }

void adoptBands(const VnInstance& design, VnInstance& shown) {
  removeAllObjects(shown);
  shown.headers.clear();
  shown.groups.clear();
  for (const auto& designed : design.groups) {
    VnGroup& group = *shown.groups.emplace_back(std::make_unique<VnGroup>());
    group.header.index = group.trailer.index = designed->header.index;
    copyProperties(groupProperties(), *designed, groupProperties(), group);
  }
  for (const VnBand* band : design.bands()) copyBandSettings(*band, bandLike(*band, shown));
  shown.sparseNames = design.sparseNames;
}

void expand(VnInstance& design, const Lists& lists, std::span<const ColumnKey> keys, VnInstance& shown) {
  updateGridTable(design);
  Expander(design, lists, shown).expand(keys);
}

void updateCopies(const VnObject& designed, const PropertyEntry& property, VnInstance& shown) {
  const Copies* const copies = designed.state.find<Copies>();
  if (!copies) return;

  AttributePool attributes;
  for (const Copies::Copy& copy : copies->all) {
    VnObject* const target = copy.object.get();
    if (!target) continue;

    const std::unique_ptr<VnObject> fresh = adaptedCopy(designed, *copy.substitution, attributes);
    if (property.editStyle) {
      cast<VnColumnObject>(target)->style = cast<VnColumnObject>(fresh.get())->style;
    } else if (const Record* const from = property.holderIn(*fresh)) {
      property.visitMember([&](auto member) { property.holderIn(*target, IfAbsent::create)->*member = from->*member; });
    }
  }
  attributes.compilePending(*makeNameResolver(shown));
  attributes.useDefaultsForErrors();
}

void fitHeadingsToColumns(VnInstance& shown) {
  updateGridTable(shown);
  const GridTable& grid = *gridTableOf(shown);
  const std::span<const GridTable::Entry> visibleColumns = grid.entries().first(grid.visibleCount());

  forEachObject(shown, [&](VnObject& heading) {
    const CoveredColumns* const covered = heading.state.find<CoveredColumns>();
    if (!covered) return;

    std::unordered_set<const VnObject*> ownColumns;
    for (const Tracked<VnObject>& column : covered->all) ownColumns.insert(column.get());

    // The heading ends at the first column that is not its own, because the user may have dragged one in between.
    long right = heading.x.integer();
    for (const GridTable::Entry& entry : visibleColumns) {
      const long columnRight = long(entry.column->x.integer()) + entry.column->width.integer();
      if (columnRight <= right) continue;
      if (ownColumns.contains(entry.column)) {
        right = columnRight;
      } else if (right > heading.x.integer()) {
        break;
      }
    }
    setLength(heading.width, int(std::min<long>(right - heading.x.integer(), INT_MAX)), OldExpression::drop);
  });
}

}  // namespace vn::crosstab
