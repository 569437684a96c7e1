#include "samples/database/script.h"

#include <algorithm>
#include <cstddef>
#include <set>
#include <stdexcept>
#include <utility>

#include "mbcs/mbcs.h"

namespace kqdb {
namespace {

using Op = DbOperation;
using ForeignKeys = std::vector<DbForeignKeyInfo>;

// `Object` is a DbTableInfo or a DbProcInfo. The name may include the owner.
template <typename Object>
bool isNamed(const Object& object, const std::string& name) {
  return mbcs::compareNoCase(object.name, name) == 0 || mbcs::compareNoCase(object.owner + "." + object.name, name) == 0;
}

bool hasAttributes(const DbTableInfo& table) {
  return !table.comment.empty() || std::ranges::any_of(table.fonts, &platform::LogFont::weight) ||
         std::ranges::any_of(table.columns, [](const DbColumnInfo& column) { return column.attributes != DbColumnAttributes(); });
}

class ScriptWriter {
 public:
  ScriptWriter(Database& database, std::vector<DbTableInfo> tables) : database_(database), tables_(std::move(tables)) {
    database_.block.collectMode = dbKeepStatements;
    for (DbTableInfo& table : tables_) {
      database_.block.arg1 = 1;  // This asks for the defaults and extended attributes too.
      table.columns = database_.requestObject<std::vector<DbColumnInfo>>(Op::listColumns, &table);
      quotedTables_.push_back(withQuotedNames(table));
    }
  }

  void writeTables() {
    for (std::size_t table = 0; table < tables_.size(); table++) writeTable(table);
    database_.block.arg5 = 0;
    database_.request(Op::replaceForeignKeys, &postponedKeys_);
  }

  // A view can only read those that were created before it.
  void writeViews() {
    std::vector<std::size_t> views;
    for (std::size_t table = 0; table < tables_.size(); table++) {
      if (tables_[table].view) views.push_back(table);
    }
    std::ranges::sort(views, {}, [&](std::size_t view) { return database_.objectId(tables_[view].owner, tables_[view].name); });
    for (const std::size_t view : views) writeView(tables_[view], quotedTables_[view]);
  }

  void writeProcedure(DbProcInfo procedure) {
    database_.block.procedureFlag = true;  // This leaves the line breaks as they are.
    database_.block.keptStatements.push_back(database_.requestText(Op::procedureSource, &procedure));
  }

 private:
  DbTableInfo withQuotedNames(DbTableInfo table) {
    table.name = database_.quoted(table.name);
    table.owner = database_.quoted(table.owner);
    for (DbColumnInfo& column : table.columns) column.name = database_.quoted(column.name);
    return table;
  }

  template <typename Keys>
  Keys readKeys(Op operation, const DbTableInfo& table) {
    database_.select(table.owner, table.name);
    database_.block.arg3 = toDbArgument(&table.columns);
    return database_.requestObject<Keys>(operation, &table);
  }

  // Writes the tables that this one refers to, and returns its keys. A key that closes a circle is postponed until all tables exist.
  ForeignKeys writeReferencedTables(std::size_t index) {
    ForeignKeys keys;
    for (DbForeignKeyInfo key : readKeys<ForeignKeys>(Op::listForeignKeys, tables_[index])) {
      const std::string name = key.referencedOwner + "." + key.referencedTable;
      const std::size_t referenced =
          std::ranges::find_if(tables_, [&](const auto& table) { return isNamed(table, name); }) - tables_.begin();
      if (referenced < tables_.size()) writeTable(referenced);

      key.table = &quotedTables_[index];
      key.name = database_.quoted(key.name);
      key.referencedOwner = database_.quoted(key.referencedOwner);
      key.referencedTable = database_.quoted(key.referencedTable);
      const bool closesCircle = referenced < tables_.size() && referenced != index && !written_.contains(referenced);
      (closesCircle ? postponedKeys_ : keys).push_back(std::move(key));
    }
    return keys;
  }

  void writeTable(std::size_t index) {
    DbTableInfo& table = tables_[index];
    if (table.view || !begun_.insert(index).second) return;

    const ForeignKeys foreignKeys = writeReferencedTables(index);
    DbPrimaryKeyInfo primaryKey = readKeys<DbPrimaryKeyInfo>(Op::primaryKey, table);
    primaryKey.table = &quotedTables_[index];
    primaryKey.name = database_.quoted(primaryKey.name);

    database_.request(Op::createTable, &quotedTables_[index]);
    if (!primaryKey.columns.empty()) database_.request(Op::appendPrimaryKey, &primaryKey);
    if (!foreignKeys.empty()) database_.request(Op::appendForeignKeys, &foreignKeys);
    for (DbIndexInfo& tableIndex : database_.requestObject<std::vector<DbIndexInfo>>(Op::listIndexes, &table))
      writeIndex(quotedTables_[index], std::move(tableIndex));
    if (hasAttributes(table)) database_.request(Op::saveAttributes, &table);
    written_.insert(index);
  }

  void writeIndex(const DbTableInfo& quotedTable, DbIndexInfo index) {
    DbTableInfo indexed{.name = quotedTable.name, .owner = quotedTable.owner};
    for (const int position : index.columns) indexed.columns.push_back(quotedTable.columns[position - 1]);
    index.name = database_.quoted(index.name);
    indexed.indexes = {std::move(index)};
    database_.request(Op::createIndex, &indexed);
  }

  void writeView(const DbTableInfo& view, const DbTableInfo& quotedView) {
    std::string columns;
    for (const DbColumnInfo& column : quotedView.columns) columns += (columns.empty() ? "" : ", ") + column.name;

    database_.select(view.owner, view.name);
    std::string query = database_.requestText(Op::viewSource);
    std::erase(query, '\r');
    database_.block.keptStatements.push_back("CREATE VIEW " + quotedView.owner + "." + quotedView.name + " (" + columns + ") AS\n" + query);
    if (hasAttributes(view)) database_.request(Op::saveAttributes, &view);
  }

  Database& database_;

  // The catalog takes names as they are, and table design takes them as they must stand in a statement.
  std::vector<DbTableInfo> tables_;
  std::vector<DbTableInfo> quotedTables_;

  std::set<std::size_t> begun_;
  std::set<std::size_t> written_;
  ForeignKeys postponedKeys_;
};

}  // namespace

std::vector<std::string> scriptOf(Database& database, const std::vector<std::string>& names) {
  std::set<std::string> unknownNames(names.begin(), names.end());
  const auto isWanted = [&](const auto& object) {
    std::erase_if(unknownNames, [&](const std::string& name) { return isNamed(object, name); });
    return names.empty() || std::ranges::any_of(names, [&](const std::string& name) { return isNamed(object, name); });
  };

  auto tables = database.requestObject<std::vector<DbTableInfo>>(Op::listAllTables);
  auto procedures = database.requestObject<std::vector<DbProcInfo>>(Op::listProcedures);
  std::erase_if(tables, [&](const DbTableInfo& table) { return table.system || !isWanted(table); });
  std::erase_if(procedures, [&](const DbProcInfo& procedure) { return procedure.fromMaster || !isWanted(procedure); });
  if (!unknownNames.empty()) throw std::runtime_error("There is no table, view or procedure " + *unknownNames.begin() + ".");

  ScriptWriter writer(database, std::move(tables));
  writer.writeTables();
  writer.writeViews();
  for (const DbProcInfo& procedure : procedures) writer.writeProcedure(procedure);
  return std::move(database.block.keptStatements);
}

}  // namespace kqdb
