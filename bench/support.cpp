#include "bench/support.h"

#include <cairo-pdf.h>
#include <malloc.h>

#include <cstdio>
#include <cstdlib>
#include <filesystem>
#include <fstream>

#include "platform/draw/lengthunits.h"

namespace {

// Returns a size from the process's status, such as "VmRSS:", in bytes.
double statusBytes(const std::string& label) {
  std::ifstream status("/proc/self/status");
  for (std::string word; status >> word && word != label;) continue;
  double kilobytes = 0;
  status >> kilobytes;
  return kilobytes * 1024;
}

std::string makeTemporaryFolder() {
  std::string name = temporaryFile("vantile-bench-XXXXXX");
  if (!mkdtemp(name.data())) std::abort();
  return name;
}

vm::Transaction::Settings connectionSettings(const std::string& folder, const char* database) {
  return {.dbms = "MSS", .serverName = folder, .database = database, .dbParm = "secure=1"};
}

constexpr const char* createProducts =
    "create table d (n int not null)"
    "insert d values (0) insert d values (1) insert d values (2) insert d values (3) insert d values (4)"
    "insert d values (5) insert d values (6) insert d values (7) insert d values (8) insert d values (9)"
    "create table products (id int not null primary key, name varchar(40) not null, city varchar(40) null, kind char(1) not null, "
    "stock int null, price money not null, weight decimal(10,3) not null, factor float not null, made datetime not null, "
    "changed datetime null)"
    "insert products select a.n + 10 * b.n + 100 * c.n + 1000 * e.n + 10000 * f.n + 100000 * g.n, "
    "'A product with the name ' + str(a.n + 10 * b.n), 'Salzburg', 'p', case when a.n = 0 then null else b.n end, "
    "a.n * 1.25, b.n * 0.125, c.n / 7e0, dateadd(day, a.n + 10 * b.n + 100 * c.n, '2024-01-01'), null "
    "from d a, d b, d c, d e, d f, d g";

}  // namespace

std::string temporaryFile(const char* name) { return (std::filesystem::temp_directory_path() / name).string(); }

ProductDatabase& ProductDatabase::instance() {
  static ProductDatabase database;
  return database;
}

ProductDatabase::ProductDatabase() : folder_(makeTemporaryFolder()), connection_(connectionSettings(folder_, "bench")) {
  vm::Transaction server(connectionSettings(folder_, ""));
  if (!server.connect() || !server.run("create database bench")) std::abort();
  if (!connection_.connect() || !connection_.run(createProducts) || !connection_.commit()) std::abort();
}

ProductDatabase::~ProductDatabase() {
  connection_.disconnect();
  std::error_code ignored;
  std::filesystem::remove_all(folder_, ignored);
}

sqlite3* makeSqliteTable(const std::string& columns, const std::function<void(sqlite3_stmt* insert, long row)>& bindRow) {
  sqlite3* database = nullptr;
  sqlite3_open(":memory:", &database);
  sqlite3_exec(database, ("create table t(" + columns + "); begin").c_str(), nullptr, nullptr, nullptr);

  sqlite3_stmt* insert = nullptr;
  sqlite3_prepare_v2(database, "insert into t values(?, ?, ?, ?, ?, ?, ?, ?, ?, ?)", -1, &insert, nullptr);
  for (long row = 0; row < oneMillion; row++) {
    bindRow(insert, row);
    sqlite3_step(insert);
    sqlite3_reset(insert);
  }
  sqlite3_finalize(insert);

  sqlite3_exec(database, "commit", nullptr, nullptr, nullptr);
  return database;
}

void measureQuery(benchmark::State& state, sqlite3* database, const char* query, long expectedRows) {
  for (auto _ : state) {
    sqlite3_stmt* statement = nullptr;
    sqlite3_prepare_v2(database, query, -1, &statement, nullptr);
    long count = 0;
    while (sqlite3_step(statement) == SQLITE_ROW) count++;
    sqlite3_finalize(statement);
    if (count != expectedRows) state.SkipWithError("wrong number of rows");
  }
}

double peakMemoryOf(const std::function<void()>& work) {
  constexpr const char* resetPeakCommand = "5";
  malloc_trim(0);
  std::ofstream("/proc/self/clear_refs") << resetPeakCommand;
  work();
  return statusBytes("VmHWM:");
}

double extraMemoryOf(const std::function<void()>& work) {
  const double peak = peakMemoryOf(work);
  malloc_trim(0);
  return peak - statusBytes("VmRSS:");
}

bool printWithCairo(const TextGrid& grid) {
  using platform::pointsPerInch;
  constexpr double pointsPerDot = double(pointsPerInch) / TextGrid::dotsPerInch;
  const std::string file = temporaryFile("kqbench-cairo.pdf");
  cairo_surface_t* const letterPaper = cairo_pdf_surface_create(file.c_str(), 8.5 * pointsPerInch, 11 * pointsPerInch);
  cairo_t* const cairo = cairo_create(letterPaper);
  cairo_scale(cairo, pointsPerDot, pointsPerDot);
  cairo_select_font_face(cairo, "Liberation Sans", CAIRO_FONT_SLANT_NORMAL, CAIRO_FONT_WEIGHT_NORMAL);
  cairo_set_font_size(cairo, TextGrid::fontHeight);

  for (int row = 0; row < grid.rowCount; row++) {
    const int rowOnPage = row % grid.rowsPerPage;
    for (int column = 0; column < grid.columnCount; column++) {
      cairo_move_to(cairo, grid.margin + column * grid.columnWidth, grid.margin + rowOnPage * TextGrid::rowHeight + TextGrid::fontHeight);
      cairo_show_text(cairo, grid.textAt(row, column).c_str());
    }
    if (rowOnPage == grid.rowsPerPage - 1 || row == grid.rowCount - 1) cairo_show_page(cairo);
  }

  cairo_destroy(cairo);
  cairo_surface_finish(letterPaper);
  const bool hasSucceeded = cairo_surface_status(letterPaper) == CAIRO_STATUS_SUCCESS;
  cairo_surface_destroy(letterPaper);
  std::remove(file.c_str());
  return hasSucceeded;
}
