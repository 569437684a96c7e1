#include "platform/sqlserver/execution/ddl.h"

#include "platform/sqlserver/syntax/lexer.h"

namespace platform::sqlserver {
namespace {

constexpr std::size_t longestName = 30;

std::string columnSql(const TableColumn& column) {
  const TypeInfo& type = info(column.type.kind);
  return quoteIdentifier(column.name) + " " + (column.type.isWide() ? "BLOB" : std::string(type.storage)) +
         (type.storage == "TEXT" ? " COLLATE tsql" : "") + (column.type.nullable ? "" : " NOT NULL");
}

std::string listOf(const std::vector<std::string>& columns, std::string_view prefix = "") {
  std::string all;
  for (const std::string& column : columns) all += (all.empty() ? "" : ",") + std::string(prefix) + quoteIdentifier(column);
  return all;
}

std::string sameKey(const std::vector<std::string>& columns, std::string_view prefix, const std::vector<std::string>& values) {
  std::string all;
  for (std::size_t i = 0; i < columns.size(); i++)
    all += (i > 0 ? " AND " : "") + std::string(prefix) + quoteIdentifier(columns[i]) + "=" + values[i];
  return all;
}

std::vector<std::string> prefixed(std::string_view prefix, const std::vector<std::string>& columns) {
  std::vector<std::string> all;
  for (const std::string& column : columns) all.push_back(std::string(prefix) + quoteIdentifier(column));
  return all;
}

int numberOf(const Table& table, const std::string& column) {
  const TableColumn* found = table.column(column);
  if (!found) throw ServerError(207, {column});
  return int(found - table.columns.data()) + 1;
}

struct Reference {
  const Table *child, *parent;
  std::vector<std::string> columns, keys;
};

// Makes one table or adds to it.
class Definition {
 public:
  Definition(const StatementContext& scene, Table& table)
      : scene_(scene), catalog_(scene.catalog), table_(table), schema_(schemaOf(table.database)) {}

  void addColumn(const ColumnDefinition& definition) {
    checkName(definition.name);
    if (table_.column(definition.name)) throw ServerError(2705, {definition.name, table_.name});
    const int number = int(table_.columns.size()) + 1;
    int defaultId = 0;
    if (!definition.defaultText.empty()) {
      defaultId = constraintId(definition.defaultName, "DF", 'D');
      catalog_.addText(table_.database, defaultId, definition.defaultText);
      noteConstraint(defaultId, number, 5);
    }
    table_.columns.push_back({definition.name, definition.type, definition.identity, definition.defaultText});
    catalog_.addColumn(table_, table_.columns.back(), number, defaultId);
    if (definition.identity) catalog_.addIdentity(table_, definition.seed, definition.step);
  }

  void addIndex(const std::string& name, const std::vector<std::string>& columns, int status) {
    checkName(name);
    int number = 2;
    for (const Index& index : table_.indexes) {
      if (sameName(index.name, name)) throw ServerError(2714, {name});
      number = std::max(number, index.number + 1);
      if ((status & clusteredIndex) && index.number == 1) throw ServerError(40000, {"a second clustered index"});
    }
    if (status & clusteredIndex) {
      number = 1;
      catalog_.sqlite().run("DELETE FROM " + schema_ + ".sysindexes WHERE id = ? AND indid = 0", {table_.id});
    }
    for (const std::string& column : columns) numberOf(table_, column);
    table_.indexes.push_back({number, status, name, columns});
    makeIndex(catalog_, table_, table_.indexes.back());
    catalog_.sqlite().run("INSERT INTO " + schema_ + ".sysindexes VALUES (?,?,?,?,?)",
                          {table_.id, number, name, status, std::int64_t(columns.size())});
  }

  void addConstraint(const ConstraintDefinition& constraint) {
    if (constraint.kind == ConstraintDefinition::check) return addCheck(constraint);
    if (constraint.kind == ConstraintDefinition::foreignKey) return addReference(constraint);
    const bool isPrimary = constraint.kind == ConstraintDefinition::primaryKey;
    for (const std::string& column : constraint.columns) {
      if (isPrimary && table_.columns[numberOf(table_, column) - 1].type.nullable)
        throw ServerError(40000, {"a primary key that allows nulls"});
    }
    const int id = constraintId(constraint.name, isPrimary ? "PK" : "UQ", 'K');
    const int status = uniqueIndex | (isPrimary ? primaryKey : uniqueConstraint) | (constraint.clustered ? clusteredIndex : 0);
    addIndex(catalog_.objectName(table_.database, id), constraint.columns, status);
    noteConstraint(id, 0, constraint.kind);
  }

 private:
  int constraintId(const std::string& name, std::string_view kind, char type) {
    if (!name.empty()) {
      checkName(name);
      return catalog_.addObject(table_.database, name, type);
    }
    for (int number = 1;; number++) {
      const std::string end = "__" + std::to_string(number);
      const std::string made = (std::string(kind) + "__" + table_.name).substr(0, longestName - end.size()) + end;
      if (!catalog_.objectId(table_.database, "dbo", made)) return catalog_.addObject(table_.database, made, type);
    }
  }
  void noteConstraint(int id, int column, int kind) {
    catalog_.sqlite().run("INSERT INTO " + schema_ + ".sysconstraints VALUES (?,?,?,?)", {table_.id, id, column, kind});
  }

  void addTrigger(int id, std::string_view event, const Table& table, const std::string& when, const std::string& work) {
    std::string sqlTable = table.sqlName();
    sqlTable.erase(0, schema_.size() + 1);
    catalog_.sqlite().run("CREATE TRIGGER " + schema_ + "." + quoteIdentifier(std::to_string(id) + "." + std::to_string(++triggers_)) +
                          " AFTER " + std::string(event) + " ON " + sqlTable + " WHEN " + when + " BEGIN SELECT " + work + "; END");
  }

  void addCheck(const ConstraintDefinition& constraint) {
    const int id = constraintId(constraint.name, "CK", 'C');
    const std::string condition = translateCheck(scene_, table_, constraint.condition);
    for (const char* event : {"INSERT", "UPDATE"})
      addTrigger(id, event, table_, "NOT " + condition, "\"x conflict\"(" + std::to_string(id) + ")");
    catalog_.addText(table_.database, id, constraint.text);
    noteConstraint(id, 0, constraint.kind);
  }

  void addReference(const ConstraintDefinition& constraint) {
    const bool toItself = sameName(constraint.referenced.name, table_.name) && constraint.referenced.database.empty();
    ObjectName name = constraint.referenced;
    if (!name.database.empty() && !sameName(name.database, table_.database))
      throw ServerError(40000, {"a foreign key to another database"});
    name.database = table_.database;
    const Table& parent = toItself ? table_ : findTable(scene_, name);
    const std::vector<std::string> keys = referencedKey(parent, constraint.referencedColumns);
    if (keys.size() != constraint.columns.size() || keys.size() > 16) throw ServerError(213, {parent.name});

    const int id = constraintId(constraint.name, "FK", 'F');
    std::string numbers[2];  // behind each other: 16 of the table, 16 of the one it refers to
    std::string child = table_.sqlName(), other = parent.sqlName(), present;
    child.erase(0, schema_.size() + 1);
    other.erase(0, schema_.size() + 1);
    for (std::size_t i = 0; i < 16; i++) {
      const bool used = i < keys.size();
      numbers[0] += "," + (used ? std::to_string(numberOf(table_, constraint.columns[i])) : "NULL");
      numbers[1] += "," + (used ? std::to_string(numberOf(parent, keys[i])) : "NULL");
      if (!used) continue;
      const Type &type = table_.column(constraint.columns[i])->type, &key = parent.column(keys[i])->type;
      if (type.isText() != key.isText() ||
          (!type.isText() && (type.kind != key.kind || type.scale != key.scale || type.isWide() != key.isWide()))) {
        throw ServerError(40000, {"a foreign key between different types"});
      }
      present += "NEW." + quoteIdentifier(constraint.columns[i]) + " IS NOT NULL AND ";
    }
    catalog_.sqlite().run("INSERT INTO " + schema_ + ".sysreferences VALUES (?,?,?,?" + numbers[0] + numbers[1] + ")",
                          {id, table_.id, parent.id, std::int64_t(keys.size())});
    noteConstraint(id, 0, constraint.kind);

    const std::string orphan = "\"x orphan\"(" + std::to_string(id) + ",";
    const std::string lost =
        present + "NOT EXISTS (SELECT 1 FROM " + other + " WHERE " + sameKey(keys, "", prefixed("NEW.", constraint.columns)) + ")";
    const std::string used = "EXISTS (SELECT 1 FROM " + child + " WHERE " + sameKey(constraint.columns, "", prefixed("OLD.", keys)) + ")";
    addTrigger(id, "INSERT", table_, lost, orphan + listOf(constraint.columns, "NEW.") + ")");
    addTrigger(id, "UPDATE OF " + listOf(constraint.columns), table_, lost, orphan + listOf(constraint.columns, "NEW.") + ")");
    addTrigger(id, "DELETE", parent, used, orphan + listOf(keys, "OLD.") + ")");
    addTrigger(id, "UPDATE OF " + listOf(keys), parent, used, orphan + listOf(keys, "OLD.") + ")");
  }

  static std::vector<std::string> referencedKey(const Table& parent, const std::vector<std::string>& wanted) {
    for (const Index& index : parent.indexes) {
      if (wanted.empty() && (index.status & primaryKey)) return index.columns;
      const bool same = std::is_permutation(index.columns.begin(), index.columns.end(), wanted.begin(), wanted.end(), sameName);
      if (!wanted.empty() && same && (index.status & uniqueIndex)) return wanted;
    }
    throw ServerError(40000, {"a foreign key to columns that are no key of " + parent.name});
  }

  const StatementContext& scene_;
  Catalog& catalog_;
  Table& table_;
  const std::string schema_;
  int triggers_ = 0;
};

Table changeable(const StatementContext& scene, const ObjectName& name) { return findChangeableTable(scene, name); }

}  // namespace

void checkName(std::string_view name) {
  if (name.empty() || name.size() > longestName || name.find('.') != std::string_view::npos || name.starts_with("sqlite_")) {
    throw ServerError(40000, {"the name '" + std::string(name) + "'"});
  }
}

void createTable(const StatementContext& scene, const CreateTable& statement) {
  checkName(statement.table.name);
  if (!statement.table.owner.empty() && !sameName(statement.table.owner, "dbo"))
    throw ServerError(40000, {"a table of owner " + statement.table.owner});
  Table table{statement.table.database.empty() ? scene.surroundings.database : statement.table.database, "dbo", statement.table.name};
  table.database = lowerCase(table.database);
  table.id = scene.catalog.addObject(table.database, table.name, 'U');
  Definition definition(scene, table);
  for (const ColumnDefinition& column : statement.columns) definition.addColumn(column);
  if (table.columns.empty()) throw ServerError(40000, {"a table without columns"});

  std::string columns;
  for (const TableColumn& column : table.columns) columns += (columns.empty() ? "" : ",") + columnSql(column);
  Sqlite& sqlite = scene.catalog.sqlite();
  sqlite.run("CREATE TABLE " + table.sqlName() + "(" + columns + ") STRICT");
  sqlite.run("INSERT INTO " + schemaOf(table.database) + ".sysindexes VALUES (?,0,?,0,0)", {table.id, table.name});
  for (const ConstraintDefinition& constraint : statement.constraints) definition.addConstraint(constraint);
}

void addColumns(const StatementContext& scene, const CreateTable& statement) {
  Table table = changeable(scene, statement.table);
  Definition definition(scene, table);
  for (const ColumnDefinition& column : statement.columns) {
    if (!column.type.nullable) throw ServerError(40000, {"alter table add a column that does not allow nulls"});
    definition.addColumn(column);
    scene.catalog.sqlite().run("ALTER TABLE " + table.sqlName() + " ADD COLUMN " + columnSql(table.columns.back()));
  }
}

void createIndex(const StatementContext& scene, const CreateIndex& statement) {
  Table table = changeable(scene, statement.table);
  Definition(scene, table)
      .addIndex(statement.name, statement.columns, (statement.unique ? uniqueIndex : 0) | (statement.clustered ? clusteredIndex : 0));
}

void makeIndex(Catalog& catalog, const Table& table, const Index& index) {
  const std::string schema = schemaOf(table.database);
  try {
    catalog.sqlite().run("CREATE " + std::string(index.status & uniqueIndex ? "UNIQUE " : "") + "INDEX " + schema + "." +
                         quoteIdentifier(table.indexName(index.name)) + " ON " + table.sqlName().substr(schema.size() + 1) + "(" +
                         listOf(index.columns) + ")");
  } catch (const SqliteFailure& failure) {
    if (failure.code != SQLITE_CONSTRAINT_UNIQUE) throw;
    throw ServerError(index.isConstraint() ? 2627 : 2601, {index.name, table.name});
  }
}

void dropTable(const StatementContext& scene, const ObjectName& name) {
  const Table* found = scene.catalog.table(name.database.empty() ? scene.surroundings.database : name.database, name.owner, name.name);
  if (!found) throw ServerError(3701, {name.name});
  const Table table = changeable(scene, name);
  Sqlite& sqlite = scene.catalog.sqlite();
  const std::string schema = schemaOf(table.database);
  if (sqlite.query("SELECT 1 FROM " + schema + ".sysreferences WHERE rkeyid = ?1 AND fkeyid <> ?1", {table.id}).step())
    throw ServerError(3726, {table.name});

  std::vector<int> constraints;
  std::vector<std::string> triggers;  // on the tables that it refers to
  {
    PreparedStatement constraint = sqlite.query("SELECT constid FROM " + schema + ".sysconstraints WHERE id = ?", {table.id});
    while (constraint.step()) constraints.push_back(int(constraint.integer(0)));
    for (const int id : constraints) {
      PreparedStatement trigger =
          sqlite.query("SELECT name FROM " + schema + ".sqlite_schema WHERE type = 'trigger' AND name LIKE ?", {std::to_string(id) + ".%"});
      while (trigger.step()) triggers.push_back(trigger.text(0));
    }
  }
  for (const std::string& trigger : triggers) sqlite.run("DROP TRIGGER " + schema + "." + quoteIdentifier(trigger));
  for (const int id : constraints) scene.catalog.removeObject(table.database, id);
  scene.catalog.removeObject(table.database, table.id);
  sqlite.run("DROP TABLE " + table.sqlName());
}

void dropIndex(const StatementContext& scene, const ObjectName& name) {
  const Table table = changeable(scene, {name.database, "", name.owner});
  const auto index =
      std::find_if(table.indexes.begin(), table.indexes.end(), [&](const Index& each) { return sameName(each.name, name.name); });
  if (index == table.indexes.end() || index->isConstraint()) throw ServerError(3701, {name.owner + "." + name.name});
  Sqlite& sqlite = scene.catalog.sqlite();
  const std::string schema = schemaOf(table.database);
  sqlite.run("DROP INDEX " + schema + "." + quoteIdentifier(table.indexName(index->name)));
  sqlite.run("DELETE FROM " + schema + ".sysindexes WHERE id = ? AND indid = ?", {table.id, index->number});
  if (index->number == 1) sqlite.run("INSERT INTO " + schema + ".sysindexes VALUES (?,0,?,0,0)", {table.id, table.name});
}

void checkReferences(Catalog& catalog, const std::string& database, const std::vector<Orphan>& orphans) {
  const std::string schema = schemaOf(database);
  for (const Orphan& orphan : orphans) {
    PreparedStatement reference =
        catalog.sqlite().query("SELECT * FROM " + schema + ".sysreferences WHERE constid = ?", {orphan.constraint});
    if (!reference.step()) continue;
    const Table* child = catalog.table(database, "", catalog.objectName(database, int(reference.integer(1))));
    const Table* parent = catalog.table(database, "", catalog.objectName(database, int(reference.integer(2))));
    std::vector<std::string> columns, keys, values;
    for (std::size_t i = 0; i < orphan.key.size(); i++) {
      columns.push_back(child->columns[reference.integer(int(4 + i)) - 1].name);
      keys.push_back(parent->columns[reference.integer(int(20 + i)) - 1].name);
      values.push_back("?" + std::to_string(i + 1));
    }
    PreparedStatement lost =
        catalog.sqlite().compile("SELECT 1 FROM " + child->sqlName() + " WHERE " + sameKey(columns, "", values) +
                                 " AND NOT EXISTS (SELECT 1 FROM " + parent->sqlName() + " WHERE " + sameKey(keys, "", values) + ")");
    for (std::size_t i = 0; i < orphan.key.size(); i++) lost.bind(int(i) + 1, orphan.key[i]);
    if (lost.step()) throw ServerError(547, {catalog.objectName(database, orphan.constraint)});
  }
}

}  // namespace platform::sqlserver
