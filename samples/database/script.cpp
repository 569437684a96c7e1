#include "samples/database/script.h"

#include <algorithm>
#include <cstddef>
#include <map>
#include <set>
#include <stdexcept>
#include <string_view>
#include <utility>

#include "hostapi/database/sqltext.h"
#include "include/kqmss80.h"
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

// What the columns of all tables share by name. A column refers to it with `reference`.
struct SharedAttribute {
  DbOperation list;
  const char* table;
  std::string_view nameColumn;
  std::string DbColumnAttributes::*reference;
};
constexpr SharedAttribute sharedAttributes[] = {
    {Op::listFormats, "kqcatfmt", "kqf_name", &DbColumnAttributes::mask},
    {Op::listValidationRules, "kqcatvld", "kqv_name", &DbColumnAttributes::pattern},
    {Op::listEditStyles, "kqcatedt", "kqe_name", &DbColumnAttributes::editStyle},
};

std::string literalOf(const std::string& text) { return "'" + vm::quoteLiteral(text) + "'"; }

// Returns the values in the order of the table's columns.
std::string rowOf(const DbCatalogEntry& entry, DbOperation list) {
  std::string values =
      literalOf(entry.name) + ", " + literalOf(entry.text) + ", " + std::to_string(entry.type) + ", " + std::to_string(entry.counter);
  if (list == Op::listEditStyles) values += ", " + std::to_string(entry.sequence) + ", " + std::to_string(entry.flag);
  if (list != Op::listFormats) values += ", " + literalOf(entry.extra);
  return values;
}

// The catalog takes and returns names as they are, but table design needs them as they must stand in a statement.
void quoteName(std::string& name) {
  DbTransaction question;
  setArguments(question, dbrequest::checkName, name.c_str());
  KQ_DB_Rout(&question);
  if (question.returnCode == dbNameNeedsQuotes) name = vm::bracketName(name);
}

// Whether the definition of a view or procedure says whose it is.
bool namesOwner(const std::string& source, const std::string& owner) {
  constexpr std::string_view whiteSpace = " \t\r\n";
  std::size_t kind = source.size();
  for (const std::string_view keyword : {"view", "procedure", "proc"}) kind = std::min(kind, vm::findKeyword(source, keyword));
  const std::size_t name = source.find_first_not_of(whiteSpace, source.find_first_of(whiteSpace, kind));
  if (name == source.npos) return false;

  const std::string text = mbcs::lower(source.substr(name));
  return text.starts_with(mbcs::lower(owner) + ".") || text.starts_with(mbcs::lower(vm::bracketName(owner)) + ".");
}

// A table or view of the script.
struct Table {
  DbTableInfo info{};
  DbTableInfo quoted{};
  enum { waiting, begun, written } state = waiting;
};

class ScriptWriter {
 public:
  explicit ScriptWriter(Database& database) : database_(database) {
    database_.block.collectMode = dbKeepStatements;
    database_.block.procedureFlag = true;  // This leaves the line breaks of source texts as they are.
  }

  void add(DbTableInfo table) {
    table.columns = database_.requestObject<std::vector<DbColumnInfo>>(dbrequest::listColumns, &table, /*wantsDetails=*/true);

    DbTableInfo& quoted = tables_.emplace_back(Table{.info = table, .quoted = table}).quoted;
    quoteName(quoted.name);
    quoteName(quoted.owner);
    for (DbColumnInfo& column : quoted.columns) quoteName(column.name);
  }

  void writeTablesAndViews() {
    for (Table& table : tables_) write(table);
    database_.request(dbrequest::replaceForeignKeys, &postponedKeys_, /*previous=*/nullptr);
    for (const SharedAttribute& attribute : sharedAttributes) writeUsed(attribute);
  }

  std::string sourceOf(DbProcInfo object) { return database_.requestText(dbrequest::procedureSource, &object); }

  // A source text that does not name its owner is run in the owner's name. Otherwise the object would get the administrator's rights. In
  // newer servers the owner can be a schema, in whose name nothing can be run.
  void writeSource(const std::string& owner, const std::string& source) {
    std::vector<std::string>& script = database_.block.keptStatements;
    const bool needsUser = owner != "dbo" && !namesOwner(source, owner);
    if (needsUser) script.push_back("setuser '" + vm::quoteLiteral(owner) + "'");
    script.push_back(source);
    if (needsUser) script.push_back("setuser");
  }

 private:
  // Writes the table or view after those that it refers to.
  void write(Table& table) {
    if (table.state != Table::waiting) return;

    table.state = Table::begun;
    table.info.view ? writeView(table.info) : writeTable(table);
    if (hasAttributes(table.info)) writeAttributes(table.info);
    table.state = Table::written;
  }

  // The script's database may still have the attributes of a table of this name that was dropped.
  void writeAttributes(const DbTableInfo& table) {
    database_.request(dbrequest::deleteAttributes, &table);
    database_.request(dbrequest::saveAttributes, &table);
  }

  bool isUsed(const std::string& name, std::string DbColumnAttributes::*reference) const {
    const auto refersToIt = [&](const DbColumnInfo& column) { return mbcs::compareNoCase(column.attributes.*reference, name) == 0; };
    return std::ranges::any_of(tables_, [&](const Table& table) { return std::ranges::any_of(table.info.columns, refersToIt); });
  }

  // Writes the formats, validation rules or edit styles that the script's columns name. The script leaves those alone that its database has
  // already, because other tables may use them. A column that names a format such as "0%" needs no entry for it.
  void writeUsed(const SharedAttribute& attribute) {
    if (!database_.hasAttributeTable(attribute.table)) return;

    std::string table = database_.requestText(Op::catalogOwner);
    quoteName(table);
    table += std::string(".") + attribute.table;

    std::map<std::string, std::string> insertsByName;
    for (const DbCatalogEntry& entry : database_.requestObject<std::vector<DbCatalogEntry>>(attribute.list)) {
      const bool isOwnName = attribute.list == Op::listFormats && entry.text == entry.name;
      if (!isOwnName && isUsed(entry.name, attribute.reference))
        insertsByName[entry.name] += "INSERT INTO " + table + " VALUES (" + rowOf(entry, attribute.list) + ")\n";
    }
    for (const auto& [name, inserts] : insertsByName) {
      database_.block.keptStatements.push_back("IF NOT EXISTS (SELECT * FROM " + table + " WHERE " + std::string(attribute.nameColumn) +
                                               " = " + literalOf(name) + ")\nBEGIN\n" + inserts + "END");
    }
  }

  // Returns null if the script has no such table or view.
  Table* writeNamed(const std::string& owner, const std::string& name) {
    const auto found = std::ranges::find_if(tables_, [&](const Table& table) { return isNamed(table.info, owner + "." + name); });
    if (found == tables_.end()) return nullptr;

    write(*found);
    return &*found;
  }

  void writeView(const DbTableInfo& view) {
    const std::string source = sourceOf({.name = view.name, .owner = view.owner});
    for (const vm::TableRef& read : vm::referencedTables(source)) {
      if (!writeNamed(read.owner.empty() ? view.owner : read.owner, read.name)) writeNamed("dbo", read.name);
    }
    writeSource(view.owner, source);
  }

  void writeTable(Table& table) {
    const ForeignKeys foreignKeys = writeReferencedTables(table);
    database_.select(table.info.owner, table.info.name);
    auto primaryKey = database_.requestObject<DbPrimaryKeyInfo>(dbrequest::primaryKey, &table.info.columns);
    primaryKey.table = &table.quoted;
    quoteName(primaryKey.name);

    database_.request(dbrequest::createTable, &table.quoted);
    if (!primaryKey.columns.empty()) database_.request(dbrequest::appendPrimaryKey, &primaryKey);
    if (!foreignKeys.empty()) database_.request(dbrequest::appendForeignKeys, &foreignKeys);

    for (DbIndexInfo& index : database_.requestObject<std::vector<DbIndexInfo>>(dbrequest::listIndexes, &table.info)) {
      quoteName(index.name);
      DbTableInfo indexed{.name = table.quoted.name, .owner = table.quoted.owner, .indexes = {index}};
      for (const int position : index.columns) indexed.columns.push_back(table.quoted.columns[position - 1]);
      database_.request(dbrequest::createIndex, &indexed);
    }
  }

  // Returns the table's foreign keys, except those that close a circle: they are postponed until all tables exist.
  ForeignKeys writeReferencedTables(const Table& table) {
    ForeignKeys keys;
    database_.select(table.info.owner, table.info.name);
    for (DbForeignKeyInfo& key : database_.requestObject<ForeignKeys>(dbrequest::listForeignKeys, &table.info.columns, &table.info)) {
      const Table* referenced = writeNamed(key.referencedOwner, key.referencedTable);
      const bool closesCircle = referenced && referenced != &table && referenced->state != Table::written;

      key.table = &table.quoted;
      for (std::string* name : {&key.name, &key.referencedOwner, &key.referencedTable}) quoteName(*name);
      (closesCircle ? postponedKeys_ : keys).push_back(key);
    }
    return keys;
  }

  Database& database_;
  std::vector<Table> tables_;
  ForeignKeys postponedKeys_;
};

}  // namespace

std::vector<std::string> scriptOf(Database& database, const std::vector<std::string>& names) {
  std::set<std::string> unknownNames(names.begin(), names.end());
  const auto isWanted = [&](const auto& object) {
    std::erase_if(unknownNames, [&](const std::string& name) { return isNamed(object, name); });
    return names.empty() || std::ranges::any_of(names, [&](const std::string& name) { return isNamed(object, name); });
  };

  ScriptWriter writer(database);
  for (const DbTableInfo& table : database.requestObject<std::vector<DbTableInfo>>(Op::listAllTables)) {
    if (!table.system && isWanted(table)) writer.add(table);
  }
  writer.writeTablesAndViews();
  for (const DbProcInfo& procedure : database.requestObject<std::vector<DbProcInfo>>(Op::listProcedures)) {
    if (!procedure.fromMaster && isWanted(procedure)) writer.writeSource(procedure.owner, writer.sourceOf(procedure));
  }

  if (!unknownNames.empty()) throw std::runtime_error("There is no table, view or procedure " + *unknownNames.begin() + ".");
  return std::move(database.block.keptStatements);
}

}  // namespace kqdb
