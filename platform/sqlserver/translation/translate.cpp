// The entry points for queries and check constraints. Those for INSERT, UPDATE and DELETE are in changes.cpp.

#include "platform/sqlserver/translation/translate.h"

#include <utility>

#include "platform/sqlserver/translation/expressiontranslator.h"
#include "platform/sqlserver/translation/queries.h"

namespace platform::sqlserver {

QueryTranslation translate(const StatementContext& context, const Query& query) {
  TranslationState state(context);
  const TranslatedQuery translated = translateQuery(state, query, /*outer=*/nullptr);

  QueryTranslation result{.sql = translated.sql(state.builder), .lockedDatabase = state.lockedDatabase};
  result.parameters = state.builder.takeParameters();
  result.tableAliases = std::move(state.tableAliases);

  const TranslatedSelect& select = translated.first();
  for (std::size_t i = 0; i < select.items.size(); i++) {
    const TypedSql& item = select.items[i];
    result.columns.push_back({.name = select.itemNames[i],
                              .type = item.type,
                              .identity = item.column && item.column->identity,
                              .updatable = item.column && select.isUpdatable});
  }
  return result;
}

ValueTranslation translate(const StatementContext& context, const Expression& expression) {
  TranslationState state(context);
  Scope noTables;
  const ExpressionTranslator translator(state, noTables);

  TypedSql value = expression.isCondition() ? TypedSql{translator.condition(expression)} : translator.value(expression);
  if (value.constant) return {.type = value.type, .constant = std::move(value.constant)};
  return {.type = value.type, .sql = "SELECT " + value.sql, .parameters = state.builder.takeParameters()};
}

std::string translateCheck(const StatementContext& context, const Table& table, const Expression& condition) {
  TranslationState state(context, SqlBuilder::Constants::asLiterals);
  state.context.variables = nullptr;
  Scope scope{.tables = {{&table, table.name, "NEW"}}};
  std::string sql = ExpressionTranslator(state, scope).condition(condition);

  // Nothing would check the condition again when that table changes or is dropped.
  if (!state.queriedTables.empty()) throw notSupported("a check constraint that reads a table");
  return sql;
}

}  // namespace platform::sqlserver
