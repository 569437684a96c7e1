#include "vantile/generate/givencolumns.h"

#include <algorithm>

#include "hostapi/text.h"
#include "vantile/record/messages.h"

namespace vn::generator {
namespace {

bool isSelect(std::string_view statement) {
  statement.remove_prefix(std::min(statement.find_first_not_of(" (\t\r\n"), statement.size()));
  const auto beginsWith = [&](std::string_view word) { return vm::equalsIgnoringAsciiCase(statement.substr(0, word.size()), word); };
  return beginsWith("select") || beginsWith("kqselect");
}

// Every type without a word of its own is stored as text.
VnColumnType storedTypeOf(const GivenColumn& column) {
  using enum VnValueType;
  constexpr VnValueType ownTypes[] = {number, dateTime, date, time, decimal, real, long_, ulong};
  return std::ranges::count(ownTypes, column.type.type) ? column.type : VnColumnType{character, column.length};
}

bool isLargeValue(VnValueType type) { return type >= VnValueType::blob && type <= VnValueType(int(VnValueType::blob) + 1); }

}  // namespace

FieldsOrError givenFields(const Description& description, const Request& request) {
  if (description.givenColumns.size() > VnTable::maxColumns) return {.error = tooManyColumnsMessage()};

  Fields fields{.isProcedure = request.statement && !isSelect(*request.statement)};
  int lastId = 0;
  for (const GivenColumn& column : description.givenColumns) {
    if (isLargeValue(column.type.type)) return {.error = message(Message::needsEmbeddedSql, {column.name})};

    Field& field = fields.all.emplace_back(Field{
        .name = column.name,
        .id = column.expression.empty() ? ++lastId : 0,
        .type = storedTypeOf(column),
        .heading = column.heading,
        .headingLines = 1 + int(std::ranges::count(column.heading, '\n')),
        .characters = column.length,
        .width = column.width,
        .expression = column.expression,
        .look = column.look,
        .totalFunction = column.totalFunction,
    });
    field.alignment = field.isNumeric() ? rightAligned : leftAligned;
  }
  return {std::move(fields)};
}

std::string tooManyColumnsMessage() { return message(Message::tooManyColumns, {std::to_string(VnTable::maxColumns)}); }

}  // namespace vn::generator
