#include "mssdriver/design/keyddl.h"

#include <algorithm>
#include <cstddef>
#include <optional>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "mbcs/mbcs.h"
#include "mssdriver/design/designtext.h"
#include "mssdriver/messages.h"
#include "mssdriver/query.h"

namespace mss {
namespace {

using dbrequest::ForeignKeys;

// ---- Checks of the host's records; each makes the request fail if it returns false or null ----

const DbTableInfo* tableWithIndex(DbTransaction& block) {
  const auto* table = requiredArgument(block, dbrequest::createIndex);
  if (!table || !table->indexes.empty()) return table;

  fail(block, "The record of table " + table->name + " has no index.");
  return nullptr;
}

template <typename Key>
bool checkKey(DbTransaction& block, const Key& key) {
  const auto isColumn = [&](int position) { return position >= 1 && position <= int(key.table->columns.size()); };
  if (key.table && std::ranges::all_of(key.columns, isColumn)) return true;

  fail(block, "The key " + key.name + (key.table ? " has a column that its table lacks." : " has no table."));
  return false;
}

bool checkKeys(DbTransaction& block, const ForeignKeys& keys) {
  return std::ranges::all_of(keys, [&](const DbForeignKeyInfo& key) { return checkKey(block, key); });
}

// ---- Texts ----

template <typename Key>
std::string keyColumnList(const Key& key) {
  std::string list;
  for (const int position : key.columns) list += (list.empty() ? "" : ", \n") + designName(key.table->columns[position - 1].name);
  return list;
}

std::string primaryKeyLines(const DbPrimaryKeyInfo& key) {
  return " CONSTRAINT " + designName(key.name) + "\n PRIMARY KEY " + (key.clustered ? " CLUSTERED " : " NONCLUSTERED ") + "\n";
}

std::string foreignKeyClause(const DbForeignKeyInfo& key) {
  return " CONSTRAINT " + designName(key.name) + "\n FOREIGN KEY (" + keyColumnList(key) + ")\n REFERENCES " +
         ownerAndName(key.referencedOwner, key.referencedTable);
}

template <typename Key>
std::string dropKeyStatement(const Key& key) {
  return alterTableLine(*key.table) + " DROP CONSTRAINT " + designName(key.name) + "\n";
}

// A kept CREATE TABLE statement, split at the parenthesis that ends its columns.
struct OpenedCreateTable {
  std::string beforeParenthesis;
  std::string afterParenthesis;
};

// Removes the last of the kept statements from the block. Returns nullopt, and makes the request fail, if it has no parenthesis.
std::optional<OpenedCreateTable> takeKeptCreateTable(DbTransaction& block) {
  const std::size_t parenthesis = block.keptStatements.empty() ? mbcs::npos : mbcs::rfind(block.keptStatements.back(), ')');
  if (parenthesis == mbcs::npos) {
    fail(block, "There is no kept CREATE TABLE statement to which a key could be added.");
    return std::nullopt;
  }

  const std::string text = std::move(block.keptStatements.back());
  block.keptStatements.pop_back();
  return OpenedCreateTable{text.substr(0, parenthesis), text.substr(parenthesis + 1)};
}

// ---- Comparing foreign keys ----

const DbForeignKeyInfo* findKeyNamed(const ForeignKeys& keys, std::string_view name) {
  const auto found = std::ranges::find_if(keys, [&](const DbForeignKeyInfo& key) { return mbcs::compareNoCase(key.name, name) == 0; });
  return found == keys.end() ? nullptr : &*found;
}

bool haveSameDefinition(const DbForeignKeyInfo& a, const DbForeignKeyInfo& b) {
  return a.name == b.name && a.owner == b.owner && a.columns == b.columns && a.referencedTable == b.referencedTable &&
         a.referencedOwner == b.referencedOwner;
}

}  // namespace

// The columns of the index are those of the table record; the index record only says how many there are.
void createIndex(DbTransaction& block) {
  const DbTableInfo* table = tableWithIndex(block);
  if (!table) return;

  const DbIndexInfo& index = table->indexes.front();
  std::string sql = std::string("CREATE ") + (index.unique ? "UNIQUE " : "") + (index.clustered ? "CLUSTERED " : "") + "INDEX " +
                    designName(index.name) + "\n ON " + ownerAndName(*table) + "\n(";
  std::size_t count = 0;
  for (const DbColumnInfo& column : table->columns) sql += designName(column.name) + (++count < index.columns.size() ? " ,\n" : " ");
  submit(block, sql + ")");
}

void dropIndex(DbTransaction& block) {
  if (const DbTableInfo* table = tableWithIndex(block))
    submit(block, "DROP INDEX " + ownerAndName(table->name, table->indexes.front().name));
}

void appendPrimaryKey(DbTransaction& block) {
  const auto* key = requiredArgument(block, dbrequest::appendPrimaryKey);
  if (!key || !checkKey(block, *key)) return;

  const auto kept = takeKeptCreateTable(block);
  if (!kept) return;
  submit(block, kept->beforeParenthesis + " " + kept->afterParenthesis + "," + primaryKeyLines(*key) + "(" + keyColumnList(*key) + "))");
}

void replacePrimaryKey(DbTransaction& block) {
  const auto [newKey, oldKey] = argumentsOf(block, dbrequest::replacePrimaryKey);

  std::vector<std::string> statements;
  if (oldKey) {
    if (!checkKey(block, *oldKey)) return;
    statements.push_back(dropKeyStatement(*oldKey));
  }
  if (newKey && !newKey->columns.empty()) {
    if (!checkKey(block, *newKey)) return;
    statements.push_back(alterTableLine(*newKey->table) + " ADD" + primaryKeyLines(*newKey) + "(\n" + keyColumnList(*newKey) + ")");
  }
  submit(block, statements);
}

void appendForeignKeys(DbTransaction& block) {
  const auto* keys = requiredArgument(block, dbrequest::appendForeignKeys);
  if (!keys || !checkKeys(block, *keys)) return;

  const auto kept = takeKeptCreateTable(block);
  if (!kept) return;

  std::string sql = kept->beforeParenthesis;
  for (const DbForeignKeyInfo& key : *keys) sql += ",\n" + foreignKeyClause(key);
  submit(block, sql + "\n)");
}

// A table without foreign keys has no list of them, so either argument may be 0.
void replaceForeignKeys(DbTransaction& block) {
  const auto [newList, oldList] = argumentsOf(block, dbrequest::replaceForeignKeys);
  ForeignKeys none;
  ForeignKeys& newKeys = newList ? *newList : none;
  const ForeignKeys& oldKeys = oldList ? *oldList : none;
  if (!checkKeys(block, newKeys) || !checkKeys(block, oldKeys)) return;

  std::vector<std::string> statements;
  for (const DbForeignKeyInfo& key : oldKeys) {
    if (!findKeyNamed(newKeys, key.name)) statements.push_back(dropKeyStatement(key));
  }
  for (DbForeignKeyInfo& key : newKeys) {
    if (const DbForeignKeyInfo* oldKey = findKeyNamed(oldKeys, key.name)) {
      if (!std::exchange(key.changed, false) && haveSameDefinition(key, *oldKey)) continue;
      statements.push_back(dropKeyStatement(*oldKey));
    }
    statements.push_back(alterTableLine(*key.table) + " ADD" + foreignKeyClause(key));
  }
  submit(block, statements);
}

}  // namespace mss
