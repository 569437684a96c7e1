#include "vantile/crosstab/expand.h"

#include <algorithm>
#include <climits>
#include <cstddef>
#include <cstdlib>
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

// A heading or a bar keeps this in its state if it stands over the columns of some keys.
struct ColumnsBelow {
  std::vector<Tracked<VnObject>> all{};

  // The heading is the header of these columns, and not the title of the headers.
  bool isHeader = false;

  // How far a bar reaches over its columns at either side, and where it ends at least.
  int before = 0;
  int behind = 0;
  int smallestRight = 0;
};

// The Vantile keeps in its state the headings that were repeated because the user has dragged the columns of their header apart.
struct RepeatedHeadings {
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

  ColumnNames expand(std::span<const ColumnKey> keys);

 private:
  // The newest copy of a heading in an upper header band.
  struct OpenHeading {
    VnObject* copy;
    int level;
  };

  // A bar, frame or rule that gets wider with the copies of its columns, instead of being copied with each of them.
  struct GrowingBar {
    std::vector<const VnObject*> designedColumns;

    // Whether it covers neither the columns of the rows nor any totals.
    bool coversKeysOnly = false;

    // The newest copy is null if the next column needs another one. The level is that of the headings in front of it.
    VnObject* copy = nullptr;
    int level = -1;
    ColumnsBelow covered{};
  };

  int overlapOfFrames() const { return scale_.toUnitsX(2 * gridColumnGap); }
  void findGrowingBars();
  std::pair<Role, int> repetitionOf(const VnObject* designedColumn) const;
  int levelOfHeadingsOver(const VnObject& bar, const Substitution& substitution) const;
  void closeBars(int outermostClosed);
  void sortLikeDesign();
  std::string claimName(const std::string& name, int number);
  void addTableColumns(int key, const KeyValues& values, Substitution& substitution);
  void nameMembers(const DesignedColumn& column, int number, const KeyValues& values, Substitution& substitution);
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
  std::vector<VnColumnType> levelTypes_;
  const std::vector<DesignedColumn> columns_;
  const Scale scale_;

  AttributePool attributes_;
  std::unordered_set<std::string> usedNames_;
  ColumnNames names_;
  std::unordered_map<const VnBand*, VnBand*> bandOfDesignBand_;
  std::unordered_map<const VnObject*, OpenHeading> openHeadings_;
  std::unordered_map<const VnObject*, GrowingBar> growingBars_;

  // For each copy, the position of the designed object among all.
  std::unordered_map<const VnObject*, std::size_t> designedPositions_;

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
  for (const ListItem& level : lists.columns) levelTypes_.push_back(level.type);
  for (const VnColumn& column : design.table->columns) usedNames_.insert(column.name);
  for (const VnBand* band : design.bands()) bandOfDesignBand_[band] = &bandLike(*band, shown);
  forEachObject(design, [&](VnObject& object) {
    usedNames_.insert(object.name);
    object.state.set<Copies>(nullptr);
    designedPositions_.emplace(&object, designedPositions_.size());
  });
  findGrowingBars();
}

// A bar behind columns of a single key is copied with them, unless headings over several columns stand in front of it, or it has been drawn
// as wide as the finished crosstab.
void Expander::findGrowingBars() {
  const GridTable& grid = *gridTableOf(design_);
  for (const GridTable::Entry& entry : grid.entries()) {
    for (const VnObject* member : entry.members) {
      std::vector<const VnObject*> columns = movesWithGridColumn(*member) ? std::vector<const VnObject*>() : grid.openColumnsUnder(*member);
      if (columns.empty()) continue;

      const GridSpan bar = gridSpanOf(*member);
      const int before = columns.front()->x.integer() - bar.left;
      const int behind = bar.right() - gridSpanOf(*columns.back()).right();
      const bool isAsWideAsCrosstab = behind > overlapOfFrames();
      const bool isInUpperHeader = member->band->kind == VnBand::header && member->band != design_.headers.back().get();
      const auto repetition = repetitionOf(columns.front());
      const bool areCopiedTogether =
          std::ranges::all_of(columns, [&](const VnObject* column) { return repetitionOf(column) == repetition; });
      const bool coversKeysOnly = areCopiedTogether && isValueRole(repetition.first);
      if (areCopiedTogether && (!coversKeysOnly || (!isAsWideAsCrosstab && !isInUpperHeader))) continue;

      // A greater difference is no frame. It comes from columns that have got another width since the bar was drawn.
      const auto asFrame = [&](int distance) { return std::abs(distance) <= overlapOfFrames() ? distance : 0; };
      const ColumnsBelow covered{
          .isHeader = true, .before = asFrame(before), .behind = asFrame(behind), .smallestRight = isAsWideAsCrosstab ? bar.right() : 0};
      growingBars_.emplace(member, GrowingBar{.designedColumns = std::move(columns), .coversKeysOnly = coversKeysOnly, .covered = covered});
    }
  }
}

// Returns the same for columns whose copies stand side by side.
std::pair<Role, int> Expander::repetitionOf(const VnObject* designedColumn) const {
  const auto found = std::ranges::find(columns_, designedColumn, [](const DesignedColumn& column) { return column.entry->column; });
  return {isValueRole(found->role) ? Role::valueColumn : found->role, found->closedLevels};
}

// Returns -1 if no heading over the bar has a placeholder.
int Expander::levelOfHeadingsOver(const VnObject& bar, const Substitution& substitution) const {
  const GridSpan span = gridSpanOf(bar);
  int level = -1;
  for (const auto& object : bar.band->objects) {
    const int middle = middleOfColumn(*object);
    const bool isOver = isUpperHeading(*object) && span.left <= middle && middle <= span.right();
    if (isOver) level = std::max(level, placeholderLevelIn(*cast<VnText>(object.get()), substitution));
  }
  return level;
}

// The next columns get new copies of the bars behind the headers that have ended.
void Expander::closeBars(int outermostClosed) {
  for (auto& [designed, bar] : growingBars_) {
    if (!bar.copy || bar.level < outermostClosed) continue;
    bar.copy->state.get<ColumnsBelow>() = bar.covered;
    bar.copy = nullptr;
    bar.covered.all.clear();
  }
}

// The copies of a bar stay behind the texts of all keys. Without shapes and pictures, the objects follow each other column by column.
void Expander::sortLikeDesign() {
  for (const auto& [designed, shown] : bandOfDesignBand_) {
    if (std::ranges::all_of(designed->objects, [](const auto& object) { return movesWithGridColumn(*object); })) continue;
    std::ranges::stable_sort(shown->objects, {}, [&](const auto& object) { return designedPositions_.at(object.get()); });
  }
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

void Expander::addTableColumns(int key, const KeyValues& values, Substitution& substitution) {
  for (int number = rowColumnCount_ + 1; number <= rowColumnCount_ + valueCount_; number++) {
    VnColumn& column = shown_.table->columns.emplace_back(*columnAt(design_, number));
    column.object = nullptr;
    const std::string designedName = column.name;
    if (key > 0) {
      const bool keepsStem = !column.name.empty() && column.name.size() + 1 + std::to_string(key).size() <= maxNameLength;
      column.name = column.dbName = claimName(keepsStem ? column.name : "column_" + std::to_string(number), key);
    }
    names_.emplace(std::pair("#" + std::to_string(number), values), "#" + std::to_string(number + substitution.columnShift));
    if (designedName.empty()) continue;

    names_.emplace(std::pair(designedName, values), column.name);
    if (key > 0) substitution.names.emplace(designedName, column.name);
  }
}

// All names are settled before any object is copied, because the objects may name each other.
void Expander::nameMembers(const DesignedColumn& column, int number, const KeyValues& values, Substitution& substitution) {
  for (const VnObject* member : column.entry->members) {
    if (member->name.empty() || substitution.names.contains(member->name)) continue;

    if (number > 0) substitution.names.emplace(member->name, claimName(member->name, number));
    names_.emplace(std::pair(member->name, values), number > 0 ? substitution.names.at(member->name) : member->name);
  }
}

bool Expander::isUpperHeading(const VnObject& designed) const {
  return designed.type == VnObjectType::text && designed.band->kind == VnBand::header && designed.band != design_.headers.back().get();
}

VnObject& Expander::copyObject(VnObject& designed, const SubstitutionPtr& substitution) {
  std::unique_ptr<VnObject> copy = adaptedCopy(designed, *substitution, attributes_);
  if (const auto name = substitution->names.find(copy->name); name != substitution->names.end()) copy->name = name->second;
  if (int* const column = columnNumberField(*copy); column && *column > rowColumnCount_) *column += substitution->columnShift;

  copy->band = bandOfDesignBand_[designed.band];
  VnObject& placed = placeObject(shown_, std::move(copy));
  designedPositions_[&placed] = designedPositions_.at(&designed);
  designed.state.get<Copies>().all.push_back({Tracked(&placed), substitution});
  return placed;
}

// Returns the copy of the column's object in the detail band. An upper heading that is still open is not copied again.
VnObject& Expander::copyColumn(const DesignedColumn& column, const SubstitutionPtr& substitution) {
  const VnObject& designed = *column.entry->column;
  const int distance = scale_.toUnitsX(x_) - designed.x.integer();
  if (const int width = scale_.toPixelsX(designed.width.integer()); width > 0) x_ = std::min(x_ + width + gridColumnGap, Scale::maxPixels);

  VnObject* main = nullptr;
  for (VnObject* member : column.entry->members) {
    const auto bar = growingBars_.find(member);
    if (openHeadings_.contains(member) || (bar != growingBars_.end() && bar->second.copy)) continue;

    VnObject& copy = copyObject(*member, substitution);
    shiftObject(copy, distance);
    if (member == &designed) main = &copy;
    if (bar != growingBars_.end()) {
      bar->second.copy = &copy;
      bar->second.level = bar->second.coversKeysOnly ? levelOfHeadingsOver(*member, *substitution) : -1;
    }
    if (isValueRole(column.role) && isUpperHeading(*member))
      openHeadings_[member] = {&copy, placeholderLevelIn(*cast<VnText>(member), *substitution)};
  }
  for (auto& [bar, growing] : growingBars_)
    if (std::ranges::count(growing.designedColumns, &designed) > 0) growing.covered.all.emplace_back(main);
  return *main;
}

void Expander::copyKey(const ColumnKey& key, int number) {
  const auto substitution = std::make_shared<Substitution>(Substitution{.rowColumnCount = rowColumnCount_,
                                                                        .columnShift = number * valueCount_,
                                                                        .placeholders = placeholders_,
                                                                        .levelTypes = levelTypes_,
                                                                        .key = key,
                                                                        .innermostLevel = key.headers.size() - 1});
  addTableColumns(number, key.values, *substitution);
  for (const DesignedColumn& column : columns_) {
    if (isValueRole(column.role)) nameMembers(column, number, key.values, *substitution);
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
    ColumnsBelow& covered = heading.copy->state.get<ColumnsBelow>();
    covered.isHeader = heading.level >= 0;
    for (VnObject* copy : copies) covered.all.emplace_back(copy);
  }
  const int outermostClosed = int(key.headers.size()) - 1 - key.closedLevels;
  std::erase_if(openHeadings_, [&](const auto& open) { return open.second.level >= outermostClosed; });
  closeBars(std::max(outermostClosed, 0));

  copySubtotals(key, *substitution);
}

void Expander::copySubtotals(const ColumnKey& key, Substitution ofKey) {
  for (int closed = 0; closed <= key.closedLevels; closed++) {
    std::vector<DesignedColumn> subtotals = columns_;
    std::erase_if(subtotals, [&](const DesignedColumn& column) { return column.role != Role::subtotal || column.closedLevels != closed; });
    if (subtotals.empty()) continue;

    const int number = subtotalCounts_[std::size_t(closed)]++;
    ofKey.innermostLevel = key.headers.size() - 1 - std::size_t(closed);
    const KeyValues headers(key.headers.begin(), key.headers.end() - closed);
    for (const DesignedColumn& column : subtotals) nameMembers(column, number, headers, ofKey);

    const auto substitution = std::make_shared<const Substitution>(ofKey);
    for (const DesignedColumn& column : subtotals) {
      VnObject& copy = copyColumn(column, substitution);

      // The outer headings that go on behind the subtotal cover it too.
      for (const auto& [designed, heading] : openHeadings_) {
        if (heading.level >= 0) heading.copy->state.get<ColumnsBelow>().all.emplace_back(&copy);
      }
      for (auto& [designed, bar] : growingBars_) {
        if (bar.copy && bar.level >= 0) bar.covered.all.emplace_back(&copy);
      }
    }
  }
}

void Expander::copyOnce(Role role) {
  const auto unchanged = std::make_shared<const Substitution>();
  for (const DesignedColumn& column : columns_) {
    if (column.role == role) copyColumn(column, unchanged);
  }
}

ColumnNames Expander::expand(std::span<const ColumnKey> keys) {
  removeAllObjects(shown_);
  const std::vector<VnColumn>& designedColumns = design_.table->columns;
  shown_.table->columns.assign(designedColumns.begin(), designedColumns.begin() + rowColumnCount_);
  for (VnColumn& column : shown_.table->columns) column.object = nullptr;

  copyOnce(Role::rowSide);
  for (std::size_t key = 0; key < keys.size(); key++) copyKey(keys[key], int(key));
  copyOnce(Role::total);
  closeBars(/*outermostClosed=*/-1);

  // A button in the footer, for example, belongs to the whole crosstab and not to a column.
  const auto unchanged = std::make_shared<const Substitution>();
  std::unordered_set<const VnObject*> members;
  for (const GridTable::Entry& entry : gridTableOf(design_)->entries()) members.insert(entry.members.begin(), entry.members.end());
  for (const VnBand* band : design_.bands()) {
    const bool isLayer = band == design_.background.get() || band == design_.foreground.get();
    for (const auto& object : band->objects) {
      if (!isLayer && !members.contains(object.get())) copyObject(*object, unchanged);
    }
  }
  for (const VnBand* layer : {design_.background.get(), design_.foreground.get()}) {
    if (!layer) continue;
    for (const auto& object : layer->objects) copyObject(*object, unchanged);
  }

  sortLikeDesign();

  // An attribute whose expression names a column that has gone keeps its constant.
  attributes_.compilePending(*makeNameResolver(shown_));
  fitHeadingsToColumns(shown_);
  return std::move(names_);
}

// ---- Headings over several columns

// Places a heading or a bar over its columns. If the user has dragged others in between, each run of them has the header above it, as on
// each sheet.
void standOverColumns(VnObject& object, VnInstance& shown) {
  const ColumnsBelow& covered = *object.state.find<ColumnsBelow>();
  object.state.get<StandsOverKeys>();
  std::vector<const VnObject*> columns;
  for (const Tracked<VnObject>& column : covered.all) columns.push_back(column.get());
  std::vector<ColumnRun> runs = gridTableOf(shown)->runsOf(columns);

  // A title stays with its own column.
  const int left = gridSpanOf(object).left;
  if (!covered.isHeader) std::erase_if(runs, [&](const ColumnRun& run) { return run.right <= left; });
  if (runs.empty()) return placeBetween(left, left, object);
  if (!covered.isHeader) runs = {{runs.front().first, left, runs.front().right}};
  for (ColumnRun& run : runs) run = {run.first, run.left - covered.before, run.right + covered.behind};
  runs.back().right = std::max(runs.back().right, covered.smallestRight);

  if (left != runs.front().left) gridTableOf(shown)->remove(object);
  placeBetween(runs.front().left, runs.front().right, object);
  for (const ColumnRun& run : std::span(runs).subspan(1)) {
    VnObject& repeated = repeatBetween(run.left, run.right, object, shown);
    repeated.state.get<StandsOverKeys>();
    shown.state.get<RepeatedHeadings>().all.emplace_back(&repeated);
  }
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

ColumnNames expand(VnInstance& design, const Lists& lists, std::span<const ColumnKey> keys, VnInstance& shown) {
  updateGridTable(design);
  return Expander(design, lists, shown).expand(keys);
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
  for (const Tracked<VnObject>& repeated : std::exchange(shown.state.get<RepeatedHeadings>().all, {}))
    if (repeated.get()) shown.removeObject(*repeated.get());
  updateGridTable(shown);

  std::vector<VnObject*> headings;
  forEachObject(shown, [&](VnObject& object) {
    if (object.state.find<ColumnsBelow>()) headings.push_back(&object);
  });
  for (VnObject* const heading : headings) standOverColumns(*heading, shown);

  // Headings that have moved join the columns below them.
  updateGridTable(shown);
}

}  // namespace vn::crosstab
