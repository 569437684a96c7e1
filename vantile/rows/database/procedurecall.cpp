#include "vantile/rows/database/procedurecall.h"

#include <algorithm>
#include <cmath>
#include <cstdint>
#include <iterator>
#include <memory>
#include <utility>

#include "hostapi/database/transaction.h"
#include "mbcs/mbcs.h"
#include "vantile/expr/attributes.h"
#include "vantile/expr/exactnumber.h"
#include "vantile/expr/formatting.h"
#include "vantile/record/columns.h"
#include "vantile/record/lifetime.h"
#include "vantile/rows/store/view.h"
#include "vantile/rows/textvalue.h"

namespace vn {

namespace {

// Lets expressions read the rows of any buffer. Aggregates remain those of the primary buffer.
class BufferReader : public CellReader {
 public:
  BufferReader(const View& view, Rows::Buffer buffer) : view_(view), rows_(view.rows), buffer_(buffer) {}

  long rowCount() const override { return rows_->count(buffer_); }
  const Cell* cells(long row) const override { return row >= 0 && row < rowCount() ? rowAt(row).cells() : nullptr; }
  const Cell& originalCell(long row, int column) const override { return rows_->original(rowAt(row), column); }
  Cell retrievalArgument(int index) const override { return view_.retrievalArgument(index); }
  bool isNew(long row) const override { return rowAt(row).hasFlag(Row::isNew); }
  bool isModified(long row) const override { return rowAt(row).hasFlag(Row::modified); }
  long version() const override { return rows_->version(); }

  Cell aggregateValue(const Aggregate& aggregate, long row) const override {
    return view_.aggregateValue(aggregate, buffer_ == Rows::primary ? row : 0);
  }

 private:
  const Row& rowAt(long row) const { return rows_->row(row, buffer_); }

  const View& view_;
  const std::shared_ptr<const Rows> rows_;
  const Rows::Buffer buffer_;
};

struct ArgumentType {
  VnValueType columnType;
  DbValueType valueType;
};

constexpr ArgumentType argumentTypes[] = {
    {VnValueType::character, DbValueType::varchar}, {VnValueType::number, DbValueType::float64},
    {VnValueType::real, DbValueType::float32},      {VnValueType::long_, DbValueType::longInteger},
    {VnValueType::ulong, DbValueType::uint32},      {VnValueType::decimal, DbValueType::decimal},
    {VnValueType::dateTime, DbValueType::dateTime}, {VnValueType::date, DbValueType::date},
    {VnValueType::time, DbValueType::time},         {VnValueType::timestamp, DbValueType::timestamp},
};

DbValue argumentValue(const Cell& cell, VnValueType type) {
  // Up to this size every whole number is exact in a double.
  constexpr double maxExactInteger = 0x1p53;

  if (cell.isNull()) return {};
  if (cell.isDecimal()) return cell.decimal();
  if (isDateTimeType(type)) return cell.dateTime();
  if (!isNumericType(type)) return std::string(cell.text());

  const double number = cell.number();
  const bool holdsIntegers = type == VnValueType::long_ || type == VnValueType::ulong;
  if (holdsIntegers && number == std::trunc(number) && std::abs(number) <= maxExactInteger) return std::int64_t(number);
  return number;
}

// A blob column is passed as a null.
DbProcArg columnArgument(const Cell& cell, VnValueType type) {
  const ArgumentType* const found = std::ranges::find(argumentTypes, type, &ArgumentType::columnType);
  if (found == std::end(argumentTypes)) return {};
  return {.value = argumentValue(cell, type), .valueType = found->valueType};
}

DbProcArg textArgument(std::optional<std::string> text) {
  return {.value = text ? DbValue(std::move(*text)) : DbValue(), .valueType = DbValueType::varchar};
}

// Returns nullopt if the value is null. A mask that is general, empty or invalid leaves the value in its default form.
std::optional<std::string> formattedValue(const Expression& expression, std::string_view mask, Evaluation& evaluation) {
  using enum DisplayFormat::Kind;
  const auto formatOf = [&](DisplayFormat::Kind kind) {
    const bool isGeneral = mask.empty() || mbcs::compareNoCase(mask, defaultGeneralMask) == 0;
    return isGeneral ? nullptr : cachedDisplayFormat(evaluation, kind, mask);
  };

  const std::string_view plain = coerceToText(expression, evaluation, vm::allDigits);
  if (isNull(plain)) return std::nullopt;

  const ResultType type = expression.type();
  if (type == ResultType::number) {
    const Cell value = displayedNumber(expression, evaluation);
    if (const DisplayFormat* format = formatOf(number))
      return (value.isDecimal() ? format->formatDecimal(value.decimal()) : format->formatNumber(value.number())).text;
  } else if (type == ResultType::date || type == ResultType::time) {
    const VnDateTime value = expression.dateTime(evaluation);
    if (const DisplayFormat* format = formatOf(dateTime)) return format->formatDateTime(value).text;
  } else if (const DisplayFormat* format = formatOf(text)) {
    return format->formatText(plain).text;
  }
  return std::string(plain);
}

// These return nullopt if the argument names nothing that has a value.
std::optional<DbProcArg> computedFieldArgument(const VnInstance& vantile, std::string_view name, Evaluation& evaluation) {
  const VnObject* const object = vantile.findObject(name);
  if (!object || object->type != VnObjectType::compute) return std::nullopt;

  const auto& field = static_cast<const VnCompute&>(*object);
  if (!field.expression || !field.expression->expression) return std::nullopt;
  return textArgument(formattedValue(*field.expression->expression, std::string(evalText(field.format, evaluation)), evaluation));
}

std::optional<DbProcArg> expressionArgument(const AnyAttr& attribute, Evaluation& evaluation) {
  if (!attribute || !attribute->expression) return std::nullopt;
  return textArgument(textForPrograms(*attribute->expression, evaluation));
}

std::optional<DbProcArg> makeArgument(const VnUpdateArgument& argument, Evaluation& evaluation) {
  const VnInstance& vantile = evaluation.vantile();
  switch (argument.kind) {
    case VnUpdateArgument::Kind::compute:
      return computedFieldArgument(vantile, argument.source, evaluation);
    case VnUpdateArgument::Kind::expression:
      return expressionArgument(argument.expression, evaluation);
    case VnUpdateArgument::Kind::unused:
      return DbProcArg{.valueType = DbValueType::uint32};
    case VnUpdateArgument::Kind::column:
      break;
  }

  const VnColumn* const column = columnAt(vantile, argument.column);
  const Cell* const cells = evaluation.rows().cells(evaluation.row());
  if (!column || !cells) return std::nullopt;

  const bool readsOriginal = argument.version == VnUpdateArgument::Version::original;
  DbProcArg result = columnArgument(
      readsOriginal ? evaluation.rows().originalCell(evaluation.row(), argument.column) : cells[argument.column], column->type.type);
  result.output = argument.direction != VnUpdateArgument::Direction::in;
  return result;
}

DbValue valueForColumn(DbValue value, const VnColumnType& type) {
  if (auto* text = std::get_if<std::string>(&value); text && type.type == VnValueType::character && type.size > 0)
    text->resize(mbcs::charsToBytes(*text, mbcs::bytesToChars(*text, std::size_t(type.size))));
  if (auto* number = std::get_if<double>(&value); number && type.type == VnValueType::real) *number = widenReal(float(*number));
  return value;
}

}  // namespace

const VnUpdateMethod* procedureFor(const VnTable& table, VnSqlKind kind) {
  const VnUpdateMethod& method = kind == VNK_INSERT ? table.insertMethod : kind == VNK_UPDATE ? table.updateMethod : table.deleteMethod;
  return method.type == MethodType::procedure && !method.name.empty() ? &method : nullptr;
}

ProcedureUpdate::ProcedureUpdate(VnInstance& vantile, VnUpdateMethod method, const Rows::Position& position) : name_(method.name) {
  const BufferReader reader(viewOf(vantile), position.buffer);
  Evaluation evaluation(vantile, reader, position.index);
  for (const VnUpdateArgument& definition : method.arguments) {
    std::optional<DbProcArg> argument = makeArgument(definition, evaluation);
    if (!argument) {
      error_ = message(Message::unknownProcedureArgument, {definition.name, name_});
      return;
    }

    if (argument->output) outputColumns_.push_back({arguments_.size(), definition.column, columnAt(vantile, definition.column)->type});
    arguments_.push_back(std::move(*argument));
  }
}

bool ProcedureUpdate::call(Transaction& database) {
  if (database.capability(DbOperation::fillCapabilityRecord) == 0) {
    database.fail(dbFailed, message(Message::proceduresNotSupported));
    return false;
  }
  return database.callProc(name_, arguments_);
}

std::vector<ProcedureUpdate::Output> ProcedureUpdate::outputs() const {
  std::vector<Output> values;
  for (const auto& [argumentIndex, column, type] : outputColumns_)
    if (type.type != VnValueType::blob) values.push_back({column, valueForColumn(arguments_[argumentIndex].value, type)});
  return values;
}

}  // namespace vn
