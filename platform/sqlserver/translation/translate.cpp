// Queries and changes.

#include "platform/sqlserver/translation/translate.h"

#include "platform/sqlserver/syntax/lexer.h"
#include "platform/sqlserver/translation/translator.h"

namespace platform::sqlserver {

void Translator::query(const Query& query) {
  auto selects = unified(query, nullptr);
  for (std::size_t i = 0; i < selects[0].items.size(); i++) {
    const TypedSql& item = selects[0].items[i];
    const bool single = selects.size() == 1 && selects[0].scope.tables.size() == 1 && !selects[0].grouped && !selects[0].distinct;
    result.columns.push_back({selects[0].names[i], item.type, item.column && item.column->identity, item.column && single});
  }
  std::string order;
  for (const SortKey& key : query.order)
    order += (order.empty() ? " ORDER BY " : ",") + sortKey(key.value, selects) + (key.descending ? " DESC" : "");
  result.sql = assembled(selects) + order;
}

void Translator::insert(const Insert& insert) {
  const Table& table = findChangeableTable(scene_, insert.table);
  result.table = &table;
  const auto targets = targetsOf(table, insert);
  std::vector<TypedSql> given;
  std::string from;
  if (insert.query) {
    from = " FROM (" + rowsOf(*insert.query, given) + ")";
  } else if (!insert.values.empty()) {
    for (const Expression& expression : insert.values) {
      given.push_back(expression.kind == Expression::defaultValue ? TypedSql{} : value(expression));
    }
  }
  if ((insert.query || !insert.values.empty()) && given.size() != targets.size()) throw ServerError(213, {table.name});

  std::vector<std::string> columns, values;
  for (const TableColumn& column : table.columns) {
    const auto target = std::find(targets.begin(), targets.end(), &column);
    const std::size_t place = target - targets.begin();
    const bool isGiven =
        target != targets.end() && place < given.size() && (insert.query || insert.values[place].kind != Expression::defaultValue);
    columns.push_back(quoteIdentifier(column.name));
    values.push_back(isGiven ? givenValue(table, column, given[place]) : missingValue(table, column));
  }
  result.sql = "INSERT INTO " + table.sqlName() + "(" + joinedBy(",", columns) + ") SELECT " + joinedBy(",", values) + from;
}

void Translator::update(const Update& update) {
  const Table& table = findChangeableTable(scene_, update.table);
  scopeOf(table);
  std::vector<std::string> changes;
  std::set<const TableColumn*> seen;
  for (const auto& [name, expression] : update.changes) {
    const TableColumn* column = table.column(name);
    if (!column) throw ServerError(207, {name});
    if (!seen.insert(column).second) throw ServerError(2705, {column->name, table.name});
    if (column->identity) throw ServerError(544, {table.name});
    if (column->type.kind == TypeKind::timestamp) throw ServerError(40000, {"a value for a timestamp column"});
    const bool isDefault = expression.kind == Expression::defaultValue;
    changes.push_back(quoteIdentifier(column->name) + "=" +
                      (isDefault ? missingValue(table, *column) : stored(value(expression), *column)));
  }
  if (const TableColumn* timestamp = table.timestamp()) changes.push_back(quoteIdentifier(timestamp->name) + "=\"x next timestamp\"()");
  const std::string where = whereOf(update.where);
  result.sql = "UPDATE " + table.sqlName() + " AS t1 SET " + joinedBy(",", changes) + where;
  result.hits = "SELECT 1 FROM " + table.sqlName() + " AS t1" + where + " LIMIT 2";
}

void Translator::remove(const Delete& remove) {
  const Table& table = findChangeableTable(scene_, remove.table);
  scopeOf(table);
  result.sql = "DELETE FROM " + table.sqlName() + " AS t1" + whereOf(remove.where);
}

std::string Translator::check(const Table& table, const Expression& expression) {
  const Scope scope{{{&table, table.name, "NEW."}}};
  scope_ = &scope;
  return condition(expression);
}

TypedSql Translator::subquery(const Query& query) {
  const auto selects = nested(query);
  if (selects[0].items.size() != 1) throw ServerError(205);
  Type type = selects[0].items[0].type;
  type.nullable = true;
  if (type.kind == TypeKind::chars) type.kind = TypeKind::varChars;
  if (selects.size() == 1 && selects[0].oneRow) return {"(" + assembled(selects) + ")", type};
  return {"(SELECT \"x only\"(c1) FROM (" + assembled(selects) + "))", type};
}

// All queries of a union with columns of the same types.
std::vector<TranslatedSelect> Translator::unified(const Query& query, const Scope* outer) {
  std::vector<TranslatedSelect> selects;
  for (const Select& each : query.selects) selects.push_back(select(each, outer));
  if (selects.size() == 1) return selects;
  for (std::size_t column = 0; column < selects[0].items.size(); column++) {
    std::vector<TypedSql> values;
    for (const TranslatedSelect& each : selects) {
      if (each.items.size() != selects[0].items.size()) throw ServerError(205);
      values.push_back(each.items[column]);
    }
    values = unifiedValues(values);
    for (std::size_t i = 0; i < selects.size(); i++) selects[i].items[column] = {collated(values[i]), values[0].type};
  }
  return selects;
}

std::string Translator::assembled(const std::vector<TranslatedSelect>& selects) {
  std::string sql;
  for (const TranslatedSelect& each : selects) {
    if (!sql.empty()) sql += each.unionAll ? " UNION ALL " : " UNION ";
    sql += each.distinct ? "SELECT DISTINCT " : "SELECT ";
    for (std::size_t i = 0; i < each.items.size(); i++)
      sql += (i > 0 ? "," : "") + collated(each.items[i]) + " AS c" + std::to_string(i + 1);
    sql += each.rest;
  }
  return sql;
}

// Rows to be inserted: `values` become what their columns are called outside.
std::string Translator::rowsOf(const Query& query, std::vector<TypedSql>& values) {
  Translator rows(scene_);
  rows.result.values = std::move(result.values);
  rows.query(query);
  result.values = std::move(rows.result.values);
  for (std::size_t i = 0; i < rows.result.columns.size(); i++) values.push_back({"c" + std::to_string(i + 1), rows.result.columns[i].type});
  return rows.result.sql;
}

TranslatedSelect Translator::select(const Select& select, const Scope* outer) {
  const Scope* const outside = scope_;
  const auto ungroupedBefore = std::exchange(ungrouped_, {});
  const auto* groupsBefore = std::exchange(groups_, nullptr);
  const bool aggregatedBefore = std::exchange(aggregated_, false), mayBefore = std::exchange(mayAggregate_, false);
  const bool insideBefore = std::exchange(inAggregate_, false);

  TranslatedSelect translated;
  translated.distinct = select.distinct;
  translated.unionAll = select.unionAll;
  translated.scope.outer = outer;
  scope_ = &translated.scope;
  std::vector<std::string> sources;
  for (const TableSource& each : select.from) sources.push_back(source(each, translated.scope));
  if (!sources.empty()) translated.rest += " FROM " + joinedBy(",", sources);
  if (select.where) translated.rest += " WHERE " + condition(*select.where);
  std::vector<std::string> groups;
  for (const Expression& each : select.groups) {
    const TypedSql group = value(each);
    if (group.constant) throw ServerError(40000, {"group by a constant"});
    translated.groups.insert(group.sql);
    groups.push_back(collated(group));
  }
  ungrouped_.reset();
  groups_ = &translated.groups;
  mayAggregate_ = true;
  std::string grouping = groups.empty() ? "" : " GROUP BY " + joinedBy(",", groups);
  for (const SelectItem& each : select.items) item(each, translated);
  if (select.having) grouping += " HAVING " + condition(*select.having);
  translated.rest += grouping;
  translated.grouped = aggregated_ || !groups.empty() || select.having;
  translated.oneRow = translated.grouped && groups.empty();
  if (translated.grouped && ungrouped_) throw ServerError(8120, {*ungrouped_});

  scope_ = outside;
  ungrouped_ = ungroupedBefore;
  groups_ = groupsBefore;
  aggregated_ = aggregatedBefore;
  mayAggregate_ = mayBefore;
  inAggregate_ = insideBefore;
  return translated;
}

void Translator::item(const SelectItem& item, TranslatedSelect& translated) {
  if (item.value.kind != Expression::allColumns) {
    translated.items.push_back(value(item.value));
    const TableColumn* column = translated.items.back().column;
    translated.names.push_back(!item.name.empty() ? item.name : column ? column->name : "");
    return;
  }
  const bool isQualified = !item.value.table.name.empty();
  const ScopeTable* only = isQualified ? tableOf(translated.scope, item.value.table) : nullptr;
  if (isQualified ? !only : translated.scope.tables.empty()) throw ServerError(208, {isQualified ? item.value.table.name : "*"});
  for (const ScopeTable& use : translated.scope.tables) {
    if (only && only != &use) continue;
    for (const TableColumn& column : use.table->columns) {
      translated.items.push_back({use.prefix + quoteIdentifier(column.name), column.type, {}, &column});
      if (!ungrouped_ && !translated.groups.contains(translated.items.back().sql)) ungrouped_ = column.name;
      translated.names.push_back(column.name);
    }
  }
}

std::string Translator::source(const TableSource& source, Scope& scope) {
  if (source.join == TableSource::none) {
    const Table& table = findTable(scene_, source.table);
    const std::string alias = "t" + std::to_string(++aliases_);
    scope.tables.push_back({&table, source.alias.empty() ? table.name : source.alias, alias + "."});
    if (source.locks) result.lockedDatabase = table.database;
    return table.sqlName() + " AS " + alias;
  }
  constexpr std::string_view words[] = {"", " JOIN ", " LEFT JOIN ", " RIGHT JOIN ", " FULL JOIN ", " JOIN "};
  std::string text = this->source(source.sides[0], scope);
  const bool isNested = source.sides[1].join != TableSource::none;
  const std::string right = this->source(source.sides[1], scope);
  text += std::string(words[source.join]) + (isNested ? "(" + right + ")" : right);
  if (source.on) text += " ON " + condition(*source.on);
  const bool keepsRight = source.join == TableSource::right || source.join == TableSource::full;
  return keepsRight ? "(" + text + ")" : text;
}

std::string Translator::sortKey(const Expression& key, std::vector<TranslatedSelect>& selects) {
  TranslatedSelect& first = selects[0];
  if (key.kind == Expression::constant && key.type.kind == TypeKind::integer && !isNull(key.value)) {
    const std::int64_t place = std::get<std::int64_t>(key.value);
    if (place < 1 || std::size_t(place) > first.items.size()) throw ServerError(207, {std::to_string(place)});
    return std::to_string(place);
  }
  if (key.kind == Expression::column && key.table.name.empty()) {
    for (std::size_t i = 0; i < first.names.size(); i++) {
      if (sameName(first.names[i], key.text)) return std::to_string(i + 1);
    }
  }
  if (selects.size() > 1) throw ServerError(207, {key.text});
  scope_ = &first.scope;
  groups_ = &first.groups;
  mayAggregate_ = first.grouped;
  ungrouped_.reset();
  const TypedSql sorted = value(key);
  mayAggregate_ = false;
  groups_ = nullptr;
  scope_ = nullptr;
  if (first.grouped && ungrouped_) throw ServerError(8120, {*ungrouped_});
  for (std::size_t i = 0; i < first.items.size(); i++) {
    if (!sorted.constant && first.items[i].sql == sorted.sql) return std::to_string(i + 1);
  }
  if (first.distinct) throw ServerError(145);
  return collated(sorted);
}

void Translator::scopeOf(const Table& table) {
  result.table = &table;
  aliases_ = 1;
  changed_.tables = {{&table, table.name, "t1."}};
  scope_ = &changed_;
}

// The columns that values are given for.
std::vector<const TableColumn*> Translator::targetsOf(const Table& table, const Insert& insert) const {
  const bool takesIdentity =
      scene_.identityInsert && scene_.identityInsert->id == table.id && scene_.identityInsert->database == table.database;
  std::vector<const TableColumn*> targets;
  for (const std::string& name : insert.columns) {
    const TableColumn* column = table.column(name);
    if (!column) throw ServerError(207, {name});
    if (column->identity && !takesIdentity) throw ServerError(544, {table.name});
    if (std::find(targets.begin(), targets.end(), column) != targets.end()) throw ServerError(2705, {column->name, table.name});
    targets.push_back(column);
  }
  for (const TableColumn& column : table.columns) {
    if (insert.columns.empty() && !column.identity) targets.push_back(&column);
  }
  return targets;
}

std::string Translator::givenValue(const Table& table, const TableColumn& column, const TypedSql& given) {
  if (column.type.kind == TypeKind::timestamp) {
    if (!given.isNull()) throw ServerError(40000, {"a value for a timestamp column"});
    return "\"x next timestamp\"()";
  }
  const std::string value = stored(given, column);
  return column.identity ? "\"x given identity\"(" + value + "," + std::to_string(table.id) + ")" : value;
}

std::string Translator::missingValue(const Table& table, const TableColumn& column) {
  if (column.identity) return "\"x next identity\"(" + std::to_string(table.id) + "," + typeCode(column.type) + ")";
  if (column.type.kind == TypeKind::timestamp) return "\"x next timestamp\"()";
  return stored(column.defaultText.empty() ? TypedSql{{}, column.type, Datum()} : value(parseExpression(column.defaultText)), column);
}
const Table& findTable(const StatementContext& scene, const ObjectName& name) {
  const Table* table = scene.catalog.table(name.database.empty() ? scene.surroundings.database : name.database, name.owner, name.name);
  if (!table) throw ServerError(208, {name.owner.empty() ? name.name : name.owner + "." + name.name});
  return *table;
}

const Table& findChangeableTable(const StatementContext& scene, const ObjectName& name) {
  const Table& table = findTable(scene, name);
  if (table.system) throw ServerError(259);
  return table;
}

Translation translate(const StatementContext& scene, const Query& query) {
  Translator translator(scene);
  translator.query(query);
  return std::move(translator.result);
}
Translation translate(const StatementContext& scene, const Insert& insert) {
  Translator translator(scene);
  translator.insert(insert);
  return std::move(translator.result);
}
Translation translate(const StatementContext& scene, const Update& update) {
  Translator translator(scene);
  translator.update(update);
  return std::move(translator.result);
}
Translation translate(const StatementContext& scene, const Delete& remove) {
  Translator translator(scene);
  translator.remove(remove);
  return std::move(translator.result);
}

std::string translateCheck(const StatementContext& scene, const Table& table, const Expression& condition) {
  return Translator(scene, true).check(table, condition);
}

}  // namespace platform::sqlserver
