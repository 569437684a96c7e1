#include "platform/sqlserver/translation/views.h"

#include <algorithm>
#include <cstddef>
#include <optional>
#include <utility>
#include <vector>

#include "platform/sqlserver/translation/queries.h"
#include "platform/sqlserver/values/names.h"
#include "platform/sqlserver/values/strings.h"

namespace platform::sqlserver {
namespace {

constexpr std::size_t maxNestedViews = 16;

// Views that each name the next one several times multiply. This limit stops that growth.
constexpr std::size_t maxTablesInStatement = 2000;

// The names in a view's query are looked up in the view's database and on behalf of its owner.
TranslatedQuery translateViewQuery(TranslationState& state, const Table& view) {
  if (state.openViews.size() >= maxNestedViews) throw ServerError(ErrorCode::nestedTooDeeply);
  if (state.tableAliases.size() > maxTablesInStatement) throw tooComplex();

  state.openViews.push_back(&view);
  const std::optional<Definer> outerDefiner = std::exchange(state.context.definer, Definer{view.database, view.owner});
  TranslatedQuery query = translateQuery(state, view.viewDefinition->query, /*outer=*/nullptr);
  state.context.definer = outerDefiner;
  state.openViews.pop_back();
  return query;
}

// The tables may have gained columns since the view was created, and an asterisk in its query also stands for those.
std::size_t itemIndexOf(const Table& view, std::size_t columnIndex, const TranslatedSelect& select) {
  if (!view.viewDefinition->columns.empty()) {
    if (select.items.size() != view.columns.size()) throw ServerError(ErrorCode::valueCountMismatch, {view.name});
    return columnIndex;
  }

  const std::string& name = view.columns[columnIndex].name;
  const auto isWanted = [&](const std::string& itemName) { return sameName(itemName, name); };
  const auto count = std::ranges::count_if(select.itemNames, isWanted);
  if (count != 1) throw ServerError(count == 0 ? ErrorCode::invalidColumnName : ErrorCode::ambiguousColumnName, {name});
  return std::ranges::find_if(select.itemNames, isWanted) - select.itemNames.begin();
}

// SQLite merges both levels of this query into the enclosing query wherever it can, so indexes stay usable.
std::string selectViewColumns(TranslationState& state, const Table& view) {
  const TranslatedQuery query = translateViewQuery(state, view);

  std::vector<std::string> columns;
  for (std::size_t i = 0; i < view.columns.size(); i++) {
    const TableColumn& column = view.columns[i];
    const std::size_t index = itemIndexOf(view, i, query.first());
    const TypedSql& item = query.first().items[index];

    // A table may have been dropped and created again with other types.
    const TypedSql value{.sql = resultColumnAlias(index), .type = item.type, .isUntyped = item.isUntyped};
    const bool hasSameType = packType(item.type.notNull()) == packType(column.type.notNull());
    const std::string sql = hasSameType ? value.sql : state.builder.collatedSqlOf(state.builder.convertImplicitly(value, column.type));
    columns.push_back(sql + " AS " + quoteIdentifier(column.name));
  }
  return "SELECT " + join(",", columns) + " FROM (" + query.sql(state.builder) + ")";
}

}  // namespace

// SQLite's parser cannot nest subqueries deeply enough for 16 views, so the views inside a view are listed side by side in a WITH clause.
std::string translateView(TranslationState& state, const Table& view) {
  const std::string select = selectViewColumns(state, view);
  if (state.openViews.empty()) {
    const std::vector<std::string> innerViews = std::exchange(state.innerViews, {});
    return innerViews.empty() ? "(" + select + ")" : "(WITH " + join(",", innerViews) + " " + select + ")";
  }

  const std::string name = "v" + std::to_string(state.innerViews.size() + 1);
  state.innerViews.push_back(name + " AS (" + select + ")");
  return name;
}

}  // namespace platform::sqlserver
