// Reading a million rows from the database: through the driver, and into a Vantile.
#include <string>

#include "bench/bench.h"
#include "bench/productvantile.h"
#include "bench/support.h"
#include "vantile/rows/database/retrieve.h"
#include "vantile/rows/operations/rowoperations.h"
#include "vantile/rows/transfer/changes.h"

namespace {

void fetchWithSqlite(benchmark::State& state) {
  sqlite3* database = nullptr;
  sqlite3_open(ProductDatabase::instance().sqliteFile().c_str(), &database);
  sqlite3_stmt* select = nullptr;
  sqlite3_prepare_v2(database, ProductDatabase::selectAll, -1, &select, nullptr);

  for (auto _ : state) {
    long rowCount = 0;
    std::string text;
    for (; sqlite3_step(select) == SQLITE_ROW; rowCount++) {
      for (int column = 0; column < ProductDatabase::columnCount; column++) {
        const int type = sqlite3_column_type(select, column);
        if (type == SQLITE_INTEGER) benchmark::DoNotOptimize(sqlite3_column_int64(select, column));
        if (type == SQLITE_FLOAT) benchmark::DoNotOptimize(sqlite3_column_double(select, column));
        if (type == SQLITE_TEXT) text = reinterpret_cast<const char*>(sqlite3_column_text(select, column));
      }
    }
    sqlite3_reset(select);
    if (rowCount != oneMillion) state.SkipWithError("wrong number of rows");
  }

  sqlite3_finalize(select);
  sqlite3_close(database);
}

void fetchWithDriver(benchmark::State& state) {
  vm::Transaction& database = ProductDatabase::instance().connection();
  for (auto _ : state) {
    long rowCount = 0;
    if (database.prepare(ProductDatabase::selectAll) && database.execute()) {
      while (database.fetch()) rowCount++;
    }
    if (rowCount != oneMillion) state.SkipWithError("wrong number of rows");
  }
}

void retrieveIntoVantile(benchmark::State& state) {
  const auto vantile = makeProductVantile(ProductDatabase::instance().connection());
  for (auto _ : state) {
    if (vn::retrievalOf(*vantile).start({}, false) != oneMillion) state.SkipWithError("wrong number of rows");
  }
}

// The Vantile gets back a blob of its own changes, whose rows it must find as it would those of a partner.
void applyChanges(benchmark::State& state) {
  constexpr long changeCount = 10000;
  constexpr int stockColumn = 5;
  const auto vantile = makeProductVantile(ProductDatabase::instance().connection());
  vn::retrievalOf(*vantile).start({}, /*yields=*/false);
  for (long row = 0; row < oneMillion; row += oneMillion / changeCount) vn::storeItem(*vantile, row, stockColumn, 1.0);
  std::string blob;
  vn::getChanges(*vantile, blob);

  for (auto _ : state) {
    if (vn::setChanges(*vantile, blob) != VN_OK) state.SkipWithError("the changes were refused");
    vn::getStateStatus(*vantile);
  }
}

const Compare applying({"apply 10,000 changes to a million rows", "retrieving them", 1, applyChanges, retrieveIntoVantile});
const Compare fetching({"fetch a million rows", "a bare SQLite loop", 2, fetchWithDriver, fetchWithSqlite});

// Much of what a retrieve adds is the time in which the memory of new rows is first written.
const Compare retrieving({"retrieve a million rows", "a bare fetch loop", 1.6, retrieveIntoVantile, fetchWithDriver});

}  // namespace

std::unique_ptr<vn::VnInstance> makeProductVantile(vm::Transaction& connection, const std::string& where) {
  const std::string columns = R"vn(
      column=(type=long dbname="id") column=(type=char(40) dbname="name") column=(type=char(40) dbname="city")
      column=(type=char(1) dbname="kind") column=(type=long dbname="stock") column=(type=decimal(4) dbname="price")
      column=(type=decimal(3) dbname="weight") column=(type=number dbname="factor") column=(type=datetime dbname="made")
      column=(type=datetime dbname="changed") )vn";
  auto vantile = vn::makeVantile("release 8; table(" + columns + "retrieve='" + ProductDatabase::selectAll + where + "')");
  vn::connectionOf(*vantile).ownerTransaction = &connection;
  return vantile;
}
