#include "vantile/rows/sql/retrievesql.h"

#include <cstddef>
#include <utility>
#include <variant>

#include "hostapi/database/kqselect.h"
#include "hostapi/text.h"
#include "mbcs/mbcs.h"
#include "vantile/rows/cells.h"
#include "vantile/rows/sql/querysql.h"
#include "vantile/rows/sql/sqlliteral.h"
#include "vantile/rows/textvalue.h"
#include "vantile/syntax/argumentreferences.h"

namespace vn {

namespace {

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

const std::string& retrieveStatementOf(const VnTable& table) { return table.procedure.empty() ? table.retrieve : table.procedure; }

std::optional<std::string> buildRetrieveSql(const VnInstance& vantile, const RetrieveArguments& arguments, const Transaction& database) {
  const VnTable& table = *vantile.table;
  const auto statement = vm::selectToSql(retrieveStatementOf(table), database);
  if (!statement) return std::nullopt;

  std::string pattern = withoutLineBreaks(*statement);
  const bool isCall = !table.procedure.empty() || isProcedureCall(pattern);
  if (const Query* const query = queryOf(vantile); query && !isCall) pattern = withCriteria(std::move(pattern), vantile, *query, database);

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
