#pragma once
// The system tables of a database, and what they say about tables, columns and names.

#include <functional>
#include <map>
#include <optional>
#include <string>
#include <vector>

#include "platform/sqlserver/storage/sqlite.h"
#include "platform/sqlserver/values/types.h"

namespace platform::sqlserver {

struct TableColumn {
  std::string name;
  Type type;
  bool identity = false;
  std::string defaultText{};  // as it was written, in parentheses
};
enum IndexStatus { uniqueIndex = 2, clusteredIndex = 16, primaryKey = 2048, uniqueConstraint = 4096 };
struct Index {
  int number = 0, status = 0;
  std::string name{};
  std::vector<std::string> columns{};
  bool isConstraint() const { return (status & (primaryKey | uniqueConstraint)) != 0; }
};
struct Table {
  std::string database, owner, name;
  int id = 0;
  bool system = false;
  std::vector<TableColumn> columns{};
  std::vector<Index> indexes{};

  const TableColumn* column(std::string_view wanted) const;
  const TableColumn* identity() const;
  const TableColumn* timestamp() const;
  std::string sqlName() const;                          // "_sales"."part"
  std::string indexName(std::string_view index) const;  // "7.part_pk", not quoted
};
std::string schemaOf(std::string_view database);  // "_sales"

class Catalog {  // of one session
 public:
  Catalog(Sqlite& sqlite, std::function<void(std::string_view database)> attach) : sqlite_(sqlite), attach_(std::move(attach)) {}

  Sqlite& sqlite() { return sqlite_; }
  // Null: there is none. Stays good until the next `refresh` or `forget`; throws 911 for an unknown database.
  const Table* table(std::string_view database, std::string_view owner, std::string_view name);
  void refresh();  // before a statement: forgets what another session has changed
  void forget();   // after a rollback
  void forget(const std::string& database);

  std::optional<int> objectId(std::string_view database, std::string_view owner, std::string_view name);
  std::string objectName(std::string_view database, int id);  // empty: none

  // Changes, always inside a transaction that writes to the database.
  int addObject(const std::string& database, const std::string& name, char type);  // throws 2714
  void addColumn(const Table& table, const TableColumn& column, int number, int defaultId);
  void addText(const std::string& database, int id, const std::string& text);
  void removeObject(const std::string& database, int id);

  // Identity values and timestamps: counted in memory while a statement runs, kept with what it has changed.
  void addIdentity(const Table& table, std::int64_t seed, std::int64_t step);
  std::int64_t nextIdentity(const std::string& database, int table);
  void identityGiven(const std::string& database, int table, std::int64_t value);
  std::int64_t nextTimestamp(const std::string& database);
  void saveCounters();

 private:
  struct Counter {
    std::int64_t value = 0, step = 1;
  };
  struct Database {
    bool isChecked = false;  // since the last refresh
    std::int64_t version = -1;
    std::map<std::string, std::optional<Table>> tables{};
  };
  Database& upToDate(const std::string& name);
  std::optional<Table> read(const std::string& database, std::string_view owner, std::string_view name);
  Counter& counter(const std::string& database, int id);

  Sqlite& sqlite_;
  std::function<void(std::string_view)> attach_;
  std::map<std::string, Database, std::less<>> databases_;
  std::map<std::pair<std::string, int>, Counter> counters_;
};

// Makes the system tables in an empty file. `main` is the file; master has some more of them.
void createSystemTables(Sqlite& file, bool master);

}  // namespace platform::sqlserver
