// The system procedures that describe databases, tables, columns, keys and stored procedures. Clients read their results by position, so
// the columns must stay in their order. Everybody may call them, as everybody may read the system tables.

#include <algorithm>
#include <cstddef>
#include <cstdint>
#include <filesystem>
#include <optional>
#include <string>
#include <string_view>
#include <system_error>
#include <utility>
#include <vector>

#include "platform/sqlserver/execution/schema/foreignkeys.h"
#include "platform/sqlserver/execution/system/systemprocedures.h"
#include "platform/sqlserver/values/like.h"
#include "platform/sqlserver/values/names.h"
#include "platform/sqlserver/values/strings.h"

namespace platform::sqlserver {
namespace {

// ---- Results ----

using CatalogRow = std::vector<Datum>;
const Datum noValue;

ResultColumn catalogName(std::string name) { return {std::move(name), sizedType(TypeKind::varChars, maxNameLength + 2)}; }
ResultColumn catalogText(std::string name) { return {std::move(name), sizedType(TypeKind::varChars, maxStringLength)}; }
ResultColumn catalogCode(std::string name) { return {std::move(name), typeOf(TypeKind::smallInt)}; }
ResultColumn catalogCount(std::string name) { return {std::move(name), typeOf(TypeKind::integer)}; }

// The query that returns exactly these rows.
QueryTranslation catalogResult(std::vector<ResultColumn> columns, const std::vector<CatalogRow>& rows) {
  std::vector<std::string> tuples;
  for (const CatalogRow& row : rows) {
    std::vector<std::string> literals;
    for (const Datum& value : row) literals.push_back(sqlLiteral(value));
    tuples.push_back("(" + join(",", literals) + ")");
  }

  const std::string noRows = "SELECT " + join(",", std::vector<std::string>(columns.size(), "NULL")) + " WHERE 0";
  return {.sql = rows.empty() ? noRows : "VALUES " + join(",", tuples), .columns = std::move(columns)};
}

// ---- Looking up ----

// Returns the objects of one type, sorted by owner and name. `condition` is empty or SQL that excludes some objects `o`, such as
// " AND o.id <> 5".
std::vector<CatalogObject> objectsOfType(const SystemCall& call, ObjectType type, const std::string& condition = "") {
  enum Field { owner, name, id };
  Session& session = *call.connection.session;
  const std::string database = lowerCase(call.connection.state.database);
  session.prepareToRead();
  session.attach(database);

  const std::string schema = quotedSchema(database);
  PreparedStatement row = session.sqlite().query("SELECT u.name, o.name, o.id FROM " + schema + ".sysobjects o JOIN " + schema +
                                                     ".sysusers u USING (uid) WHERE o.type = ?" + condition + " ORDER BY u.name, o.name",
                                                 {std::string{char(type)}});
  std::vector<CatalogObject> objects;
  while (row.step()) objects.push_back({database, row.text(owner), row.text(name), int(row.integer(id)), type});
  return objects;
}

// The argument at `index` is a LIKE pattern for the name, and the next one is the owner. Either may be null.
bool matchesArguments(const SystemCall& call, std::size_t index, const CatalogObject& object) {
  if (!call.isNull(index) && !matchesLikePattern(object.name, call.text(index), /*escape=*/"")) return false;
  return call.text(index + 1).empty() || compareTexts(object.owner, call.text(index + 1)) == 0;
}

// The argument at `index` is the name of a table or view, and the next one its owner. Returns null if there is no such table.
const Table* tableInArguments(const SystemCall& call, std::size_t index) {
  call.connection.session->prepareToRead();
  return call.connection.statementContext().findTable({.owner = call.text(index + 1), .name = call.text(index)});
}

// ---- Databases, tables and procedures ----

SystemResult describeDatabases(const SystemCall& call) {
  constexpr std::uintmax_t kilobyte = 1024;
  const Server& server = call.connection.session->server();

  std::vector<CatalogRow> rows;
  for (const std::string& name : server.databases()) {
    std::error_code error;
    const std::uintmax_t size = std::filesystem::file_size(server.databaseFile(name), error);
    rows.push_back({name, error ? noValue : Datum(std::int64_t(size / kilobyte)), noValue});
  }
  return catalogResult({catalogName("DATABASE_NAME"), catalogCount("DATABASE_SIZE"), catalogText("REMARKS")}, rows);
}

SystemResult describeTables(const SystemCall& call) {
  struct TableKind {
    ObjectType type;
    const char* name;
  };
  constexpr TableKind kinds[] = {{ObjectType::systemTable, "SYSTEM TABLE"}, {ObjectType::userTable, "TABLE"}, {ObjectType::view, "VIEW"}};

  std::vector<CatalogRow> rows;
  for (const TableKind& kind : kinds) {
    for (const CatalogObject& table : objectsOfType(call, kind.type)) {
      if (matchesArguments(call, 0, table)) rows.push_back({call.connection.state.database, table.owner, table.name, kind.name, noValue});
    }
  }
  return catalogResult({catalogName("TABLE_QUALIFIER"), catalogName("TABLE_OWNER"), catalogName("TABLE_NAME"), catalogName("TABLE_TYPE"),
                        catalogText("REMARKS")},
                       rows);
}

SystemResult describeStoredProcedures(const SystemCall& call) {
  constexpr int unknownCount = -1;
  constexpr int returnsStatus = 2;

  std::vector<CatalogRow> rows;
  for (const CatalogObject& procedure : objectsOfType(call, ObjectType::procedure)) {
    if (!matchesArguments(call, 0, procedure)) continue;
    rows.push_back({call.connection.state.database, procedure.owner, procedure.name + ";1", unknownCount, unknownCount, unknownCount,
                    noValue, returnsStatus});
  }
  return catalogResult(
      {catalogName("PROCEDURE_QUALIFIER"), catalogName("PROCEDURE_OWNER"), catalogName("PROCEDURE_NAME"), catalogCount("NUM_INPUT_PARAMS"),
       catalogCount("NUM_OUTPUT_PARAMS"), catalogCount("NUM_RESULT_SETS"), catalogText("REMARKS"), catalogCode("PROCEDURE_TYPE")},
      rows);
}

// ---- Columns ----

struct StandardType {
  TypeKind kind;

  // The code of the nearest type in the SQL standard's call-level interface.
  int code;
};

constexpr StandardType standardTypes[] = {
    {TypeKind::bit, -7},       {TypeKind::tinyInt, -6},   {TypeKind::smallInt, 5},       {TypeKind::integer, 4},
    {TypeKind::smallMoney, 3}, {TypeKind::money, 3},      {TypeKind::numeric, 2},        {TypeKind::decimal, 3},
    {TypeKind::real, 7},       {TypeKind::floating, 6},   {TypeKind::smallDateTime, 11}, {TypeKind::dateTime, 11},
    {TypeKind::chars, 1},      {TypeKind::varChars, 12},  {TypeKind::text, -1},          {TypeKind::binary, -2},
    {TypeKind::varBinary, -3}, {TypeKind::timestamp, -2}, {TypeKind::image, -4},
};

// The size of the buffer in which a client receives a value. Money and decimals come as texts with a sign and a point.
int transferLength(const Type& type) {
  constexpr int dateRecordSize = 16;
  if (type.isMoney() || type.isDecimal()) return type.precision + 2;
  return type.isDate() ? dateRecordSize : type.length;
}

CatalogRow describeColumn(const SystemCall& call, const Table& table, const TableColumn& column) {
  constexpr int decimalRadix = 10;
  const Type& type = column.type;
  const TypeInfo& info = typeInfo(type.kind);
  const int code = std::ranges::find(standardTypes, type.kind, &StandardType::kind)->code;
  const bool isString = type.isText() || type.isBinary();
  const bool hasScale = (type.isExact() && type.kind != TypeKind::bit) || type.isDate();

  return {call.connection.state.database,
          table.owner,
          table.name,
          column.name,
          code,
          std::string(info.name) + (column.identity ? " identity" : ""),
          isString ? type.length : type.precision,
          transferLength(type),
          hasScale ? Datum(type.scale) : noValue,
          type.isNumber() ? Datum(decimalRadix) : noValue,
          int(type.nullable),
          noValue,
          column.defaultText.empty() ? noValue : Datum(std::string(truncateUtf8(column.defaultText, maxStringLength))),
          code,
          noValue,
          isString ? Datum(type.length) : noValue,
          table.columnNumber(column.name),
          type.nullable ? "YES" : "NO",
          type.nullable ? info.nullableToken : info.notNullToken};
}

SystemResult describeColumns(const SystemCall& call) {
  std::vector<CatalogRow> rows;
  if (const Table* table = tableInArguments(call, 0)) {
    for (const TableColumn& column : table->columns) rows.push_back(describeColumn(call, *table, column));
  }
  return catalogResult(
      {catalogName("TABLE_QUALIFIER"), catalogName("TABLE_OWNER"), catalogName("TABLE_NAME"), catalogName("COLUMN_NAME"),
       catalogCode("DATA_TYPE"), catalogName("TYPE_NAME"), catalogCount("PRECISION"), catalogCount("LENGTH"), catalogCode("SCALE"),
       catalogCode("RADIX"), catalogCode("NULLABLE"), catalogText("REMARKS"), catalogText("COLUMN_DEF"), catalogCode("SQL_DATA_TYPE"),
       catalogCode("SQL_DATETIME_SUB"), catalogCount("CHAR_OCTET_LENGTH"), catalogCount("ORDINAL_POSITION"), catalogName("IS_NULLABLE"),
       catalogCode("SS_DATA_TYPE")},
      rows);
}

// ---- Indexes and keys ----

// Unique indexes come first, and among equals the clustered one.
bool isListedBefore(const Index& a, const Index& b) {
  if (a.isUnique() != b.isUnique()) return a.isUnique();
  if (a.number == Index::clusteredNumber || b.number == Index::clusteredNumber) return a.number < b.number;
  return compareTexts(a.name, b.name) < 0;
}

// The first row is about the table itself. The server keeps no counts of rows and pages.
std::vector<CatalogRow> statisticsRows(const std::string& database, const Table& table) {
  enum RowType { tableRow = 0, clusteredRow = 1, otherIndexRow = 3 };
  std::vector<CatalogRow> rows = {
      {database, table.owner, table.name, noValue, noValue, noValue, tableRow, noValue, noValue, noValue, noValue, noValue, noValue}};

  std::vector<Index> indexes = table.indexes;
  std::ranges::sort(indexes, isListedBefore);
  for (const Index& index : indexes) {
    const RowType type = index.number == Index::clusteredNumber ? clusteredRow : otherIndexRow;
    int position = 0;
    for (const std::string& column : index.columns) {
      rows.push_back({database, table.owner, table.name, int(!index.isUnique()), table.name, index.name, type, ++position, column, "A",
                      noValue, noValue, noValue});
    }
  }
  return rows;
}

SystemResult describeIndexes(const SystemCall& call) {
  const Table* table = tableInArguments(call, 0);
  return catalogResult({catalogName("TABLE_QUALIFIER"), catalogName("TABLE_OWNER"), catalogName("TABLE_NAME"), catalogCode("NON_UNIQUE"),
                        catalogName("INDEX_QUALIFIER"), catalogName("INDEX_NAME"), catalogCode("TYPE"), catalogCode("SEQ_IN_INDEX"),
                        catalogName("COLUMN_NAME"), catalogName("COLLATION"), catalogCount("CARDINALITY"), catalogCount("PAGES"),
                        catalogText("FILTER_CONDITION")},
                       table ? statisticsRows(call.connection.state.database, *table) : std::vector<CatalogRow>());
}

SystemResult describePrimaryKey(const SystemCall& call) {
  const Table* table = tableInArguments(call, 0);
  const Index* key = table ? findReferencedIndex(*table, /*columns=*/{}) : nullptr;

  std::vector<CatalogRow> rows;
  for (int i = 0; key && i < std::ssize(key->columns); i++) {
    rows.push_back({call.connection.state.database, table->owner, table->name, key->columns[i], i + 1, key->name});
  }
  return catalogResult({catalogName("TABLE_QUALIFIER"), catalogName("TABLE_OWNER"), catalogName("TABLE_NAME"), catalogName("COLUMN_NAME"),
                        catalogCode("KEY_SEQ"), catalogName("PK_NAME")},
                       rows);
}

// The columns are listed in the order of the referenced key, so that a client can create the key again without naming that key's columns.
void appendForeignKeyRows(std::vector<CatalogRow>& rows, const std::string& database, const std::string& name, const ForeignKey& key) {
  constexpr int restrictRule = 1;
  const Index* index = findReferencedIndex(key.parent, key.parentColumns);

  int position = 0;
  for (const std::string& parentColumn : index ? index->columns : key.parentColumns) {
    const auto pair = std::ranges::find_if(key.parentColumns, [&](const std::string& column) { return sameName(column, parentColumn); });
    rows.push_back({database, key.parent.owner, key.parent.name, parentColumn, database, key.child.owner, key.child.name,
                    key.childColumns[pair - key.parentColumns.begin()], ++position, restrictRule, restrictRule, name,
                    index ? Datum(index->name) : noValue});
  }
}

SystemResult describeForeignKeys(const SystemCall& call) {
  enum Argument { parentName = 0, childName = 2 };
  if (call.isNull(parentName) && call.isNull(childName)) throw ServerError(ErrorCode::missingArgument, {"sp_fkeys", "@pktable_name"});

  // Both of these system tables have an index over the column that is compared.
  const std::string schema = quotedSchema(call.connection.state.database);
  const auto belongsToTableIn = [&](Argument argument, const std::string& keysOfTable) -> std::string {
    if (call.isNull(argument)) return "";
    const Table* table = tableInArguments(call, argument);
    return " AND o.id IN (SELECT constid FROM " + schema + "." + keysOfTable + " = " + std::to_string(table ? table->id : 0) + ")";
  };
  const std::string condition =
      belongsToTableIn(parentName, "sysreferences WHERE rkeyid") + belongsToTableIn(childName, "sysconstraints WHERE id");

  std::vector<CatalogRow> rows;
  for (const CatalogObject& constraint : objectsOfType(call, ObjectType::foreignKey, condition)) {
    const std::optional<ForeignKey> key = loadForeignKey(call.connection.session->catalog(), constraint.database, constraint.id);
    if (key) appendForeignKeyRows(rows, call.connection.state.database, constraint.name, *key);
  }
  return catalogResult(
      {catalogName("PKTABLE_QUALIFIER"), catalogName("PKTABLE_OWNER"), catalogName("PKTABLE_NAME"), catalogName("PKCOLUMN_NAME"),
       catalogName("FKTABLE_QUALIFIER"), catalogName("FKTABLE_OWNER"), catalogName("FKTABLE_NAME"), catalogName("FKCOLUMN_NAME"),
       catalogCode("KEY_SEQ"), catalogCode("UPDATE_RULE"), catalogCode("DELETE_RULE"), catalogName("FK_NAME"), catalogName("PK_NAME")},
      rows);
}

}  // namespace

std::vector<SystemProcedure> catalogProcedures() {
  constexpr std::string_view oneTable = "@table_name varchar(255), @table_owner varchar(255) = null";
  return {
      {"sp_databases", "", describeDatabases},
      {"sp_tables", "@table_name varchar(255) = null, @table_owner varchar(255) = null", describeTables},
      {"sp_stored_procedures", "@sp_name varchar(255) = null, @sp_owner varchar(255) = null", describeStoredProcedures},
      {"sp_columns", oneTable, describeColumns},
      {"sp_statistics", oneTable, describeIndexes},
      {"sp_pkeys", oneTable, describePrimaryKey},
      {"sp_fkeys",
       "@pktable_name varchar(255) = null, @pktable_owner varchar(255) = null, @fktable_name varchar(255) = null, "
       "@fktable_owner varchar(255) = null",
       describeForeignKeys},
  };
}

}  // namespace platform::sqlserver
