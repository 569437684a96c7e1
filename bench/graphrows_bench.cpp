// From a million rows to the pixels of a graph.
#include <malloc.h>

#include <memory>
#include <string>

#include "bench/bench.h"
#include "bench/support.h"
#include "vantile/render/painting/graphs/graphcache.h"
#include "vantile/render/testing/paintedvantile.h"

namespace {

using namespace vn;

constexpr Size pictureSize{800, 500};
constexpr int monthCount = 12;
constexpr int regionCount = 5;

constexpr const char* sumsGraph = "graphtype='7' series='region' category='period' values='sum(amount for graph)'";
constexpr const char* lineGraph = "graphtype='12' category='moment' values='amount'";
constexpr const char* pointsGraph = "graphtype='14' category='moment' values='amount'";

// The moments are distinct and in no order.
struct Sale {
  std::string region;
  double period;
  double moment;
  double amount;

  explicit Sale(long row)
      : region("region " + std::to_string(row * 31 % 1009 % regionCount)),
        period(double(row * 7919 % 10007 % monthCount + 1)),
        moment(double(row * 7919 % oneMillion)),
        amount(double(row % 1013) / 4) {}
};

std::unique_ptr<VnInstance> makeSalesVantile(const std::string& graphProperties) {
  auto vantile = makeVantile(
      "release 8; vantile(units=1 processing=3) detail(height=0) table(column=(type=char(20) name=region dbname='region') "
      "column=(type=long name=period dbname='period') column=(type=number name=moment dbname='moment') "
      "column=(type=number name=amount dbname='amount')) "
      "graph(band=background name=gr x='0' y='0' width='1' height='1' sizetodisplay=1 " +
      graphProperties + ")");
  for (long row = 0; row < oneMillion; row++) {
    const Sale sale(row);
    const Cell cells[] = {Cell::text(sale.region), sale.period, sale.moment, sale.amount};
    viewOf(*vantile).rows->append(cells);
  }

  // This leaves the layout of the rows cached, which is not what is measured.
  const PaintedVantile painted(*vantile, pictureSize);
  discardGraphs(*vantile);
  return vantile;
}

sqlite3* sqliteSales() {
  constexpr const char* columns = "region text, period integer, moment real, amount real, e, f, g, h, i, j";
  static sqlite3* const database = makeSqliteTable(columns, [](sqlite3_stmt* insert, long row) {
    const Sale sale(row);
    sqlite3_bind_text(insert, 1, sale.region.c_str(), -1, SQLITE_TRANSIENT);
    sqlite3_bind_double(insert, 2, sale.period);
    sqlite3_bind_double(insert, 3, sale.moment);
    sqlite3_bind_double(insert, 4, sale.amount);
  });
  return database;
}

long itemCountOf(VnInstance& vantile) {
  const auto live = paintedGraphOf(vantile, vantile.findObject("gr")).live;
  long count = 0;
  if (live)
    for (const graph::Series& series : live->graph().series) count += long(series.items.size());
  return count;
}

template <const char* const& graphProperties, long expectedItems>
void paintGraphFromRows(benchmark::State& state) {
  static const auto vantile = makeSalesVantile(graphProperties);
  for (auto _ : state) {
    const PaintedVantile painted(*vantile, pictureSize);
    if (itemCountOf(*vantile) != expectedItems) state.SkipWithError("wrong number of items");
    discardGraphs(*vantile);
  }
}

void groupWithSqlite(benchmark::State& state) {
  measureQuery(state, sqliteSales(), "select region, period, sum(amount) from t group by region, period", monthCount * regionCount);
}

void orderWithSqlite(benchmark::State& state) {
  measureQuery(state, sqliteSales(), "select moment, amount from t order by moment", oneMillion);
}

// Returns the memory that a painted graph holds, with its picture, in units of 250 bytes for each item.
template <const char* const& graphProperties>
double memoryOfGraph() {
  const auto bytesInUse = [] { return double(mallinfo2().uordblks + mallinfo2().hblkhd); };
  const auto vantile = makeSalesVantile(graphProperties);
  const double before = bytesInUse();
  const PaintedVantile painted(*vantile, pictureSize);
  return (bytesInUse() - before) / (250.0 * oneMillion);
}

const Compare graphComparisons[] = {
    Compare({"a million rows summed into a graph of 12 x 5 items", "SQLite's GROUP BY", 0.6,
             paintGraphFromRows<sumsGraph, monthCount * regionCount>, groupWithSqlite}),
    Compare({"a million rows as a line graph", "SQLite's ORDER BY", 3, paintGraphFromRows<lineGraph, oneMillion>, orderWithSqlite}),
    Compare({"a million rows as a scatter graph", "SQLite's ORDER BY", 3, paintGraphFromRows<pointsGraph, oneMillion>, orderWithSqlite}),
    Compare(MemoryComparison{"memory of a line graph of a million items", "250 bytes an item", 1, memoryOfGraph<lineGraph>}),
    Compare(MemoryComparison{"memory of a scatter graph of a million items", "250 bytes an item", 1, memoryOfGraph<pointsGraph>}),
};

}  // namespace
