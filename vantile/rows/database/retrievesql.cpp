#include "vantile/rows/database/retrievesql.h"

#include <algorithm>
#include <cmath>
#include <cstddef>
#include <cstdint>
#include <limits>
#include <utility>
#include <variant>

#include "hostapi/database/kqselect.h"
#include "hostapi/formats/datetime.h"
#include "hostapi/formats/number.h"
#include "hostapi/text.h"
#include "mbcs/mbcs.h"
#include "vantile/record/columns.h"
#include "vantile/record/messages.h"
#include "vantile/rows/database/sqlliteral.h"
#include "vantile/rows/query/querysql.h"
#include "vantile/rows/store/row.h"
#include "vantile/rows/textvalue.h"
#include "vantile/syntax/argumentreferences.h"

namespace vn {

namespace {

// Invalid bytes give NaN, for which the argument is refused later.
DbValue copyDecimal(const void* bytes) {
  constexpr std::size_t size = 16;
  const auto decimal = vm::Decimal::fromBytes(std::span<const std::uint8_t, size>(static_cast<const std::uint8_t*>(bytes), size));
  return decimal ? DbValue(*decimal) : DbValue(std::numeric_limits<double>::quiet_NaN());
}

// A value of an unknown type is not read. The argument is refused later, because its type matches no declaration.
DbValue copyArgumentValue(const VnArgument& argument, int index) {
  const void* const value = argument.values ? argument.values[index] : nullptr;
  if (!value) return {};
  switch (argument.type) {
    case VNT_CHAR:
      return std::string(static_cast<const char*>(value));
    case VNT_NUMBER:
      return *static_cast<const double*>(value);
    case VNT_DECIMAL:
      return copyDecimal(value);
    case VNT_DATETIME:
    case VNT_DATE:
    case VNT_TIME:
      return restrictToType(VnValueType(argument.type), *static_cast<const VnDateTime*>(value));
    default:
      return {};
  }
}

bool matchesDeclaration(const RetrieveArgument& argument, const VnRetrieveArgument& declared) {
  const auto isUnusableDateTime = [&](const DbValue& value) {
    const auto* dateTime = std::get_if<VnDateTime>(&value);
    if (!dateTime) return false;
    const bool hasRequiredPart = argument.type == VnValueType::time ? hasTime(*dateTime) : hasDate(*dateTime);
    return !hasRequiredPart || !vm::isValidDateTime(*dateTime);
  };
  return argument.type == VnValueType(declared.type) && argument.isList == declared.isList &&
         std::ranges::none_of(argument.values, isUnusableDateTime);
}

bool isNonFiniteNumber(const DbValue& value) {
  const auto* number = std::get_if<double>(&value);
  return number && !std::isfinite(*number);
}

// No value is in this list, while "in ()" would be a syntax error.
constexpr std::string_view emptyList = "select null where 1 = 0";

// Returns whether the text ends with "in (".
bool endsWithOpenList(std::string_view sql) {
  constexpr std::string_view keyword = " in";
  sql = vm::trimSurroundingBlanks(sql);
  if (!sql.ends_with('(')) return false;

  sql = vm::trimSurroundingBlanks(sql.substr(0, sql.size() - 1));
  return sql.size() >= keyword.size() && vm::equalsIgnoringAsciiCase(sql.substr(sql.size() - keyword.size()), keyword);
}

std::optional<std::string> commaSeparatedLiterals(const RetrieveArgument& argument, const Transaction& database) {
  std::string literals;
  for (const DbValue& value : argument.values) {
    const VnValueType type = std::holds_alternative<vm::Decimal>(value) ? VnValueType::decimal : argument.type;
    const auto literal = sqlLiteral(cellOf(value), {type}, database);
    if (!literal) return std::nullopt;
    if (!literals.empty()) literals += ',';
    literals += *literal;
  }
  return literals;
}

}  // namespace

RetrieveArguments toRetrieveArguments(const VnRetrieveArgs& source) {
  RetrieveArguments arguments;
  for (int i = 0; i < source.count; i++) {
    const VnArgument& given = source.arguments[i];
    RetrieveArgument& argument = arguments.emplace_back();
    argument.type = given.type == VNT_DECIMAL ? VnValueType::number : VnValueType(given.type);
    argument.isList = given.count >= 0;
    const int valueCount = argument.isList ? given.count : 1;
    for (int index = 0; index < valueCount; index++) argument.values.push_back(copyArgumentValue(given, index));
  }
  return arguments;
}

std::optional<std::string> checkRetrieveArguments(const RetrieveArguments& arguments, std::span<const VnRetrieveArgument> declared) {
  if (arguments.empty() && !declared.empty()) return message(Message::argumentNeedsValue, {declared[0].name});
  if (arguments.size() < declared.size()) return message(Message::wrongArgumentCount, {long(declared.size()), long(arguments.size())});

  for (std::size_t i = 0; i < declared.size(); i++) {
    const long number = long(i) + 1;
    if (!matchesDeclaration(arguments[i], declared[i])) return message(Message::wrongArgumentType, {number});
    if (std::ranges::any_of(arguments[i].values, isNonFiniteNumber)) return message(Message::argumentNotFinite, {number});
  }
  return std::nullopt;
}

const std::string& retrieveStatementOf(const VnTable& table) { return table.procedure.empty() ? table.retrieve : table.procedure; }

std::optional<std::string> buildRetrieveSql(const VnInstance& vantile, const RetrieveArguments& arguments, const Transaction& database) {
  const VnTable& table = *vantile.table;
  const auto statement = vm::selectToSql(retrieveStatementOf(table), database);
  if (!statement) return std::nullopt;

  std::string pattern = withoutLineBreaks(*statement);
  const bool isCall = !table.procedure.empty() || isProcedureCall(pattern);
  if (const Query* const query = queryOf(vantile); query && !isCall)
    pattern = withCriteria(std::move(pattern), vantile, *query, database, query->parentValue);

  const auto references = argumentReferences(pattern, table.arguments);
  if (!references) return std::nullopt;

  std::string sql;
  std::size_t copiedUpTo = 0;
  for (const ArgumentReference& reference : *references) {
    appendSqlTokens(sql, std::string_view(pattern).substr(copiedUpTo, reference.begin - copiedUpTo));
    copiedUpTo = reference.end;

    auto literals = commaSeparatedLiterals(arguments[std::size_t(reference.argument)], database);
    if (!literals) return std::nullopt;
    if (literals->empty() && endsWithOpenList(sql)) literals = emptyList;

    // The comparison "= NULL" is never true. In a procedure call, however, the equals sign assigns a parameter.
    if (*literals == "NULL" && !isCall && sql.ends_with(" = ")) {
      sql[sql.size() - 2] = ' ';
      literals = "IS NULL";
    }
    appendSqlTokens(sql, *literals);
  }
  appendSqlTokens(sql, std::string_view(pattern).substr(copiedUpTo));
  return sql;
}

}  // namespace vn
