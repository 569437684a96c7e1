#include "vantile/children/lookup.h"

#include <algorithm>
#include <utility>
#include <variant>

#include "hostapi/formats/copiedtext.h"
#include "hostapi/formats/displayformat.h"
#include "hostapi/formats/number.h"
#include "mbcs/mbcs.h"
#include "vantile/children/child.h"
#include "vantile/expr/attributes.h"
#include "vantile/expr/evaluation.h"
#include "vantile/expr/exactnumber.h"
#include "vantile/record/columns.h"
#include "vantile/record/lifetime.h"
#include "vantile/rows/cells.h"
#include "vantile/rows/codetable.h"
#include "vantile/rows/dateformat.h"
#include "vantile/rows/query/query.h"
#include "vantile/rows/store/view.h"
#include "vantile/rows/textvalue.h"
#include "vantile/rows/valuekey.h"
#include "vantile/syntax/objectstatements.h"

namespace vn {

namespace {

bool areTypesAlike(VnValueType a, VnValueType b) { return isNumericType(a) == isNumericType(b) && isDateTimeType(a) == isDateTimeType(b); }

// `List` is a Lookup or a CodeTable.
template <class List>
std::string valueIn(const List& list, std::string text) {
  if (list.findValue(vm::UserText(text)) || list.findValue(vm::UserText(vm::withoutSurroundingSpace(text)))) return text;
  return list.valueFor(text).value_or(text);
}

// Returns the format in which the cells of the column show the numbers or dates of its list, or nullopt if they show its texts as they are.
std::optional<vm::DisplayFormat> formatOfListedValues(const VnColumnObject& column, const Lookup& list, Evaluation& evaluation) {
  const VnValueType type = columnAt(evaluation.vantile(), column.column.value)->type.type;
  if (list.display.isComputed() || list.display.type() != type) return std::nullopt;
  if (isDateTimeType(type)) return dateFormatOf(column, type, evaluation);

  const bool isNumber = isNumericType(type);
  return isNumber ? vm::DisplayFormat::compile(vm::DisplayFormat::Kind::number, evalText(column.format, evaluation)) : std::nullopt;
}

}  // namespace

LookupColumn::LookupColumn(VnInstance& list, std::string_view name) : list_(&list), name_(mbcs::lower(name)) {}

const LookupColumn::Source& LookupColumn::source() const {
  const long version = definitionVersion(*list_);
  if (std::exchange(sourceVersion_, version) != version) source_ = findSource();
  return source_;
}

// A table column hides an object of the same name.
LookupColumn::Source LookupColumn::findSource() const {
  if (name_.empty() || !list_->table) return {};

  const auto& columns = list_->table->columns;
  const auto named = std::ranges::find(columns, name_, &VnColumn::name);
  if (named != columns.end()) return {.type = named->type, .column = int(named - columns.begin()) + 1};

  const VnObject* const object = list_->findObject(name_);
  if (const auto* const field = cast<VnCompute>(object)) {
    const VnValueType type = computedValueType(*list_, field->expression);
    return {.type = {type}, .field = type == VnValueType::none ? nullptr : field};
  }

  const auto* const column = cast<VnColumnObject>(object);
  const VnColumn* const displayed = column ? columnOf(*list_, *column) : nullptr;
  return displayed ? Source{.type = displayed->type, .column = column->column.value} : Source{};
}

Cell LookupColumn::value(long row) const {
  const View& view = viewOf(*list_);
  const Cell* const cells = view.cells(row);
  const Source& from = source();
  if (cells && from.field) return computedValue(*from.field, row);

  // A list that shares its rows keeps them when columns are added to its own definition.
  const bool hasValue = cells && from.column && from.column <= view.rows->columnCount();
  return hasValue ? withoutPadding(cells[from.column], from.type) : Cell();
}

Cell LookupColumn::computedValue(const VnCompute& field, long row) const {
  // A function of the host must not destroy the column, and with it this list, while the list is being read.
  const DefinitionInUse parentInUse(childLinkOf(*list_)->parent);
  const Expression& expression = *field.expression->expression;
  Evaluation evaluation(*list_, viewOf(*list_), row);

  if (expression.type() == ResultType::boolean) return Cell::text(expression.boolean(evaluation) ? "true" : "false");
  if (isNumericType(type())) return displayedNumber(expression, evaluation);
  if (isDateTimeType(type())) return expression.dateTime(evaluation);

  const std::string_view text = expression.text(evaluation);
  if (isNull(text)) return {};
  computedText_ = text;
  return Cell::text(computedText_);
}

std::string LookupColumn::textOf(const Cell& value) const { return rawText(value, type()); }

std::optional<long> LookupColumn::rowOfValue(const Cell& value, VnValueType valueType) const {
  return value.isNull() || areTypesAlike(valueType, type()) ? findRowWithKey(keyOf(value)) : rowOfText(rawText(value, valueType));
}

std::string LookupColumn::keyOf(const Cell& value) const { return valueKey(value, type()); }

std::optional<std::string> LookupColumn::keyOfText(const std::string& text) const {
  if (text.empty()) return "";
  return isNumericType(type()) || isDateTimeType(type()) ? valueKey(vm::UserText(text), type()) : keyOf(Cell::text(text));
}

std::optional<long> LookupColumn::rowOfText(const std::string& text) const {
  const std::optional<std::string> key = keyOfText(text);
  return key ? findRowWithKey(*key) : std::nullopt;
}

void LookupColumn::updateIndex() const {
  const View& view = viewOf(*list_);
  const IndexVersion version{view.version(), definitionVersion(*list_)};
  if (std::exchange(indexVersion_, version) == version) return;

  rowByKey_.clear();
  for (long row = 0; row < view.rowCount(); row++) rowByKey_.try_emplace(keyOf(value(row)), row);
}

std::optional<long> LookupColumn::findRowWithKey(const std::string& key) const {
  if (type() == VnValueType::none) return std::nullopt;

  updateIndex();
  const auto found = rowByKey_.find(key);
  return found == rowByKey_.end() ? std::nullopt : std::optional(found->second);
}

std::string Lookup::valueOf(long row) const { return data.value(row).isNull() ? std::string(nullValueText) : data.text(row); }

const Lookup* lookupOf(const VnColumnObject& column) {
  const VnInstance* const list = std::holds_alternative<VnDropDownVantile>(column.style) ? childOf(column) : nullptr;
  const Lookup* const lookup = list ? list->state.find<Lookup>() : nullptr;
  return lookup && lookup->data.type() != VnValueType::none ? lookup : nullptr;
}

std::string Lookup::listedText(const std::string& typed) const {
  const std::string text(vm::withoutSurroundingSpace(typed));
  return !text.empty() && !display.rowOfText(typed) && display.rowOfText(text) ? text : typed;
}

std::optional<std::string> Lookup::valueFor(const std::string& displayed) const {
  const std::optional<long> row = display.rowOfText(listedText(displayed));
  return row ? std::optional(valueOf(*row)) : std::nullopt;
}

std::optional<std::string> textToFind(const VnColumnObject& column, const Lookup& list, const std::string& typed, Evaluation& evaluation) {
  ShownItem shown{.format = formatOfListedValues(column, list, evaluation)};
  if (!shown.format || vm::withoutSurroundingSpace(typed).empty()) return typed;

  // The old date has the parts that the cell hides. A number is typed anew, and has no hidden digits.
  const VnColumnType type = columnAt(evaluation.vantile(), column.column.value)->type;
  const Cell* const cells = evaluation.rows().cells(evaluation.row());
  DbValue oldValue;
  if (cells && isDateTimeType(type.type) && list.displaysValues() && !isInQueryMode(evaluation.vantile())) {
    const Cell& item = cells[column.column.value];
    if (!item.isNull()) {
      oldValue = item.dateTime();
      shown.text = shown.format->formatDateTime(item.dateTime()).text;
    }
  }
  const std::optional<DbValue> value = parseEditedText(typed, shown, oldValue, type);
  return value ? std::optional(rawText(cellOf(*value), type.type)) : std::nullopt;
}

std::string valueForListedText(const VnInstance& vantile, int column, std::string text) {
  const VnColumn* const definition = columnAt(vantile, column);
  const auto* const object = definition ? cast<VnColumnObject>(definition->object) : nullptr;
  if (text.empty()) return text;
  if (const Lookup* const lookup = object ? lookupOf(*object) : nullptr) return valueIn(*lookup, std::move(text));

  const CodeTable* const codes = codeTableOf(vantile, column);
  return codes ? valueIn(*codes, std::move(text)) : text;
}

}  // namespace vn
