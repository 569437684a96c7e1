#include <optional>
#include <ranges>
#include <string>
#include <vector>

#include "platform/sqlserver/syntax/lexer.h"
#include "platform/sqlserver/translation/scope.h"
#include "platform/sqlserver/translation/translate.h"
#include "platform/sqlserver/values/strings.h"

namespace platform::sqlserver {
namespace {

void addTablesOf(const TableSource& source, const StatementContext& context, Scope& scope) {
  for (const TableSource& side : source.sides) addTablesOf(side, context, scope);
  if (source.join != TableSource::Join::none) return;

  const Table& table = context.requireTable(source.table);
  scope.tables.push_back({.table = &table, .name = source.alias.empty() ? table.name : source.alias, .sqlAlias = ""});
}

// Returns what has to stand before the names of the table's columns, or nullopt if no name means this table alone.
std::optional<std::string> qualifierOf(const ScopeTable& table, const Scope& scope) {
  if (scope.tables.size() == 1) return "";
  if (scope.findTable({.name = table.name}) == &table) return bracketedIfNeeded(table.name) + ".";

  const ObjectName fullName{table.table->database, table.table->owner, table.table->name};
  if (scope.findTable(fullName) != &table) return std::nullopt;
  return bracketedIfNeeded(fullName.database) + "." + bracketedIfNeeded(fullName.owner) + "." + bracketedIfNeeded(fullName.name) + ".";
}

// Returns the columns for which an asterisk stands, or nullopt if they cannot be told apart by their names.
std::optional<std::string> columnsOf(const Expression& asterisk, const Scope& scope) {
  const ScopeTable* const onlyTable = asterisk.table.name.empty() ? nullptr : scope.findTable(asterisk.table);
  std::vector<std::string> columns;
  for (const ScopeTable& table : scope.tables) {
    if (onlyTable && onlyTable != &table) continue;
    const std::optional<std::string> qualifier = qualifierOf(table, scope);
    if (!qualifier) return std::nullopt;
    for (const TableColumn& column : table.table->columns) columns.push_back(*qualifier + bracketedIfNeeded(column.name));
  }
  return join(", ", columns);
}

}  // namespace

std::string textWithoutAsterisks(const StatementContext& context, const CreateView& statement) {
  std::string text = statement.text;

  // From the end to the beginning, so that the positions of the items stay valid.
  for (const Select& select : std::views::reverse(statement.query.selects)) {
    Scope scope;
    for (const TableSource& source : select.from) addTablesOf(source, context, scope);

    for (const SelectItem& item : std::views::reverse(select.items)) {
      if (item.value.kind != Expression::Kind::allColumns) continue;
      const auto columns = columnsOf(item.value, scope);
      if (!columns) continue;

      // An asterisk can touch the words beside it, as in "select*from t".
      const std::string before = item.begin > 0 && text[item.begin - 1] != ' ' ? " " : "";
      const std::string behind = item.end < text.size() && text[item.end] != ' ' && text[item.end] != ',' ? " " : "";
      text.replace(item.begin, item.end - item.begin, before + *columns + behind);
    }
  }
  return text;
}

}  // namespace platform::sqlserver
