// A million rows of ten columns: sorted, filtered and summed up.
#include <sqlite3.h>

#include "bench/bench.h"
#include "vantile/rows/ordering/groups.h"
#include "vantile/rows/store/rows.h"
#include "vantile/rows/testing/fixtures.h"

namespace {

using namespace vn;

constexpr long allRows = 1000000;
constexpr long groupCount = 500;

constexpr const char* definition =
    "release 8; table(column=(type=char(40) name=name dbname=\"name\") column=(type=number name=qty dbname=\"qty\") "
    "column=(type=number name=price dbname=\"price\") column=(type=char(20) name=dept dbname=\"dept\") column=(type=char(60) name=note "
    "dbname=\"note\") "
    "column=(type=long name=a dbname=\"a\") column=(type=long name=b dbname=\"b\") column=(type=long name=c dbname=\"c\") "
    "column=(type=long name=d dbname=\"d\") column=(type=long name=e dbname=\"e\") sort=\"name A qty D\" "
    "filter=\"qty * price > 1000 and mid(name, 6, 1) = '3'\")"
    "compute(band=summary name=total expression=\"sum(qty for group 1) + avg(price for group 1)\" x=\"0\" y=\"0\" height=\"1\" width=\"1\")"
    "group(level=1 by=(\"dept\"))";

struct Source {
  std::string name, dept, note;
  double qty, price;
  explicit Source(long row)
      : name("item " + std::to_string(row * 7919 % 300007)),
        dept("department " + std::to_string(row / (allRows / groupCount) + 100)),
        note("a remark about row " + std::to_string(row)),
        qty(double(row % 97)),
        price(double(row % 1013) / 4) {}
};

std::unique_ptr<VnInstance> filled() {
  auto vantile = makeVantile(definition);
  Rows& rows = *viewOf(*vantile).rows;
  for (long row = 0; row < allRows; row++) {
    const Source from(row);
    Cell cells[10] = {Cell::text(from.name), from.qty, from.price, Cell::text(from.dept), Cell::text(from.note)};
    for (int column = 5; column < 10; column++) cells[column] = double(row + column);
    rows.append(cells);
  }
  return vantile;
}
VnInstance& ours() {
  static const auto vantile = filled();
  return *vantile;
}

sqlite3* theirs() {
  static sqlite3* const database = [] {
    sqlite3* made = nullptr;
    sqlite3_open(":memory:", &made);
    sqlite3_exec(made, "create table t(name text, qty real, price real, dept text, note text, a, b, c, d, e); begin", nullptr, nullptr,
                 nullptr);
    sqlite3_stmt* insert = nullptr;
    sqlite3_prepare_v2(made, "insert into t values(?, ?, ?, ?, ?, ?, ?, ?, ?, ?)", -1, &insert, nullptr);
    for (long row = 0; row < allRows; row++) {
      const Source from(row);
      const auto bind = [&](int place, const std::string& text) { sqlite3_bind_text(insert, place, text.c_str(), -1, SQLITE_TRANSIENT); };
      bind(1, from.name);
      sqlite3_bind_double(insert, 2, from.qty);
      sqlite3_bind_double(insert, 3, from.price);
      bind(4, from.dept);
      bind(5, from.note);
      for (int column = 5; column < 10; column++) sqlite3_bind_double(insert, column + 1, double(row + column));
      sqlite3_step(insert);
      sqlite3_reset(insert);
    }
    sqlite3_finalize(insert);
    sqlite3_exec(made, "commit", nullptr, nullptr, nullptr);
    return made;
  }();
  return database;
}

long stepThrough(const char* query, double* sum = nullptr) {  // answers the number of rows
  sqlite3_stmt* statement = nullptr;
  sqlite3_prepare_v2(theirs(), query, -1, &statement, nullptr);
  long count = 0;
  for (; sqlite3_step(statement) == SQLITE_ROW; count++)
    if (sum) *sum += sqlite3_column_double(statement, 0);
  sqlite3_finalize(statement);
  return count;
}

// Each piece of work begins with the rows as they came.
void restore(Rows& rows) {
  rows.move(Rows::filtered, 0, rows.count(Rows::filtered), Rows::primary, rows.count());
  std::vector<unsigned> places(allRows);
  for (long row = 0; row < allRows; row++) places[rows.row(row).id() - 1] = unsigned(row);
  rows.reorder(places);
}
void arrangeOurs(benchmark::State& state, unsigned step, long left) {
  VnInstance& vantile = ours();
  Rows& rows = *viewOf(vantile).rows;
  for (auto _ : state) {
    arrangeRows(vantile, step);
    state.PauseTiming();
    if (rows.count() != left) state.SkipWithError("wrong rows");
    restore(rows);
    state.ResumeTiming();
  }
}

const char* const passing = "select rowid from t where qty * price > 1000 and substr(name, 6, 1) = '3'";
void sortOurs(benchmark::State& state) { arrangeOurs(state, sortStep, allRows); }
void sortTheirs(benchmark::State& state) {
  for (auto _ : state) benchmark::DoNotOptimize(stepThrough("select rowid from t order by name, qty desc"));
}
void filterOurs(benchmark::State& state) {
  static const long left = stepThrough(passing);
  arrangeOurs(state, filterStep, left);
}
void filterTheirs(benchmark::State& state) {
  for (auto _ : state) benchmark::DoNotOptimize(stepThrough(passing));
}

void sumOurs(benchmark::State& state) {
  VnInstance& vantile = ours();
  for (auto _ : state) {
    markDefinitionChanged(vantile);
    if (viewOf(vantile).groups().firstRows(0).size() != groupCount) state.SkipWithError("wrong groups");
  }
}
void sumTheirs(benchmark::State& state) {
  for (auto _ : state)
    if (stepThrough("select sum(qty), avg(price) from t group by dept") != groupCount) state.SkipWithError("wrong groups");
}

const Compare comparisons[] = {
    Compare({"sort by a text and a falling number", "SQLite's ORDER BY, row ids only", 0.5, sortOurs, sortTheirs}),
    Compare({"filter over three columns", "SQLite's WHERE", 0.5, filterOurs, filterTheirs}),
    Compare({"sums and averages for 500 groups", "SQLite's GROUP BY", 0.5, sumOurs, sumTheirs}),
};

}  // namespace
