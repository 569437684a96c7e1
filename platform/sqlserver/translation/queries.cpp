#include "platform/sqlserver/translation/queries.h"

#include <algorithm>
#include <cctype>
#include <cstdint>
#include <optional>
#include <string_view>
#include <utility>
#include <variant>

#include "platform/sqlserver/translation/expressiontranslator.h"
#include "platform/sqlserver/translation/oldjoins.h"
#include "platform/sqlserver/translation/views.h"
#include "platform/sqlserver/values/names.h"
#include "platform/sqlserver/values/strings.h"

namespace platform::sqlserver {
namespace {

using Aggregates = ExpressionTranslator::Aggregates;

const char* joinKeywords(TableSource::Join join) {
  switch (join) {
    case TableSource::Join::left:
      return " LEFT JOIN ";
    case TableSource::Join::right:
      return " RIGHT JOIN ";
    case TableSource::Join::full:
      return " FULL JOIN ";
    default:
      // SQLite's CROSS JOIN would fix the order in which the tables are read.
      return " JOIN ";
  }
}

// The position, counted from 1, of the result column that a sort key gives by its number or name. Returns nullopt for any other key.
std::optional<std::size_t> findSortColumn(const Expression& key, const TranslatedSelect& select) {
  if (key.kind == Expression::Kind::literal && key.type.kind == TypeKind::integer) {
    const std::int64_t position = std::get<std::int64_t>(key.value);
    if (position < 1 || position > std::ssize(select.items)) throw ServerError(ErrorCode::invalidColumnName, {std::to_string(position)});
    return position;
  }

  if (key.kind == Expression::Kind::column && key.table.name.empty()) {
    for (std::size_t i = 0; i < select.itemNames.size(); i++) {
      if (sameName(select.itemNames[i], key.text)) return i + 1;
    }
  }
  return std::nullopt;
}

std::string withDirection(const std::string& sql, const SortKey& key) { return key.descending ? sql + " DESC" : sql; }

// The name of a function may be quoted. A name or text that only looks like a call counts as one.
bool callsFunction(std::string_view sql) {
  const auto beginsArguments = [](unsigned char last, char next) { return next == '(' && (last == '"' || std::isalnum(last)); };
  return std::ranges::adjacent_find(sql, beginsArguments) != sql.end();
}

// Translates one SELECT, and owns its scope for as long as that is needed.
class SelectTranslator {
 public:
  SelectTranslator(TranslationState& state, const Scope* outer) : state_(state), scope_{.outer = outer} {}
  SelectTranslator(const SelectTranslator&) = delete;
  ~SelectTranslator() { state_.grouping.forget(scope_); }

  TranslatedSelect translate(const Select& select) {
    TranslatedSelect result{.isUnionAll = select.isUnionAll, .distinct = select.distinct};
    result.clauses = clausesThatRevealNoHiddenRows(select);
    if (select.where || select.having || scope_.tables.size() > 1) state_.filteringSelects++;
    result.clauses += groupByClause(select.groupBy);

    const GroupingCheck::Mark afterGroupBy = state_.grouping.mark();
    for (const SelectItem& item : select.items) addItem(item, result);
    if (select.having) {
      if (select.groupBy.empty() && !scope_.hasAggregate) result.items[0] = withIdleAggregate(result.items[0]);
      result.clauses += " HAVING " + afterGrouping().condition(*select.having);
    }

    isGrouped_ = scope_.hasAggregate || !select.groupBy.empty() || select.having;
    if (isGrouped_) state_.grouping.requireGrouped(afterGroupBy, scope_);
    result.hasAtMostOneRow = isGrouped_ && select.groupBy.empty();
    result.isUpdatable = scope_.tables.size() == 1 && !scope_.tables[0].table->isView() && !isGrouped_ && !select.distinct;
    return result;
  }

  // `select` is what `translate` has returned.
  std::string sortKey(const Expression& key, const TranslatedSelect& select) {
    if (const auto position = findSortColumn(key, select)) return std::to_string(*position);

    // Whoever means a column would get the rows in any order.
    const bool isDoubleQuoted = key.kind == Expression::Kind::literal && !key.text.empty();
    if (isDoubleQuoted) throw notSupported("order by a text; write [" + key.text + "] for a column");

    const GroupingCheck::Mark start = state_.grouping.mark();
    const TypedSql value = (isGrouped_ ? afterGrouping() : beforeGrouping()).value(key);
    if (isGrouped_) state_.grouping.requireGrouped(start, scope_);

    for (std::size_t i = 0; i < select.items.size(); i++) {
      if (!value.constant && select.items[i].sql == value.sql) return std::to_string(i + 1);
    }
    if (select.distinct) throw ServerError(ErrorCode::sortKeyNotSelected);

    // A constant does not affect the order, and SQLite could mistake it for the number of a column.
    return value.constant ? "NULL" : state_.builder.collatedSqlOf(value);
  }

 private:
  ExpressionTranslator beforeGrouping() { return {state_, scope_, Aggregates::notInThisClause}; }
  ExpressionTranslator afterGrouping() { return {state_, scope_, Aggregates::allowed}; }

  // SQLite merges a view into its query, and may then test the query's conditions on rows that the view leaves out. An error such as
  // "The text 'secret' cannot be converted" would show those rows to a user who may read only the view. Such a view is therefore sealed
  // against merging, which costs the use of indexes, unless the conditions are known to call no function and so cannot fail.
  std::string clausesThatRevealNoHiddenRows(const Select& select) {
    sealsViews_ = select.having || !state_.openViews.empty();
    std::string clauses = fromAndWhereClauses(select);
    if (sealsViews_ || !hasRestrictedView_ || !callsFunction(clauses)) return clauses;

    state_.grouping.forget(scope_);
    scope_.tables.clear();
    sealsViews_ = true;
    return fromAndWhereClauses(select);
  }

  std::string fromAndWhereClauses(const Select& select) {
    std::vector<std::string> sources;
    for (const TableSource& source : select.from) sources.push_back(addSource(source));

    if (hasOldOuterJoin(select.where)) {
      if (sources.size() != scope_.tables.size()) throw ServerError(ErrorCode::invalidOuterJoin, {"together with JOIN"});
      return translateOldOuterJoins(state_, scope_, sources, *select.where);
    }

    const std::string from = sources.empty() ? "" : " FROM " + join(",", sources);
    return select.where ? from + " WHERE " + beforeGrouping().condition(*select.where) : from;
  }

  // Adds the tables of `source` to the scope and returns its SQL.
  std::string addSource(const TableSource& source) {
    if (source.join == TableSource::Join::none) return addTable(source);

    const std::size_t leftStart = scope_.tables.size();
    const std::string left = addSource(source.sides[0]);
    const std::size_t rightStart = scope_.tables.size();
    const std::string right = addSource(source.sides[1]);
    const bool isRightSideJoin = source.sides[1].join != TableSource::Join::none;
    std::string sql = left + joinKeywords(source.join) + (isRightSideJoin ? "(" + right + ")" : right);
    if (source.joinCondition) sql += " ON " + beforeGrouping().condition(*source.joinCondition);

    const bool keepsLeftRows = source.join == TableSource::Join::left || source.join == TableSource::Join::full;
    const bool keepsRightRows = source.join == TableSource::Join::right || source.join == TableSource::Join::full;
    for (std::size_t i = leftStart; i < scope_.tables.size(); i++) {
      if (i < rightStart ? keepsRightRows : keepsLeftRows) scope_.tables[i].isOptional = true;
    }

    // In SQLite a comma binds as tightly as JOIN, so these joins would take all tables before them as their left side.
    return keepsRightRows ? "(" + sql + ")" : sql;
  }

  std::string addTable(const TableSource& source) {
    ObjectName name = source.table;
    if (name.database.empty() && !state_.openViews.empty()) name.database = state_.openViews.back()->database;

    const Table& table = state_.context.requireTable(name);
    state_.context.requireRight(Action::select, table);
    state_.queriedTables.push_back(&table);
    if (source.holdsLock) state_.lockedDatabase = table.database;

    scope_.tables.push_back({&table, source.alias.empty() ? table.name : source.alias, state_.newTableAlias(table)});
    return (table.isView() ? viewSql(table) : table.sqlName()) + " AS " + scope_.tables.back().sqlAlias;
  }

  // SQLite neither merges a query with an offset into another nor moves conditions into it.
  std::string viewSql(const Table& view) {
    const int filteringBefore = state_.filteringSelects;
    const std::string sql = translateView(state_, view);
    if (state_.filteringSelects == filteringBefore || state_.context.needsNoPrivilegeFor(view)) return sql;

    hasRestrictedView_ = true;
    return sealsViews_ ? "(SELECT * FROM " + sql + " LIMIT -1 OFFSET 0)" : sql;
  }

  std::string groupByClause(const std::vector<Expression>& expressions) {
    std::vector<std::string> keys;
    for (const Expression& expression : expressions) {
      const TypedSql key = beforeGrouping().value(expression);
      if (key.constant) throw notSupported("group by a constant");
      scope_.groupKeys.insert(key.sql);
      keys.push_back(state_.builder.collatedSqlOf(key));
    }
    return keys.empty() ? "" : " GROUP BY " + join(",", keys);
  }

  void addItem(const SelectItem& item, TranslatedSelect& result) {
    if (item.value.kind == Expression::Kind::allColumns) return addAllColumns(item.value.table, result);

    TypedSql value = afterGrouping().value(item.value);
    result.itemNames.push_back(item.alias.empty() && value.column ? value.column->name : item.alias);
    result.items.push_back(std::move(value));
  }

  void addAllColumns(const ObjectName& qualifier, TranslatedSelect& result) {
    const ScopeTable* onlyTable = nullptr;
    if (!qualifier.name.empty()) {
      onlyTable = scope_.findTable(qualifier);
      if (!onlyTable) throw ServerError(ErrorCode::invalidObjectName, {qualifier.name});
    }
    if (scope_.tables.empty()) throw ServerError(ErrorCode::invalidObjectName, {"*"});

    for (const ScopeTable& table : scope_.tables) {
      if (onlyTable && onlyTable != &table) continue;
      for (const TableColumn& column : table.table->columns) {
        result.items.push_back(afterGrouping().columnValue({&scope_, &table, &column}));
        result.itemNames.push_back(column.name);
      }
    }
  }

  // Without GROUP BY, SQLite accepts HAVING only if the select list contains an aggregate.
  TypedSql withIdleAggregate(const TypedSql& item) {
    return {"(CASE WHEN count(*)>=0 THEN " + state_.builder.sqlOf(item) + " END)", item.type};
  }

  TranslationState& state_;
  Scope scope_;
  bool isGrouped_ = false;

  // True if the FROM clause has a view of another owner that leaves out rows.
  bool hasRestrictedView_ = false;
  bool sealsViews_ = false;
};

void unifyColumns(SqlBuilder& builder, std::vector<TranslatedSelect>& selects) {
  const std::size_t columnCount = selects[0].items.size();
  for (const TranslatedSelect& select : selects) {
    if (select.items.size() != columnCount) throw ServerError(ErrorCode::columnCountMismatch);
  }

  for (std::size_t column = 0; column < columnCount; column++) {
    std::vector<TypedSql> values;
    for (const TranslatedSelect& select : selects) values.push_back(select.items[column]);
    const Type type = builder.unify(values);

    for (std::size_t i = 0; i < selects.size(); i++) {
      selects[i].items[column] = {.sql = builder.sqlOf(values[i]), .type = type, .isUntyped = values[i].isUntyped};
    }
  }
}

TranslatedQuery translateUnion(TranslationState& state, const Query& query, const Scope* outer) {
  TranslatedQuery result;
  for (const Select& select : query.selects) result.selects.push_back(SelectTranslator(state, outer).translate(select));
  unifyColumns(state.builder, result.selects);

  for (const SortKey& key : query.orderBy) {
    const auto position = findSortColumn(key.value, result.first());
    if (!position) throw ServerError(ErrorCode::invalidColumnName, {key.value.text});
    result.sortKeys.push_back(withDirection(std::to_string(*position), key));
  }
  return result;
}

}  // namespace

std::string TranslatedQuery::sql(SqlBuilder& builder) const {
  std::string text;
  for (const TranslatedSelect& select : selects) {
    std::vector<std::string> items;
    for (const TypedSql& item : select.items) items.push_back(builder.collatedSqlOf(item) + " AS " + resultColumnAlias(items.size()));

    if (!text.empty()) text += select.isUnionAll ? " UNION ALL " : " UNION ";
    text += (select.distinct ? "SELECT DISTINCT " : "SELECT ") + join(",", items) + select.clauses;
  }
  return sortKeys.empty() ? text : text + " ORDER BY " + join(",", sortKeys);
}

TranslatedQuery translateQuery(TranslationState& state, const Query& query, const Scope* outer) {
  if (query.selects.size() > 1) return translateUnion(state, query, outer);

  SelectTranslator translator(state, outer);
  TranslatedQuery result;
  result.selects.push_back(translator.translate(query.selects[0]));
  for (const SortKey& key : query.orderBy) result.sortKeys.push_back(withDirection(translator.sortKey(key.value, result.first()), key));
  return result;
}

TranslatedQuery translateSingleColumnQuery(TranslationState& state, const Query& query, const Scope& outer) {
  TranslatedQuery result = translateQuery(state, query, &outer);
  if (result.first().items.size() != 1) throw ServerError(ErrorCode::columnCountMismatch);
  return result;
}

}  // namespace platform::sqlserver
