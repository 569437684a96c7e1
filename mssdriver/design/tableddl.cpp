#include "mssdriver/design/tableddl.h"

#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "hostapi/database/sqltext.h"
#include "mssdriver/connection.h"
#include "mssdriver/design/designtext.h"
#include "mssdriver/query.h"
#include "mssdriver/types.h"

namespace mss {
namespace {

// `unknownType` takes the place of a type that has no name, so that the server refuses the statement.
std::string columnDefinition(const DbColumnInfo& column, std::string_view unknownType) {
  const std::string type = declarationOf(column.serverType, column.length, column.scale);
  std::string text = designName(column.name) + " " + (type.empty() ? std::string(unknownType) : type);

  if (isIdentityType(column.serverType)) text += " IDENTITY";
  text += column.nullSetting == DbNullSetting::notNull ? " NOT NULL" : " NULL";
  if (!column.defaultText.empty() && canHaveDefault(column.serverType)) text += " DEFAULT " + column.defaultText;
  return text;
}

std::string columnDefinitions(const DbTableInfo& table, std::string_view unknownType) {
  std::string text;
  for (const DbColumnInfo& column : table.columns) text += (text.empty() ? "" : ",\n") + columnDefinition(column, unknownType);
  return text;
}

// Returns the names of the constraints that give the column its default, or nullopt if the request has failed.
std::optional<std::vector<std::string>> defaultConstraintsOf(DbTransaction& block, const DbTableInfo& table, const DbColumnInfo& column) {
  if (!block.connection) return std::vector<std::string>();
  if (!requireConnection(block)) return std::nullopt;

  const std::string tableId = objectIdCall(vm::unquote(table.owner), vm::unquote(table.name));

  // The low four bits of the status are the kind of the constraint, and 5 is a default.
  const auto records = query(block, "select o.name from sysconstraints c, sysobjects o, syscolumns s where c.id = " + tableId +
                                        " and o.id = c.constid and s.cdefault = o.id and s.name = " + literalOf(vm::unquote(column.name)) +
                                        " and c.status & 0xf = 5");
  if (!records) return std::nullopt;
  return firstColumnOf(*records);
}

}  // namespace

void createTable(DbTransaction& block) {
  auto* table = requiredArgument(block, dbrequest::createTable);
  if (!table) return;

  // Without a connection the columns may come from another kind of database, whose type codes mean nothing here.
  if (!block.connection && block.tableOptions == 0) {
    for (DbColumnInfo& column : table->columns) column.serverType = serverTypeFor(column.valueType);
  }
  submit(block, "CREATE TABLE " + ownerAndName(*table) + " \n(" + columnDefinitions(*table, "?????") + ")");
}

void addColumns(DbTransaction& block) {
  const auto* table = requiredArgument(block, dbrequest::addColumns);
  if (table) submit(block, "ALTER TABLE " + ownerAndName(*table) + "   ADD \n" + columnDefinitions(*table, "") + "\n");
}

void dropTable(DbTransaction& block) {
  const auto* table = requiredArgument(block, dbrequest::dropTable);
  if (table) submit(block, (table->view ? "DROP VIEW " : "DROP TABLE ") + ownerAndName(*table));
}

void renameTable(DbTransaction& block) {
  const auto* table = requiredArgument(block, dbrequest::renameTable);
  if (table) submit(block, "EXECUTE sp_rename " + designName(table->formerName) + ", " + designName(table->name));
}

void renameColumn(DbTransaction& block) {
  const auto* table = requiredArgument(block, dbrequest::renameColumn);
  if (!table) return;

  std::vector<std::string> statements;
  for (const DbColumnInfo& column : table->columns) {
    statements.push_back("EXECUTE sp_rename " + literalOf(table->name + "." + column.formerName, '"') + ", " + designName(column.name));
  }
  submit(block, statements);
}

void replaceDefaults(DbTransaction& block) {
  const auto* table = requiredArgument(block, dbrequest::replaceDefaults);
  if (!table) return;

  std::vector<std::string> statements;
  for (const DbColumnInfo& column : table->columns) {
    const auto constraints = defaultConstraintsOf(block, *table, column);
    if (!constraints) return;

    for (const std::string& name : *constraints) statements.push_back(alterTableLine(*table) + "DROP CONSTRAINT " + identifier(name));
    if (!column.defaultText.empty())
      statements.push_back(alterTableLine(*table) + "ADD DEFAULT " + column.defaultText + " FOR " + designName(column.name));
  }
  submit(block, statements);
}

}  // namespace mss
