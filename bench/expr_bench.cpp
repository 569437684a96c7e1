// Filtering rows by a condition.
#include <sqlite3.h>

#include "bench/bench.h"
#include "vantile/expr/parser.h"
#include "vantile/expr/rowscan.h"
#include "vantile/record/instance.h"

namespace {

using namespace vn;

constexpr long allRows = 1000000;
constexpr int columnCount = 10;
constexpr const char* condition = "qty * price > 1000 and mid(name, 6, 1) = '3'";

std::string nameOf(long row) { return "item " + std::to_string(row * 7919 % allRows); }
double qtyOf(long row) { return double(row % 97); }
double priceOf(long row) { return double(row % 1013) / 4; }

struct Rows : CellReader {
  std::vector<std::unique_ptr<Cell[]>> rows;  // each by itself, as an engine keeps them
  Rows() {
    for (long row = 0; row < allRows; row++) {
      auto cells = std::make_unique<Cell[]>(columnCount + 1);
      cells[1] = Cell::text(nameOf(row));
      cells[2] = qtyOf(row);
      cells[3] = priceOf(row);
      for (int column = 4; column <= columnCount; column++) cells[column] = double(row + column);
      rows.push_back(std::move(cells));
    }
  }
  long rowCount() const override { return long(rows.size()); }
  const Cell* cells(long row) const override { return row >= 0 && row < rowCount() ? rows[row].get() : nullptr; }
  const Cell& originalCell(long row, int column) const override { return rows[row][column]; }
  Cell aggregateValue(const Aggregate&, long) const override { return {}; }
  Cell retrievalArgument(int) const override { return {}; }
  bool isNew(long) const override { return false; }
  bool isModified(long) const override { return false; }
};

long expected() {
  long count = 0;
  for (long row = 0; row < allRows; row++) count += qtyOf(row) * priceOf(row) > 1000 && nameOf(row)[5] == '3';
  return count;
}

void filterOurs(benchmark::State& state) {
  static const Rows rows;
  static const long wanted = expected();
  VnInstance vantile;
  vantile.table = std::make_unique<VnTable>();
  vantile.table->columns.resize(columnCount);
  const std::pair<const char*, VnValueType> columns[] = {
      {"name", VnValueType::character}, {"qty", VnValueType::number}, {"price", VnValueType::number}};
  for (int i = 0; i < 3; i++) {
    vantile.table->columns[i].name = columns[i].first;
    vantile.table->columns[i].type.type = columns[i].second;
  }
  const ExpressionPtr filter = parseExpression(condition, *makeNameResolver(vantile)).expression();
  Evaluation at(vantile, rows);
  for (auto _ : state) {
    long count = 0;
    forEachRow(*filter, at, 0, allRows, [&] { count += filter->boolean(at); });
    if (count != wanted) state.SkipWithError("wrong rows");
  }
}

void filterTheirs(benchmark::State& state) {
  static sqlite3* const database = [] {
    sqlite3* made = nullptr;
    sqlite3_open(":memory:", &made);
    sqlite3_exec(made, "create table t(name text, qty real, price real, d, e, f, g, h, i, j); begin", nullptr, nullptr, nullptr);
    sqlite3_stmt* insert = nullptr;
    sqlite3_prepare_v2(made, "insert into t values(?, ?, ?, ?, ?, ?, ?, ?, ?, ?)", -1, &insert, nullptr);
    for (long row = 0; row < allRows; row++) {
      const std::string name = nameOf(row);
      sqlite3_bind_text(insert, 1, name.c_str(), -1, SQLITE_TRANSIENT);
      sqlite3_bind_double(insert, 2, qtyOf(row));
      sqlite3_bind_double(insert, 3, priceOf(row));
      for (int column = 4; column <= columnCount; column++) sqlite3_bind_double(insert, column, double(row + column));
      sqlite3_step(insert);
      sqlite3_reset(insert);
    }
    sqlite3_finalize(insert);
    sqlite3_exec(made, "commit", nullptr, nullptr, nullptr);
    return made;
  }();
  static const long wanted = expected();
  sqlite3_stmt* count = nullptr;
  sqlite3_prepare_v2(database, "select count(*) from t where qty * price > 1000 and substr(name, 6, 1) = '3'", -1, &count, nullptr);
  for (auto _ : state) {
    sqlite3_step(count);
    if (sqlite3_column_int64(count, 0) != wanted) state.SkipWithError("wrong rows");
    sqlite3_reset(count);
  }
  sqlite3_finalize(count);
}

const Compare filtering({"filter a million rows", "SQLite's WHERE in memory", 0.5, filterOurs, filterTheirs});

}  // namespace
