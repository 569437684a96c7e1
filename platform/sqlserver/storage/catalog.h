#pragma once
// A session's access to the system tables of its databases: it looks up tables and objects by name, caches the descriptions of tables,
// records new objects, and hands out identity values and timestamps.

#include <cstdint>
#include <functional>
#include <map>
#include <memory>
#include <optional>
#include <string>
#include <string_view>

#include "platform/sqlserver/storage/sqlite.h"
#include "platform/sqlserver/storage/systemtables.h"
#include "platform/sqlserver/storage/table.h"
#include "platform/sqlserver/syntax/ast.h"

namespace platform::sqlserver {

// A row of sysobjects.
struct CatalogObject {
  std::string database;  // in lower case
  std::string owner;
  std::string name;
  int id;
  ObjectType type;
};

struct Procedure {
  CatalogObject object;
  CreateProcedure definition;
};

class Catalog {
 public:
  // The catalog calls this before it reads a database. It attaches the database to SQLite, or throws if there is no such database.
  using AttachDatabase = std::function<void(std::string_view database)>;

  Catalog(Sqlite& sqlite, AttachDatabase attach);

  Sqlite& sqlite() { return sqlite_; }
  void attach(std::string_view database) { attach_(database); }

  // Returns null if there is no such table. An empty `owner` means dbo. The pointer is valid until the cache is next
  // revalidated or cleared.
  const Table* findTable(std::string_view database, std::string_view owner, std::string_view name);

  const Table* findTable(std::string_view database, int id);

  std::optional<CatalogObject> findObject(std::string_view database, std::string_view owner, std::string_view name);

  // Returns null if there is no such procedure. Its text is parsed when it is first asked for.
  std::shared_ptr<const Procedure> findProcedure(std::string_view database, std::string_view owner, std::string_view name);

  std::optional<int> findObjectId(std::string_view database, std::string_view owner, std::string_view name);

  // The owner that `name` gives. If it gives none, this is `user` if that user has such an object, and else dbo.
  std::string ownerMeantBy(std::string_view database, const ObjectName& name, const std::string& user);

  // Returns an empty string if there is no such object.
  std::string objectName(std::string_view database, int id);

  // Call this before each statement, so that it sees the tables that were created or changed since the last one.
  void revalidateCache();

  // Call this after a rollback. It also drops the counters that are not yet saved.
  void clearCache();

  // Call this after detaching a database.
  void clearCacheOf(const std::string& database);

  // The functions below must run inside Session::write. They take the database's name in lower case.

  // Makes every session reload its cache of the database before its next statement. Whoever changes a system table must call this;
  // `addObject` and `removeObject` do so themselves.
  void markChanged(const std::string& database);

  // Adds a row to sysobjects and returns its id. Throws a ServerError if `owner` has an object of that name.
  int addObject(const std::string& database, const std::string& owner, const std::string& name, ObjectType type);

  // Stores the source text of an object in syscomments.
  void addSourceText(const std::string& database, int id, std::string_view text);

  // Deletes the object's rows from all system tables.
  void removeObject(const std::string& database, int id);

  // Identity values and timestamps are counted in memory while a statement runs. `saveCounters` writes them at its end.
  void startIdentity(const Table& table, std::int64_t seed, std::int64_t step);
  std::int64_t nextIdentity(const std::string& database, int tableId);
  std::int64_t nextTimestamp(const std::string& database);
  void saveCounters();

  // No id is handed out twice, so that a connection of a dropped login never gets the rights of a new one.
  int nextLoginId();

  // Makes sure that later identity values lie beyond `value`, which a statement has inserted explicitly.
  void advanceIdentityTo(const std::string& database, int tableId, std::int64_t value);

 private:
  struct CachedDatabase {
    bool isValidated = false;
    std::int64_t version = -1;

    // The key is "owner.name" in lower case. Tables that do not exist are cached too.
    std::map<std::string, std::optional<Table>> tables{};
    std::map<std::string, std::shared_ptr<const Procedure>> procedures{};
  };

  struct CounterKey {
    std::string database;
    int id;

    auto operator<=>(const CounterKey&) const = default;
  };

  struct Counter {
    std::int64_t lastValue = 0;
    std::int64_t step = 1;

    std::int64_t next() { return lastValue += step; }
  };

  CachedDatabase& validatedCacheOf(const std::string& database);
  Counter& counter(const std::string& database, int id);

  Sqlite& sqlite_;
  AttachDatabase attach_;
  std::map<std::string, CachedDatabase> cache_;
  std::map<CounterKey, Counter> counters_;
};

}  // namespace platform::sqlserver
