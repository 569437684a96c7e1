#pragma once
// Test data and baselines that several benchmarks share.

#include <benchmark/benchmark.h>
#include <sqlite3.h>

#include <functional>
#include <string>

#include "hostapi/database/transaction.h"

constexpr long oneMillion = 1000000;

// A path in the folder for temporary files.
std::string temporaryFile(const char* name);

// A database of the embedded server, in a temporary folder, whose table `products` has a million rows of ten columns.
class ProductDatabase {
 public:
  static constexpr const char* selectAll = "select id, name, city, kind, stock, price, weight, factor, made, changed from products";
  static constexpr int columnCount = 10;

  // The database is created on first use and removed when the program ends.
  static ProductDatabase& instance();
  ~ProductDatabase();

  vm::Transaction& connection() { return connection_; }
  const std::string& serverFolder() const { return folder_; }
  std::string sqliteFile() const { return folder_ + "/bench.db"; }

 private:
  ProductDatabase();

  std::string folder_;
  vm::Transaction connection_;
};

// Creates an SQLite database in memory with a table `t` of these ten columns and a million rows. `bindRow` binds the values of one row.
sqlite3* makeSqliteTable(const std::string& columns, const std::function<void(sqlite3_stmt* insert, long row)>& bindRow);

// Runs a query to its end in each iteration, and fails the benchmark unless it returns `expectedRows` rows.
void measureQuery(benchmark::State& state, sqlite3* database, const char* query, long expectedRows);

// Returns the peak of the whole process's resident memory during `work`.
double peakMemoryOf(const std::function<void()>& work);

// Returns by how much the peak of the resident memory during `work` exceeds what is still in use afterwards.
double extraMemoryOf(const std::function<void()>& work);

// The texts of a printed table, and their positions in dots of a printer with 600 dots per inch.
struct TextGrid {
  static constexpr int dotsPerInch = 600;
  static constexpr int fontHeight = 75;
  static constexpr int rowHeight = 100;

  int rowCount;
  int rowsPerPage;
  int columnCount;
  int columnWidth;
  int margin;
  std::string (*textAt)(int row, int column);
};

// Writes the grid to a temporary PDF file with as few calls of cairo as possible. Returns false if that fails.
bool printWithCairo(const TextGrid& grid);
