// Importing a million rows of ten columns from text, and saving them as CSV.
#include <cstddef>
#include <cstdio>
#include <filesystem>
#include <memory>
#include <string>
#include <string_view>

#include "bench/bench.h"
#include "bench/support.h"
#include "vantile/children/lookup.h"
#include "vantile/rows/testing/fixtures.h"
#include "vantile/rows/transfer/import/import.h"
#include "vantile/rows/transfer/saveas.h"

namespace {

using namespace vn;

constexpr int textColumnCount = 10;

constexpr const char* importDefinition = R"(release 8; table(
  column=(type=long name=id dbname="id") column=(type=char(40) name=name dbname="name") column=(type=char(20) name=city dbname="city")
  column=(type=char(4) name=kind dbname="kind") column=(type=long name=stock dbname="stock")
  column=(type=decimal(2) name=price dbname="price") column=(type=number name=weight dbname="weight")
  column=(type=number name=factor dbname="factor") column=(type=date name=made dbname="made")
  column=(type=char(60) name=note dbname="note")))";

constexpr const char* sqliteColumns =
    "id integer, name text, city text, kind text, stock integer, price numeric, weight real, factor real, made text, note text";

const std::string& tabSeparatedRows() {
  static const std::string text = [] {
    std::string rows;
    for (long row = 0; row < oneMillion; row++) {
      char line[200];
      std::snprintf(line, sizeof line,
                    "%ld\titem %ld\tcity %ld\tK%ld\t%ld\t%ld.%02ld\t%ld.25\t0.%03ld\t2024-%02ld-%02ld\ta remark about row %ld\n", row,
                    row * 7919 % 300007, row % 500, row % 7, row % 1000, row % 900, row % 100, row % 50, row % 1000, row % 12 + 1,
                    row % 28 + 1, row);
      rows += line;
    }
    return rows;
  }();
  return text;
}

std::unique_ptr<VnInstance> importIntoVantile() {
  auto vantile = makeVantile(importDefinition);
  const VnImportRequest request{tabSeparatedRows().c_str(), VNIMPORT_STRING, 0, 0, 0, 0, 0};
  importRows(*vantile, &request, valueForListedText);
  return vantile;
}

sqlite3* insertIntoSqlite() {
  std::string_view rest = tabSeparatedRows();
  return makeSqliteTable(sqliteColumns, [&](sqlite3_stmt* insert, long) {
    for (int column = 1; column <= textColumnCount; column++) {
      const std::size_t size = rest.find(column < textColumnCount ? '\t' : '\n');
      sqlite3_bind_text(insert, column, rest.data(), int(size), SQLITE_STATIC);
      rest.remove_prefix(size + 1);
    }
  });
}

void importWithVantile(benchmark::State& state) {
  tabSeparatedRows();
  for (auto _ : state)
    if (viewOf(*importIntoVantile()).rowCount() != oneMillion) state.SkipWithError("wrong number of rows");
}

void importWithSqlite(benchmark::State& state) {
  tabSeparatedRows();
  for (auto _ : state) sqlite3_close(insertIntoSqlite());
}

VnInstance& importedRows() {
  static const auto vantile = importIntoVantile();
  return *vantile;
}

void saveCsvWithVantile(benchmark::State& state) {
  VnInstance& vantile = importedRows();
  const std::string file = temporaryFile("kqbench.csv");
  for (auto _ : state)
    if (saveAs(vantile, file, -VNSAVE_CSV) != oneMillion) state.SkipWithError("not saved");
  std::filesystem::remove(file);
}

void readTextsWithSqlite(benchmark::State& state) {
  static sqlite3* const database = insertIntoSqlite();
  for (auto _ : state) {
    sqlite3_stmt* statement = nullptr;
    sqlite3_prepare_v2(database, "select * from t", -1, &statement, nullptr);
    while (sqlite3_step(statement) == SQLITE_ROW)
      for (int column = 0; column < textColumnCount; column++) benchmark::DoNotOptimize(sqlite3_column_text(statement, column));
    sqlite3_finalize(statement);
  }
}

double memoryForSavingCsv() {
  VnInstance& vantile = importedRows();
  const std::string file = temporaryFile("kqbench.csv");
  const double extraMemory = extraMemoryOf([&] { saveAs(vantile, file, -VNSAVE_CSV); });
  const double ratio = extraMemory / double(std::filesystem::file_size(file));
  std::filesystem::remove(file);
  return ratio;
}

const Compare tableComparisons[] = {
    Compare({"tables: import a million rows of text", "SQLite inserting the same texts", 0.65, importWithVantile, importWithSqlite}),
    Compare({"tables: save a million rows as CSV", "SQLite reading them as texts", 1, saveCsvWithVantile, readTextsWithSqlite}),
    Compare(MemoryComparison{"tables: memory for saving as CSV", "the size of the file", 0.02, memoryForSavingCsv}),
};

}  // namespace
