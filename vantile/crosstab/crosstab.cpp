#include "vantile/crosstab/crosstab.h"

#include <algorithm>
#include <cstddef>
#include <deque>
#include <limits>
#include <map>
#include <utility>

#include "platform/window/cursor.h"
#include "vantile/crosstab/define.h"
#include "vantile/crosstab/expand.h"
#include "vantile/expr/attributepool.h"
#include "vantile/generate/described.h"
#include "vantile/record/columns.h"
#include "vantile/record/gridtable.h"
#include "vantile/rows/cells.h"
#include "vantile/rows/database/connection.h"
#include "vantile/rows/database/retrieve.h"
#include "vantile/rows/notifications.h"
#include "vantile/rows/operations/rowoperations.h"
#include "vantile/rows/operations/sharerows.h"
#include "vantile/rows/store/sharing.h"
#include "vantile/rows/store/view.h"
#include "vantile/rows/textvalue.h"
#include "vantile/rows/valuekey.h"
#include "vantile/syntax/compiler.h"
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
  return keyCountOf(table, lists) > 1 || (!table.crosstabData.empty() && !table.crosstabData.front().starts_with('@'));
}

const TableShape& setShape(VnInstance& shown, const Lists& lists, std::vector<Headers> headersOfKeys) {
  const auto shape = std::make_shared<TableShape>();
  shape->rowColumnCount = int(lists.rows.size());
  shape->valueCount = int(lists.values.size());
  shape->headersOfKeys = std::move(headersOfKeys);
  shown.state.set<TableShape>(shape);
  shown.state.set<CrosstabInfo>(shape);
  return *shape;
}

// A date that was stored without its time is midnight.
VnValueType comparedType(const ListItem& level) { return level.type.type == VnValueType::date ? VnValueType::dateTime : level.type.type; }

// Replaces each header by the key of its value, as far as it has one.
Headers valueKeysOfShown(Headers headers, std::span<const ListItem> levels) {
  for (std::size_t level = 0; level < headers.size(); level++) {
    if (const auto key = valueKey(vm::UserText(headers[level]), comparedType(levels[level]))) headers[level] = *key;
  }
  return headers;
}

// Where a day could also be a month, the headers are read as the user reads them.
std::vector<std::optional<DbValue>> parseHeaders(std::span<const std::string> written, VnColumnType type) {
  if (!isDateTimeType(type.type)) return parseWrittenValues(written, type);

  std::vector<std::optional<DbValue>> values;
  for (const auto& date : vm::parseDateTimes(written, dateKindOf(type.type), vm::localeSettings().dateOrder))
    values.push_back(date ? std::optional<DbValue>(*date) : std::nullopt);
  return values;
}

// Does the same for headers that a definition has stored.
std::vector<Headers> valueKeysOfStored(std::vector<Headers> headersOfKeys, std::span<const ListItem> levels) {
  for (std::size_t level = 0; level < levels.size(); level++) {
    std::vector<std::string> written;
    for (const Headers& headers : headersOfKeys) written.push_back(headers[level]);

    const VnValueType type = comparedType(levels[level]);
    const std::vector<std::optional<DbValue>> values = parseHeaders(written, {type, levels[level].type.size});
    for (std::size_t key = 0; key < values.size(); key++) {
      if (values[key]) headersOfKeys[key][level] = valueKey(cellOf(*values[key]), type);
    }
  }
  return headersOfKeys;
}

// Returns the first column of each key, or 0 if it has none. Keys with equal headers, such as null and the empty text, are taken in order.
// `stored` has the headers of the table's columns, and `headersOf` returns those of a key in the same form.
std::vector<int> matchHeaders(std::span<const ColumnKey> keys, const TableShape& shape, std::span<const Headers> stored, auto&& headersOf) {
  std::map<Headers, std::deque<int>> columnsByHeaders;
  for (std::size_t key = 0; key < stored.size(); key++) columnsByHeaders[stored[key]].push_back(shape.firstColumnOf(key));

  std::vector<int> firstColumns;
  for (const ColumnKey& key : keys) {
    const auto found = columnsByHeaders.find(headersOf(key.headers));
    const bool hasColumn = found != columnsByHeaders.end() && !found->second.empty();
    firstColumns.push_back(hasColumn ? found->second.front() : 0);
    if (hasColumn) found->second.pop_front();
  }
  return firstColumns;
}

// A definition may have been stored under other locale settings, so its headers are compared by their values.
std::vector<int> storedColumnsOfKeys(std::span<const ColumnKey> keys, const TableShape& shape, std::span<const ListItem> levels) {
  return matchHeaders(keys, shape, valueKeysOfStored(shape.headersOfKeys, levels),
                      [&](const Headers& shown) { return valueKeysOfShown(shown, levels); });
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
  if (keyCount == 0 || table.crosstabData.size() != lists.columns.size()) return false;

  auto headers = readDataLines(table.crosstabData, keyCount, int(lists.values.size()));
  if (!headers) return false;

  const TableShape shape = setShape(shown_, lists, std::move(*headers));
  const std::size_t columnCount = table.columns.size();
  ResultCells result = callForeign(shown_, [&] {
    const DefinitionInUse guard(shown_);
    const std::vector<ColumnKey> keys = computation.pivot->keys(std::numeric_limits<std::size_t>::max());
    return computation.pivot->cells(storedColumnsOfKeys(keys, shape, lists.columns), columnCount);
  });
  if (generation_ == computation.generation) replaceRows(shown_, std::move(result));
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
  if (columnCount != shown_.table->columns.size()) callForeign(shown_, [&] { stopSharingRows(shown_); });
  if (generation_ != computation.generation) return true;
  if (keys.empty() || isDefinitionInUse(shown_) || &primaryVantile(shown_) != &shown_ || !prepareDesign(computation)) return false;

  hasTooManyKeys_ = keys.size() < computation.pivot->keyCount();
  showKeys(lists, std::move(keys));
  replaceRows(shown_, std::move(result));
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
  }
  return design_ && keyCountOf(*design_->table, lists) == 1;
}

void Crosstab::adoptDesign(std::unique_ptr<VnInstance> design) {
  design_ = std::move(design);
  adoptBands(*design_, shown_);
  designedSort_ = design_->table->sort.source;
  shown_.table->sort = design_->table->sort;
  shown_.crosstabDynamic = true;
}

// Both refer to columns by number, so they are compiled again from their texts.
void Crosstab::recompileSortAndFilter() {
  VnTable& table = *shown_.table;
  const auto names = makeNameResolver(shown_);
  AttributePool attributes;
  std::optional<VnSortList> sort = parseSort(attributes, table.sort.source, *names);
  hasLostSort_ |= !sort;
  if (!sort) sort = parseSort(attributes, designedSort_, *names);
  table.sort = sort.value_or(VnSortList{});

  if (!table.filter) return;
  table.filter = ConditionAttr(attributes.intern(AttrKind::condition, table.filter->source));
  hasLostFilter_ = attributes.compilePending(*names) != ParseOutcome::compiled;
  if (hasLostFilter_) table.filter = {};
}

void Crosstab::showKeys(const Lists& lists, std::vector<ColumnKey> keys) {
  expand(*design_, lists, keys, shown_);
  shown_.table->crosstabData = writeDataLines(keys, int(lists.values.size()));
  recompileSortAndFilter();
  markDefinitionChanged(shown_);

  std::vector<Headers> headers;
  for (const ColumnKey& key : keys) headers.push_back(key.headers);
  setShape(shown_, lists, std::move(headers));
  shownLists_ = lists;
  shownKeys_ = std::move(keys);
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
  showKeys(*lists, {placeholderKey(*lists)});
  shown_.isSyntaxModified = true;

  // The windows must know that the rows have gone before the owner hears of any progress.
  notifyRowsListeners(shown_, [](RowsListener& listener) { listener.rowsReplaced(); });
  notify(shown_, statusText, message(Message::readingData));
  derive();
  return true;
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
      if (designed->kind == band->kind && designed->index == band->index) copyBandSettings(*band, *designed);

  std::vector<VnColumn> columns = std::move(design->table->columns);
  *design->table = *vantile.table;
  design->table->columns = std::move(columns);
  design->table->crosstabData.clear();
  return *design;
}

}  // namespace vn::crosstab
