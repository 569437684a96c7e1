#include "platform/sqlserver/storage/table.h"

#include <algorithm>

#include "platform/sqlserver/errors.h"
#include "platform/sqlserver/storage/sqlite.h"
#include "platform/sqlserver/values/names.h"

namespace platform::sqlserver {
namespace {

template <typename Predicate>
const TableColumn* firstColumnWhere(const Table& table, Predicate predicate) {
  const auto found = std::ranges::find_if(table.columns, predicate);
  return found == table.columns.end() ? nullptr : &*found;
}

std::string storageClass(const Type& type) {
  if (type.isText()) return std::string("TEXT") + collateClause;
  if (type.isBinary() || type.isWideDecimal()) return "BLOB";
  return type.isFloat() ? "REAL" : "INTEGER";
}

}  // namespace

std::string TableColumn::sqlDefinition() const {
  return quoteIdentifier(name) + " " + storageClass(type) + (type.nullable ? "" : " NOT NULL");
}

const TableColumn* Table::findColumn(std::string_view columnName) const {
  // Newer servers identify logins and types by other columns of their system tables.
  constexpr std::pair<std::string_view, std::string_view> newerNames[] = {
      {"sid", "suid"}, {"xtype", "usertype"}, {"xusertype", "usertype"}};
  std::string_view storedName = columnName;
  for (const auto& [newName, oldName] : newerNames) {
    if (isSystemTable && sameName(columnName, newName)) storedName = oldName;
  }
  return firstColumnWhere(*this, [&](const TableColumn& column) { return sameName(column.name, storedName); });
}

const TableColumn* Table::identityColumn() const {
  return firstColumnWhere(*this, [](const TableColumn& column) { return column.identity; });
}

const TableColumn* Table::timestampColumn() const {
  return firstColumnWhere(*this, [](const TableColumn& column) { return column.type.kind == TypeKind::timestamp; });
}

const TableColumn& Table::requireColumn(std::string_view columnName) const {
  const TableColumn* column = findColumn(columnName);
  if (!column) throw ServerError(ErrorCode::invalidColumnName, {columnName});
  return *column;
}

int Table::columnNumber(std::string_view columnName) const { return int(&requireColumn(columnName) - columns.data()) + 1; }

std::string Table::sqlName() const { return quotedSchema(database) + "." + unqualifiedSqlName(); }
std::string Table::unqualifiedSqlName() const { return quoteIdentifier(storedName()); }
std::string Table::storedName() const { return owner == databaseOwner ? name : owner + "." + name; }

std::string Table::storedIndexName(const Index& index) const { return std::to_string(id) + "." + index.name; }
std::string Table::sqlIndexName(const Index& index) const { return quotedSchema(database) + "." + quoteIdentifier(storedIndexName(index)); }

ServerError Table::duplicateKeyError(const Index& index) const {
  return ServerError(index.belongsToConstraint() ? ErrorCode::duplicateKeyInConstraint : ErrorCode::duplicateKeyInIndex,
                     {index.name, name});
}

std::string schemaName(std::string_view database) { return "_" + lowerCase(database); }
std::string quotedSchema(std::string_view database) { return quoteIdentifier(schemaName(database)); }

// Names with a period are reserved for the server's own objects in the file, and those that begin with sqlite_ for SQLite's.
void checkNewName(std::string_view name) {
  const bool isInternal = name.find('.') != std::string_view::npos || lowerCase(name).starts_with("sqlite_") || sameName(name, rowIdColumn);
  const bool hasZeroByte = name.find('\0') != std::string_view::npos;
  if (name.empty() || name.size() > maxNameLength || isInternal || hasZeroByte) throw notSupported("the name '" + std::string(name) + "'");
}

}  // namespace platform::sqlserver
