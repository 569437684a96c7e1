// Sorting, filtering and summing a million rows of ten columns.
#include <memory>
#include <string>
#include <vector>

#include "bench/bench.h"
#include "bench/support.h"
#include "vantile/rows/store/groups.h"
#include "vantile/rows/store/rows.h"
#include "vantile/rows/testing/fixtures.h"

namespace {

using namespace vn;

constexpr long groupCount = 500;

constexpr const char* rowsDefinition =
    "release 8; table(column=(type=char(40) name=name dbname=\"name\") column=(type=number name=qty dbname=\"qty\") "
    "column=(type=number name=price dbname=\"price\") column=(type=char(20) name=dept dbname=\"dept\") column=(type=char(60) name=note "
    "dbname=\"note\") "
    "column=(type=long name=a dbname=\"a\") column=(type=long name=b dbname=\"b\") column=(type=long name=c dbname=\"c\") "
    "column=(type=long name=d dbname=\"d\") column=(type=long name=e dbname=\"e\") sort=\"name A qty D\" "
    "filter=\"qty * price > 1000 and mid(name, 6, 1) = '3'\")"
    "compute(band=summary name=total expression=\"sum(qty for group 1) + avg(price for group 1)\" x=\"0\" y=\"0\" height=\"1\" width=\"1\")"
    "group(level=1 by=(\"dept\"))";

struct SampleRow {
  std::string name;
  std::string dept;
  std::string note;
  double qty;
  double price;

  explicit SampleRow(long row)
      : name("item " + std::to_string(row * 7919 % 300007)),
        dept("department " + std::to_string(row / (oneMillion / groupCount) + 100)),
        note("a remark about row " + std::to_string(row)),
        qty(double(row % 97)),
        price(double(row % 1013) / 4) {}
};

std::unique_ptr<VnInstance> makeFilledVantile() {
  auto vantile = makeVantile(rowsDefinition);
  Rows& rows = *viewOf(*vantile).rows;
  for (long row = 0; row < oneMillion; row++) {
    const SampleRow sample(row);
    Cell cells[10] = {Cell::text(sample.name), sample.qty, sample.price, Cell::text(sample.dept), Cell::text(sample.note)};
    for (int column = 5; column < 10; column++) cells[column] = double(row + column);
    rows.append(cells);
  }
  return vantile;
}

VnInstance& vantileRows() {
  static const auto vantile = makeFilledVantile();
  return *vantile;
}

sqlite3* sqliteRows() {
  constexpr const char* columns = "name text, qty real, price real, dept text, note text, a, b, c, d, e";
  static sqlite3* const database = makeSqliteTable(columns, [](sqlite3_stmt* insert, long row) {
    const SampleRow sample(row);
    const auto bindText = [&](int index, const std::string& text) { sqlite3_bind_text(insert, index, text.c_str(), -1, SQLITE_TRANSIENT); };
    bindText(1, sample.name);
    sqlite3_bind_double(insert, 2, sample.qty);
    sqlite3_bind_double(insert, 3, sample.price);
    bindText(4, sample.dept);
    bindText(5, sample.note);
    for (int column = 5; column < 10; column++) sqlite3_bind_double(insert, column + 1, double(row + column));
  });
  return database;
}

long countResultRows(const char* query) {
  sqlite3_stmt* statement = nullptr;
  sqlite3_prepare_v2(sqliteRows(), query, -1, &statement, nullptr);
  long count = 0;
  while (sqlite3_step(statement) == SQLITE_ROW) count++;
  sqlite3_finalize(statement);
  return count;
}

// Every iteration has to start with all rows in their original order.
void restoreOriginalOrder(Rows& rows) {
  rows.move(Rows::filtered, 0, rows.count(Rows::filtered), Rows::primary, rows.count());
  std::vector<unsigned> order(oneMillion);
  for (long row = 0; row < oneMillion; row++) order[rows.row(row).id() - 1] = unsigned(row);
  rows.reorder(order);
}

void measureStep(benchmark::State& state, unsigned step, long expectedCount) {
  VnInstance& vantile = vantileRows();
  Rows& rows = *viewOf(vantile).rows;
  for (auto _ : state) {
    arrangeRows(vantile, step);
    state.PauseTiming();
    if (rows.count() != expectedCount) state.SkipWithError("wrong number of rows");
    restoreOriginalOrder(rows);
    state.ResumeTiming();
  }
}

const char* const filterQuery = "select rowid from t where qty * price > 1000 and substr(name, 6, 1) = '3'";
void sortWithVantile(benchmark::State& state) { measureStep(state, sortStep, oneMillion); }

void sortWithSqlite(benchmark::State& state) {
  for (auto _ : state) benchmark::DoNotOptimize(countResultRows("select rowid from t order by name, qty desc"));
}

void filterWithVantile(benchmark::State& state) {
  static const long expectedCount = countResultRows(filterQuery);
  measureStep(state, filterStep, expectedCount);
}

void filterByWhere(benchmark::State& state) {
  for (auto _ : state) benchmark::DoNotOptimize(countResultRows(filterQuery));
}

void sumWithVantile(benchmark::State& state) {
  VnInstance& vantile = vantileRows();
  for (auto _ : state) {
    markDefinitionChanged(vantile);
    if (viewOf(vantile).groups().firstRows(0).size() != groupCount) state.SkipWithError("wrong number of groups");
  }
}

void sumWithSqlite(benchmark::State& state) {
  for (auto _ : state)
    if (countResultRows("select sum(qty), avg(price) from t group by dept") != groupCount) state.SkipWithError("wrong number of groups");
}

// The rows become fewer, but by so few that it makes no difference.
void deleteWithVantile(benchmark::State& state) {
  static const auto vantile = makeFilledVantile();
  const View& view = viewOf(*vantile);
  long lastGroup = view.groups().firstRows(0).back();
  for (auto _ : state) {
    removeRow(*vantile, view.rowCount() / 2);
    if (view.groups().firstRows(0).back() != --lastGroup) state.SkipWithError("the last group did not move up");
  }
}

void deletePointer(benchmark::State& state) {
  static std::vector<const void*> rows(oneMillion);
  for (auto _ : state) {
    rows.erase(rows.begin() + long(rows.size()) / 2);
    benchmark::DoNotOptimize(rows.data());
  }
}

// The filter takes about 0.45, and a loop written by hand for this one condition 0.2. Running each operation through a block of rows saves
// most of the calls, but only brings 0.37, because then the processor no longer computes while it waits for the next rows.
const Compare rowsComparisons[] = {
    Compare({"sort by a text and a falling number", "SQLite's ORDER BY, row ids only", 0.5, sortWithVantile, sortWithSqlite}),
    Compare({"filter over three columns", "SQLite's WHERE", 0.5, filterWithVantile, filterByWhere}),
    Compare({"sums and averages for 500 groups", "SQLite's GROUP BY", 0.15, sumWithVantile, sumWithSqlite}),
    Compare(
        {"delete one row of a million in 500 groups", "moving the pointers to the rows behind it", 10, deleteWithVantile, deletePointer}),
};

}  // namespace
