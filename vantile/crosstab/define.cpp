#include "vantile/crosstab/define.h"

#include <algorithm>
#include <cstddef>
#include <map>
#include <optional>
#include <string>
#include <string_view>
#include <type_traits>
#include <utility>
#include <variant>
#include <vector>

#include "hostapi/text.h"
#include "mbcs/mbcs.h"
#include "vantile/crosstab/headerdisplay.h"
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
#include "vantile/syntax/propertyvalues.h"
#include "vantile/syntax/sourcenames.h"

namespace vn::crosstab {

namespace {

// The widths of generated columns, in characters.
constexpr int numberLength = 15;
constexpr int otherLength = 20;

// A total has some more digits than the values, and is never narrower than a column of them.
constexpr int totalLength = 18;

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

// An expression that did not compile counts too.
bool hasExpressionText(const VnAttr& attr) { return attr && attr->constantSize < attr->source.size(); }

// Replaces the properties whose expressions would be wrong for this record. The constant before an expression is no substitute, because it
// may be a mere filler that is never displayed. So each property is taken from the first of `others`, which have the same type, where it
// has no expression, and is left out if there is none. Only positions and sizes keep their constants.
template <class T>
void replaceExpressions(const PropertyTable& table, T& record, const std::vector<const T*>& others) {
  for (const std::size_t index : table.attributes()) {
    const PropertyEntry& entry = table.entries()[index];
    Record* const holder = entry.holderIn(record);
    if (!holder) continue;

    entry.visitMember([&]<class Member>(Member Record::*member) {
      if constexpr (std::is_base_of_v<VnAttr, Member>) {
        Member& attr = holder->*member;
        if (!hasExpressionText(attr)) return;
        if constexpr (std::is_same_v<Member, HorizontalAttr> || std::is_same_v<Member, VerticalAttr>)
          return setLength(attr, attr.integer(), OldExpression::drop);

        attr = {};
        for (const T* const other : others) {
          const Record* const otherHolder = entry.holderIn(*other);
          if (!otherHolder || hasExpressionText(otherHolder->*member)) continue;
          attr = otherHolder->*member;
          break;
        }
      }
    });
  }
}

template <class T>
std::vector<const VnObject*> objectsIn(const VnBand& band) {
  std::vector<const VnObject*> found;
  for (const auto& object : band.objects)
    if (cast<T>(object.get())) found.push_back(object.get());
  return found;
}

// Returns the look of the first object of type T in the band, without its expressions.
template <class T>
generator::Appearance plainAppearanceIn(const VnBand& band) {
  const std::vector<const VnObject*> objects = objectsIn<T>(band);
  if (objects.empty()) return {};

  const std::unique_ptr<VnObject> copy = objects.front()->clone();
  replaceExpressions(propertiesOf(copy->type), *copy, objects);
  const T& plain = *cast<T>(copy.get());
  generator::Appearance appearance = generator::appearanceOf(plain);
  if (!plain.font.face) appearance.font.reset();
  appearance.height = plain.height.integer();
  return appearance;
}

// Returns the expression in the text of a heading with this constant, or an empty text.
std::string expressionOfHeading(const VnInstance& vantile, const std::string& constant) {
  for (const auto& band : vantile.headers) {
    for (const auto& object : band->objects) {
      const auto* const heading = cast<VnText>(object.get());
      if (heading && heading->text && heading->text->source.starts_with(constant + "\t"))
        return heading->text->source.substr(constant.size() + 1);
    }
  }
  return {};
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

    // The expression that displays the text better, or an empty text.
    std::string display{};
  };

  std::size_t levelCount() const { return lists_.columns.size(); }
  bool hasOneValue() const { return lists_.values.size() == 1; }
  const VnColumn* inheritedColumn(std::size_t item) const { return columnAt(model_.vantile, model_.columnOfItem[item]); }
  const VnTextual* lookOf(std::size_t item) const;
  std::vector<const VnObject*> formerTotalsOf(const VnObject* look) const;

  std::string claimName(const std::string& wanted);
  std::string numberedName(const std::string& name, bool isComputed) const;
  std::string keptName(std::size_t item) const;
  std::string rowHeading(std::size_t row) const;

  // Returns the column of the source that the item consists of, or null if it is another expression.
  const VnColumn* sourceColumnOf(const ListItem& item) const;

  // Returns the expression for a heading that displays the header as cells do, or an empty text if the header itself does.
  std::string headerDisplay(std::size_t level, const ColumnKey& key) const;
  ValueDisplay newRowDisplay(const ListItem& item) const;

  void addStoredColumn(std::size_t item, const std::string& name, const std::string& heading);
  void addRowColumns();
  void addColumnsOfKeys();
  void addTotal(std::size_t value, const std::string& name, const std::string& arguments, const std::string& heading);
  void addSubtotals(const ColumnKey& key, std::size_t level);
  void addGrandTotals();
  void addTopHeadings();
  void addHeadingOverLastColumn(std::string_view text, const std::string& display = {});

  std::string styleText() const;
  generator::Description description() const;
  void completeTable(VnInstance& result) const;
  Substitution namesForLookOf(std::size_t tableColumn, const VnInstance& result) const;
  void adaptLooks(VnInstance& result) const;
  void alignTotalWeights(VnInstance& result) const;
  void breakLongTexts(VnInstance& result) const;
  void continueGroups(VnInstance& result) const;
  void addUpperHeadings(VnInstance& result) const;
  void completeInnermostHeadings(VnInstance& result) const;
  void keepHeadingAlignments(VnInstance& result) const;

  const VnInstance& source_;
  const Lists& lists_;
  const std::span<const ColumnKey> keys_;
  const Model& model_;
  const bool isDynamic_;

  // The grid columns from left to right, and for each table column the index of its item.
  std::vector<generator::GivenColumn> columns_;
  std::vector<std::size_t> itemOfTableColumn_;
  std::vector<UpperHeading> upperHeadings_;

  // For grid columns whose own heading is a header, the expression that displays it better.
  std::map<std::size_t, std::string> innermostDisplays_;

  generator::UsedNames names_;
  int totalCount_ = 0;
};

const VnTextual* Definer::lookOf(std::size_t item) const {
  const VnColumn* const column = columnAt(model_.vantile, model_.lookOfItem[item]);
  return column ? cast<VnColumnObject>(column->object) : nullptr;
}

// Returns the totals of a value column in the former crosstab: first those of its rows, and then those below the column.
std::vector<const VnObject*> Definer::formerTotalsOf(const VnObject* look) const {
  const auto* const column = cast<VnColumnObject>(look);
  if (!model_.isCrosstab || !column) return {};

  std::vector<const VnObject*> totals;
  const int value = column->column.value - int(itemTextsOf(textsOf(model_.vantile).rows).size());
  for (const VnObject* const object : objectsIn<VnCompute>(model_.vantile.detail)) {
    const AnyAttr& expression = cast<VnCompute>(object)->expression;
    const Expression* const call = expression ? expression->expression.get() : nullptr;
    if (call && call->kind() == NodeKind::crosstabFunction && toInt(call->operands.front()->numberValue) == value) totals.push_back(object);
  }
  for (const GridTable::Entry& entry : gridTableOf(model_.vantile)->entries()) {
    if (entry.column != column) continue;
    for (const VnObject* const member : entry.members)
      if (cast<VnCompute>(member)) totals.push_back(member);
  }
  return totals;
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

const VnColumn* Definer::sourceColumnOf(const ListItem& item) const {
  return item.value->kind() == NodeKind::column ? columnAt(source_, item.value->index) : nullptr;
}

std::string Definer::headerDisplay(std::size_t level, const ColumnKey& key) const {
  const std::string& header = key.headers[level];

  // A placeholder stays the same in each design, and so does the expression that displays its headers.
  const std::string formerDisplay = expressionOfHeading(model_.vantile, header);
  if (!formerDisplay.empty()) return formerDisplay;

  const VnColumn* const inherited = columnAt(model_.vantile, model_.columnOfLevel[level]);
  const VnColumn* const column = inherited ? inherited : sourceColumnOf(lists_.columns[level]);
  const ValueDisplay cells = column ? displayOf(*column) : ValueDisplay();
  const auto code = cells.codes.empty() ? std::nullopt : headerInCodes(cells.codes, column->type, header, key.isNull(level));
  const std::string display = column ? headerExpression(cells, column->type.type, code.value_or(header)) : std::string();
  return display.empty() ? key.captionExpressions[level] : display;
}

// Returns the display of a row expression that inherits no column, but may have been a column expression before.
ValueDisplay Definer::newRowDisplay(const ListItem& item) const {
  const std::string formerDisplay = expressionOfHeading(model_.vantile, placeholderOf(item.text));
  if (!formerDisplay.empty()) return displayReadFrom(formerDisplay);

  const VnColumn* const column = sourceColumnOf(item);
  return column ? displayOf(*column) : ValueDisplay();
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
                      .mayHaveCodes = isRow,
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
      if (hasOneValue()) innermostDisplays_[columns_.size()] = headerDisplay(levelCount() - 1, key);
      const std::string heading = asHeading(hasOneValue() ? key.captions.back() : valueCaption(text));
      addStoredColumn(lists_.rows.size() + value, numberedName(valueColumnName(text), /*isComputed=*/false), heading);
    }

    const std::size_t lastValueColumn = columns_.size() - 1;
    const std::size_t outermostClosed = levelCount() - 1 - std::size_t(key.closedLevels);
    for (std::size_t level = levelCount(); level-- > outermostClosed;) {
      const bool isInnermost = level + 1 == levelCount();
      if (!isInnermost || !hasOneValue())
        upperHeadings_.push_back(
            {asHeading(key.captions[level]), level + 1, firstColumnOfLevel[level], lastValueColumn, headerDisplay(level, key)});
      if (!isInnermost) addSubtotals(key, level);
    }
    std::fill(firstColumnOfLevel.begin() + std::ptrdiff_t(outermostClosed), firstColumnOfLevel.end(), columns_.size());
  }
}

// The crosstab functions know only numbers, so the greatest or least date, time or text of a row has no column.
bool hasTotalColumns(const ListItem& value) { return isNumericType(value.type.type) && !totalFunctionOf(value.text).empty(); }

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
       .look = lookOf(lists_.rows.size() + value),
       .totalFunction = function});
  totalCount_++;
}

void Definer::addHeadingOverLastColumn(std::string_view text, const std::string& display) {
  upperHeadings_.push_back({asHeading(vm::trimSurroundingBlanks(text)), 0, columns_.size() - 1, columns_.size() - 1, display});
}

void Definer::addSubtotals(const ColumnKey& key, std::size_t level) {
  const std::string header = quoteWithTildes(subtotalHeader(key.headers, level, key.joining), quoteAndTilde);
  for (std::size_t value = 0; value < lists_.values.size(); value++) {
    const std::string& text = lists_.values[value].text;
    if (!hasTotalColumns(lists_.values[value])) continue;

    const std::string name = numberedName(std::string(totalFunctionOf(text)) + "_" + valueColumnName(text), /*isComputed=*/true);
    addTotal(value, name, ", " + std::to_string(levelCount() - level) + ", " + header, " ");
    const std::string caption = " " + valueCaption(text);
    const std::string display = headerDisplay(level, key);
    addHeadingOverLastColumn(key.captions[level] + caption,
                             display.empty() ? display : display + " + " + quoteWithTildes(caption, quoteAndTilde));
  }
}

void Definer::addGrandTotals() {
  for (std::size_t value = 0; value < lists_.values.size(); value++) {
    const std::string& text = lists_.values[value].text;
    if (!hasTotalColumns(lists_.values[value])) continue;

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
  const bool hasTotalRow = std::ranges::any_of(lists_.values, [](const ListItem& value) { return !totalFunctionOf(value.text).empty(); });
  return "style(type=crosstab headers=" + std::to_string(headerBands) + ") vantile(crosstab.dynamic=" + (isDynamic_ ? "yes" : "no") +
         " units=" + std::to_string(model_.vantile.units) + ") crosstab(crosstabonly=yes numrows=" + std::to_string(lists_.rows.size()) +
         " numcolumns=" + std::to_string(levelCount()) + " numvalues=" + std::to_string(lists_.values.size()) +
         (hasTotalRow ? " computations=\"sum\")" : ")");
}

generator::Description Definer::description() const {
  const VnInstance& model = model_.vantile;
  const bool hasBands = model.headers.front()->height > 0 && model.detail.height > 0;
  return {.source = hasBands ? &model : nullptr,
          .keepsHeaderHeights = model_.isCrosstab,
          .texts = plainAppearanceIn<VnText>(*model.headers.front()),
          .columns = plainAppearanceIn<VnColumnObject>(model.detail),
          .givenColumns = columns_};
}

void setDisplay(VnColumn& column, const ValueDisplay& display, AttributePool& attributes) {
  auto* const object = cast<VnColumnObject>(column.object);
  if (!object || display.isPlain()) return;

  column.values = display.codes;
  if (auto* const edit = std::get_if<VnEdit>(&object->style)) edit->codeTable = !display.codes.empty();
  if (!display.format.empty()) object->format = FormatAttr(attributes.intern(AttrKind::format, display.format));
}

void Definer::completeTable(VnInstance& result) const {
  VnTable& table = *result.table;
  table.retrieve = model_.vantile.table->retrieve;
  table.procedure = model_.vantile.table->procedure;
  table.dataStorage = model_.vantile.table->dataStorage;
  if (!isDynamic_) table.crosstabData = writeDataLines(keys_, int(lists_.values.size()));

  AttributePool attributes;
  std::string sort;
  for (std::size_t index = 0; index < table.columns.size(); index++) {
    VnColumn& column = table.columns[index];
    if (const VnColumn* const inherited = inheritedColumn(itemOfTableColumn_[index])) {
      column.values = displayOf(*inherited).codes;
      if (column.type.type == VnValueType::character && inherited->type.type == VnValueType::character) column.type = inherited->type;
    } else if (index < lists_.rows.size()) {
      setDisplay(column, newRowDisplay(lists_.rows[index]), attributes);
    }
    if (index < lists_.rows.size()) sort += (index > 0 ? ", " : "") + column.name + " A";
    if (index + 1 < lists_.rows.size()) result.sparseNames += (index > 0 ? "\t" : "") + column.name;
  }

  table.sort = parseSort(attributes, sort, *makeNameResolver(result)).value_or(VnSortList{});
}

// Returns the new names of the columns that are named by expressions in the look of a table column.
Substitution Definer::namesForLookOf(std::size_t tableColumn, const VnInstance& result) const {
  const std::size_t item = itemOfTableColumn_[tableColumn];
  const std::size_t rowCount = lists_.rows.size();
  const std::vector<VnColumn>& columns = result.table->columns;
  Substitution substitution;
  const auto rename = [&](int former, std::size_t column) {
    // A damaged definition can have fewer columns than its lists.
    const VnColumn* const formerColumn = columnAt(model_.vantile, former);
    if (!formerColumn) return;
    substitution.names.emplace("#" + std::to_string(former), "#" + std::to_string(column + 1));
    substitution.names.emplace(formerColumn->name, columns[column].name);
  };
  rename(model_.lookOfItem[item], tableColumn);
  for (std::size_t other = 0; other < model_.columnOfItem.size(); other++) {
    const bool standUnderOneHeader = item >= rowCount && other >= rowCount;
    rename(model_.columnOfItem[other], standUnderOneHeader ? tableColumn + other - item : other);
  }

  // Another column may have taken the number or the name of one that has gone. A name that is free may come back with its column.
  for (std::size_t former = 0; former < model_.vantile.table->columns.size(); former++) {
    const std::string& name = model_.vantile.table->columns[former].name;
    substitution.names.emplace("#" + std::to_string(former + 1), goneColumn);
    if (std::ranges::count(columns, name, &VnColumn::name) > 0) substitution.names.emplace(name, goneColumn);
  }
  return substitution;
}

// The generator copies the look of each column as it is, and gives it to totals too. Expressions read single cells, so they are wrong for
// totals.
void Definer::adaptLooks(VnInstance& result) const {
  AttributePool attributes;
  for (std::size_t column = 0; column < result.table->columns.size(); column++) {
    const std::size_t item = itemOfTableColumn_[column];
    const VnTextual* const look = lookOf(item);
    auto* const object = cast<VnColumnObject>(result.table->columns[column].object);
    if (!look || !object) continue;

    // A new value is not hidden as a whole, but cell by cell like the value that it resembles.
    const bool hidesCells = item >= lists_.rows.size() && look->visible && look->visible->expression;
    if (model_.isCrosstab && (inheritedColumn(item) || hidesCells)) object->visible = look->visible;
    renewExpressions(propertiesOf(object->type), *object, attributes, namesForLookOf(column, result));
  }
  attributes.compilePending(*makeNameResolver(result));

  const std::span<const GridTable::Entry> grid = gridTableOf(result)->entries();
  for (std::size_t column = 0; column < columns_.size(); column++) {
    const std::vector<const VnObject*> formerTotals = formerTotalsOf(columns_[column].look);
    for (VnObject* const member : grid[column].members) {
      auto* const total = cast<VnCompute>(member);
      if (!total) continue;
      const AnyAttr expression = total->expression;
      replaceExpressions<VnObject>(propertiesOf(total->type), *total, formerTotals);
      total->expression = expression;
    }
  }
}

// The generator makes the totals of a row bold unless they take the look of their values. Beside such totals, the others are like them.
void Definer::alignTotalWeights(VnInstance& result) const {
  const std::span<const GridTable::Entry> grid = gridTableOf(result)->entries();
  const auto isTotalWithLook = [](const generator::GivenColumn& column) { return !column.expression.empty() && column.look; };
  const auto model = std::ranges::find_if(columns_, isTotalWithLook);
  const auto* const like = model == columns_.end() ? nullptr : cast<VnCompute>(grid[std::size_t(model - columns_.begin())].column);
  if (!like) return;

  for (std::size_t column = 0; column < columns_.size(); column++)
    if (auto* const total = cast<VnCompute>(grid[column].column); total && !columns_[column].look) total->font.weight = like->font.weight;
}

// Columns are widened for their texts as far as there is space, and longer texts are broken into lines. A column whose lines were broken
// before keeps its width.
void Definer::breakLongTexts(VnInstance& result) const {
  for (const generator::GivenColumn& given : columns_) {
    auto* const column = cast<VnColumnObject>(result.findObject(given.name));
    const bool showsTexts =
        column && (given.type.type == VnValueType::character || !columnAt(result, column->column.value)->values.empty());
    if (!showsTexts) continue;

    // Check boxes and the like have no lines.
    const auto breakLines = [&](auto& style) {
      if constexpr (requires { style.autoHScroll; }) {
        const bool hadLines = given.look && given.look->heightAutosize;
        if (!hadLines) style.autoHScroll = true;
        column->heightAutosize = result.detail.heightAutosize = true;
      }
    };
    std::visit(breakLines, column->style);
  }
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
    replaceExpressions<VnGroup>(groupProperties(), settings, {group.get()});
    copyProperties(groupProperties(), settings, groupProperties(), *group, ownProperties);
    group->sort.list = parseSort(attributes, (*former)->sort.list.source, *makeNameResolver(result)).value_or(VnSortList{});
  }
}

TextAttr textWithExpression(AttributePool& attributes, const std::string& text, const std::string& expression) {
  return TextAttr(attributes.intern(AttrKind::text, expression.empty() ? text : text + "\t" + expression));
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
    cast<VnText>(text.get())->text = textWithExpression(attributes, heading.text, heading.display);
    setLength(text->width, last.x.integer() + last.width.integer() - text->x.integer(), OldExpression::drop);
    result.addObject(*result.headers[heading.band], std::move(text));
  }
  attributes.compilePending(*makeNameResolver(result));
  updateGridTable(result);
}

void Definer::completeInnermostHeadings(VnInstance& result) const {
  // The columns then get the space that their headings and numbers need.
  for (const auto& object : result.headers.back()->objects) object->heightAutosize = true;

  AttributePool attributes;
  for (const auto& [column, display] : innermostDisplays_) {
    auto* const heading = cast<VnText>(result.findObject(columns_[column].name + "_t"));
    if (heading && heading->text) heading->text = textWithExpression(attributes, std::string(heading->text->constant()), display);
  }
  attributes.compilePending(*makeNameResolver(result));
  if (model_.isCrosstab) keepHeadingAlignments(result);
}

IntAttr alignmentOfValues(const VnObject* object) {
  if (const auto* const column = cast<VnColumnObject>(object)) return column->alignment;
  const auto* const compute = cast<VnCompute>(object);
  return compute ? compute->alignment : IntAttr();
}

// A heading that was aligned like its values still is, and others keep their own alignment. A new column follows the one whose look it
// takes, or else the column before it.
void Definer::keepHeadingAlignments(VnInstance& result) const {
  const VnText* former = nullptr;
  bool isLikeValues = false;
  for (const generator::GivenColumn& column : columns_) {
    const std::string& formerName = column.look ? column.look->name : column.name;
    if (const auto* const continued = cast<VnText>(model_.vantile.findObject(formerName + "_t"))) {
      former = continued;
      const IntAttr ofValues = alignmentOfValues(model_.vantile.findObject(formerName));
      isLikeValues = !hasExpressionText(ofValues) && former->alignment.integer() == ofValues.integer();
    }

    auto* const heading = cast<VnText>(result.findObject(column.name + "_t"));
    if (!heading || !former) continue;

    const IntAttr alignment = isLikeValues ? alignmentOfValues(result.findObject(column.name)) : former->alignment;
    if (!hasExpressionText(alignment)) heading->alignment = alignment;
  }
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
  const std::vector<const VnObject*> columns = objectsIn<VnColumnObject>(model.detail);
  if (!columns.empty() && result.detail.height == model.detail.height)
    for (const auto& object : result.detail.objects) setLength(object->y, columns.front()->y.integer(), OldExpression::drop);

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
  adaptLooks(*result);
  alignTotalWeights(*result);
  breakLongTexts(*result);
  continueGroups(*result);
  setTexts(*result, textsWithSourceNames(source_));
  markRepeatedObjects(*result, int(lists_.rows.size()));
  addUpperHeadings(*result);
  completeInnermostHeadings(*result);
  if (model_.isCrosstab) keepSurroundings(model_.vantile, *result);
  return result;
}

// A count has no unit, so it looks like no other value.
bool haveSameUnit(const std::string& value, const std::string& otherValue) {
  const std::optional<std::string_view> argument = aggregateArgumentOf(value);
  const bool isCount = leadingFunctionOf(value) == "count" || leadingFunctionOf(otherValue) == "count";
  return argument && !isCount && argument == aggregateArgumentOf(otherValue);
}

// Returns the number of the column that displayed an expression as a row heading, or else a value that was computed from it, or 0.
int formerColumnFor(const Texts& former, const std::string& expression) {
  std::vector<std::string> displayed = itemTextsOf(former.rows);
  for (const std::string& value : itemTextsOf(former.values))
    displayed.emplace_back(leadingFunctionOf(value) == "count" ? "" : aggregateArgumentOf(value).value_or(value));

  const auto found = std::ranges::find(displayed, expression);
  return found == displayed.end() ? 0 : int(found - displayed.begin()) + 1;
}

}  // namespace

Model modelOfSourceRows(const VnInstance& vantile, const Lists& lists) {
  Model model{vantile};
  for (const auto* list : {&lists.rows, &lists.values})
    for (const ListItem& item : *list)
      model.columnOfItem.push_back(leadingFunctionOf(item.text) == "count" ? 0 : firstColumnReadBy(*item.value, item, vantile));
  model.lookOfItem = model.columnOfItem;
  for (const ListItem& level : lists.columns)
    model.columnOfLevel.push_back(level.value->kind() == NodeKind::column ? level.value->index : 0);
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
  for (std::size_t row = 0; row < lists.rows.size(); row++)
    if (model.lookOfItem[row] == 0) model.lookOfItem[row] = formerColumnFor(texts, lists.rows[row].text);
  match(lists.values, texts.values);
  for (const ListItem& level : lists.columns) model.columnOfLevel.push_back(formerColumnFor(texts, level.text));
  return model;
}

ColumnKey placeholderKey(const Lists& lists) {
  ColumnKey key{.closedLevels = int(lists.columns.size()) - 1};
  for (const ListItem& level : lists.columns) key.headers.push_back(placeholderOf(level.text));
  key.userHeaders = key.captions = key.headers;
  key.captionExpressions.resize(key.headers.size());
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
