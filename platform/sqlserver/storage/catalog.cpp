#include "platform/sqlserver/storage/catalog.h"

#include <algorithm>
#include <utility>
#include <variant>
#include <vector>

#include "platform/sqlserver/errors.h"
#include "platform/sqlserver/syntax/parse.h"
#include "platform/sqlserver/values/dates.h"
#include "platform/sqlserver/values/decimal.h"
#include "platform/sqlserver/values/names.h"
#include "platform/sqlserver/values/strings.h"

namespace platform::sqlserver {
namespace {

// A table that holds rows about objects, and its column with the object's id.
struct ObjectReference {
  const char* table;
  const char* idColumn;
};
constexpr ObjectReference objectReferences[] = {{"sysobjects", "id"},         {"syscomments", "id"}, {"syscolumns", "id"},
                                                {"sysindexes", "id"},         {"sysprotects", "id"}, {"sysconstraints", "constid"},
                                                {"sysreferences", "constid"}, {counterTable, "id"}};

// The columns of the statement that queryObject returns.
enum ObjectField { objectIdField, objectOwnerField, objectNameField, objectTypeField };

PreparedStatement queryObject(Sqlite& sqlite, std::string_view database, std::string_view owner, std::string_view name) {
  const std::string schema = quotedSchema(database);
  return sqlite.query("SELECT o.id, u.name, o.name, o.type FROM " + schema + ".sysobjects o JOIN " + schema +
                          ".sysusers u ON u.uid = o.uid WHERE o.name = ?1 AND u.name = ?2",
                      {std::string(name), std::string(owner.empty() ? databaseOwner : owner)});
}

TypeKind kindOfUserType(std::int64_t userType) {
  for (const TypeInfo& type : allTypes()) {
    if (type.userType == userType) return type.kind;
  }
  throw damagedCatalog("syscolumns");
}

std::vector<TableColumn> loadColumns(Sqlite& sqlite, const Table& table) {
  enum Field { name, userType, length, precision, scale, status, defaultText };
  const std::string schema = quotedSchema(table.database);
  PreparedStatement row = sqlite.query("SELECT name, usertype, length, prec, scale, status, (SELECT group_concat(text, '') FROM " + schema +
                                           ".syscomments WHERE id = cdefault) FROM " + schema + ".syscolumns WHERE id = ? ORDER BY colid",
                                       {table.id});

  std::vector<TableColumn> columns;
  while (row.step()) {
    Type type = typeOf(kindOfUserType(row.integer(userType))).withNullable((row.integer(status) & nullableColumnStatus) != 0);
    if (!type.isLargeObject()) type.length = int(row.integer(length));
    if (type.isDecimal()) {
      type.precision = int(row.integer(precision));
      type.scale = int(row.integer(scale));
      if (type.precision < 1 || type.precision > maxPrecision || type.scale < 0 || type.scale > type.precision)
        throw damagedCatalog("syscolumns");
    }

    const bool isIdentity = (row.integer(status) & identityColumnStatus) != 0;
    columns.push_back({row.text(name), type, isIdentity, row.text(defaultText)});
  }
  if (columns.empty()) throw damagedCatalog("syscolumns");
  return columns;
}

// The system tables do not list the columns of an index, so SQLite is asked for them.
std::vector<Index> loadIndexes(Sqlite& sqlite, const Table& table) {
  PreparedStatement row = sqlite.query(
      "SELECT indid, status, name FROM " + quotedSchema(table.database) + ".sysindexes WHERE id = ? AND indid <> ? ORDER BY indid",
      {table.id, Index::heapNumber});

  std::vector<Index> indexes;
  while (row.step()) {
    Index index{.number = int(row.integer(0)), .status = int(row.integer(1)), .name = row.text(2)};
    PreparedStatement key =
        sqlite.query("SELECT name FROM pragma_index_info(?, ?)", {table.storedIndexName(index), schemaName(table.database)});
    while (key.step()) index.columns.push_back(key.text(0));
    indexes.push_back(std::move(index));
  }
  return indexes;
}

// Parses the stored text of a view or procedure.
template <typename Definition>
Definition loadDefinition(Sqlite& sqlite, const std::string& database, int id) {
  PreparedStatement piece = sqlite.query("SELECT text FROM " + quotedSchema(database) + ".syscomments WHERE id = ? ORDER BY colid", {id});
  std::string text;
  while (piece.step()) text += piece.text(0);

  Program batch = parseBatch(text);
  auto* definition = batch.statements.empty() ? nullptr : std::get_if<Definition>(&batch.statements.front());
  if (!definition) throw damagedCatalog("syscomments");
  return std::move(*definition);
}

std::optional<Table> loadTable(Sqlite& sqlite, const std::string& database, std::string_view owner, std::string_view name) {
  PreparedStatement object = queryObject(sqlite, database, owner, name);
  while (object.step()) {
    const auto type = ObjectType(object.text(objectTypeField)[0]);
    if (type != ObjectType::userTable && type != ObjectType::systemTable && type != ObjectType::view) continue;

    Table table{.database = database,
                .owner = object.text(objectOwnerField),
                .name = object.text(objectNameField),
                .id = int(object.integer(objectIdField)),
                .isSystemTable = type == ObjectType::systemTable};
    table.columns = loadColumns(sqlite, table);
    table.indexes = loadIndexes(sqlite, table);
    if (type == ObjectType::view)
      table.viewDefinition = std::make_shared<CreateView>(loadDefinition<CreateView>(sqlite, database, table.id));
    return table;
  }
  return std::nullopt;
}

// SQLite's own schema version does not notice changes that touch only the system tables, such as a new default. The user version is a
// number in the file's header that is committed and rolled back with the statement that sets it.
std::int64_t catalogVersion(Sqlite& sqlite, const std::string& database) {
  PreparedStatement pragma = sqlite.query("PRAGMA " + quotedSchema(database) + ".user_version");
  return pragma.step() ? pragma.integer(0) : 0;
}

}  // namespace

Catalog::Catalog(Sqlite& sqlite, AttachDatabase attach) : sqlite_(sqlite), attach_(std::move(attach)) {}

const Table* Catalog::findTable(std::string_view database, std::string_view owner, std::string_view name) {
  attach_(database);
  const std::string databaseName = lowerCase(database);
  auto& tables = validatedCacheOf(databaseName).tables;

  const std::string key = lowerCase(owner) + "." + lowerCase(name);
  auto entry = tables.find(key);
  if (entry == tables.end()) entry = tables.emplace(key, loadTable(sqlite_, databaseName, owner, name)).first;
  return entry->second ? &*entry->second : nullptr;
}

const Table* Catalog::findTable(std::string_view database, int id) {
  attach_(database);
  const std::string schema = quotedSchema(database);
  PreparedStatement object = sqlite_.query(
      "SELECT u.name, o.name FROM " + schema + ".sysobjects o JOIN " + schema + ".sysusers u USING (uid) WHERE o.id = ?", {id});
  return object.step() ? findTable(database, object.text(0), object.text(1)) : nullptr;
}

std::optional<CatalogObject> Catalog::findObject(std::string_view database, std::string_view owner, std::string_view name) {
  attach_(database);
  PreparedStatement object = queryObject(sqlite_, database, owner, name);
  if (!object.step()) return std::nullopt;
  return CatalogObject{.database = lowerCase(database),
                       .owner = object.text(objectOwnerField),
                       .name = object.text(objectNameField),
                       .id = int(object.integer(objectIdField)),
                       .type = ObjectType(object.text(objectTypeField)[0])};
}

std::shared_ptr<const Procedure> Catalog::findProcedure(std::string_view database, std::string_view owner, std::string_view name) {
  attach_(database);
  const std::string databaseName = lowerCase(database);
  auto& procedures = validatedCacheOf(databaseName).procedures;

  const std::string key = lowerCase(owner) + "." + lowerCase(name);
  if (const auto cached = procedures.find(key); cached != procedures.end()) return cached->second;

  const std::optional<CatalogObject> object = findObject(database, owner, name);
  if (!object || object->type != ObjectType::procedure) return nullptr;
  Procedure procedure{*object, loadDefinition<CreateProcedure>(sqlite_, databaseName, object->id)};
  return procedures[key] = std::make_shared<const Procedure>(std::move(procedure));
}

std::optional<int> Catalog::findObjectId(std::string_view database, std::string_view owner, std::string_view name) {
  const std::optional<CatalogObject> object = findObject(database, owner, name);
  return object ? std::optional(object->id) : std::nullopt;
}

std::string Catalog::ownerMeantBy(std::string_view database, const ObjectName& name, const std::string& user) {
  if (!name.owner.empty()) return name.owner;
  return user != databaseOwner && findObject(database, user, name.name) ? user : databaseOwner;
}

std::string Catalog::objectName(std::string_view database, int id) {
  attach_(database);
  PreparedStatement object = sqlite_.query("SELECT name FROM " + quotedSchema(database) + ".sysobjects WHERE id = ?", {id});
  return object.step() ? object.text(0) : std::string();
}

// A database is validated only when the statement uses it. Inside a transaction, even reading the version would pin the snapshot of a
// database that the transaction has not yet touched.
void Catalog::revalidateCache() {
  for (auto& [name, database] : cache_) database.isValidated = false;
}

Catalog::CachedDatabase& Catalog::validatedCacheOf(const std::string& database) {
  CachedDatabase& cached = cache_[database];
  if (cached.isValidated) return cached;

  const std::int64_t version = catalogVersion(sqlite_, database);
  if (version != cached.version) cached = {};
  cached.version = version;
  cached.isValidated = true;
  return cached;
}

void Catalog::clearCache() {
  cache_.clear();
  counters_.clear();
}

void Catalog::clearCacheOf(const std::string& database) { cache_.erase(database); }

void Catalog::markChanged(const std::string& database) {
  sqlite_.run("PRAGMA " + quotedSchema(database) + ".user_version = " + std::to_string(catalogVersion(sqlite_, database) + 1));
}

int Catalog::addObject(const std::string& database, const std::string& owner, const std::string& name, ObjectType type) {
  if (findObjectId(database, owner, name)) throw ServerError(ErrorCode::duplicateObjectName, {name});

  PreparedStatement user = sqlite_.query("SELECT uid FROM " + quotedSchema(database) + ".sysusers WHERE name = ?", {owner});
  if (!user.step()) throw ServerError(ErrorCode::unknownUser, {owner});

  markChanged(database);
  const int id = int(counter(database, objectCounterId).next());
  sqlite_.run("INSERT INTO " + quotedSchema(database) + ".sysobjects VALUES (?,?,?,?,?)",
              {id, name, user.integer(0), std::string{char(type)}, currentTicks()});
  return id;
}

// The text is split into pieces that fit a varchar, never inside a character.
void Catalog::addSourceText(const std::string& database, int id, std::string_view text) {
  for (int number = 1; !text.empty(); number++) {
    const std::string piece(truncateUtf8(text, maxStringLength));
    sqlite_.run("INSERT INTO " + quotedSchema(database) + ".syscomments VALUES (?,1,?,?)", {id, number, piece});
    text.remove_prefix(piece.size());
  }
}

void Catalog::removeObject(const std::string& database, int id) {
  markChanged(database);
  for (const auto& [table, idColumn] : objectReferences) {
    sqlite_.run("DELETE FROM " + quotedSchema(database) + "." + table + " WHERE " + idColumn + " = ?", {id});
  }
}

Catalog::Counter& Catalog::counter(const std::string& database, int id) {
  const auto [entry, isNew] = counters_.try_emplace({database, id});
  if (isNew) {
    PreparedStatement stored =
        sqlite_.query("SELECT value, step FROM " + quotedSchema(database) + "." + counterTable + " WHERE id = ?", {id});
    if (stored.step()) entry->second = {.lastValue = stored.integer(0), .step = stored.integer(1)};
  }
  return entry->second;
}

void Catalog::startIdentity(const Table& table, std::int64_t seed, std::int64_t step) {
  counters_[{table.database, table.id}] = {.lastValue = seed - step, .step = step};
}

std::int64_t Catalog::nextIdentity(const std::string& database, int tableId) { return counter(database, tableId).next(); }
std::int64_t Catalog::nextTimestamp(const std::string& database) { return counter(database, timestampCounterId).next(); }

int Catalog::nextLoginId() { return administratorLoginId + int(counter(masterDatabase, loginCounterId).next()); }

void Catalog::advanceIdentityTo(const std::string& database, int tableId, std::int64_t value) {
  Counter& identity = counter(database, tableId);
  identity.lastValue = identity.step > 0 ? std::max(identity.lastValue, value) : std::min(identity.lastValue, value);
}

void Catalog::saveCounters() {
  for (const auto& [key, changed] : counters_) {
    sqlite_.run("REPLACE INTO " + quotedSchema(key.database) + "." + counterTable + " VALUES (?,?,?)",
                {key.id, changed.lastValue, changed.step});
  }
  counters_.clear();
}

}  // namespace platform::sqlserver
