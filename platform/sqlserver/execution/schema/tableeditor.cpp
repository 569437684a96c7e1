#include "platform/sqlserver/execution/schema/tableeditor.h"

#include <algorithm>
#include <optional>
#include <utility>

#include "platform/sqlserver/execution/schema/foreignkeys.h"
#include "platform/sqlserver/execution/schema/triggers.h"
#include "platform/sqlserver/functions/functions.h"
#include "platform/sqlserver/values/names.h"
#include "platform/sqlserver/values/strings.h"

namespace platform::sqlserver {
namespace {

struct ConstraintObject {
  ConstraintKind kind;
  ObjectType type;

  // A generated name begins with this.
  std::string_view namePrefix;
};

constexpr ConstraintObject constraintObjects[] = {
    {ConstraintKind::primaryKey, ObjectType::key, "PK"},
    {ConstraintKind::unique, ObjectType::key, "UQ"},
    {ConstraintKind::foreignKey, ObjectType::foreignKey, "FK"},
    {ConstraintKind::check, ObjectType::check, "CK"},
    {ConstraintKind::columnDefault, ObjectType::columnDefault, "DF"},
};

std::vector<int> foreignKeysTo(Sqlite& sqlite, const Table& table) {
  PreparedStatement row =
      sqlite.query("SELECT constid FROM " + quotedSchema(table.database) + ".sysreferences WHERE rkeyid = ?", {table.id});
  std::vector<int> ids;
  while (row.step()) ids.push_back(int(row.integer(0)));
  return ids;
}

// The index over the child's columns, with which the children of a deleted row are found. It is not in the catalog, and the period keeps
// its name apart from those of the user's indexes.
Index foreignKeyIndex(const std::string& constraintName, std::vector<std::string> columns = {}) {
  return {.name = constraintName + ".key", .columns = std::move(columns)};
}

}  // namespace

TableEditor::TableEditor(const StatementContext& context, Table table)
    : context_(context),
      catalog_(context.catalog),
      sqlite_(context.catalog.sqlite()),
      table_(std::move(table)),
      schema_(quotedSchema(table_.database)) {
  catalog_.markChanged(table_.database);
}

TableEditor TableEditor::open(const StatementContext& context, const ObjectName& name) {
  const Table& table = context.requireUserTable(name);
  context.requireOwnership(table);
  return {context, table};
}

TableEditor TableEditor::create(const StatementContext& context, const ObjectName& name, const std::vector<ColumnDefinition>& columns) {
  checkNewName(name.name);
  if (name.name.starts_with('#')) throw notSupported("a temporary table");
  if (columns.empty()) throw notSupported("a table without columns");

  const std::string database = lowerCase(context.connection.databaseOr(name.database));
  const std::string owner = context.ownerOfNew(name, Action::createTable);
  const int id = context.catalog.addObject(database, owner, name.name, ObjectType::userTable);
  TableEditor editor(context, {.database = database, .owner = owner, .name = name.name, .id = id});

  std::vector<std::string> definitions;
  for (const ColumnDefinition& column : columns) {
    editor.recordColumn(column);
    definitions.push_back(editor.table_.columns.back().sqlDefinition());
  }

  // SQLite would otherwise give the id of a deleted last row to the next new one, which an open cursor would take for the old row.
  definitions.push_back(std::string(rowIdColumn) + " INTEGER PRIMARY KEY AUTOINCREMENT");
  editor.sqlite_.run("CREATE TABLE " + editor.table_.sqlName() + "(" + join(",", definitions) + ") STRICT");
  editor.recordHeap();
  return editor;
}

void TableEditor::dropTable() {
  const bool isReferenced =
      sqlite_.query("SELECT 1 FROM " + schema_ + ".sysreferences WHERE rkeyid = ?1 AND fkeyid <> ?1", {table_.id}).step();
  if (isReferenced) throw ServerError(ErrorCode::tableIsReferenced, {table_.name});

  // A foreign key has triggers on the referenced table too, which would not go with this one.
  for (const int id : constraintIds()) {
    dropTriggers(sqlite_, table_.database, id);
    catalog_.removeObject(table_.database, id);
  }
  catalog_.removeObject(table_.database, table_.id);
  sqlite_.run("DROP TABLE " + table_.sqlName());
}

// Columns

void TableEditor::addColumn(const ColumnDefinition& definition) {
  if (!definition.type.nullable) throw notSupported("alter table add a column that does not allow nulls");
  recordColumn(definition);
  sqlite_.run("ALTER TABLE " + table_.sqlName() + " ADD COLUMN " + table_.columns.back().sqlDefinition());
}

void TableEditor::recordColumn(const ColumnDefinition& definition) {
  checkNewName(definition.name);
  if (table_.findColumn(definition.name)) throw ServerError(ErrorCode::duplicateColumnName, {definition.name, table_.name});
  if (definition.identity && table_.identityColumn()) throw ServerError(ErrorCode::secondIdentityColumn, {table_.name});
  if (definition.type.kind == TypeKind::timestamp && table_.timestampColumn())
    throw ServerError(ErrorCode::secondTimestampColumn, {table_.name});

  table_.columns.push_back({definition.name, definition.type, definition.identity, definition.defaultText});
  if (definition.identity) catalog_.startIdentity(table_, definition.identitySeed, definition.identityStep);

  const int defaultId = definition.defaultText.empty() ? 0 : recordDefault(table_.columns.back(), definition.defaultName);
  recordLastColumn(sqlite_, schema_, table_, defaultId);
}

int TableEditor::recordDefault(const TableColumn& column, const std::string& name) {
  validateDefault(context_, column);
  const int id = recordConstraint(ConstraintKind::columnDefault, name, table_.columnNumber(column.name));
  catalog_.addSourceText(table_.database, id, column.defaultText);
  return id;
}

// Names

void TableEditor::renameTable(const std::string& newName) {
  checkNewName(newName);
  if (newName.starts_with('#')) throw notSupported("a temporary table");
  if (catalog_.findObjectId(table_.database, table_.owner, newName).value_or(table_.id) != table_.id)
    throw ServerError(ErrorCode::duplicateObjectName, {newName});

  // SQLite refuses a new name that differs from the old one only in its case, so the table gets a reserved name in between.
  for (const std::string& name : {std::string(".renamed"), newName}) {
    const std::string oldSqlName = table_.sqlName();
    table_.name = name;
    sqlite_.run("ALTER TABLE " + oldSqlName + " RENAME TO " + table_.unqualifiedSqlName());
  }
  sqlite_.run("UPDATE " + schema_ + ".sysobjects SET name = ? WHERE id = ?", {newName, table_.id});
  sqlite_.run("UPDATE " + schema_ + ".sysindexes SET name = ? WHERE id = ? AND indid = ?", {newName, table_.id, Index::heapNumber});
}

void TableEditor::renameColumn(const std::string& oldName, const std::string& newName) {
  checkNewName(newName);
  const int number = table_.columnNumber(oldName);
  const std::string storedName = table_.columns[number - 1].name;
  const TableColumn* const bearer = table_.findColumn(newName);
  if (bearer && bearer->name != storedName) throw ServerError(ErrorCode::duplicateColumnName, {newName, table_.name});

  sqlite_.run("ALTER TABLE " + table_.sqlName() + " RENAME COLUMN " + quoteIdentifier(storedName) + " TO " + quoteIdentifier(newName));
  sqlite_.run("UPDATE " + schema_ + ".syscolumns SET name = ? WHERE id = ? AND colid = ?", {newName, table_.id, number});

  table_.columns[number - 1].name = newName;
  for (Index& index : table_.indexes) std::ranges::replace(index.columns, storedName, newName);
}

// Indexes

void TableEditor::addIndex(const std::string& name, std::vector<std::string> columns, int status) {
  checkNewName(name);
  for (std::string& column : columns) column = table_.requireColumn(column).name;

  const bool isClustered = (status & Index::clustered) != 0;
  int freeNumber = Index::firstNonclusteredNumber;
  for (const Index& existing : table_.indexes) {
    if (sameName(existing.name, name)) throw ServerError(ErrorCode::duplicateObjectName, {name});
    if (isClustered && existing.number == Index::clusteredNumber) throw notSupported("a second clustered index");
    freeNumber = std::max(freeNumber, existing.number + 1);
  }

  const Index index{isClustered ? int(Index::clusteredNumber) : freeNumber, status, name, columns};
  createSqliteIndex(sqlite_, table_, index);
  if (isClustered) forgetIndex(Index::heapNumber);
  recordIndex(index);
  table_.indexes.push_back(index);
}

void TableEditor::dropIndex(const std::string& name) {
  const auto index = std::ranges::find_if(table_.indexes, [&](const Index& candidate) { return sameName(candidate.name, name); });
  if (index == table_.indexes.end() || index->belongsToConstraint())
    throw ServerError(ErrorCode::nothingToDrop, {table_.name + "." + name});
  removeIndex(name);
}

void TableEditor::removeIndex(const std::string& name) {
  const auto found = std::ranges::find_if(table_.indexes, [&](const Index& candidate) { return sameName(candidate.name, name); });
  if (found == table_.indexes.end()) throw damagedCatalog("sysindexes");
  const Index index = *found;
  table_.indexes.erase(found);

  // A foreign key relies on the uniqueness of the columns that it refers to.
  for (const int id : foreignKeysTo(sqlite_, table_)) {
    const std::optional<ForeignKey> key = loadForeignKey(catalog_, table_.database, id);
    if (key && !findReferencedIndex(table_, key->parentColumns))
      throw ServerError(ErrorCode::keyIsReferenced, {name, catalog_.objectName(table_.database, id)});
  }

  dropSqliteIndex(sqlite_, table_, index);
  forgetIndex(index.number);
  if (index.number == Index::clusteredNumber) recordHeap();
}

void TableEditor::recordIndex(const Index& index) {
  sqlite_.run("INSERT INTO " + schema_ + ".sysindexes VALUES (?,?,?,?,?)",
              {table_.id, index.number, index.name, index.status, std::ssize(index.columns)});
}

void TableEditor::recordHeap() { recordIndex({.number = Index::heapNumber, .name = table_.name}); }

void TableEditor::forgetIndex(int number) {
  sqlite_.run("DELETE FROM " + schema_ + ".sysindexes WHERE id = ? AND indid = ?", {table_.id, number});
}

void createSqliteIndex(Sqlite& sqlite, const Table& table, const Index& index) {
  try {
    sqlite.run((index.isUnique() ? "CREATE UNIQUE INDEX " : "CREATE INDEX ") + table.sqlIndexName(index) + " ON " +
               table.unqualifiedSqlName() + "(" + join(",", quoteIdentifiers(index.columns)) + ")");
  } catch (const SqliteFailure& failure) {
    if (failure.code == SQLITE_CONSTRAINT_UNIQUE) throw table.duplicateKeyError(index);
    throw;
  }
}

void dropSqliteIndex(Sqlite& sqlite, const Table& table, const Index& index) { sqlite.run("DROP INDEX " + table.sqlIndexName(index)); }

// Constraints

void TableEditor::addConstraint(const ConstraintDefinition& constraint) {
  if (constraint.kind == ConstraintKind::check) {
    addCheck(constraint);
  } else if (constraint.kind == ConstraintKind::foreignKey) {
    addForeignKey(constraint);
  } else if (constraint.kind == ConstraintKind::columnDefault) {
    addDefault(constraint);
  } else {
    addUniqueKey(constraint);
  }
}

void TableEditor::dropConstraint(const std::string& name) {
  const std::optional<CatalogObject> object = catalog_.findObject(table_.database, table_.owner, name);
  if (!object || std::ranges::count(constraintIds(), object->id) == 0) throw ServerError(ErrorCode::notAConstraint, {name, table_.name});

  if (object->type == ObjectType::key) removeIndex(object->name);
  if (object->type == ObjectType::foreignKey) {
    // The foreign keys of older databases have no index.
    sqlite_.run("DROP INDEX IF EXISTS " + table_.sqlIndexName(foreignKeyIndex(object->name)));
  }
  sqlite_.run("UPDATE " + schema_ + ".syscolumns SET cdefault = 0 WHERE id = ? AND cdefault = ?", {table_.id, object->id});
  dropTriggers(sqlite_, table_.database, object->id);
  catalog_.removeObject(table_.database, object->id);
}

void TableEditor::addDefault(const ConstraintDefinition& constraint) {
  const int number = table_.columnNumber(constraint.columns.front());
  TableColumn& column = table_.columns[number - 1];
  if (!column.defaultText.empty()) throw notSupported("a second default for column " + column.name);

  column.defaultText = constraint.defaultText;
  sqlite_.run("UPDATE " + schema_ + ".syscolumns SET cdefault = ? WHERE id = ? AND colid = ?",
              {recordDefault(column, constraint.name), table_.id, number});
}

void TableEditor::addUniqueKey(const ConstraintDefinition& constraint) {
  const bool isPrimary = constraint.kind == ConstraintKind::primaryKey;
  if (isPrimary) {
    if (std::ranges::any_of(table_.indexes, &Index::isPrimaryKey)) throw ServerError(ErrorCode::secondPrimaryKey, {table_.name});
    for (const std::string& column : constraint.columns) {
      if (table_.requireColumn(column).type.nullable) throw notSupported("a primary key that allows nulls");
    }
  }

  int status = Index::unique | (isPrimary ? Index::primaryKey : Index::uniqueConstraint);
  const bool hasClusteredIndex = std::ranges::count(table_.indexes, int(Index::clusteredNumber), &Index::number) > 0;
  if (constraint.clustered.value_or(isPrimary && !hasClusteredIndex)) status |= Index::clustered;

  const int id = recordConstraint(constraint.kind, constraint.name);
  addIndex(catalog_.objectName(table_.database, id), constraint.columns, status);
}

// A condition that is unknown, because of a null, does not violate the constraint.
void TableEditor::addCheck(const ConstraintDefinition& constraint) {
  const int id = recordConstraint(constraint.kind, constraint.name);
  catalog_.addSourceText(table_.database, id, constraint.conditionText);

  const std::string isViolated = "NOT " + translateCheck(context_, table_, constraint.condition);
  if (sqlite_.query("SELECT 1 FROM " + table_.sqlName() + " AS NEW WHERE " + isViolated).step())
    throw ServerError(ErrorCode::constraintConflict, {catalog_.objectName(table_.database, id)});

  const std::string fail = sqlCall(internal::raiseConflict, {std::to_string(id)});
  createTriggers(sqlite_, id, {{table_, "INSERT", isViolated, fail}, {table_, "UPDATE", isViolated, fail}});
}

void TableEditor::addForeignKey(const ConstraintDefinition& constraint) {
  ObjectName parentName = constraint.referencedTable;
  if (!parentName.database.empty() && !sameDatabase(parentName.database, table_.database))
    throw notSupported("a foreign key to another database");
  parentName.database = table_.database;
  const bool isOwnTable = sameName(parentName.name, table_.name) && (parentName.owner.empty() || sameName(parentName.owner, table_.owner));
  const Table& parent = isOwnTable ? table_ : context_.requireTable(parentName);
  if (parent.isView()) throw notSupported("a foreign key to a view");

  ForeignKey key{table_, constraint.columns, parent, constraint.referencedColumns};
  resolveForeignKey(key);

  // The key would reveal which values the referenced columns hold.
  for (const std::string& column : key.parentColumns) context_.requireRight(Action::select, parent, &parent.requireColumn(column));
  const int id = recordConstraint(constraint.kind, constraint.name);
  const std::string name = catalog_.objectName(table_.database, id);
  if (hasOrphanedRows(sqlite_, key)) throw ServerError(ErrorCode::constraintConflict, {name});
  createForeignKey(sqlite_, id, key);
  createSqliteIndex(sqlite_, table_, foreignKeyIndex(name, key.childColumns));
}

int TableEditor::recordConstraint(ConstraintKind kind, const std::string& name, int columnNumber) {
  if (!name.empty()) checkNewName(name);

  const ConstraintObject& object = *std::ranges::find(constraintObjects, kind, &ConstraintObject::kind);
  const int id =
      catalog_.addObject(table_.database, table_.owner, name.empty() ? unusedConstraintName(object.namePrefix) : name, object.type);
  sqlite_.run("INSERT INTO " + schema_ + ".sysconstraints VALUES (?,?,?,?)", {table_.id, id, columnNumber, int(kind)});
  return id;
}

// The names are like PK__part__1.
std::string TableEditor::unusedConstraintName(std::string_view prefix) const {
  const std::string stem = std::string(prefix) + "__" + table_.name;
  for (int number = 1;; number++) {
    const std::string suffix = "__" + std::to_string(number);
    const std::string name = std::string(truncateUtf8(stem, maxNameLength - suffix.size())) + suffix;
    if (!catalog_.findObjectId(table_.database, table_.owner, name)) return name;
  }
}

std::vector<int> TableEditor::constraintIds() const {
  PreparedStatement row = sqlite_.query("SELECT constid FROM " + schema_ + ".sysconstraints WHERE id = ?", {table_.id});
  std::vector<int> ids;
  while (row.step()) ids.push_back(int(row.integer(0)));
  return ids;
}

}  // namespace platform::sqlserver
