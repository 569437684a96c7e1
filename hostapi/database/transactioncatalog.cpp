// The functions of Transaction that ask the driver's catalog.

#include <algorithm>
#include <set>
#include <span>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "hostapi/database/sqltext.h"
#include "hostapi/database/transaction.h"
#include "mbcs/mbcs.h"

namespace vm {
namespace {

bool isSameName(std::string_view a, std::string_view b) { return mbcs::compareNoCase(a, b) == 0; }

// Makes a request and returns its list, which is empty if the request fails.
template <typename Item>
std::vector<Item> requestList(DbTransaction& block, DbOperation operation) {
  block.operation = operation;
  if (block.routine) block.routine(&block);

  auto* list = dbResult<std::vector<Item>>(block);
  return list ? std::move(*list) : std::vector<Item>();
}

// A table without an owner is the user's own if there is one, and else that of the database's owner.
const DbTableInfo* findReferencedTable(const std::vector<DbTableInfo>& tables, const TableRef& reference, std::string_view user) {
  const std::string_view givenOwner[] = {reference.owner};
  const std::string_view impliedOwners[] = {user, "dbo"};
  for (const std::string_view owner : reference.owner.empty() ? std::span<const std::string_view>(impliedOwners) : givenOwner) {
    const auto isMeant = [&](const DbTableInfo& table) { return isSameName(table.name, reference.name) && isSameName(table.owner, owner); };
    if (const auto found = std::ranges::find_if(tables, isMeant); found != tables.end()) return &*found;
  }
  return nullptr;
}

// A table of the catalog, and the name by which the statement calls it.
struct StatementTable {
  DbTableInfo table;
  std::string qualifier;
};

std::vector<StatementTable> readStatementTables(DbTransaction& block, std::string_view sql) {
  const std::vector<DbTableInfo> allTables = requestList<DbTableInfo>(block, DbOperation::listAllTables);

  // The table of a subquery in the select list supplies no column, but would be the first to match a name.
  sql.remove_prefix(std::min(findKeyword(sql, "from"), sql.size()));

  std::vector<StatementTable> tables;
  for (const TableRef& reference : referencedTables(sql)) {
    const DbTableInfo* found = findReferencedTable(allTables, reference, block.userName);
    if (!found) continue;

    DbTableInfo table = *found;
    setArguments(block, dbrequest::listColumns, &table, /*wantsDetails=*/true);
    table.columns = requestList<DbColumnInfo>(block, DbOperation::listColumns);
    tables.push_back({std::move(table), reference.alias.empty() ? reference.name : reference.alias});
  }
  return tables;
}

struct ColumnSource {
  const DbTableInfo* table;
  const DbColumnInfo* column;
};

// Returns the columns of this name. If `qualifier` is that of one of the tables, the others are left out.
std::vector<ColumnSource> columnsNamed(const std::vector<StatementTable>& tables, std::string_view qualifier, std::string_view name) {
  const auto hasQualifier = [&](const StatementTable& candidate) { return isSameName(candidate.qualifier, qualifier); };
  const bool isQualified = std::ranges::any_of(tables, hasQualifier);

  std::vector<ColumnSource> sources;
  for (const StatementTable& candidate : tables) {
    if (isQualified && !hasQualifier(candidate)) continue;
    for (const DbColumnInfo& column : candidate.table.columns) {
      if (isSameName(column.name, name)) sources.push_back({&candidate.table, &column});
    }
  }
  return sources;
}

void copyCatalogMembers(const ColumnSource& source, DbColumnInfo& column) {
  column.tableName = source.table->name;
  column.bufferLength = std::max(column.bufferLength, source.column->bufferLength);
  column.length = source.column->length;
  column.number = source.column->number;
  column.nullSetting = source.column->nullSetting;
  column.computedByServer = source.column->computedByServer;
  column.hasLength = source.column->hasLength;
  column.defaultText = source.column->defaultText;
  column.attributes = source.column->attributes;
}

}  // namespace

DbTransaction Transaction::catalogBlock() const {
  return {.routine = block_.routine, .userName = block_.userName, .connection = block_.connection, .noCatalog = block_.noCatalog};
}

void Transaction::lookForAttributeTables() {
  constexpr DbArgument noTable = -1;
  DbTransaction block = catalogBlock();
  block.ownerText = callDetached(DbRequest<>{DbOperation::catalogOwner}).resultText;
  block.argText = "kqcattbl";
  setArguments(block, dbrequest::findObjectId, noTable);
  block.routine(&block);

  if (block.result == 0) block_.noCatalog = true;
  entries_.clear();
}

std::vector<DbTableInfo> Transaction::completeColumns() {
  DbTransaction block = catalogBlock();
  std::vector<StatementTable> tables = readStatementTables(block, block_.argText);

  // An asterisk stands for each column once, so where tables share a name, its columns are theirs in turn.
  std::set<const DbColumnInfo*> expanded;

  int number = 0;
  for (DbColumnInfo& column : columns()) {
    const std::string item = selectColumnExpr(block_.argText, ++number);
    const ColumnNameParts parts = splitColumnName(item);
    column.computed = !item.empty() && !(parts.isPlain && isSameName(parts.column, column.name));
    if (column.computed) continue;

    const std::vector<ColumnSource> sources = columnsNamed(tables, parts.table, column.name);
    const auto isFree = [&](const ColumnSource& source) { return !item.empty() || expanded.insert(source.column).second; };
    const auto source = std::ranges::find_if(sources, isFree);
    if (source != sources.end()) {
      copyCatalogMembers(*source, column);
    } else {
      column.computed = item.empty() && !tables.empty();
    }
  }

  std::vector<DbTableInfo> result;
  for (StatementTable& table : tables) result.push_back(std::move(table.table));
  return result;
}

std::vector<std::string> Transaction::keyColumns(std::string_view table, std::string_view owner) const {
  DbTransaction block = catalogBlock();
  block.argText = table;
  block.ownerText = owner;
  return requestList<std::string>(block, DbOperation::listKeyColumns);
}

std::span<const DbCatalogEntry> Transaction::entries(DbOperation list) {
  if (const auto cached = entries_.find(list); cached != entries_.end()) return cached->second;
  if (noCatalog()) return {};

  DbTransaction block = catalogBlock();
  std::vector<DbCatalogEntry> read = requestList<DbCatalogEntry>(block, list);
  if (block.result == 0) return {};
  return entries_[list] = std::move(read);
}

}  // namespace vm
