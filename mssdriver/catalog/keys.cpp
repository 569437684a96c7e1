#include "mssdriver/catalog/keys.h"

#include <algorithm>
#include <iterator>
#include <optional>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "mbcs/mbcs.h"
#include "mssdriver/catalog/tables.h"
#include "mssdriver/dialect.h"
#include "mssdriver/query.h"

namespace mss {
namespace {

// The columns of sp_fkeys.
enum ForeignKeyColumn { referencedOwner = 2, referencedTable, referencingOwner = 6, referencingTable, referencingColumn, keyName = 12 };

const std::string& requestedOwner(const DbTransaction& block) { return block.ownerText.empty() ? block.userName : block.ownerText; }

std::vector<Record> rowsOrNone(DbTransaction& block, const std::string& sql) {
  return query(block, sql, OnFailure::ignore).value_or(std::vector<Record>());
}

std::vector<Record> primaryKeyRows(DbTransaction& block, std::string_view table, std::string_view owner) {
  return rowsOrNone(block, "sp_pkeys " + literalOf(table) + ", " + literalOf(owner));
}

// Returns the key columns of the indexes that have all of these bits in sysindexes.status.
std::optional<std::vector<Record>> queryKeyColumns(DbTransaction& block, int statusBits) {
  const std::string table = objectNameLiteral(block.ownerText, block.argText);
  const std::string bits = std::to_string(statusBits);
  return query(block, "SELECT INDEX_COL(" + table + ",indid,colid) FROM sysindexes x, syscolumns c WHERE x.id = OBJECT_ID(" + table +
                          ") AND x.id = c.id AND x.status & " + bits + " = " + bits +
                          " AND c.colid <= keycnt AND x.indid > 0 ORDER BY colid");
}

std::optional<std::vector<std::string>> keyColumnsInSystemTables(DbTransaction& block) {
  constexpr int uniqueStatus = 2;
  constexpr int primaryKeyStatus = 2048 | uniqueStatus;

  auto records = queryKeyColumns(block, primaryKeyStatus);
  if (records && records->empty()) records = queryKeyColumns(block, uniqueStatus);
  if (!records) return std::nullopt;
  return firstColumnOf(*records);
}

std::optional<std::vector<std::string>> keyColumnsInCatalog(DbTransaction& block) {
  enum KeyColumn { keyColumnName = 4 };
  enum IndexColumn { isNotUnique = 4, indexType = 7, indexColumnName = 9 };
  constexpr int tableStatistics = 0;

  const std::string table = literalOf(block.argText) + (block.ownerText.empty() ? "" : ", " + literalOf(block.ownerText));
  const auto keys = query(block, "sp_pkeys " + table);
  const auto indexes = keys && keys->empty() ? query(block, "sp_statistics " + table) : std::vector<Record>();
  if (!keys || !indexes) return std::nullopt;

  std::vector<std::string> names;
  for (const Record& key : *keys) names.push_back(key.text(keyColumnName));
  for (const Record& column : *indexes) {
    if (column.number(isNotUnique) == 0 && column.number(indexType) != tableStatistics) names.push_back(column.text(indexColumnName));
  }
  return names;
}

// `side` is "fk" if the requested table holds the keys, and "pk" if they refer to it.
std::vector<Record> foreignKeyRows(DbTransaction& block, const std::string& side) {
  return rowsOrNone(block, "sp_fkeys @" + side + "table_name = " + literalOf(block.argText) + ", @" + side +
                               "table_owner = " + literalOf(requestedOwner(block)));
}

bool isClusteredIndex(DbTransaction& block, const std::string& name) {
  const auto indexes = readAllIndexes(block, {.name = block.argText, .owner = requestedOwner(block)}, OnFailure::ignore);
  return indexes && std::ranges::any_of(*indexes, [&](const DbIndexInfo& index) { return index.name == name && index.clustered; });
}

}  // namespace

void hasPrimaryKey(DbTransaction& block) {
  const auto* table = requiredArgument(block, dbrequest::hasPrimaryKey);
  if (table) block.result = !primaryKeyRows(block, table->name, table->owner).empty();
}

void primaryKey(DbTransaction& block) {
  enum Column { columnName = 4, constraintName = 6 };
  const auto* columns = requiredArgument(block, dbrequest::primaryKey);
  if (!columns) return;

  const std::vector<Record> records = primaryKeyRows(block, block.argText, requestedOwner(block));
  if (records.empty()) return;

  DbPrimaryKeyInfo key{.name = records.front().text(constraintName), .owner = requestedOwner(block)};
  if (key.name.empty()) key.name = "primary";
  if (key.owner.empty()) key.owner = "public";
  for (const Record& record : records) appendColumnPosition(key.columns, *columns, record.text(columnName));
  key.clustered = isClusteredIndex(block, key.name);
  returnObject(block, std::move(key));
}

void listForeignKeys(DbTransaction& block) {
  const auto [columns, table] = argumentsOf(block, dbrequest::listForeignKeys);
  if (!requireArgument(block, columns)) return;

  // The rows of several keys to one table can be mixed, because the server orders them by their position in the key.
  std::vector<DbForeignKeyInfo> keys;
  for (const Record& record : foreignKeyRows(block, "fk")) {
    const auto hasName = [&](const DbForeignKeyInfo& key) { return mbcs::compareNoCase(key.name, record.text(keyName)) == 0; };
    auto key = std::ranges::find_if(keys, hasName);
    if (key == keys.end()) {
      keys.push_back({.name = record.text(keyName),
                      .owner = mbcs::lower(requestedOwner(block)),
                      .referencedTable = mbcs::lower(record.text(referencedTable)),
                      .referencedOwner = record.text(referencedOwner),
                      .table = table});
      key = std::prev(keys.end());
    }
    appendColumnPosition(key->columns, *columns, record.text(referencingColumn));
  }
  returnList(block, std::move(keys));
}

// The list is complete or empty: it is empty if the server does not show one of the tables to this user.
void listReferencingTables(DbTransaction& block) {
  const auto visibleTables = readTables(block, OnFailure::ignore);
  if (!visibleTables) return;

  std::vector<DbTableInfo> tables;
  for (const Record& record : foreignKeyRows(block, "pk")) {
    const auto isReferencing = [&](const DbTableInfo& table) {
      return table.name == record.text(referencingTable) && table.owner == record.text(referencingOwner);
    };

    // A table has a row for each column of each of its keys, but it is listed once.
    if (std::ranges::any_of(tables, isReferencing)) continue;

    const auto found = std::ranges::find_if(*visibleTables, isReferencing);
    if (found == visibleTables->end()) return;
    tables.push_back(*found);
  }
  returnList(block, std::move(tables));
}

void listKeyColumns(DbTransaction& block) {
  auto names = dialectOf(block).countsKeyColumns ? keyColumnsInSystemTables(block) : keyColumnsInCatalog(block);
  if (names) returnList(block, std::move(*names));
}

}  // namespace mss
