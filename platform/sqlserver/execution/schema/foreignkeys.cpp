#include "platform/sqlserver/execution/schema/foreignkeys.h"

#include <algorithm>
#include <optional>

#include "platform/sqlserver/execution/schema/triggers.h"
#include "platform/sqlserver/functions/functions.h"
#include "platform/sqlserver/values/names.h"
#include "platform/sqlserver/values/strings.h"

namespace platform::sqlserver {
namespace {

// The columns of sysreferences.
enum ReferenceField {
  childIdField = 1,
  parentIdField,
  keyCountField,
  firstChildColumnField,
  firstParentColumnField = firstChildColumnField + maxForeignKeyColumns
};

// The query for the rows of `sqlTable` whose `columns` equal `values`, which are SQL texts.
std::string selectByKey(const std::string& sqlTable, const std::vector<std::string>& columns, const std::vector<std::string>& values) {
  std::vector<std::string> conditions;
  for (std::size_t i = 0; i < columns.size(); i++) conditions.push_back(quoteIdentifier(columns[i]) + "=" + values[i]);
  return "SELECT 1 FROM " + sqlTable + " WHERE " + join(" AND ", conditions);
}

// The triggers compare stored values, without conversions.
bool haveComparableStoredForms(const Type& a, const Type& b) {
  if (a.isText() || b.isText()) return a.isText() && b.isText();
  return a.kind == b.kind && a.scale == b.scale && a.isWideDecimal() == b.isWideDecimal();
}

// The values for the columns fkey1 to fkey16, or rkey1 to rkey16, of sysreferences.
std::string columnNumberList(const Table& table, const std::vector<std::string>& columns) {
  std::vector<std::string> numbers(maxForeignKeyColumns, "NULL");
  for (std::size_t i = 0; i < columns.size(); i++) numbers[i] = std::to_string(table.columnNumber(columns[i]));
  return join(",", numbers);
}

bool isOrphaned(Sqlite& sqlite, const ForeignKey& key, const std::vector<Datum>& values) {
  std::vector<std::string> parameters;
  for (std::size_t number = 1; number <= values.size(); number++) parameters.push_back("?" + std::to_string(number));

  const std::string sql = selectByKey(key.child.sqlName(), key.childColumns, parameters) + " AND NOT EXISTS (" +
                          selectByKey(key.parent.sqlName(), key.parentColumns, parameters) + ")";
  return sqlite.queryBorrowing(sql, values).step();
}

// The condition under which the child's row NEW violates the key. A key that contains a null refers to nothing.
std::string lacksParentCondition(const ForeignKey& key, const std::string& sqlParent) {
  const std::vector<std::string> values = quoteIdentifiers(key.childColumns, "NEW.");

  std::string condition;
  for (const std::string& value : values) condition += value + " IS NOT NULL AND ";
  return condition + "NOT EXISTS (" + selectByKey(sqlParent, key.parentColumns, values) + ")";
}

}  // namespace

const Index* findReferencedIndex(const Table& parent, const std::vector<std::string>& columns) {
  const Index* found = nullptr;
  for (const Index& index : parent.indexes) {
    const bool matches =
        columns.empty() ? index.isPrimaryKey() : index.isUnique() && std::ranges::is_permutation(index.columns, columns, sameName);
    if (matches && (!found || index.isPrimaryKey())) found = &index;
  }
  return found;
}

std::optional<ForeignKey> loadForeignKey(Catalog& catalog, const std::string& database, int constraintId) {
  PreparedStatement row =
      catalog.sqlite().query("SELECT * FROM " + quotedSchema(database) + ".sysreferences WHERE constid = ?", {constraintId});
  if (!row.step()) return std::nullopt;

  const auto tableIn = [&](ReferenceField field) -> const Table& {
    const Table* table = catalog.findTable(database, int(row.integer(field)));
    return table ? *table : throw damagedCatalog("sysreferences");
  };
  const auto columnIn = [&](const Table& table, int field) {
    const std::int64_t number = row.integer(field);
    return number >= 1 && number <= std::ssize(table.columns) ? table.columns[number - 1].name : throw damagedCatalog("sysreferences");
  };

  ForeignKey key{tableIn(childIdField), {}, tableIn(parentIdField), {}};
  const std::int64_t columnCount = row.integer(keyCountField);
  if (columnCount < 1 || columnCount > maxForeignKeyColumns) throw damagedCatalog("sysreferences");
  for (int i = 0; i < columnCount; i++) {
    key.childColumns.push_back(columnIn(key.child, firstChildColumnField + i));
    key.parentColumns.push_back(columnIn(key.parent, firstParentColumnField + i));
  }
  return key;
}

bool hasOrphanedRows(Sqlite& sqlite, const ForeignKey& key) {
  const std::string condition = lacksParentCondition(key, key.parent.sqlName() + " AS parent");
  return sqlite.query("SELECT 1 FROM " + key.child.sqlName() + " AS NEW WHERE " + condition).step();
}

void resolveForeignKey(ForeignKey& key) {
  const Index* index = findReferencedIndex(key.parent, key.parentColumns);
  if (!index) throw notSupported("a foreign key to columns that are no key of " + key.parent.name);
  if (key.parentColumns.empty()) key.parentColumns = index->columns;

  const std::size_t count = key.childColumns.size();
  if (count != key.parentColumns.size() || count > maxForeignKeyColumns)
    throw ServerError(ErrorCode::valueCountMismatch, {key.parent.name});

  for (std::size_t i = 0; i < count; i++) {
    const TableColumn& childColumn = key.child.requireColumn(key.childColumns[i]);
    const TableColumn& parentColumn = key.parent.requireColumn(key.parentColumns[i]);
    if (!haveComparableStoredForms(childColumn.type, parentColumn.type)) throw notSupported("a foreign key between different types");
    key.childColumns[i] = childColumn.name;
    key.parentColumns[i] = parentColumn.name;
  }
}

void createForeignKey(Sqlite& sqlite, int constraintId, const ForeignKey& key) {
  sqlite.run("INSERT INTO " + quotedSchema(key.child.database) + ".sysreferences VALUES (?,?,?,?," +
                 columnNumberList(key.child, key.childColumns) + "," + columnNumberList(key.parent, key.parentColumns) + ")",
             {constraintId, key.child.id, key.parent.id, std::ssize(key.childColumns)});

  const std::vector<std::string> newChildKey = quoteIdentifiers(key.childColumns, "NEW.");
  const std::vector<std::string> oldParentKey = quoteIdentifiers(key.parentColumns, "OLD.");
  const auto record = [&](const std::vector<std::string>& values) {
    return sqlCall(internal::recordOrphan, {std::to_string(constraintId), join(",", values)});
  };

  const std::string lacksParent = lacksParentCondition(key, key.parent.unqualifiedSqlName());
  const std::string hadChildren = "EXISTS (" + selectByKey(key.child.unqualifiedSqlName(), key.childColumns, oldParentKey) + ")";

  createTriggers(sqlite, constraintId,
                 {
                     {key.child, "INSERT", lacksParent, record(newChildKey)},
                     {key.child, "UPDATE OF " + join(",", quoteIdentifiers(key.childColumns)), lacksParent, record(newChildKey)},
                     {key.parent, "DELETE", hadChildren, record(oldParentKey)},
                     {key.parent, "UPDATE OF " + join(",", quoteIdentifiers(key.parentColumns)), hadChildren, record(oldParentKey)},
                 });
}

void verifyForeignKeys(Catalog& catalog, const std::string& database, const std::vector<PossibleOrphan>& orphans) {
  for (const PossibleOrphan& orphan : orphans) {
    const std::optional<ForeignKey> key = loadForeignKey(catalog, database, orphan.constraintId);
    if (key && isOrphaned(catalog.sqlite(), *key, orphan.key)) {
      throw ServerError(ErrorCode::constraintConflict, {catalog.objectName(database, orphan.constraintId)});
    }
  }
}

}  // namespace platform::sqlserver
