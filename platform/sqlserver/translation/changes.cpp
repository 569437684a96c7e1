// Translates INSERT, UPDATE and DELETE. SQLite knows nothing of defaults, identity columns and timestamps, so they are filled in here.

#include <algorithm>
#include <map>
#include <optional>
#include <span>
#include <string>
#include <utility>
#include <vector>

#include "platform/sqlserver/syntax/parse.h"
#include "platform/sqlserver/translation/expressiontranslator.h"
#include "platform/sqlserver/translation/queries.h"
#include "platform/sqlserver/translation/translate.h"
#include "platform/sqlserver/values/strings.h"

namespace platform::sqlserver {
namespace {

bool isSameTable(const Table& a, const Table& b) { return a.id == b.id && a.database == b.database; }
ServerError timestampValueGiven() { return notSupported("a value for a timestamp column"); }

// Translates an expression that may not name any column, as in VALUES and in defaults.
TypedSql standaloneValue(TranslationState& state, const Expression& expression) {
  Scope noTables;
  return ExpressionTranslator(state, noTables).value(expression);
}

TypedSql defaultValue(TranslationState& state, const TableColumn& column) {
  return column.defaultText.empty() ? TypedSql::nullKeyword() : standaloneValue(state, parseExpression(column.defaultText));
}

// INSERT

// The columns for which the statement gives values, in the order of the values.
std::vector<const TableColumn*> insertTargets(const StatementContext& context, const Table& table, const Insert& insert) {
  std::vector<const TableColumn*> targets;
  if (insert.columns.empty()) {
    for (const TableColumn& column : table.columns) {
      if (!column.identity) targets.push_back(&column);
    }
    return targets;
  }

  const bool acceptsIdentity = context.identityInsertTable && isSameTable(*context.identityInsertTable, table);
  for (const std::string& name : insert.columns) {
    const TableColumn& column = table.requireColumn(name);
    if (column.identity && !acceptsIdentity) throw ServerError(ErrorCode::identityValueNotAllowed, {table.name});
    if (std::ranges::count(targets, &column) > 0) throw ServerError(ErrorCode::duplicateColumnName, {column.name, table.name});
    targets.push_back(&column);
  }
  return targets;
}

struct InsertSource {
  // A value is nullopt where the statement says DEFAULT.
  std::vector<std::optional<TypedSql>> values{};

  // The clause that supplies the rows of INSERT ... SELECT, or empty.
  std::string fromClause{};
};

InsertSource insertSource(TranslationState& state, const Insert& insert) {
  InsertSource source;
  for (const Expression& value : insert.values) {
    const bool isDefault = value.kind == Expression::Kind::defaultKeyword;
    source.values.push_back(isDefault ? std::nullopt : std::optional(standaloneValue(state, value)));
  }

  if (insert.query) {
    const TranslatedQuery query = translateQuery(state, *insert.query, /*outer=*/nullptr);
    source.fromClause = " FROM (" + query.sql(state.builder) + ")";
    for (const TypedSql& item : query.first().items) {
      source.values.push_back(TypedSql{.sql = resultColumnAlias(source.values.size()), .type = item.type, .isUntyped = item.isUntyped});
    }
  }
  return source;
}

std::string insertedSql(TranslationState& state, const Table& table, const TableColumn& column, const std::optional<TypedSql>& given) {
  if (column.type.kind == TypeKind::timestamp) {
    if (given && !given->isUntyped && !given->isNullConstant()) throw timestampValueGiven();
    return sqlCall(internal::nextTimestamp, {});
  }

  if (column.identity) {
    const std::string tableId = std::to_string(table.id);
    if (!given) return sqlCall(internal::nextIdentity, {tableId, sqlTypeArgument(column.type)});
    return sqlCall(internal::explicitIdentity, {state.builder.storedSqlOf(*given, column), tableId});
  }

  return state.builder.storedSqlOf(given ? *given : defaultValue(state, column), column);
}

// UPDATE and DELETE

// SQLite changes each row as soon as it has found it, so a subquery on the same table would see a half-changed table. Such a statement
// is written in two steps: a query finds the rows and their new values, and then the rows are changed by their row ids.
class RowChangeTranslator {
 public:
  RowChangeTranslator(const StatementContext& context, const ObjectName& tableName)
      : state_(context), table_(context.requireUserTable(tableName)), alias_(state_.newTableAlias(table_)) {
    scope_.tables.push_back({&table_, table_.name, alias_});
  }

  ChangeTranslation translateUpdate(const Update& update) {
    std::vector<NewValue> values = newValues(update.assignments);
    const std::string where = whereClause(update.where);

    std::string sql =
        hasSubqueryOnOwnTable() ? twoStepUpdate(std::move(values), where) : "UPDATE " + aliasedTable() + setClause(values) + where;
    ChangeTranslation result = finish(std::move(sql));
    result.affectedRowsSql = "SELECT 1 FROM " + aliasedTable() + where;
    return result;
  }

  ChangeTranslation translateDelete(const Delete& statement) {
    state_.context.requireRight(Action::deleteRows, table_);
    const std::string rows = " FROM " + aliasedTable() + whereClause(statement.where);
    if (!hasSubqueryOnOwnTable()) return finish("DELETE" + rows);
    return finish("DELETE FROM " + table_.sqlName() + " WHERE " + rowIdColumn + " IN (SELECT " + rowId() + rows + ")");
  }

 private:
  struct NewValue {
    const TableColumn* column;
    std::string sql;
  };

  std::string aliasedTable() const { return table_.sqlName() + " AS " + alias_; }
  std::string rowId() const { return alias_ + "." + rowIdColumn; }

  bool hasSubqueryOnOwnTable() const {
    return std::ranges::any_of(state_.queriedTables, [this](const Table* queried) { return isSameTable(*queried, table_); });
  }

  ChangeTranslation finish(std::string sql) {
    return {.sql = std::move(sql),
            .parameters = state_.builder.takeParameters(),
            .tableAliases = std::move(state_.tableAliases),
            .table = &table_,
            .checksTimestamp = checksTimestamp_};
  }

  std::vector<NewValue> newValues(const std::vector<Assignment>& assignments) {
    std::vector<NewValue> values;
    for (const Assignment& assignment : assignments) {
      const TableColumn& column = table_.requireColumn(assignment.column);
      state_.context.requireRight(Action::update, table_, &column);
      if (std::ranges::count(values, &column, &NewValue::column) > 0)
        throw ServerError(ErrorCode::duplicateColumnName, {column.name, table_.name});
      if (column.identity) throw ServerError(ErrorCode::identityValueNotAllowed, {table_.name});
      if (column.type.kind == TypeKind::timestamp) throw timestampValueGiven();

      const bool isDefault = assignment.value.kind == Expression::Kind::defaultKeyword;
      const TypedSql value = isDefault ? defaultValue(state_, column) : ExpressionTranslator(state_, scope_).value(assignment.value);
      values.push_back({&column, state_.builder.storedSqlOf(value, column)});
    }
    return values;
  }

  std::string setClause(const std::vector<NewValue>& values) const {
    std::vector<std::string> assignments;
    for (const NewValue& value : values) assignments.push_back(quoteIdentifier(value.column->name) + "=" + value.sql);
    if (const TableColumn* timestamp = table_.timestampColumn()) {
      assignments.push_back(quoteIdentifier(timestamp->name) + "=" + sqlCall(internal::nextTimestamp, {}));
    }
    return " SET " + join(",", assignments);
  }

  std::string twoStepUpdate(std::vector<NewValue> values, const std::string& where) const {
    std::string selectList = rowId() + " AS id";
    for (std::size_t i = 0; i < values.size(); i++) {
      selectList += "," + values[i].sql + " AS " + resultColumnAlias(i);
      values[i].sql = "found." + resultColumnAlias(i);
    }
    return "UPDATE " + table_.sqlName() + " AS target" + setClause(values) + " FROM (SELECT " + selectList + " FROM " + aliasedTable() +
           where + ") AS found WHERE target." + rowIdColumn + "=found.id";
  }

  std::string whereClause(const std::optional<Expression>& where) {
    if (!where) return "";

    const ExpressionTranslator translator(state_, scope_);
    const auto terms = where->kind == Expression::Kind::logicalAnd ? std::span(where->operands) : std::span(&*where, 1);
    std::vector<std::string> conditions;
    std::vector<std::string> timestampTests;
    for (const Expression& term : terms) {
      if (term.kind == Expression::Kind::timestampEqual) {
        timestampTests.push_back(timestampTest(term));
      } else {
        conditions.push_back(translator.condition(term));
      }
    }

    const std::string filter = conditions.empty() ? "1" : join(" AND ", conditions);
    if (timestampTests.empty()) return " WHERE " + filter;

    // tsequal fails the statement instead of being false. The CASE keeps it from rows that the other conditions exclude.
    checksTimestamp_ = true;
    return " WHERE " + filter + " AND CASE WHEN " + filter + " THEN " + join(" AND ", timestampTests) + " ELSE 0 END";
  }

  std::string timestampTest(const Expression& call) {
    if (call.operands.size() != 2) throw ServerError(ErrorCode::wrongArgumentCount, {call.text});

    std::vector<std::string> arguments;
    for (const Expression& operand : call.operands) {
      const TypedSql value = ExpressionTranslator(state_, scope_).value(operand);
      arguments.push_back(state_.builder.sqlOf(state_.builder.convertImplicitly(value, typeOf(TypeKind::timestamp))));
    }
    return sqlCall(internal::requireSameTimestamp, arguments);
  }

  TranslationState state_;
  const Table& table_;
  const std::string alias_;
  Scope scope_;
  bool checksTimestamp_ = false;
};

}  // namespace

ChangeTranslation translate(const StatementContext& context, const Insert& statement) {
  TranslationState state(context);
  const Table& table = context.requireUserTable(statement.table);
  context.requireRight(Action::insert, table);
  const std::vector<const TableColumn*> targets = insertTargets(context, table, statement);
  InsertSource source = insertSource(state, statement);

  const bool isDefaultValues = source.values.empty();
  if (!isDefaultValues && source.values.size() != targets.size()) throw ServerError(ErrorCode::valueCountMismatch, {table.name});

  std::map<const TableColumn*, std::optional<TypedSql>> givenValues;
  for (std::size_t i = 0; i < source.values.size(); i++) givenValues[targets[i]] = std::move(source.values[i]);

  std::vector<std::string> names;
  std::vector<std::string> values;
  for (const TableColumn& column : table.columns) {
    names.push_back(quoteIdentifier(column.name));
    values.push_back(insertedSql(state, table, column, givenValues[&column]));
  }

  return {.sql = "INSERT INTO " + table.sqlName() + "(" + join(",", names) + ") SELECT " + join(",", values) + source.fromClause,
          .parameters = state.builder.takeParameters(),
          .tableAliases = std::move(state.tableAliases),
          .table = &table};
}

ChangeTranslation translate(const StatementContext& context, const Update& statement) {
  return RowChangeTranslator(context, statement.table).translateUpdate(statement);
}

ChangeTranslation translate(const StatementContext& context, const Delete& statement) {
  return RowChangeTranslator(context, statement.table).translateDelete(statement);
}

// DEFAULT NULL on a column that allows no nulls only says that every INSERT must give a value.
void validateDefault(const StatementContext& context, const TableColumn& column) {
  if (column.identity || column.type.kind == TypeKind::timestamp) throw notSupported("a default for the generated column " + column.name);

  TranslationState state(context);
  const TypedSql value = defaultValue(state, column);
  if (!state.queriedTables.empty()) throw notSupported("a default that reads a table");
  if (!value.isNullConstant()) state.builder.storedSqlOf(value, column);
}

}  // namespace platform::sqlserver
