// Evaluating a condition for a million rows.
#include <memory>
#include <string>
#include <utility>
#include <vector>

#include "bench/bench.h"
#include "bench/support.h"
#include "vantile/expr/parser.h"
#include "vantile/expr/rowscan.h"
#include "vantile/record/instance.h"

namespace {

using namespace vn;

constexpr int columnCount = 10;
constexpr const char* condition = "qty * price > 1000 and mid(name, 6, 1) = '3'";

std::string nameOf(long row) { return "item " + std::to_string(row * 7919 % oneMillion); }
double qtyOf(long row) { return double(row % 97); }
double priceOf(long row) { return double(row % 1013) / 4; }

struct GeneratedRows : CellReader {
  // Each row is allocated separately, as in the engine.
  std::vector<std::unique_ptr<Cell[]>> rows;

  GeneratedRows() {
    for (long row = 0; row < oneMillion; row++) {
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
  long version() const override { return 0; }
};

long countMatchingRows() {
  long count = 0;
  for (long row = 0; row < oneMillion; row++) count += qtyOf(row) * priceOf(row) > 1000 && nameOf(row)[5] == '3';
  return count;
}

void filterWithExpression(benchmark::State& state) {
  static const GeneratedRows rows;
  static const long expectedCount = countMatchingRows();
  VnInstance vantile;
  vantile.table = std::make_unique<VnTable>();
  vantile.table->columns.resize(columnCount);
  const auto declareColumn = [&](std::size_t index, const char* name, VnValueType type) {
    vantile.table->columns[index].name = name;
    vantile.table->columns[index].type.type = type;
  };
  declareColumn(0, "name", VnValueType::character);
  declareColumn(1, "qty", VnValueType::number);
  declareColumn(2, "price", VnValueType::number);

  const ExpressionPtr filter = parseExpression(condition, *makeNameResolver(vantile)).expression();
  Evaluation at(vantile, rows);
  for (auto _ : state) {
    long count = 0;
    forEachRow(*filter, at, 0, oneMillion, [&] { count += filter->boolean(at); });
    if (count != expectedCount) state.SkipWithError("wrong number of rows");
  }
}

void filterWithSqlite(benchmark::State& state) {
  static sqlite3* const database =
      makeSqliteTable("name text, qty real, price real, d, e, f, g, h, i, j", [](sqlite3_stmt* insert, long row) {
        sqlite3_bind_text(insert, 1, nameOf(row).c_str(), -1, SQLITE_TRANSIENT);
        sqlite3_bind_double(insert, 2, qtyOf(row));
        sqlite3_bind_double(insert, 3, priceOf(row));
        for (int column = 4; column <= columnCount; column++) sqlite3_bind_double(insert, column, double(row + column));
      });
  static const long expectedCount = countMatchingRows();
  sqlite3_stmt* count = nullptr;
  sqlite3_prepare_v2(database, "select count(*) from t where qty * price > 1000 and substr(name, 6, 1) = '3'", -1, &count, nullptr);
  for (auto _ : state) {
    sqlite3_step(count);
    if (sqlite3_column_int64(count, 0) != expectedCount) state.SkipWithError("wrong number of rows");
    sqlite3_reset(count);
  }
  sqlite3_finalize(count);
}

const Compare filtering({"filter a million rows", "SQLite's WHERE in memory", 0.5, filterWithExpression, filterWithSqlite});

}  // namespace
