// From a million source rows to the rows of a crosstab, and from a design to its 300 columns.
#include <algorithm>
#include <cstddef>
#include <memory>
#include <string>
#include <vector>

#include "bench/bench.h"
#include "bench/support.h"
#include "vantile/crosstab/crosstab.h"
#include "vantile/crosstab/define.h"
#include "vantile/crosstab/expand.h"
#include "vantile/rows/testing/fixtures.h"
#include "vantile/syntax/compiler.h"
#include "vantile/syntax/writer.h"

namespace {

using namespace vn;

constexpr long crosstabPeriods = 12;

// Every combination of a customer and a period occurs, as far as a million rows allow, and in no order.
struct Booking {
  double customer;
  double period;
  double amount;

  Booking(long row, long customerCount)
      : customer(double(row * 7919 % oneMillion % customerCount)),
        period(double(row * 7919 % oneMillion / customerCount % crosstabPeriods)),
        amount(double(row % 1013) / 4) {}
};

struct DesignedCrosstab {
  explicit DesignedCrosstab(const std::string& values) {
    const auto model = makeVantile(
        "release 8; vantile(units=1) table(column=(type=long name=customer dbname='customer') column=(type=long name=period "
        "dbname='period') column=(type=number name=amount dbname='amount'))");
    source = crosstab::makeSourceFrom(*model, {.columns = "period", .rows = "customer", .values = values});
    lists = *crosstab::listsOf(*source);
    vantile = crosstab::defineDynamic(*source, lists, crosstab::modelOfSourceRows(*model, lists));
  }

  std::shared_ptr<VnInstance> source;
  crosstab::Lists lists;
  std::unique_ptr<VnInstance> vantile;
};

template <long customerCount>
void computeCrosstab(benchmark::State& state) {
  const DesignedCrosstab designed("sum(amount for crosstab), avg(amount for crosstab)");
  crosstab::Crosstab& running = *crosstab::runningCrosstabOf(*designed.vantile);
  Rows& rows = *viewOf(running.replaceSource(designed.source->table->columns)).rows;
  for (long row = 0; row < oneMillion; row++) {
    const Booking booking(row, customerCount);
    const Cell cells[] = {booking.customer, booking.period, booking.amount};
    rows.append(cells);
  }

  for (auto _ : state) {
    if (!running.derive() || viewOf(*designed.vantile).rowCount() != customerCount) state.SkipWithError("wrong number of rows");
  }
}

template <long customerCount>
void groupBookingsWithSqlite(benchmark::State& state) {
  constexpr const char* columns = "customer integer, period integer, amount real, d, e, f, g, h, i, j";
  static sqlite3* const database = makeSqliteTable(columns, [](sqlite3_stmt* insert, long row) {
    const Booking booking(row, customerCount);
    sqlite3_bind_double(insert, 1, booking.customer);
    sqlite3_bind_double(insert, 2, booking.period);
    sqlite3_bind_double(insert, 3, booking.amount);
  });
  measureQuery(state, database, "select period, customer, sum(amount), avg(amount) from t group by period, customer",
               std::min(customerCount * crosstabPeriods, oneMillion));
}

struct WideCrosstab : DesignedCrosstab {
  WideCrosstab() : DesignedCrosstab("sum(amount for crosstab)"), shown(makeVantile(writeSyntax(*vantile))) {
    for (std::size_t key = 0; key < crosstab::keysThatFit(lists); key++) {
      const crosstab::Headers headers{std::to_string(key)};
      keys.push_back({.headers = headers});
    }
  }

  void expand() { crosstab::expand(*vantile, lists, keys, *shown); }

  std::unique_ptr<VnInstance> shown;
  std::vector<crosstab::ColumnKey> keys;
};

void expandDesign(benchmark::State& state) {
  WideCrosstab wide;
  for (auto _ : state) wide.expand();
}

void compileExpandedDefinition(benchmark::State& state) {
  WideCrosstab wide;
  wide.expand();
  const std::string syntax = writeSyntax(*wide.shown);
  for (auto _ : state) {
    if (!compileSyntax(syntax).vantile) state.SkipWithError("the definition does not compile");
  }
}

const Compare crosstabComparisons[] = {
    Compare(
        {"a million rows into a crosstab of 500 x 12 cells", "SQLite's GROUP BY", 0.5, computeCrosstab<500>, groupBookingsWithSqlite<500>}),
    Compare({"a million rows into a crosstab of 100,000 x 12 cells", "SQLite's GROUP BY", 1, computeCrosstab<100000>,
             groupBookingsWithSqlite<100000>}),
    Compare({"expand a crosstab to 300 columns", "compiling that definition", 1, expandDesign, compileExpandedDefinition}),
};

}  // namespace
