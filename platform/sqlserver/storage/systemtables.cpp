#include "platform/sqlserver/storage/systemtables.h"

#include <algorithm>
#include <string_view>
#include <vector>

#include "platform/sqlserver/values/dates.h"
#include "platform/sqlserver/values/names.h"
#include "platform/sqlserver/values/strings.h"

namespace platform::sqlserver {
namespace {

// The ids of user objects follow this one.
constexpr int lastReservedObjectId = 1000;

// For text and image, syscolumns.length is the size of a text pointer.
constexpr int textPointerLength = 16;

constexpr std::string_view systemIndexes[] = {"sysobjects(id)", "sysobjects(name)",   "syscolumns(id, colid)", "syscomments(id)",
                                              "sysindexes(id)", "sysconstraints(id)", "sysreferences(rkeyid)"};

struct SystemTable {
  std::string name;
  std::vector<TableColumn> columns;
};

std::vector<SystemTable> systemTablesOf(const std::string& database) {
  const Type integer = typeOf(TypeKind::integer).notNull();
  const Type smallInt = typeOf(TypeKind::smallInt).notNull();
  const Type nullableSmallInt = typeOf(TypeKind::smallInt);
  const Type dateTime = typeOf(TypeKind::dateTime).notNull();
  const Type name = nameType().notNull();

  std::vector<TableColumn> references = {{"constid", integer}, {"fkeyid", integer}, {"rkeyid", integer}, {"keycnt", smallInt}};
  for (const char* prefix : {"fkey", "rkey"}) {
    for (int i = 1; i <= maxForeignKeyColumns; i++) references.push_back({prefix + std::to_string(i), nullableSmallInt});
  }

  // clang-format off
  std::vector<SystemTable> tables = {
      {"sysobjects", {{"id", integer}, {"name", name}, {"uid", smallInt}, {"type", sizedType(TypeKind::chars, 2).notNull()},
                      {"crdate", dateTime}}},
      {"syscolumns", {{"id", integer}, {"colid", smallInt}, {"number", smallInt}, {"name", nameType()}, {"type", smallInt},
                      {"length", integer}, {"prec", nullableSmallInt}, {"scale", nullableSmallInt}, {"status", integer},
                      {"cdefault", integer}, {"usertype", smallInt}}},
      {"syscomments", {{"id", integer}, {"number", smallInt}, {"colid", smallInt},
                       {"text", sizedType(TypeKind::varChars, maxStringLength).notNull()}}},
      {"sysindexes", {{"id", integer}, {"indid", smallInt}, {"name", name}, {"status", integer}, {"keycnt", smallInt}}},
      {"sysconstraints", {{"id", integer}, {"constid", integer}, {"colid", smallInt}, {"status", integer}}},
      {"sysreferences", references},
      {"sysusers", {{"uid", smallInt}, {"suid", nullableSmallInt}, {"gid", smallInt}, {"name", name}}},
      {"sysprotects", {{"id", integer}, {"uid", smallInt}, {"action", smallInt}, {"protecttype", smallInt},
                       {"columns", sizedType(TypeKind::varBinary, 32)}}},
      {"systypes", {{"name", name}, {"type", smallInt}, {"usertype", smallInt}, {"length", integer}}},
  };
  const SystemTable masterTables[] = {
      {"syslogins", {{"suid", smallInt}, {"name", name}, {"password", sizedType(TypeKind::binary, 16)}, {"dbname", name}}},
      {"sysdatabases", {{"dbid", smallInt}, {"name", name}, {"suid", smallInt}, {"crdate", dateTime}}},
      {"syslanguages", {{"langid", smallInt}, {"dateformat", sizedType(TypeKind::chars, 3).notNull()}, {"name", name}}},
  };
  // clang-format on

  if (sameName(database, masterDatabase)) tables.insert(tables.end(), std::begin(masterTables), std::end(masterTables));
  return tables;
}

void createEmptyTables(Sqlite& file, const std::vector<SystemTable>& tables) {
  for (const SystemTable& table : tables) {
    std::vector<std::string> definitions;
    for (const TableColumn& column : table.columns) definitions.push_back(column.sqlDefinition());
    file.run("CREATE TABLE " + quoteIdentifier(table.name) + "(" + join(",", definitions) + ") STRICT");
  }

  for (const std::string_view index : systemIndexes) {
    file.run("CREATE INDEX " + quoteIdentifier("." + std::string(index)) + " ON " + std::string(index));
  }
}

// The system tables describe themselves, like any other table.
void recordSystemTables(Sqlite& file, const std::vector<SystemTable>& tables) {
  int lastId = 0;
  for (const SystemTable& systemTable : tables) {
    Table table{.name = systemTable.name, .id = ++lastId};
    file.run("INSERT INTO sysobjects VALUES (?,?,?,?,?)",
             {table.id, table.name, databaseOwnerUserId, std::string{char(ObjectType::systemTable)}, currentTicks()});

    for (const TableColumn& column : systemTable.columns) {
      table.columns.push_back(column);
      recordLastColumn(file, "main", table, /*defaultId=*/0);
    }
  }
}

}  // namespace

void createSystemTables(Sqlite& file, const std::string& database) {
  const std::vector<SystemTable> tables = systemTablesOf(database);
  createEmptyTables(file, tables);
  recordSystemTables(file, tables);

  file.run(std::string("CREATE TABLE ") + counterTable + "(id INTEGER PRIMARY KEY, value INTEGER NOT NULL, step INTEGER NOT NULL) STRICT");
  file.run(std::string("INSERT INTO ") + counterTable + " VALUES (?,?,1)", {objectCounterId, lastReservedObjectId});

  for (const TypeInfo& type : allTypes()) {
    file.run("INSERT INTO systypes VALUES (?,?,?,?)",
             {std::string(type.name), type.notNullToken, type.userType, std::min(type.length, maxStringLength)});
  }
  file.run("INSERT INTO sysusers VALUES (0, NULL, 0, 'public'), (?, ?, 0, ?)", {databaseOwnerUserId, administratorLoginId, databaseOwner});

  if (sameName(database, masterDatabase)) {
    file.run(std::string("CREATE TABLE ") + passwordTable + "(suid INTEGER PRIMARY KEY, hash TEXT NOT NULL) STRICT");
    file.run("INSERT INTO syslanguages VALUES (0, 'mdy', 'us_english')");
    file.run("INSERT INTO sysdatabases VALUES (1, ?, ?, ?)", {masterDatabase, administratorLoginId, currentTicks()});
  }
}

void recordLastColumn(Sqlite& sqlite, const std::string& schema, const Table& table, int defaultId) {
  const TableColumn& column = table.columns.back();
  const Type& type = column.type;
  const TypeInfo& info = typeInfo(type.kind);

  const int token = type.nullable ? info.nullableToken : info.notNullToken;
  const int length = type.isLargeObject() ? textPointerLength : type.length;
  const Datum precision = type.isExact() ? Datum(type.precision) : Datum();
  const Datum scale = type.isExact() ? Datum(type.scale) : Datum();
  const int status = (type.nullable ? nullableColumnStatus : 0) | (column.identity ? identityColumnStatus : 0);

  sqlite.run("INSERT INTO " + schema + ".syscolumns VALUES (?,?,0,?,?,?,?,?,?,?,?)",
             {table.id, std::ssize(table.columns), column.name, token, length, precision, scale, status, defaultId, info.userType});
}

}  // namespace platform::sqlserver
