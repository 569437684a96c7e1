#include "platform/sqlserver/storage/catalog.h"

#include "platform/sqlserver/errors.h"
#include "platform/sqlserver/syntax/lexer.h"
#include "platform/sqlserver/values/dates.h"

namespace platform::sqlserver {
namespace {

constexpr int timestampCounter = 0, objectCounter = -1, firstUserObject = 1000, commentLength = 255;
constexpr int nullStatus = 0x08, identityStatus = 0x80;

struct SystemColumn {
  std::string name;
  TypeKind kind;
  bool nullable = false;
  int length = 1;
};
struct SystemTable {
  std::string_view name;
  bool onlyMaster;
  std::vector<SystemColumn> columns;
};

std::vector<SystemTable> systemTables() {
  const SystemColumn id{"id", TypeKind::integer}, colid{"colid", TypeKind::smallInt}, number{"number", TypeKind::smallInt},
      uid{"uid", TypeKind::smallInt}, suid{"suid", TypeKind::smallInt}, name{"name", TypeKind::varChars, false, 30},
      status{"status", TypeKind::integer}, date{"crdate", TypeKind::dateTime}, usertype{"usertype", TypeKind::smallInt},
      length{"length", TypeKind::integer}, constid{"constid", TypeKind::integer}, keycnt{"keycnt", TypeKind::smallInt};
  const SystemColumn typeToken{"type", TypeKind::smallInt};
  std::vector<SystemTable> tables = {
      {"sysobjects", false, {id, name, uid, {"type", TypeKind::chars, false, 2}, date}},
      {"syscolumns",
       false,
       {id,
        colid,
        number,
        {"name", TypeKind::varChars, true, 30},
        typeToken,
        length,
        {"prec", TypeKind::smallInt, true},
        {"scale", TypeKind::smallInt, true},
        status,
        {"cdefault", TypeKind::integer},
        usertype}},
      {"syscomments", false, {id, number, colid, {"text", TypeKind::varChars, false, commentLength}}},
      {"sysindexes", false, {id, {"indid", TypeKind::smallInt}, name, status, keycnt}},
      {"sysconstraints", false, {id, constid, colid, status}},
      {"sysreferences", false, {constid, {"fkeyid", TypeKind::integer}, {"rkeyid", TypeKind::integer}, keycnt}},
      {"sysusers", false, {uid, {"suid", TypeKind::smallInt, true}, {"gid", TypeKind::smallInt}, name}},
      {"sysprotects",
       false,
       {id, uid, {"action", TypeKind::smallInt}, {"protecttype", TypeKind::smallInt}, {"columns", TypeKind::varBinary, true, 32}}},
      {"systypes", false, {name, typeToken, usertype, length}},
      {"syslogins", true, {suid, name, {"password", TypeKind::binary, true, 16}, {"dbname", TypeKind::varChars, false, 30}}},
      {"sysdatabases", true, {{"dbid", TypeKind::smallInt}, name, suid, date}},
      {"syslanguages", true, {{"langid", TypeKind::smallInt}, {"dateformat", TypeKind::chars, false, 3}, name}},
  };
  for (const char* key : {"fkey", "rkey"}) {  // the column numbers of a foreign key
    for (int i = 1; i <= 16; i++) tables[5].columns.push_back({key + std::to_string(i), TypeKind::smallInt, true});
  }
  return tables;
}

Datum nullOr(bool present, std::int64_t value) { return present ? Datum(value) : Datum(); }

void insertColumn(Sqlite& sqlite, const std::string& schema, int table, const TableColumn& column, int number, int defaultId) {
  const Type& type = column.type;
  const TypeInfo& details = info(type.kind);
  const int shownLength = type.kind == TypeKind::text || type.kind == TypeKind::image ? 16 : type.length;
  sqlite.run("INSERT INTO " + schema + ".syscolumns VALUES (?,?,0,?,?,?,?,?,?,?,?)",
             {table, number, column.name, type.nullable ? details.storedNull : details.storedNotNull, shownLength,
              nullOr(type.isExact(), type.precision), nullOr(type.isExact(), type.scale),
              (type.nullable ? nullStatus : 0) | (column.identity ? identityStatus : 0), defaultId, details.userType});
}

TypeKind kindOfUserType(std::int64_t userType) {
  for (const TypeInfo& type : allTypes()) {
    if (type.userType == userType) return type.kind;
  }
  return TypeKind::integer;
}

}  // namespace

const TableColumn* Table::column(std::string_view wanted) const {
  const auto found = std::find_if(columns.begin(), columns.end(), [&](const TableColumn& column) { return sameName(column.name, wanted); });
  return found == columns.end() ? nullptr : &*found;
}
const TableColumn* Table::identity() const {
  const auto found = std::find_if(columns.begin(), columns.end(), [](const TableColumn& column) { return column.identity; });
  return found == columns.end() ? nullptr : &*found;
}
const TableColumn* Table::timestamp() const {
  const auto found =
      std::find_if(columns.begin(), columns.end(), [](const TableColumn& column) { return column.type.kind == TypeKind::timestamp; });
  return found == columns.end() ? nullptr : &*found;
}
std::string Table::sqlName() const { return schemaOf(database) + "." + quoteIdentifier(owner == "dbo" ? name : owner + "." + name); }
std::string Table::indexName(std::string_view index) const { return std::to_string(id) + "." + std::string(index); }

std::string schemaOf(std::string_view database) { return quoteIdentifier("_" + lowerCase(database)); }

const Table* Catalog::table(std::string_view database, std::string_view owner, std::string_view name) {
  attach_(database);
  const std::string file = lowerCase(database);
  Database& known = upToDate(file);
  const std::string key = lowerCase(owner) + "." + lowerCase(name);
  auto found = known.tables.find(key);
  if (found == known.tables.end()) found = known.tables.emplace(key, read(file, owner, name)).first;
  return found->second ? &*found->second : nullptr;
}

std::optional<Table> Catalog::read(const std::string& database, std::string_view owner, std::string_view name) {
  const std::string schema = schemaOf(database);
  Table table{database, "", ""};
  {
    PreparedStatement object =
        sqlite_.query("SELECT o.id, u.name, o.name, o.type FROM " + schema + ".sysobjects o JOIN " + schema +
                          ".sysusers u ON u.uid = o.uid WHERE o.name = ?1 AND o.type IN ('U', 'S') AND (?2 = '' OR u.name = ?2)",
                      {std::string(name), std::string(owner)});
    if (!object.step()) return {};
    table.id = int(object.integer(0));
    table.owner = object.text(1);
    table.name = object.text(2);
    table.system = object.text(3) == "S";
  }
  PreparedStatement column =
      sqlite_.query("SELECT name, usertype, length, prec, scale, status, (SELECT group_concat(text, '') FROM " + schema +
                        ".syscomments WHERE id = cdefault) FROM " + schema + ".syscolumns WHERE id = ?1 ORDER BY colid",
                    {table.id});
  while (column.step()) {
    const std::int64_t status = column.integer(5);
    Type type = typeOf(kindOfUserType(column.integer(1)), (status & nullStatus) != 0);
    if (type.kind != TypeKind::text && type.kind != TypeKind::image) type.length = int(column.integer(2));
    if (type.isDecimal()) type.precision = int(column.integer(3)), type.scale = int(column.integer(4));
    table.columns.push_back({column.text(0), type, (status & identityStatus) != 0, column.text(6)});
  }
  PreparedStatement index =
      sqlite_.query("SELECT indid, status, name FROM " + schema + ".sysindexes WHERE id = ?1 AND indid > 0 ORDER BY indid", {table.id});
  while (index.step()) {
    Index& added = table.indexes.emplace_back(Index{int(index.integer(0)), int(index.integer(1)), index.text(2)});
    PreparedStatement key = sqlite_.query("SELECT name FROM pragma_index_info(?1, ?2)", {table.indexName(added.name), "_" + database});
    while (key.step()) added.columns.push_back(key.text(0));
  }
  return table;
}

void Catalog::refresh() {
  for (auto& [name, database] : databases_) database.isChecked = false;
}

// Asked only of a database that the statement uses: in a transaction, the question alone ties SQLite to the data as they are.
Catalog::Database& Catalog::upToDate(const std::string& name) {
  Database& database = databases_[name];
  if (std::exchange(database.isChecked, true)) return database;
  PreparedStatement version = sqlite_.compile("PRAGMA " + schemaOf(name) + ".schema_version");
  const std::int64_t now = version.step() ? version.integer(0) : 0;
  if (now != database.version) database.tables.clear();
  database.version = now;
  return database;
}

void Catalog::forget() {
  databases_.clear();
  counters_.clear();
}

void Catalog::forget(const std::string& database) { databases_.erase(database); }

std::optional<int> Catalog::objectId(std::string_view database, std::string_view owner, std::string_view name) {
  attach_(database);
  const std::string schema = schemaOf(database);
  PreparedStatement object = sqlite_.query("SELECT o.id FROM " + schema + ".sysobjects o JOIN " + schema +
                                               ".sysusers u ON u.uid = o.uid WHERE o.name = ?1 AND (?2 = '' OR u.name = ?2)",
                                           {std::string(name), std::string(owner)});
  if (!object.step()) return {};
  return int(object.integer(0));
}

std::string Catalog::objectName(std::string_view database, int id) {
  attach_(database);
  PreparedStatement object = sqlite_.query("SELECT name FROM " + schemaOf(database) + ".sysobjects WHERE id = ?1", {id});
  return object.step() ? object.text(0) : std::string();
}

int Catalog::addObject(const std::string& database, const std::string& name, char type) {
  if (objectId(database, "dbo", name)) throw ServerError(2714, {name});
  Counter& last = counter(database, objectCounter);
  const int id = int(last.value += last.step);
  sqlite_.run("INSERT INTO " + schemaOf(database) + ".sysobjects VALUES (?,?,1,?,?)", {id, name, std::string(1, type), now()});
  return id;
}

void Catalog::addColumn(const Table& table, const TableColumn& column, int number, int defaultId) {
  insertColumn(sqlite_, schemaOf(table.database), table.id, column, number, defaultId);
}

void Catalog::addText(const std::string& database, int id, const std::string& text) {
  std::size_t begin = 0;
  for (int piece = 1; begin < text.size(); piece++) {
    std::size_t end = std::min<std::size_t>(text.size(), begin + commentLength);
    while (end < text.size() && (text[end] & 0xc0) == 0x80) end--;  // never inside a character
    sqlite_.run("INSERT INTO " + schemaOf(database) + ".syscomments VALUES (?,1,?,?)", {id, piece, text.substr(begin, end - begin)});
    begin = end;
  }
}

void Catalog::removeObject(const std::string& database, int id) {
  const std::string schema = schemaOf(database);
  for (const std::string_view condition :
       {"sysobjects WHERE id", "syscomments WHERE id", "syscolumns WHERE id", "sysindexes WHERE id", "sysprotects WHERE id",
        "sysconstraints WHERE constid", "sysreferences WHERE constid", "\".counter\" WHERE id"}) {
    sqlite_.run("DELETE FROM " + schema + "." + std::string(condition) + " = ?", {id});
  }
}

Catalog::Counter& Catalog::counter(const std::string& database, int id) {
  const auto [found, isNew] = counters_.try_emplace({database, id});
  if (isNew) {
    PreparedStatement stored = sqlite_.query("SELECT value, step FROM " + schemaOf(database) + ".\".counter\" WHERE id = ?", {id});
    if (stored.step()) found->second = {stored.integer(0), stored.integer(1)};
  }
  return found->second;
}

void Catalog::addIdentity(const Table& table, std::int64_t seed, std::int64_t step) {
  counters_[{table.database, table.id}] = {seed - step, step};
}
std::int64_t Catalog::nextIdentity(const std::string& database, int table) {
  Counter& last = counter(database, table);
  return last.value += last.step;
}
void Catalog::identityGiven(const std::string& database, int table, std::int64_t value) {
  Counter& last = counter(database, table);
  last.value = last.step > 0 ? std::max(last.value, value) : std::min(last.value, value);
}
std::int64_t Catalog::nextTimestamp(const std::string& database) { return ++counter(database, timestampCounter).value; }

void Catalog::saveCounters() {
  for (const auto& [key, value] : counters_) {
    sqlite_.run("REPLACE INTO " + schemaOf(key.first) + ".\".counter\" VALUES (?,?,?)", {key.second, value.value, value.step});
  }
  counters_.clear();
}

void createSystemTables(Sqlite& file, bool master) {
  int id = 0;
  const auto tables = systemTables();
  for (const SystemTable& table : tables) {
    if (table.onlyMaster && !master) continue;
    std::string columns;
    for (const SystemColumn& column : table.columns) {
      const TypeInfo& type = info(column.kind);
      columns += (columns.empty() ? "" : ",") + quoteIdentifier(column.name) + " " + std::string(type.storage) +
                 (type.storage == "TEXT" ? " COLLATE tsql" : "") + (column.nullable ? "" : " NOT NULL");
    }
    file.run("CREATE TABLE " + quoteIdentifier(table.name) + "(" + columns + ") STRICT");
  }
  // Two tables that no query reaches: a name with a period cannot be written.
  file.run("CREATE TABLE \".counter\"(id INTEGER PRIMARY KEY, value INTEGER NOT NULL, step INTEGER NOT NULL) STRICT");
  if (master) file.run("CREATE TABLE \".password\"(suid INTEGER PRIMARY KEY, hash TEXT NOT NULL) STRICT");
  for (const std::string_view index : {"sysobjects(id)", "sysobjects(name)", "syscolumns(id, colid)", "syscomments(id)", "sysindexes(id)",
                                       "sysconstraints(id)", "sysreferences(rkeyid)"}) {
    file.run("CREATE INDEX " + quoteIdentifier("." + std::string(index)) + " ON " + std::string(index));
  }

  for (const SystemTable& table : tables) {
    if (table.onlyMaster && !master) continue;
    file.run("INSERT INTO sysobjects VALUES (?,?,1,'S',?)", {++id, std::string(table.name), now()});
    int number = 0;
    for (const SystemColumn& column : table.columns) {
      const Type type = info(column.kind).length == 1 && column.kind >= TypeKind::chars
                            ? lengthType(column.kind, column.length, column.nullable)
                            : typeOf(column.kind, column.nullable);
      insertColumn(file, "main", id, {column.name, type}, ++number, 0);
    }
  }
  file.run("INSERT INTO \".counter\" VALUES (?,?,1)", {objectCounter, firstUserObject});
  for (const TypeInfo& type : allTypes()) {
    file.run("INSERT INTO systypes VALUES (?,?,?,?)",
             {std::string(type.name), type.storedNotNull, type.userType, std::min(type.length, 255)});
  }
  file.run("INSERT INTO sysusers VALUES (0, NULL, 0, 'public'), (1, 1, 0, 'dbo')");
  if (!master) return;
  file.run("INSERT INTO syslanguages VALUES (0, 'mdy', 'us_english')");
  file.run("INSERT INTO sysdatabases VALUES (1, 'master', 1, ?)", {now()});
}

}  // namespace platform::sqlserver
