#include "mssdriver/catalog/tables.h"

#include <algorithm>
#include <iterator>
#include <utility>

#include "mbcs/mbcs.h"
#include "mssdriver/catalog/attributes.h"
#include "mssdriver/catalog/attributetables.h"
#include "mssdriver/connection.h"
#include "mssdriver/dialect.h"
#include "mssdriver/types.h"
#include "platform/sqlserver/dblib.h"
#include "platform/text/codepage.h"

namespace mss {
namespace {

using enum platform::sqlserver::TypeToken;

// The arguments that name a table for the server's catalog procedures.
std::string tableArguments(std::string_view name, std::string_view owner) {
  return "@table_name = " + literalOf(name) + ", @table_owner = " + literalOf(owner);
}

// ---- Tables ----

std::optional<std::vector<DbTableInfo>> queryTables(DbTransaction& block, const std::string& arguments, OnFailure onFailure) {
  enum Column { owner = 2, name, type };
  const auto records = query(block, "exec sp_tables " + arguments, onFailure);
  if (!records) return std::nullopt;

  std::vector<DbTableInfo> tables;
  for (const Record& record : *records) {
    if (isHiddenOwner(block, record.text(owner))) continue;
    tables.push_back({.name = record.text(name),
                      .owner = record.text(owner),
                      .view = record.text(type).starts_with('V'),
                      .system = record.text(type).starts_with('S') || namesAttributeTable(record.text(name))});
  }
  return tables;
}

std::optional<std::vector<DbTableInfo>> readRequestedTables(DbTransaction& block) {
  if (block.argText.empty()) return readTables(block);
  if (block.ownerText.empty()) return queryTables(block, "@table_name = " + literalOf(block.argText), OnFailure::report);
  return queryTables(block, tableArguments(block.argText, block.ownerText), OnFailure::report);
}

// ---- Columns ----

// A row of sp_columns.
struct ColumnRecord {
  std::string name;
  std::string typeName;
  int token;

  // The type's code in the SQL standard.
  long standardType;

  long precision;
  long length;
  long scale;
  bool isNullable;
};

ColumnRecord toColumnRecord(const Record& record, int serverVersion) {
  enum Column { name = 4, standardType, typeName, precision, length, scale, nullable = 11, tokenOfOldServers = 13, token = 19 };
  constexpr int firstVersionWithLongRows = 65;

  return {.name = record.text(name),
          .typeName = record.text(typeName),
          .token = int(record.number(serverVersion >= firstVersionWithLongRows ? token : tokenOfOldServers)),
          .standardType = record.number(standardType),
          .precision = record.number(precision),
          .length = record.number(length),
          .scale = record.number(scale),
          .isNullable = record.number(nullable) != 0};
}

// Returns the size of the buffer for a text that the server counts in characters of Unicode, and 0 for any other column. Each of them can
// take two bytes here.
int unicodeBufferLength(const ColumnRecord& column) {
  constexpr std::string_view unicodeTypes[] = {"nchar", "nvarchar", "sysname"};
  const bool isUnicode = std::ranges::count(unicodeTypes, column.typeName) > 0;
  return isUnicode ? int(column.precision) * platform::CodePage::active().maxCharSize() + 1 : 0;
}

// Types of newer servers that have no token of their own, and the nearest of the types that have one.
struct NewerType {
  std::string_view name;
  int token;
};
constexpr NewerType newerTypes[] = {
    {"date", dateTimeToken},         {"time", dateTimeToken}, {"datetime2", dateTimeToken}, {"datetimeoffset", dateTimeToken},
    {"uniqueidentifier", charToken}, {"nchar", charToken},    {"xml", textToken},           {"sql_variant", varCharToken},
};

// Several types share the token of a column that allows nulls, and differ only in their size or name.
int baseTokenOf(const ColumnRecord& column) {
  const auto* const newer = std::ranges::find(newerTypes, column.typeName, &NewerType::name);
  if (newer != std::end(newerTypes)) return newer->token;

  // A varchar(max) or varbinary(max) has the token of the shorter ones.
  constexpr int maxDeclaredLength = 8000;
  if (column.precision > maxDeclaredLength && column.token == varCharToken) return textToken;
  if (column.precision > maxDeclaredLength && column.token == varBinaryToken) return imageToken;

  // Some servers report these codes in place of a token.
  enum OtherCode { charCode = 1, tinyIntCode = 5, intCode = 6, moneyCode = 21, dateTimeCode = 22, floatCode = 23 };

  constexpr int smallMoneyLength = 12;
  constexpr int smallDateTimePrecision = 16;
  constexpr int realLength = 4;

  switch (column.token) {
    case charCode:
      return charToken;
    case tinyIntCode:
      return tinyIntToken;
    case intCode:
    case nullableIntToken:
      return column.length == 1 ? tinyIntToken : column.length == 2 ? smallIntToken : intToken;
    case moneyCode:
    case nullableMoneyToken:
      return column.length == smallMoneyLength ? smallMoneyToken : moneyToken;
    case dateTimeCode:
    case nullableDateTimeToken:
      return column.precision == smallDateTimePrecision ? smallDateTimeToken : dateTimeToken;
    case floatCode:
    case nullableFloatToken:
      return column.length == realLength ? realToken : floatToken;
    case binaryToken:
    case varBinaryToken:
      return column.typeName == "binary" ? binaryToken : varBinaryToken;
    case varCharToken:
      return column.standardType == charCode ? charToken : varCharToken;
    default:
      return column.token;
  }
}

DbColumnInfo toColumnInfo(const ColumnRecord& record, int serverVersion) {
  constexpr int moneyScale = 4;
  constexpr int textLength = 32767;

  DbColumnInfo column{.name = record.name};
  column.serverType = record.typeName == "timestamp" ? DbServerType::timestamp : serverTypeOfToken(baseTokenOf(record));
  column.valueType = valueTypeOf(column.serverType);
  const bool canBeNull = column.serverType != DbServerType::bit || serverVersion >= serverVersion7;
  column.nullSetting = record.isNullable && canBeNull ? DbNullSetting::nullable : DbNullSetting::notNull;

  column.hasLength = takesLength(column.serverType);
  if (column.hasLength) {
    column.length = int(record.precision);
    column.scale = int(record.scale);
  }
  if (column.valueType == DbValueType::money) column.scale = moneyScale;
  if (column.serverType == DbServerType::text) column.length = textLength;
  if (column.serverType != DbServerType::text) column.bufferLength = unicodeBufferLength(record);

  const bool isCalledIdentity = mbcs::lower(record.typeName).find("identity") != std::string::npos;
  const auto identityType = identityVariantOf(column.serverType);
  column.identity = isCalledIdentity && identityType && !record.isNullable && column.scale == 0;
  if (column.identity) column.serverType = *identityType;
  return column;
}

// The text of a default is stored in pieces.
bool readColumnDefaults(DbTransaction& block, const DbTableInfo& table, std::vector<DbColumnInfo>& columns) {
  enum Column { name = 1, piece };
  const auto records = query(block, "select y.name, x.text from syscomments x, syscolumns y where x.id = y.cdefault and y.id = " +
                                        objectIdCall(table.owner, table.name) + " order by x.colid");
  if (!records) return false;

  for (DbColumnInfo& column : columns) {
    std::string storedText;
    for (const Record& record : *records) {
      if (record.text(name) == column.name) storedText += record.text(piece);
    }
    if (canHaveDefault(column.serverType)) column.defaultText = defaultKeywordOf(storedText);
  }
  return true;
}

bool markComputedColumns(DbTransaction& block, const DbTableInfo& table, std::vector<DbColumnInfo>& columns) {
  if (!dialectOf(block).hasComputedColumns) return true;

  const auto records = query(block, "select name from syscolumns where iscomputed = 1 and id = " + objectIdCall(table.owner, table.name));
  if (!records) return false;

  const std::vector<std::string> names = firstColumnOf(*records);
  for (DbColumnInfo& column : columns) column.computedByServer = std::ranges::count(names, column.name) > 0;
  return true;
}

bool readColumnDetails(DbTransaction& block, const DbTableInfo& table, std::vector<DbColumnInfo>& columns) {
  if (!readColumnDefaults(block, table, columns) || !markComputedColumns(block, table, columns)) return false;
  return block.noCatalog || std::ranges::all_of(columns, [&](DbColumnInfo& column) { return readColumnAttributes(block, table, column); });
}

}  // namespace

bool isHiddenOwner(const DbTransaction& block, std::string_view owner) {
  return dialectOf(block).listsSystemObjects && (owner == "sys" || owner == "INFORMATION_SCHEMA");
}

std::optional<std::vector<DbTableInfo>> readTables(DbTransaction& block, OnFailure onFailure) { return queryTables(block, "", onFailure); }

std::optional<std::vector<DbColumnInfo>> readColumns(DbTransaction& block, const DbTableInfo& table) {
  const auto records = query(block, "sp_columns " + tableArguments(table.name, table.owner));
  if (!records) return std::nullopt;

  // The procedure takes the name for a pattern, in which an underscore stands for any character.
  enum Column { tableName = 3 };
  const int serverVersion = block.connection->serverVersion;
  std::vector<DbColumnInfo> columns;
  for (const Record& record : *records) {
    if (mbcs::compareNoCase(record.text(tableName), table.name) != 0) continue;
    DbColumnInfo& column = columns.emplace_back(toColumnInfo(toColumnRecord(record, serverVersion), serverVersion));
    column.number = int(columns.size());

    // A column that a user has added to a table of extended attributes does not belong to the system.
    column.system = table.system && (!table.name.starts_with("kq") || namesAttributeColumn(table.name, column.name));
  }
  return columns;
}

std::optional<std::vector<DbIndexInfo>> readAllIndexes(DbTransaction& block, const DbTableInfo& table, OnFailure onFailure) {
  enum Column { nonUnique = 4, indexName = 6, type, columnName = 9 };
  enum Type { tableStatistics, clusteredIndex };
  const auto records = query(block, "sp_statistics " + tableArguments(table.name, table.owner), onFailure);
  if (!records) return std::nullopt;

  std::vector<DbIndexInfo> indexes;
  for (const Record& record : *records) {
    if (record.number(type) == tableStatistics) continue;

    if (indexes.empty() || indexes.back().name != record.text(indexName)) {
      indexes.push_back(
          {.name = record.text(indexName), .unique = record.number(nonUnique) == 0, .clustered = record.number(type) == clusteredIndex});
    }
    appendColumnPosition(indexes.back().columns, table.columns, record.text(columnName));
  }
  return indexes;
}

void appendColumnPosition(std::vector<int>& positions, const std::vector<DbColumnInfo>& columns, std::string_view name) {
  // A table can have two columns whose names differ only in the case of a national letter.
  const auto hasNameInAnyCase = [&](const DbColumnInfo& column) { return mbcs::compareNoCase(column.name, name) == 0; };
  auto found = std::ranges::find(columns, name, &DbColumnInfo::name);
  if (found == columns.end()) found = std::ranges::find_if(columns, hasNameInAnyCase);
  if (found != columns.end()) positions.push_back(int(found - columns.begin()) + 1);
}

// ---- Request handlers ----

void listAllTables(DbTransaction& block) {
  block.argText.clear();
  listTables(block);
}

void listTables(DbTransaction& block) {
  if (auto tables = readRequestedTables(block)) returnList(block, std::move(*tables));
}

void listTablesWithAttributes(DbTransaction& block) {
  auto tables = readRequestedTables(block);
  if (!tables || tables->empty()) return;
  if (block.noCatalog || readTableAttributes(block, tables->front())) returnList(block, std::move(*tables));
}

void listColumns(DbTransaction& block) {
  const auto [table, wantsDetails] = argumentsOf(block, dbrequest::listColumns);
  if (!requireArgument(block, table)) return;

  if (wantsDetails && !block.noCatalog) {
    table->attributesRead = true;
    if (!readTableAttributes(block, *table)) return;
  }

  auto columns = readColumns(block, *table);
  if (columns && (!wantsDetails || readColumnDetails(block, *table, *columns))) returnList(block, std::move(*columns));
}

void lookUpColumn(DbTransaction& block) {
  const auto* given = requiredArgument(block, dbrequest::lookUpColumn);
  if (!given) return;

  DbColumnInfo column = *given;
  column.tableName = block.argText;
  const bool hasAttributes = !block.noCatalog && !column.tableName.empty();
  if (hasAttributes && !readColumnAttributes(block, {.name = block.argText, .owner = block.ownerText}, column)) return;
  returnList(block, std::vector{std::move(column)});
}

void listIndexes(DbTransaction& block) {
  const auto* table = requiredArgument(block, dbrequest::listIndexes);
  if (!table) return;

  auto indexes = readAllIndexes(block, *table, OnFailure::report);
  if (!indexes) return;

  // The index of a primary key or unique constraint has the constraint's name.
  const auto constraints =
      query(block, "SELECT OBJECT_NAME(constid) FROM sysconstraints x WHERE x.id = " + objectIdCall(table->owner, table->name));
  if (!constraints) return;

  for (const Record& constraint : *constraints) {
    std::erase_if(*indexes, [&](const DbIndexInfo& index) { return index.name == constraint.text(1); });
  }
  returnList(block, std::move(*indexes));
}

}  // namespace mss
