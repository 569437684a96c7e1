// Fetching rows from a database.
#include <sqlite3.h>
#include <stdlib.h>

#include "bench/bench.h"
#include "hostapi/database/transaction.h"

namespace {

constexpr long allRows = 1000000;

class Server {  // a folder with one table of a million rows
 public:
  const std::string folder = [] {
    std::string name = (std::filesystem::temp_directory_path() / "vantile-bench-XXXXXX").string();
    return std::string(mkdtemp(name.data()));
  }();

  Server() {
    vm::Transaction server(settings(""));
    if (!server.connect() || !server.run("create database bench")) abort();
    vm::Transaction database(settings("bench"));
    const bool isMade =
        database.connect() &&
        database.run(
            "create table d (n int not null)"
            "insert d values (0) insert d values (1) insert d values (2) insert d values (3) insert d values (4)"
            "insert d values (5) insert d values (6) insert d values (7) insert d values (8) insert d values (9)"
            "create table t (id int not null primary key, name varchar(40) not null, city varchar(40) null, kind char(1) not null, "
            "stock int null, price money not null, weight decimal(10,3) not null, factor float not null, made datetime not null, "
            "changed datetime null)") &&
        database.run(
            "insert t select a.n + 10 * b.n + 100 * c.n + 1000 * e.n + 10000 * f.n + 100000 * g.n, "
            "'A product with the name ' + str(a.n + 10 * b.n), 'Salzburg', 'p', case when a.n = 0 then null else b.n end, "
            "a.n * 1.25, b.n * 0.125, c.n / 7e0, dateadd(day, a.n + 10 * b.n + 100 * c.n, '2024-01-01'), null "
            "from d a, d b, d c, d e, d f, d g") &&
        database.commit();
    if (!isMade) abort();
  }
  ~Server() {
    std::error_code ignored;
    std::filesystem::remove_all(folder, ignored);
  }
  vm::Transaction::Settings settings(const char* database) const {
    return {.dbms = "MSS", .serverName = folder, .database = database, .dbParm = "secure=1"};
  }
};

const Server& server() {
  static const Server made;
  return made;
}

void fetchOurs(benchmark::State& state) {
  vm::Transaction database(server().settings("bench"));
  database.connect();
  for (auto _ : state) {
    long rows = 0;
    database.prepare("select * from t");
    if (database.execute()) {
      while (database.fetch()) rows++;
    }
    if (rows != allRows) state.SkipWithError("wrong rows");
  }
}

void fetchTheirs(benchmark::State& state) {
  sqlite3* database = nullptr;
  sqlite3_open((server().folder + "/bench.db").c_str(), &database);
  sqlite3_stmt* select = nullptr;
  sqlite3_prepare_v2(database, "select * from t", -1, &select, nullptr);
  for (auto _ : state) {
    long rows = 0;
    std::string text;
    for (; sqlite3_step(select) == SQLITE_ROW; rows++) {
      for (int column = 0; column < 10; column++) {
        const int type = sqlite3_column_type(select, column);
        if (type == SQLITE_INTEGER) benchmark::DoNotOptimize(sqlite3_column_int64(select, column));
        if (type == SQLITE_FLOAT) benchmark::DoNotOptimize(sqlite3_column_double(select, column));
        if (type == SQLITE_TEXT) text = reinterpret_cast<const char*>(sqlite3_column_text(select, column));
      }
    }
    sqlite3_reset(select);
    if (rows != allRows) state.SkipWithError("wrong rows");
  }
  sqlite3_finalize(select);
  sqlite3_close(database);
}

const Compare fetching({"fetch a million rows", "a bare SQLite loop", 2, fetchOurs, fetchTheirs});

}  // namespace
