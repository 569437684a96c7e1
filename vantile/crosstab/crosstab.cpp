#include "vantile/crosstab/crosstab.h"

#include <algorithm>
#include <cstddef>
#include <deque>
#include <iterator>
#include <limits>
#include <map>
#include <utility>

#include "platform/window/cursor.h"
#include "vantile/crosstab/define.h"
#include "vantile/crosstab/expand.h"
#include "vantile/crosstab/headingspace.h"
#include "vantile/crosstab/substitution.h"
#include "vantile/expr/attributepool.h"
#include "vantile/generate/described.h"
#include "vantile/record/columns.h"
#include "vantile/record/crosstabdata.h"
#include "vantile/record/gridtable.h"
#include "vantile/rows/database/connection.h"
#include "vantile/rows/database/retrieve.h"
#include "vantile/rows/notifications.h"
#include "vantile/rows/operations.h"
#include "vantile/rows/store/view.h"
#include "vantile/rows/textvalue.h"
#include "vantile/rows/valuekey.h"
#include "vantile/syntax/compiler.h"
#include "vantile/syntax/compoundvalues.h"
#include "vantile/syntax/sourcenames.h"
#include "vantile/syntax/writer.h"

namespace vn::crosstab {

namespace {

const DerivedRowsRegistration crosstabRegistration([](VnInstance& vantile) -> DerivedRows* { return runningCrosstabOf(vantile); });

bool canStore(VnValueType column, VnValueType item) {
  if (isNumericType(item)) return isNumericType(column);
  if (item == VnValueType::date || item == VnValueType::dateTime) return column == VnValueType::date || column == VnValueType::dateTime;
  return column == item;
}

// Returns the number of keys for which the table has columns, or 0 if they do not fit the lists.
int keyCountOf(const VnTable& table, const Lists& lists) {
  const std::size_t rowCount = lists.rows.size();
  const std::size_t valueCount = lists.values.size();
  if (table.columns.size() <= rowCount || (table.columns.size() - rowCount) % valueCount != 0) return 0;

  for (std::size_t index = 0; index < table.columns.size(); index++) {
    const ListItem& item = index < rowCount ? lists.rows[index] : lists.values[(index - rowCount) % valueCount];
    if (!canStore(table.columns[index].type.type, item.type.type)) return 0;
  }
  return int((table.columns.size() - rowCount) / valueCount);
}

// Returns whether the columns stand for real keys, as they do in a static crosstab that has just been declared dynamic.
bool hasFixedKeys(const VnTable& table, const Lists& lists) {
  return keyCountOf(table, lists) > 1 || (!table.crosstabData.empty() && !hasCrosstabDataOfDesign(table));
}

// A date that was stored without its time is midnight.
VnValueType comparedType(const ListItem& level) { return level.type.type == VnValueType::date ? VnValueType::dateTime : level.type.type; }

// For each level, the values that its headers stand for.
using ValuesOfLevels = std::vector<std::vector<std::optional<DbValue>>>;

ValuesOfLevels valuesOfLevels(std::span<const ListItem> levels, std::span<const Headers> headersOfKeys) {
  ValuesOfLevels values;
  for (std::size_t level = 0; level < levels.size(); level++) {
    std::vector<std::string> headersOfLevel;
    for (const Headers& headers : headersOfKeys) headersOfLevel.push_back(headers[level]);
    values.push_back(valuesOfHeaders(std::move(headersOfLevel), {comparedType(levels[level]), levels[level].type.size}));
  }
  return values;
}

std::vector<Headers> headersOf(std::span<const ColumnKey> keys, Headers ColumnKey::*kind) {
  std::vector<Headers> headersOfKeys;
  for (const ColumnKey& key : keys) headersOfKeys.push_back(key.*kind);
  return headersOfKeys;
}

TableShape makeShape(const Lists& lists, std::vector<Headers> headersOfKeys, std::vector<Headers> userHeadersOfKeys) {
  TableShape shape;
  shape.rowColumnCount = int(lists.rows.size());
  shape.valueCount = int(lists.values.size());
  std::ranges::transform(lists.columns, std::back_inserter(shape.levelTypes), comparedType);
  shape.valuesOfLevels = valuesOfLevels(lists.columns, headersOfKeys);
  shape.headersOfKeys = std::move(headersOfKeys);
  shape.userHeadersOfKeys = std::move(userHeadersOfKeys);
  return shape;
}

void setShape(VnInstance& shown, TableShape shape) {
  const auto shared = std::make_shared<TableShape>(std::move(shape));
  shown.state.set<TableShape>(shared);
  shown.state.set<CrosstabInfo>(shared);
}

// Replaces each header by the key of its value, as far as it has one.
std::vector<Headers> valueKeysOf(std::vector<Headers> headersOfKeys, const ValuesOfLevels& values, std::span<const VnValueType> types) {
  for (std::size_t key = 0; key < headersOfKeys.size(); key++) {
    for (std::size_t level = 0; level < types.size(); level++) {
      const std::optional<DbValue>& value = values[level][key];
      if (value) headersOfKeys[key][level] = valueKey(cellOf(*value), types[level]);
    }
  }
  return headersOfKeys;
}

// Returns the first column of each key, or 0 if it has none. Keys with equal headers, such as null and the empty text, are taken in order.
// `stored` has the headers of the table's columns, in the same form as those of the keys.
std::vector<int> matchHeaders(std::span<const Headers> headersOfKeys, const TableShape& shape, std::span<const Headers> stored) {
  std::map<Headers, std::deque<int>> columnsByHeaders;
  for (std::size_t key = 0; key < stored.size(); key++) columnsByHeaders[stored[key]].push_back(shape.firstColumnOf(key));

  std::vector<int> firstColumns;
  for (const Headers& headers : headersOfKeys) {
    const auto found = columnsByHeaders.find(headers);
    const bool hasColumn = found != columnsByHeaders.end() && !found->second.empty();
    firstColumns.push_back(hasColumn ? found->second.front() : 0);
    if (hasColumn) found->second.pop_front();
  }
  return firstColumns;
}

// Older definitions store dates as they were displayed to the user who made them. Under the same locale settings the texts are equal.
// Otherwise some texts may be equal by chance, so the comparison that finds more columns counts.
std::vector<int> storedColumnsOfKeys(std::span<const ColumnKey> keys, const TableShape& shape, std::span<const ListItem> levels) {
  const std::vector<Headers> headers = headersOf(keys, &ColumnKey::headers);
  const std::vector<Headers> valueKeys = valueKeysOf(headers, valuesOfLevels(levels, headers), shape.levelTypes);
  std::vector<int> byValue = matchHeaders(valueKeys, shape, valueKeysOf(shape.headersOfKeys, shape.valuesOfLevels, shape.levelTypes));
  std::vector<int> byText = matchHeaders(headersOf(keys, &ColumnKey::userHeaders), shape, shape.headersOfKeys);
  return std::ranges::count(byValue, 0) < std::ranges::count(byText, 0) ? byValue : byText;
}

// Gives the columns of a definition the values of the keys that were found for them, which its texts may not tell for certain.
void adoptKeys(TableShape& shape, std::span<const ColumnKey> keys, std::span<const int> firstColumns, std::span<const ListItem> levels) {
  const ValuesOfLevels values = valuesOfLevels(levels, headersOf(keys, &ColumnKey::headers));
  for (std::size_t key = 0; key < keys.size(); key++) {
    if (firstColumns[key] == 0) continue;
    const std::size_t stored = shape.keyOfColumn(firstColumns[key]);
    shape.userHeadersOfKeys[stored] = keys[key].userHeaders;
    for (std::size_t level = 0; level < levels.size(); level++) shape.valuesOfLevels[level][stored] = values[level][key];
  }
}

// Expressions calculate with doubles, so their results are rounded to the places of a decimal column. A long code is a decimal already.
void fitCellToColumn(Cell& cell, VnColumnType type) {
  if (type.type != VnValueType::decimal) {
    if (cell.isDecimal()) cell = cell.number();
  } else if (cell.isDecimal()) {
    cell = roundToPlaces(cell.decimal(), type.size);
  } else if (!cell.isNull()) {
    const std::optional<DbValue> rounded = numberValue(cell.number(), type);
    if (rounded) cell = cellOf(*rounded);
  }
}

void fitCellsToColumns(std::span<const VnColumn> columns, ResultCells& result) {
  for (std::size_t column = 0; column < result.columnCount; column++) {
    if (!isNumericType(columns[column].type.type)) continue;
    for (std::size_t index = column; index < result.cells.size(); index += result.columnCount)
      fitCellToColumn(result.cells[index], columns[column].type);
  }
}

void replaceRows(VnInstance& shown, ResultCells result) {
  fitCellsToColumns(shown.table->columns, result);
  Rows& rows = *viewOf(shown).rows;
  rows.clear();
  for (std::size_t first = 0; first < result.cells.size(); first += result.columnCount)
    rows.append(std::span(result.cells).subspan(first, result.columnCount));
}

// The new names and numbers of columns and computed fields, by their former ones.
using NewNames = std::unordered_map<std::string, std::string>;

NewNames newNamesOf(const ColumnNames& former, const ColumnNames& present) {
  NewNames names;
  for (const auto& [column, name] : former) {
    const auto found = present.find(column);
    names.emplace(name, found == present.end() ? goneColumn : found->second);
  }
  return names;
}

// Returns the names that a retrieve gives to repeated columns and fields, each replaced by that of a column that has gone.
NewNames goneNamesOf(const ColumnNames& names) { return newNamesOf(names, {}); }

// Returns the names of row columns and grand totals by their expressions. Only these can be the same in a crosstab with other lists.
ColumnNames namesByExpression(const VnInstance& vantile) {
  const Texts texts = textsOf(vantile);
  const std::vector<std::string> rows = itemTextsOf(texts.rows);
  const std::vector<std::string> values = itemTextsOf(texts.values);
  ColumnNames names;
  for (std::size_t row = 0; row < std::min(rows.size(), vantile.table->columns.size()); row++) {
    names.emplace(std::pair("#" + rows[row], KeyValues()), "#" + std::to_string(row + 1));
    names.emplace(std::pair(rows[row], KeyValues()), vantile.table->columns[row].name);
  }

  for (const auto& object : vantile.detail.objects) {
    const auto* const field = cast<VnCompute>(object.get());
    const Expression* const call = field && field->expression ? field->expression->expression.get() : nullptr;
    if (!call || call->kind() != NodeKind::crosstabFunction || call->operands.size() != 1) continue;

    const int value = toInt(call->operands.front()->numberValue);
    if (value < 1 || value > std::ssize(values)) continue;
    names.emplace(std::pair(std::string(call->operation->name), KeyValues{values[std::size_t(value - 1)]}), field->name);
  }
  return names;
}

// Returns the names that the columns and fields of `shown` have in a design with other lists. The columns of keys are made anew.
NewNames newNamesInDesign(const VnInstance& shown, const VnInstance& design) {
  NewNames names = newNamesOf(namesByExpression(shown), namesByExpression(design));
  for (std::size_t column = 0; column < shown.table->columns.size(); column++) {
    names.emplace("#" + std::to_string(column + 1), goneColumn);
    names.emplace(shown.table->columns[column].name, goneColumn);
  }
  for (const auto& object : shown.detail.objects)
    if (object->type == VnObjectType::compute) names.emplace(object->name, goneColumn);
  names.erase("");
  return names;
}

// Returns the sort order with the new names, or nullopt if it names a column that has gone. The letters for the directions are no names.
std::optional<VnSortList> renamedSort(VnSortList sort, const NewNames& names, const NameResolver& resolver) {
  AttributePool attributes;
  for (VnSortKey& key : sort.keys) key.expression = AnyAttr(attributes.intern(AttrKind::any, renameColumns(key.expression->source, names)));
  return parseSort(attributes, formatSortList(sort), resolver);
}

// The key of a crosstab without rows. Its headings are empty.
ColumnKey keyWithoutHeaders(const Lists& lists) {
  const Headers empty(lists.columns.size());
  return {.headers = empty, .userHeaders = empty, .captions = empty, .captionExpressions = empty, .closedLevels = int(empty.size()) - 1};
}

std::optional<std::vector<DbColumnInfo>> describeStatementOf(VnInstance& shown) {
  if (!connectionOf(shown).ownerTransaction) return std::nullopt;
  const DatabaseHandle database = connectDatabase(shown);
  if (!database) return std::nullopt;

  const generator::Request request{.statement = retrieveStatementOf(*shown.table), .arguments = shown.table->arguments};
  return callForeign(shown, [&] { return generator::describeColumns(*database, request); });
}

}  // namespace

// It holds everything that it works on, because the owner may change the crosstab at every progress text.
struct Crosstab::Computation {
  long generation;
  std::shared_ptr<VnInstance> source;
  Lists lists;
  std::optional<Pivot> pivot{};
};

VnInstance& Crosstab::replaceSource(std::vector<VnColumn> columns) {
  generation_++;
  source_ = makeSource(std::move(columns), textsOf(shown_), shown_);
  return *source_;
}

VnInstance& Crosstab::makeSourceFor(std::span<const DbColumnInfo> result) {
  const std::shared_ptr<VnInstance> previous = source_;
  VnInstance& source = replaceSource(columnsOfResult(result));

  const auto typeOf = [](const VnColumn& column) { return column.type.type; };
  const bool keepsRows = previous && viewOf(*previous).rowCount() > 0 &&
                         std::ranges::equal(previous->table->columns, source.table->columns, {}, typeOf, typeOf);
  if (keepsRows) viewOf(source).setRows(viewOf(*previous).rows);
  return source;
}

void Crosstab::discardSourceRows() {
  if (source_) replaceSource(source_->table->columns);
}

std::shared_ptr<VnInstance> Crosstab::sourceWith(const Texts& texts) {
  if (!source_) {
    const auto result = describeStatementOf(shown_);
    if (!result) return nullptr;
    if (!source_) replaceSource(columnsOfResult(*result));
  }
  return makeSourceFrom(*source_, texts);
}

bool Crosstab::announce(Message text, const Computation& computation) {
  notify(shown_, statusText, message(text));
  return generation_ == computation.generation;
}

bool Crosstab::derive() {
  const platform::WaitCursor waitCursor;
  hasTooManyKeys_ = false;
  hasFailed_ = false;
  const bool fits = compute();
  if (!fits) {
    hasFailed_ = true;
    viewOf(shown_).rows->clear();
  }
  arrangeRows(shown_);

  // The column objects are new, and so are their drop-down lists.
  if (design()) notifyRowsListeners(shown_, [](RowsListener& listener) { listener.retrieveStarting(); });

  if (!fits) showMessageBox(shown_, message(Message::refreshCrosstab));
  if (std::exchange(hasTooManyKeys_, false)) reportIncompleteRows(shown_, message(Message::crosstabColumnLimit));
  if (std::exchange(hasLostSort_, false)) showMessageBox(shown_, message(Message::invalidSort));
  if (std::exchange(hasLostFilter_, false)) showMessageBox(shown_, message(Message::invalidFilter));
  return fits;
}

// A computation that another one has overtaken ends without a change, and counts as a success.
bool Crosstab::compute() {
  if (&primaryVantile(shown_) != &shown_) callForeign(shown_, [&] { stopSharingRows(shown_); });
  generation_++;
  if (!source_ || viewOf(*source_).rowCount() == 0) {
    viewOf(shown_).rows->clear();
    emptyHeadings();
    return true;
  }

  std::optional<Lists> lists = listsOf(*source_);
  if (!lists) return false;
  Computation computation{generation_, source_, std::move(*lists)};
  viewOf(*source_).arguments = viewOf(shown_).arguments;

  if (!announce(Message::calculatingCrosstabColumns, computation)) return true;
  callForeign(shown_, [&] { computation.pivot.emplace(viewOf(*computation.source), computation.lists); });
  if (!announce(Message::calculatingCrosstabRows, computation)) return true;
  computation.pivot->findRows();
  if (!announce(Message::populatingCrosstab, computation)) return true;
  return shown_.crosstabDynamic ? fillDynamic(computation) : fillStatic(computation);
}

bool Crosstab::fillStatic(Computation& computation) {
  design_.reset();
  const Lists& lists = computation.lists;
  const VnTable& table = *shown_.table;
  const int keyCount = keyCountOf(table, lists);
  if (keyCount == 0 || table.crosstabData.size() != lists.columns.size() || hasCrosstabDataOfDesign(table)) return false;

  const auto headers = readDataLines(table.crosstabData, keyCount, int(lists.values.size()));
  if (!headers) return false;

  TableShape shape = makeShape(lists, *headers, *headers);
  const std::size_t columnCount = table.columns.size();
  ResultCells result = callForeign(shown_, [&] {
    const DefinitionInUse guard(shown_);
    const std::vector<ColumnKey> keys = computation.pivot->keys(std::numeric_limits<std::size_t>::max());
    const std::vector<int> firstColumns = storedColumnsOfKeys(keys, shape, lists.columns);
    adoptKeys(shape, keys, firstColumns, lists.columns);
    return computation.pivot->cells(firstColumns, columnCount);
  });
  if (generation_ != computation.generation) return true;

  setShape(shown_, std::move(shape));
  replaceRows(shown_, std::move(result));
  return true;
}

bool Crosstab::fillDynamic(Computation& computation) {
  const Lists& lists = computation.lists;
  std::vector<ColumnKey> keys = callForeign(shown_, [&] { return computation.pivot->keys(keysThatFit(lists)); });
  std::vector<int> firstColumns;
  for (std::size_t key = 0; key < keys.size(); key++) firstColumns.push_back(int(lists.rows.size() + key * lists.values.size()) + 1);

  const std::size_t columnCount = lists.rows.size() + keys.size() * lists.values.size();
  ResultCells result = callForeign(shown_, [&] { return computation.pivot->cells(firstColumns, columnCount); });
  if (!announce(Message::buildingCrosstab, computation)) return true;

  // Other Vantiles can share the rows only as long as they have the same columns.
  const bool hasStoredKeys = !storedKeys_.empty() || (!design_ && hasCrosstabDataOfDesign(*shown_.table));
  if (columnCount != shown_.table->columns.size() || hasStoredKeys) callForeign(shown_, [&] { stopSharingRows(shown_); });
  if (generation_ != computation.generation) return true;
  if (keys.empty() || isDefinitionInUse(shown_) || &primaryVantile(shown_) != &shown_ || !prepareDesign(computation)) return false;

  hasTooManyKeys_ = keys.size() < computation.pivot->keyCount();
  if (!storedKeys_.empty()) showStoredKeys(lists, keys);
  showKeys(lists, std::move(keys));
  replaceRows(shown_, std::move(result));
  makeSpaceForHeadings(shown_, lists);
  return true;
}

// At first the shown Vantile is still the definition as it was written.
bool Crosstab::prepareDesign(const Computation& computation) {
  const Lists& lists = computation.lists;
  if (!design_ && keyCountOf(*shown_.table, lists) == 0) return false;

  if (!design_ && hasFixedKeys(*shown_.table, lists)) {
    if (auto design = defineDynamic(*computation.source, lists, modelOfFormerCrosstab(shown_, lists))) adoptDesign(std::move(design));
  } else if (!design_) {
    design_ = compileSyntax(writeSyntax(shown_), shown_.host).vantile;
    designedSort_ = shown_.table->sort.source;
    if (hasCrosstabDataOfDesign(*shown_.table)) storedKeys_ = readLinesOfDesign(shown_.table->crosstabData, int(lists.values.size()));
  }
  return design_ && keyCountOf(*design_->table, lists) == 1;
}

void Crosstab::adoptDesign(std::unique_ptr<VnInstance> design) {
  // Other rows need a sort order by all of their columns, which the design has.
  VnTable& table = *shown_.table;
  const NewNames names = newNamesInDesign(shown_, *design);
  const bool keepsRows = itemTextsOf(textsOf(shown_).rows) == itemTextsOf(textsOf(*design).rows);
  const std::optional<VnSortList> sort = keepsRows ? renamedSort(table.sort, names, *makeNameResolver(*design)) : std::nullopt;
  table.sort = sort.value_or(design->table->sort);

  // The filter is compiled together with the new columns.
  AttributePool attributes;
  if (table.filter) table.filter = ConditionAttr(attributes.intern(AttrKind::condition, renameColumns(table.filter->source, names)));
  shownNames_.clear();

  for (const auto band : {&VnInstance::detail, &VnInstance::summary, &VnInstance::footer}) {
    VnBand& designed = (*design).*band;
    designed.color = (shown_.*band).color;
    renewExpressions(bandProperties(designed.kind), designed, attributes, {.names = names});
  }

  design_ = std::move(design);
  storedKeys_.clear();
  adoptBands(*design_, shown_);
  forgetSpaceForHeadings(shown_);
  designedSort_ = design_->table->sort.source;
  shown_.crosstabDynamic = true;
}

// Until the first retrieve the shown Vantile is its own design, whose placeholders mean nothing to a reader.
void Crosstab::emptyHeadings() {
  if (!source_ || !shown_.crosstabDynamic || design_ || isDefinitionInUse(shown_) || &primaryVantile(shown_) != &shown_) return;

  std::optional<Lists> lists = listsOf(*source_);
  if (!lists || hasFixedKeys(*shown_.table, *lists)) return;

  const Computation computation{generation_, source_, std::move(*lists)};
  if (!prepareDesign(computation)) return;

  // The filter may need the columns of the stored keys to be valid.
  showKeys(computation.lists, storedKeys_.empty() ? std::vector{keyWithoutHeaders(computation.lists)} : keysWithHeaders(storedKeys_));
}

void Crosstab::followColumns(const NewNames& names) {
  VnTable& table = *shown_.table;
  const auto resolver = makeNameResolver(shown_);
  AttributePool attributes;
  std::optional<VnSortList> sort = renamedSort(table.sort, names, *resolver);
  hasLostSort_ |= !sort;
  if (!sort) sort = parseSort(attributes, designedSort_, *resolver);
  table.sort = sort.value_or(VnSortList{});

  for (const auto& group : shown_.groups) {
    std::optional<VnSortList> groupSort = renamedSort(group->sort.list, names, *resolver);
    hasLostSort_ |= !groupSort;
    group->sort.list = groupSort.value_or(VnSortList{});
  }

  if (table.filter) {
    table.filter = ConditionAttr(attributes.intern(AttrKind::condition, renameColumns(table.filter->source, names)));
    hasLostFilter_ = attributes.compilePending(*resolver) != ParseOutcome::compiled;
    if (hasLostFilter_) table.filter = {};
  }

  // An attribute whose expression names a column that has gone keeps its constant. The column may come back, unless its name is taken.
  Substitution substitution{.names = names};
  std::erase_if(substitution.names, [&](const auto& renamed) {
    return renamed.second == goneColumn && parseExpression(renamed.first, *resolver).outcome() != ParseOutcome::compiled;
  });
  AttributePool lookAttributes;
  for (VnBand* band : shown_.bands()) renewExpressions(bandProperties(band->kind), *band, lookAttributes, substitution);
  for (const PropertyTable* properties : {&vantileProperties(), &htmlSettingsProperties()})
    renewExpressions(*properties, shown_, lookAttributes, substitution);
  lookAttributes.compilePending(*resolver);
}

void Crosstab::showKeys(const Lists& lists, std::vector<ColumnKey> keys) {
  ColumnNames names = expand(*design_, lists, keys, shown_);
  shown_.table->crosstabData = writeDataLines(keys, int(lists.values.size()));
  followColumns(newNamesOf(shownNames_, names));
  markDefinitionChanged(shown_);

  setShape(shown_, makeShape(lists, headersOf(keys, &ColumnKey::headers), headersOf(keys, &ColumnKey::userHeaders)));

  // Without rows a name means what it means in the design: the first key, whichever that will be.
  const bool hasRows = !keys.front().values.empty();
  shownNames_ = hasRows ? std::move(names) : ColumnNames();
  shownLists_ = lists;
  shownKeys_ = std::move(keys);
}

// The names in the filter and the like then follow these keys, as they do from one retrieve to the next.
void Crosstab::showStoredKeys(const Lists& lists, std::span<const ColumnKey> presentKeys) {
  const std::vector<Headers> headersOfKeys = std::exchange(storedKeys_, {});
  std::vector<ColumnKey> keys = keysWithHeaders(headersOfKeys);

  // Keys that have gone get values that no other key has.
  const std::size_t levelCount = lists.columns.size();
  for (std::size_t key = 0; key < keys.size(); key++) keys[key].values.resize(levelCount + key + 1);

  const TableShape shape = makeShape(lists, headersOfKeys, headersOfKeys);
  const std::vector<int> storedColumns = storedColumnsOfKeys(presentKeys, shape, lists.columns);
  for (std::size_t key = 0; key < presentKeys.size(); key++) {
    if (storedColumns[key] == 0) continue;
    ColumnKey& stored = keys[shape.keyOfColumn(storedColumns[key])];
    stored.headers = presentKeys[key].headers;
    stored.userHeaders = presentKeys[key].userHeaders;
    stored.values = presentKeys[key].values;
  }
  showKeys(lists, std::move(keys));

  // If a column goes whose order the rows had when they were saved, the other columns still sort them.
  VnSortList sort = shown_.table->sort;
  std::erase_if(sort.keys, [&](const VnSortKey& key) { return namesColumns(key.expression->source, goneNamesOf(shownNames_)); });
  designedSort_ = sort.keys.empty() ? std::string() : formatSortList(sort);
}

std::vector<std::string> Crosstab::dataLinesOfDesign() const {
  const NewNames names = goneNamesOf(shownNames_);
  const auto namesAny = [&](const VnSortList& sort) { return namesColumns(formatSortList(sort), names); };
  const bool isNeeded =
      !storedKeys_.empty() || namesAny(shown_.table->sort) || namesColumns(tableProperties(), *shown_.table, names) ||
      std::ranges::any_of(shown_.groups, [&](const auto& group) { return namesAny(group->sort.list); }) ||
      std::ranges::any_of(shown_.bands(), [&](const VnBand* band) { return namesColumns(bandProperties(band->kind), *band, names); }) ||
      namesColumns(vantileProperties(), shown_, names) || namesColumns(htmlSettingsProperties(), shown_, names);
  if (!isNeeded) return {};

  std::vector<ColumnKey> keys{placeholderKey(shownLists_)};
  keys.insert(keys.end(), shownKeys_.begin(), shownKeys_.end());
  return writeDataLines(keys, int(shownLists_.values.size()));
}

bool Crosstab::redefine(const Texts& texts) {
  const std::shared_ptr<VnInstance> source = sourceWith(texts);
  const std::optional<Lists> lists = source ? listsOf(*source) : std::nullopt;
  if (!lists) return false;

  callForeign(shown_, [&] { stopSharingRows(shown_); });
  auto design = defineDynamic(*source, *lists, modelOfFormerCrosstab(definitionToWrite(shown_), *lists));
  if (!design || isDefinitionInUse(shown_)) return false;

  generation_++;
  source_ = source;
  adoptDesign(std::move(design));
  viewOf(shown_).rows->clear();
  showKeys(*lists, {keyWithoutHeaders(*lists)});
  shown_.isSyntaxModified = true;

  // The windows must know that the rows have gone before the owner hears of any progress.
  notifyRowsListeners(shown_, [](RowsListener& listener) { listener.rowsReplaced(); });
  notify(shown_, statusText, message(Message::readingData));
  derive();
  return true;
}

void Crosstab::makeSpaceFor(std::shared_ptr<VnInstance> source) {
  source_ = std::move(source);
  viewOf(shown_).arguments = viewOf(*source_).arguments;
  const std::optional<Lists> lists = listsOf(*source_);
  if (lists && compute()) {
    makeSpaceForHeadings(shown_, *lists);
    makeSpaceForLongestDates(shown_);
  }

  source_.reset();
  viewOf(shown_).rows->clear();
}

void Crosstab::designChanged(const VnObject* object, const PropertyEntry* property) {
  updateGridTable(*design_);
  const bool changesStructure = !property || property->hasType<VnBand*>() || property->hasType<VnColumnNumber>();
  if (!changesStructure) {
    // The copies stand side by side, so they cannot all have the design's x.
    const bool isHorizontalPosition = property->name == "x" || property->name == "x1" || property->name == "x2";
    const bool isInLayer = object->band->kind == VnBand::background || object->band->kind == VnBand::foreground;
    if (!isHorizontalPosition || isInLayer) updateCopies(*object, *property, shown_);
  } else if (!shownKeys_.empty() && keyCountOf(*design_->table, shownLists_) == 1 &&
             keyCountOf(*shown_.table, shownLists_) == std::ssize(shownKeys_)) {
    showKeys(Lists(shownLists_), shownKeys_);
  }
}

Crosstab* runningCrosstabOf(VnInstance& vantile) {
  const VnCrosstab* const object = vantile.processing == crosstabStyle && vantile.table ? crosstabOf(vantile) : nullptr;
  if (!object || !object->crosstabOnly) return nullptr;

  if (!vantile.state.find<Crosstab>()) vantile.state.set(std::make_shared<Crosstab>(vantile));
  return vantile.state.find<Crosstab>();
}

VnInstance* designOf(const VnInstance& vantile) {
  const Crosstab* const crosstab = vantile.state.find<Crosstab>();
  return crosstab ? crosstab->design() : nullptr;
}

// The design's own expressions for these are never evaluated, so it does not matter that they were compiled for other columns.
const VnInstance& definitionToWrite(const VnInstance& vantile) {
  VnInstance* const design = designOf(vantile);
  if (!design) return vantile;

  static_cast<VnSettings&>(*design) = vantile;
  design->sparseNames = vantile.sparseNames;
  design->htmlTable = vantile.htmlTable;
  design->htmlGen = vantile.htmlGen;
  for (const VnBand* band : vantile.bands())
    for (VnBand* designed : design->bands())
      if (designed->kind == band->kind && designed->index == band->index) {
        copyBandSettings(*band, *designed);
        designed->height = definedHeightOf(*band, vantile);
      }

  std::vector<VnColumn> columns = std::move(design->table->columns);
  *design->table = *vantile.table;
  design->table->columns = std::move(columns);
  design->table->crosstabData = vantile.state.find<Crosstab>()->dataLinesOfDesign();
  return *design;
}

}  // namespace vn::crosstab
