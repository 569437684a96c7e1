// Tests the outer joins of the WHERE clause, alone and through views, against SQLite's own LEFT JOIN.
#include <gtest/gtest.h>
#include <sqlite3.h>

#include <cstddef>
#include <memory>
#include <string>
#include <utility>
#include <vector>

#include "platform/sqlserver/testing/testclient.h"
#include "platform/sqlserver/values/strings.h"
#include "platform/testing/seededruns.h"

namespace platform::sqlserver {
namespace {

TEST(OldOuterJoins, ExamplesAndRefusals) {
  TestClient client;
  client.run("create table a (k int) create table b (k int, z int) insert a values (1) insert a values (2)");
  client.run("insert b values (1, 5) insert b values (2, 50)");
  client.expect({
      {"select a.k, b.z from a, b where a.k *= b.k and b.z > 9 order by 1", "1|null, 2|50"},
      {"select * from b, a where (z > 9 and (b.k =* a.k)) and a.k = 1", "null|null|1"},
      {"select count(*) from a, b where a.k *= b.k and exists (select * from a x where x.k * 5 = z)", "2"},
      {"select 1 from a, b where a.k *= b.k or z = 1", "!301"},
      {"select 1 from a, b where a.k *= b.k and b.k *= a.k", "!301"},
      {"select 1 from a, b join a c on c.k = b.k where a.k *= b.k", "!301"},
      {"select 1 from a where k *= 1", "!301"},
      {"select 1 from a where exists (select * from b where a.k *= b.k)", "!301"},
      {"delete a where k *= k", "!301"},
  });
}

using PlainSqlite = std::unique_ptr<sqlite3, decltype(&sqlite3_close)>;

// Returns the rows in the notation of TestClient.
std::string runInSqlite(sqlite3* database, const std::string& sql) {
  std::vector<std::string> rows;
  const auto addRow = [](void* target, int count, char** values, char** /*names*/) {
    std::vector<std::string> row;
    for (int i = 0; i < count; i++) row.push_back(values[i] ? values[i] : "null");
    static_cast<std::vector<std::string>*>(target)->push_back(join("|", row));
    return 0;
  };
  EXPECT_EQ(sqlite3_exec(database, sql.c_str(), addRow, &rows, nullptr), SQLITE_OK) << sql;
  return join(", ", rows);
}

// The same join in both notations. Table t0 is preserved, and each further table is joined to an earlier one.
class RandomJoin {
 public:
  static constexpr int tableCount = 4;
  static constexpr int maxValue = 3;

  explicit RandomJoin(RandomSource& random) : random_(random) {
    addTable(0);
    const int count = random.between(2, tableCount);
    for (int table = 1; table < count; table++) addOuterJoin(table);
    if (random.oneIn(2)) {
      filter_ = randomCondition(0, 0);
      oldTerms_.push_back(filter_);
    }
    shuffle(oldTables_);
    shuffle(oldTerms_);
  }

  std::string oldQuery() const { return selectList() + " from " + join(", ", oldTables_) + " where " + join(" and ", oldTerms_); }
  std::string leftJoinQuery() const { return selectList() + " from t0" + leftJoins_ + " where " + filter_; }
  std::string orderByAll() const { return " order by " + join(", ", names_); }

 private:
  static std::string tableName(int table) { return "t" + std::to_string(table); }
  std::string selectList() const { return "select " + join(", ", items_); }
  std::string randomColumn(int table) { return tableName(table) + (random_.oneIn(2) ? ".x" : ".y"); }

  void addTable(int table) {
    oldTables_.push_back(tableName(table));
    for (const std::string column : {"x", "y"}) {
      names_.push_back(column + std::to_string(table));
      items_.push_back(tableName(table) + "." + column + " " + names_.back());
    }
  }

  std::string randomCondition(int table, int otherTable) {
    const std::string column = randomColumn(table);
    const std::string other = randomColumn(otherTable);
    const std::string number = std::to_string(random_.between(0, maxValue));
    const std::string conditions[] = {column + " > " + number, column + " is null", column + " <> " + other,
                                      "(" + column + " = " + number + " or " + other + " is null)"};
    return random_.pick(conditions);
  }

  void addOuterJoin(int table) {
    addTable(table);
    const int preservedTable = random_.between(0, table - 1);
    const std::string preserved = randomColumn(preservedTable);
    const std::string inner = randomColumn(table);
    oldTerms_.push_back(random_.oneIn(2) ? preserved + " *= " + inner : inner + " =* " + preserved);
    leftJoins_ += " left join " + tableName(table) + " on " + preserved + " = " + inner;

    while (random_.oneIn(2)) {
      oldTerms_.push_back(randomCondition(table, preservedTable));
      leftJoins_ += " and " + oldTerms_.back();
    }
  }

  void shuffle(std::vector<std::string>& texts) {
    for (std::size_t i = 1; i < texts.size(); i++) std::swap(texts[i], texts[random_.below(i + 1)]);
  }

  RandomSource& random_;
  std::vector<std::string> names_;
  std::vector<std::string> items_;
  std::vector<std::string> oldTables_;
  std::vector<std::string> oldTerms_;
  std::string leftJoins_;
  std::string filter_ = "1 = 1";
};

// Statements that both servers understand.
std::vector<std::string> randomTableStatements(RandomSource& random) {
  const auto value = [&] { return random.oneIn(5) ? "null" : std::to_string(random.between(0, RandomJoin::maxValue)); };

  std::vector<std::string> statements;
  for (int table = 0; table < RandomJoin::tableCount; table++) {
    const std::string name = "t" + std::to_string(table);
    statements.push_back("create table " + name + " (x int null, y int null)");
    for (int rows = random.between(0, 5); rows > 0; rows--) {
      const std::string x = value();
      statements.push_back("insert into " + name + " values (" + x + ", " + value() + ")");
    }
  }
  return statements;
}

void compareJoin(RandomSource& random, TestClient& client, sqlite3* reference) {
  const RandomJoin query(random);
  EXPECT_EQ(client.run(query.oldQuery() + query.orderByAll()), runInSqlite(reference, query.leftJoinQuery() + query.orderByAll()))
      << query.oldQuery();

  // A condition on a view applies after its join, and the view can be an inner table itself.
  client.run("create view v as " + query.oldQuery());
  runInSqlite(reference, "create view v as " + query.leftJoinQuery());
  const std::string filtered = "select * from v where x1 is null or y1 > 1" + query.orderByAll();
  EXPECT_EQ(client.run(filtered), runInSqlite(reference, filtered)) << query.oldQuery();
  EXPECT_EQ(client.run("select x, count(x1) from v, t3 where x *= x0 and y1 < 3 group by x order by x"),
            runInSqlite(reference, "select x, count(x1) from t3 left join v on x = x0 and y1 < 3 group by x order by x"))
      << query.oldQuery();

  client.run("drop view v");
  runInSqlite(reference, "drop view v");
}

TEST(OldOuterJoins, RandomJoinsAndViewsMatchLeftJoins) {
  constexpr int joinsPerRun = 10;
  TestClient client;
  forEachSeed(30, [&](RandomSource& random) {
    sqlite3* opened = nullptr;
    sqlite3_open(":memory:", &opened);
    const PlainSqlite reference(opened, sqlite3_close);

    client.run("begin tran");
    for (const std::string& statement : randomTableStatements(random)) {
      client.run(statement);
      runInSqlite(reference.get(), statement);
    }
    for (int i = 0; i < joinsPerRun; i++) compareJoin(random, client, reference.get());
    client.run("rollback tran");
  });
}

}  // namespace
}  // namespace platform::sqlserver
