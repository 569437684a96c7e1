#include "vantile/crosstab/define.h"

#include <algorithm>
#include <cstddef>
#include <string>
#include <string_view>
#include <utility>

#include "hostapi/quoting.h"
#include "hostapi/text.h"
#include "mbcs/mbcs.h"
#include "vantile/crosstab/pivot.h"
#include "vantile/crosstab/substitution.h"
#include "vantile/crosstab/words.h"
#include "vantile/expr/attributepool.h"
#include "vantile/generate/generate.h"
#include "vantile/generate/looks.h"
#include "vantile/generate/names.h"
#include "vantile/record/columns.h"
#include "vantile/record/gridtable.h"
#include "vantile/record/lengths.h"
#include "vantile/syntax/compiler.h"
#include "vantile/syntax/objectstatements.h"
#include "vantile/syntax/sourcenames.h"

namespace vn::crosstab {

namespace {

// The widths of generated columns, in characters.
constexpr int numberLength = 15;
constexpr int otherLength = 20;
constexpr int totalLength = 30;

// A name of this length or more leaves no room for a number.
constexpr std::size_t maxNumberedNameLength = 36;

// Returns the number of the first column that the expression reads and that has the type of `item`, or 0.
int firstColumnReadBy(const Expression& expression, const ListItem& item, const VnInstance& vantile) {
  if (const VnColumn* const column = expression.kind() == NodeKind::column ? columnAt(vantile, expression.index) : nullptr) {
    const VnValueType type = column->type.type;
    return type == item.type.type || (isNumericType(type) && isNumericType(item.type.type)) ? expression.index : 0;
  }

  int found = 0;
  forEachChild(expression, [&](const Expression& child) { found = found ? found : firstColumnReadBy(child, item, vantile); });
  return found;
}

void dropExpression(VnAttr& attr) {
  const std::string constant(attr->constant());
  attr = VnAttr(std::make_shared<const AttrValue>(AttrValue{constant, constant.size(), attr->number}));
}

// Expressions in the look of one object would be wrong for the others, so only the constants are taken.
generator::Appearance constantAppearanceOf(const VnTextual* object) {
  if (!object) return {};

  const std::unique_ptr<VnObject> copy = object->clone();
  forEachAttr(propertiesOf(copy->type), *copy, dropExpression);
  generator::Appearance appearance = generator::appearanceOf(static_cast<const VnTextual&>(*copy));
  if (!object->font.face) appearance.font.reset();
  appearance.height = object->height.integer();
  return appearance;
}

template <class T>
const T* firstObjectIn(const VnBand& band) {
  for (const auto& object : band.objects)
    if (const T* const found = cast<T>(object.get())) return found;
  return nullptr;
}

class Definer {
 public:
  Definer(const VnInstance& source, const Lists& lists, std::span<const ColumnKey> keys, const Model& model, bool isDynamic)
      : source_(source), lists_(lists), keys_(keys), model_(model), isDynamic_(isDynamic) {}

  std::unique_ptr<VnInstance> define();

 private:
  // A heading above the last header band. It covers the grid columns from `first` to `last`; bands count from 0.
  struct UpperHeading {
    std::string text;
    std::size_t band;
    std::size_t first;
    std::size_t last;
  };

  std::size_t levelCount() const { return lists_.columns.size(); }
  bool hasOneValue() const { return lists_.values.size() == 1; }
  const VnColumn* inheritedColumn(std::size_t item) const { return columnAt(model_.vantile, model_.columnOfItem[item]); }
  const VnTextual* lookOf(std::size_t item) const;

  std::string claimName(const std::string& wanted);
  std::string numberedName(const std::string& name, bool isComputed) const;
  std::string keptName(std::size_t item) const;
  std::string rowHeading(std::size_t row) const;

  void addStoredColumn(std::size_t item, const std::string& name, const std::string& heading);
  void addRowColumns();
  void addColumnsOfKeys();
  void addTotal(std::size_t value, const std::string& name, const std::string& arguments, const std::string& heading);
  void addSubtotals(const ColumnKey& key, std::size_t level);
  void addGrandTotals();
  void addTopHeadings();
  void addHeadingOverLastColumn(std::string_view text);

  std::string styleText() const;
  generator::Description description() const;
  void completeTable(VnInstance& result) const;
  void continueGroups(VnInstance& result) const;
  void addUpperHeadings(VnInstance& result) const;

  const VnInstance& source_;
  const Lists& lists_;
  const std::span<const ColumnKey> keys_;
  const Model& model_;
  const bool isDynamic_;

  // The grid columns from left to right, and for each table column the index of its item.
  std::vector<generator::GivenColumn> columns_;
  std::vector<std::size_t> itemOfTableColumn_;
  std::vector<UpperHeading> upperHeadings_;
  generator::UsedNames names_;
  int totalCount_ = 0;
};

const VnTextual* Definer::lookOf(std::size_t item) const {
  const VnColumn* const column = columnAt(model_.vantile, model_.lookOfItem[item]);
  return column ? cast<VnColumnObject>(column->object) : nullptr;
}

std::string Definer::claimName(const std::string& wanted) {
  return names_.claim(wanted) ? wanted : names_.claimNumbered(wanted, generator::NameOf::column);
}

// The number says how many earlier columns of the same kind begin with the name.
std::string Definer::numberedName(const std::string& name, bool isComputed) const {
  const auto count = std::ranges::count_if(columns_, [&](const generator::GivenColumn& column) {
    return column.expression.empty() != isComputed && column.name.starts_with(name);
  });
  const bool fits = count > 0 ? name.size() <= maxNumberedNameLength : name.size() < maxNameLength;
  if (!fits && isComputed) return "comp" + std::to_string(totalCount_ + 1);
  return count > 0 ? (fits ? name : "val") + "_" + std::to_string(count) : name;
}

// Returns an empty text if the item gets a new name.
std::string Definer::keptName(std::size_t item) const {
  const VnColumn* const column = model_.isCrosstab && isDynamic_ ? inheritedColumn(item) : nullptr;
  return column && isName(column->name) ? column->name : std::string();
}

std::string Definer::rowHeading(std::size_t row) const {
  const VnColumn* const column = model_.isCrosstab ? inheritedColumn(row) : nullptr;
  const auto* const former = column ? cast<VnText>(model_.vantile.findObject(column->name + "_t")) : nullptr;
  return former && former->text ? std::string(former->text->constant()) : asHeading(lists_.rows[row].text);
}

void Definer::addStoredColumn(std::size_t item, const std::string& name, const std::string& heading) {
  const bool isRow = item < lists_.rows.size();
  const ListItem& listItem = isRow ? lists_.rows[item] : lists_.values[item - lists_.rows.size()];
  const std::string kept = keptName(item);
  columns_.push_back({.name = kept.empty() ? claimName(name) : kept,
                      .heading = heading.empty() ? " " : heading,
                      .type = listItem.type,
                      .length = isNumericType(listItem.type.type) ? numberLength : otherLength,
                      .look = lookOf(item),
                      .totalFunction = std::string(isRow ? "" : totalFunctionOf(listItem.text))});
  itemOfTableColumn_.push_back(item);
}

void Definer::addRowColumns() {
  for (std::size_t row = 0; row < lists_.rows.size(); row++) {
    const std::string& text = lists_.rows[row].text;
    addStoredColumn(row, isName(text) ? mbcs::lower(text) : "row_column", rowHeading(row));
  }
}

// With one value, the innermost headers are the headings of the columns. With several, they have a band of their own.
void Definer::addColumnsOfKeys() {
  std::vector<std::size_t> firstColumnOfLevel(levelCount(), columns_.size());
  for (const ColumnKey& key : keys_) {
    for (std::size_t value = 0; value < lists_.values.size(); value++) {
      const std::string& text = lists_.values[value].text;
      const std::string heading = asHeading(hasOneValue() ? key.headers.back() : valueCaption(text));
      addStoredColumn(lists_.rows.size() + value, numberedName(valueColumnName(text), /*isComputed=*/false), heading);
    }

    const std::size_t lastValueColumn = columns_.size() - 1;
    const std::size_t outermostClosed = levelCount() - 1 - std::size_t(key.closedLevels);
    for (std::size_t level = levelCount(); level-- > outermostClosed;) {
      const bool isInnermost = level + 1 == levelCount();
      if (!isInnermost || !hasOneValue())
        upperHeadings_.push_back({asHeading(key.headers[level]), level + 1, firstColumnOfLevel[level], lastValueColumn});
      if (!isInnermost) addSubtotals(key, level);
    }
    std::fill(firstColumnOfLevel.begin() + std::ptrdiff_t(outermostClosed), firstColumnOfLevel.end(), columns_.size());
  }
}

// The total of counts is their sum.
void Definer::addTotal(std::size_t value, const std::string& name, const std::string& arguments, const std::string& heading) {
  const ListItem& item = lists_.values[value];
  const std::string function(totalFunctionOf(item.text));
  columns_.push_back(
      {.name = claimName(name),
       .heading = heading,
       .expression = "crosstab" + (function == "count" ? "sum" : function) + "(" + std::to_string(value + 1) + arguments + ")",
       .type = {VnValueType::number},
       .length = totalLength,
       .look = isNumericType(item.type.type) ? lookOf(lists_.rows.size() + value) : nullptr,
       .totalFunction = function});
  totalCount_++;
}

void Definer::addHeadingOverLastColumn(std::string_view text) {
  upperHeadings_.push_back({asHeading(vm::trimSurroundingBlanks(text)), 0, columns_.size() - 1, columns_.size() - 1});
}

void Definer::addSubtotals(const ColumnKey& key, std::size_t level) {
  const std::string header = vm::quoteWithTildes(subtotalHeader(key.headers, level, key.joining), vm::quoteAndTilde);
  for (std::size_t value = 0; value < lists_.values.size(); value++) {
    const std::string& text = lists_.values[value].text;
    if (totalFunctionOf(text).empty()) continue;

    const std::string name = numberedName(std::string(totalFunctionOf(text)) + "_" + valueColumnName(text), /*isComputed=*/true);
    addTotal(value, name, ", " + std::to_string(levelCount() - level) + ", " + header, " ");
    addHeadingOverLastColumn(key.headers[level] + " " + valueCaption(text));
  }
}

void Definer::addGrandTotals() {
  for (std::size_t value = 0; value < lists_.values.size(); value++) {
    const std::string& text = lists_.values[value].text;
    if (totalFunctionOf(text).empty()) continue;

    const std::string name = "grand_" + std::string(totalFunctionOf(text)) + "_" + valueColumnName(text);
    addTotal(value, name.size() < maxNameLength ? name : "comp" + std::to_string(totalCount_ + 1), "",
             hasOneValue() ? "Grand Total " : " ");
    if (!hasOneValue()) addHeadingOverLastColumn("Total " + valueCaption(text));
  }
}

// Each column expression stands over one value column. Where there is none, it joins the expression before it.
void Definer::addTopHeadings() {
  if (hasOneValue()) upperHeadings_.push_back({asHeading(valueCaption(lists_.values.front().text)), 0, 0, 0});

  for (std::size_t level = 0; level < levelCount(); level++) {
    const std::size_t column = lists_.rows.size() + level;
    const std::string text = asHeading(lists_.columns[level].text);
    if (column < columns_.size() && columns_[column].expression.empty()) {
      upperHeadings_.push_back({text, 0, column, column});
    } else {
      upperHeadings_.back().text += ", " + text;
    }
  }
}

// The lists and the source names are set after compiling.
std::string Definer::styleText() const {
  const std::size_t headerBands = levelCount() + (hasOneValue() ? 1 : 2);
  return "style(type=crosstab headers=" + std::to_string(headerBands) + ") vantile(crosstab.dynamic=" + (isDynamic_ ? "yes" : "no") +
         " units=" + std::to_string(model_.vantile.units) + ") crosstab(crosstabonly=yes numrows=" + std::to_string(lists_.rows.size()) +
         " numcolumns=" + std::to_string(levelCount()) + " numvalues=" + std::to_string(lists_.values.size()) +
         (totalCount_ > 0 ? " computations=\"sum\")" : ")");
}

generator::Description Definer::description() const {
  const VnInstance& model = model_.vantile;
  const bool hasBands = model.headers.front()->height > 0 && model.detail.height > 0;
  return {.source = hasBands ? &model : nullptr,
          .keepsHeaderHeights = model_.isCrosstab,
          .texts = constantAppearanceOf(firstObjectIn<VnText>(*model.headers.front())),
          .columns = constantAppearanceOf(firstObjectIn<VnColumnObject>(model.detail)),
          .givenColumns = columns_};
}

void Definer::completeTable(VnInstance& result) const {
  VnTable& table = *result.table;
  table.retrieve = model_.vantile.table->retrieve;
  table.procedure = model_.vantile.table->procedure;
  table.dataStorage = model_.vantile.table->dataStorage;
  if (!isDynamic_) table.crosstabData = writeDataLines(keys_, int(lists_.values.size()));

  std::string sort;
  for (std::size_t index = 0; index < table.columns.size(); index++) {
    VnColumn& column = table.columns[index];
    if (const VnColumn* const inherited = inheritedColumn(itemOfTableColumn_[index])) {
      column.values = inherited->values;
      if (column.type.type == VnValueType::character && inherited->type.type == VnValueType::character) column.type = inherited->type;
    }
    if (index < lists_.rows.size()) sort += (index > 0 ? ", " : "") + column.name + " A";
    if (index + 1 < lists_.rows.size()) result.sparseNames += (index > 0 ? "\t" : "") + column.name;
  }

  AttributePool attributes;
  table.sort = parseSort(attributes, sort, *makeNameResolver(result)).value_or(VnSortList{});
}

// The groups of a former crosstab keep their settings if their row column is continued. Their heights depend on the new totals.
void Definer::continueGroups(VnInstance& result) const {
  if (!model_.isCrosstab) return;

  AttributePool attributes;
  for (const auto& group : result.groups) {
    const int column = model_.columnOfItem[std::size_t(group->level - 1)];
    const auto former = std::ranges::find_if(model_.vantile.groups, [&](const auto& candidate) {
      const Expression* const key = candidate->by.keys.size() == 1 ? candidate->by.keys.front()->expression.get() : nullptr;
      return key && key->kind() == NodeKind::column && key->index == column;
    });
    if (former == model_.vantile.groups.end()) continue;

    VnGroup settings;
    constexpr std::string_view ownProperties[] = {"level", "by", "sort", "header.height", "trailer.height"};
    copyProperties(groupProperties(), **former, groupProperties(), settings, ownProperties);
    forEachAttr(groupProperties(), settings, dropExpression);
    copyProperties(groupProperties(), settings, groupProperties(), *group, ownProperties);
    group->sort.list = parseSort(attributes, (*former)->sort.list.source, *makeNameResolver(result)).value_or(VnSortList{});
  }
}

// Each is a copy of the heading of its first column.
void Definer::addUpperHeadings(VnInstance& result) const {
  const std::span<const GridTable::Entry> grid = gridTableOf(result)->entries();
  AttributePool attributes;
  for (const UpperHeading& heading : upperHeadings_) {
    const auto& members = grid[heading.first].members;
    const auto lowest = std::ranges::find(members, VnObjectType::text, &VnObject::type);
    if (lowest == members.end()) continue;

    const VnObject& last = *grid[heading.last].column;
    std::unique_ptr<VnObject> text = (*lowest)->clone();
    text->name.clear();
    cast<VnText>(text.get())->text = TextAttr(attributes.intern(AttrKind::text, heading.text));
    setLength(text->width, last.x.integer() + last.width.integer() - text->x.integer(), OldExpression::drop);
    result.addObject(*result.headers[heading.band], std::move(text));
  }
  updateGridTable(result);
}

// Marks the objects that belong to keys: the value columns and the subtotals.
void markRepeatedObjects(VnInstance& result, int rowColumnCount) {
  for (const auto& object : result.detail.objects) {
    if (auto* const column = cast<VnColumnObject>(object.get())) column->crosstabRepeat = column->column.value > rowColumnCount;

    auto* const total = cast<VnCompute>(object.get());
    if (total && total->expression->expression) total->crosstabRepeat = total->expression->expression->operands.size() > 1;
  }
}

// New columns stand at the height of inherited ones, and all header bands have the color behind the model's headings.
void followModelBands(const VnInstance& model, VnInstance& result) {
  if (const auto* const first = firstObjectIn<VnColumnObject>(model.detail); first && result.detail.height == model.detail.height)
    for (const auto& object : result.detail.objects) setLength(object->y, first->y.integer(), OldExpression::drop);

  const IntAttr& headerColor = model.headers.front()->color;
  if (headerColor && !headerColor->expression)
    for (const auto& header : result.headers) header->color = headerColor;
}

// Whether an object can do without the columns that a new definition may lack. A computed field needs those that its expression names.
bool outlastsColumns(const VnObject& object) {
  return object.type != VnObjectType::column && object.type != VnObjectType::tableBlob && object.type != VnObjectType::crosstab;
}

void keepObjects(const VnBand& former, VnBand& band, VnInstance& result) {
  for (const auto& object : former.objects) {
    if (!outlastsColumns(*object)) continue;

    AttributePool attributes;
    std::unique_ptr<VnObject> copy = adaptedCopy(*object, Substitution(), attributes);
    const bool isValid = attributes.compilePending(*makeNameResolver(result)) != ParseOutcome::failed;
    if (!isValid && copy->type == VnObjectType::compute) continue;

    if (!copy->name.empty() && result.findObject(copy->name)) copy->name.clear();
    copy->band = &band;
    placeObject(result, std::move(copy));
  }
}

// The lists generate nothing in the footer and behind or before the rows, so what the designer has put there stays.
void keepSurroundings(const VnInstance& former, VnInstance& result) {
  result.footer.height = former.footer.height;
  keepObjects(former.footer, result.footer, result);
  for (const auto layer : {&VnInstance::background, &VnInstance::foreground}) {
    if (!(former.*layer)) continue;
    if (!(result.*layer)) result.*layer = std::make_unique<VnBand>((former.*layer)->kind);
    keepObjects(*(former.*layer), *(result.*layer), result);
  }
}

// The lists must find their columns under the same names when the statement is run again.
Texts textsWithSourceNames(const VnInstance& source) {
  Texts texts = textsOf(source);
  if (!texts.sourceNames.empty()) return texts;

  for (const VnColumn& column : source.table->columns) texts.sourceNames += (texts.sourceNames.empty() ? "" : ", ") + column.name;
  if (parseSourceNames(texts.sourceNames).empty()) texts.sourceNames.clear();
  return texts;
}

std::unique_ptr<VnInstance> Definer::define() {
  if (keysThatFit(lists_) == 0 || keys_.empty()) return nullptr;

  for (std::size_t item = 0; item < model_.columnOfItem.size(); item++)
    if (!keptName(item).empty()) names_.claim(keptName(item));
  addRowColumns();
  addColumnsOfKeys();
  addGrandTotals();
  addTopHeadings();

  const generator::Request request{.arguments = model_.vantile.table->arguments, .style = styleText()};
  std::unique_ptr<VnInstance> result = compileSyntax(generator::fromDescription(description(), request).syntax, source_.host).vantile;
  if (!result || gridTableOf(*result)->entries().size() != columns_.size()) return nullptr;

  followModelBands(model_.vantile, *result);
  completeTable(*result);
  continueGroups(*result);
  setTexts(*result, textsWithSourceNames(source_));
  markRepeatedObjects(*result, int(lists_.rows.size()));
  addUpperHeadings(*result);
  if (model_.isCrosstab) keepSurroundings(model_.vantile, *result);
  return result;
}

// A count has no unit, so it looks like no other value.
bool haveSameUnit(const std::string& value, const std::string& otherValue) {
  const std::optional<std::string_view> argument = aggregateArgumentOf(value);
  const bool isCount = totalFunctionOf(value) == "count" || totalFunctionOf(otherValue) == "count";
  return argument && !isCount && argument == aggregateArgumentOf(otherValue);
}

}  // namespace

Model modelOfSourceRows(const VnInstance& vantile, const Lists& lists) {
  Model model{vantile};
  for (const auto* list : {&lists.rows, &lists.values})
    for (const ListItem& item : *list)
      model.columnOfItem.push_back(totalFunctionOf(item.text) == "count" ? 0 : firstColumnReadBy(*item.value, item, vantile));
  model.lookOfItem = model.columnOfItem;
  return model;
}

Model modelOfFormerCrosstab(const VnInstance& vantile, const Lists& lists) {
  Model model{.vantile = vantile, .isCrosstab = true};
  int firstColumn = 1;
  const auto match = [&](const std::vector<ListItem>& items, const std::string& formerList) {
    const std::vector<std::string> former = itemTextsOf(formerList);
    const auto numberOf = [&](auto text) { return text == former.end() ? 0 : firstColumn + int(text - former.begin()); };
    for (const ListItem& item : items) {
      const int column = numberOf(std::ranges::find(former, item.text));
      const int similar = numberOf(std::ranges::find_if(former, [&](const std::string& text) { return haveSameUnit(text, item.text); }));

      // No column is continued twice, because its name would be too.
      model.columnOfItem.push_back(std::ranges::count(model.columnOfItem, column) > 0 ? 0 : column);
      model.lookOfItem.push_back(column ? column : similar);
    }
    firstColumn += int(former.size());
  };

  const Texts texts = textsOf(vantile);
  match(lists.rows, texts.rows);
  match(lists.values, texts.values);
  return model;
}

ColumnKey placeholderKey(const Lists& lists) {
  ColumnKey key{.closedLevels = int(lists.columns.size()) - 1};
  for (const ListItem& level : lists.columns) key.headers.push_back(placeholderOf(level.text));
  return key;
}

std::unique_ptr<VnInstance> defineStatic(const VnInstance& source, const Lists& lists, std::span<const ColumnKey> keys,
                                         const Model& model) {
  return Definer(source, lists, keys, model, /*isDynamic=*/false).define();
}

std::unique_ptr<VnInstance> defineDynamic(const VnInstance& source, const Lists& lists, const Model& model) {
  const ColumnKey keys[] = {placeholderKey(lists)};
  return Definer(source, lists, keys, model, /*isDynamic=*/true).define();
}

}  // namespace vn::crosstab
