// Rows of a database as those of a Vantile.
#include <stdlib.h>

#include "bench/bench.h"
#include "vantile/rows/database/retrieve.h"
#include "vantile/rows/testing/fixtures.h"

namespace {

constexpr long allRows = 1000000;
constexpr const char* statement = "select id, name, city, kind, stock, price, weight, factor, made, changed from products";

class Products {  // a folder with one table of a million rows
 public:
  const std::string folder = [] {
    std::string name = (std::filesystem::temp_directory_path() / "vantile-bench-XXXXXX").string();
    return std::string(mkdtemp(name.data()));
  }();
  vm::Transaction database{{.dbms = "MSS", .serverName = folder, .database = "bench", .dbParm = "secure=1"}};

  Products() {
    vm::Transaction server({.dbms = "MSS", .serverName = folder, .dbParm = "secure=1"});
    const bool isMade =
        server.connect() && server.run("create database bench") && database.connect() &&
        database.run(
            "create table d (n int not null)"
            "insert d values (0) insert d values (1) insert d values (2) insert d values (3) insert d values (4)"
            "insert d values (5) insert d values (6) insert d values (7) insert d values (8) insert d values (9)"
            "create table products (id int not null primary key, name varchar(40) not null, city varchar(40) null, kind char(1) not null, "
            "stock int null, price money not null, weight decimal(10,3) not null, factor float not null, made datetime not null, "
            "changed datetime null)"
            "insert products select a.n + 10 * b.n + 100 * c.n + 1000 * e.n + 10000 * f.n + 100000 * g.n, "
            "'A product with the name ' + str(a.n + 10 * b.n), 'Salzburg', 'p', case when a.n = 0 then null else b.n end, "
            "a.n * 1.25, b.n * 0.125, c.n / 7e0, dateadd(day, a.n + 10 * b.n + 100 * c.n, '2024-01-01'), null "
            "from d a, d b, d c, d e, d f, d g") &&
        database.commit();
    if (!isMade) abort();
  }
  ~Products() {
    database.disconnect();
    std::error_code ignored;
    std::filesystem::remove_all(folder, ignored);
  }
};

vm::Transaction& database() {
  static Products products;
  return products.database;
}

void retrieveOurs(benchmark::State& state) {
  const auto vantile = vn::makeVantile(
      std::string(
          "release 8; table(column=(type=long dbname=\"id\") column=(type=char(40) dbname=\"name\") column=(type=char(40) dbname=\"city\") "
          "column=(type=char(1) dbname=\"kind\") column=(type=long dbname=\"stock\") column=(type=decimal(4) dbname=\"price\") "
          "column=(type=decimal(3) dbname=\"weight\") column=(type=number dbname=\"factor\") column=(type=datetime dbname=\"made\") "
          "column=(type=datetime dbname=\"changed\") retrieve=\"") +
      statement + "\")");
  vn::connectionOf(*vantile).ownerTransaction = &database();
  for (auto _ : state)
    if (vn::retrievalOf(*vantile).start({}, false) != allRows) state.SkipWithError("wrong rows");
}

void fetchOnly(benchmark::State& state) {
  for (auto _ : state) {
    long rows = 0;
    if (database().prepare(statement) && database().execute())
      while (database().fetch()) rows++;
    if (rows != allRows) state.SkipWithError("wrong rows");
  }
}

const Compare retrieving({"retrieve a million rows", "a bare fetch loop", 2, retrieveOurs, fetchOnly});

}  // namespace
