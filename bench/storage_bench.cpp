// Saving and loading a million rows of ten columns, and compound files with many streams.
#include <array>
#include <cstdio>
#include <filesystem>
#include <memory>
#include <string>
#include <vector>

#include "bench/bench.h"
#include "bench/support.h"
#include "hostapi/formats/datetime.h"
#include "platform/storage/compound.h"
#include "vantile/rows/testing/fixtures.h"
#include "vantile/rows/transfer/saveas.h"
#include "vantile/storage/file.h"
#include "vantile/storage/savedrows.h"

namespace {

using namespace vn;

constexpr int savedColumnCount = 10;
constexpr const char* savedDefinition =
    "release 8; table(column=(type=long name=id dbname='id') column=(type=char(40) name=name dbname='name') column=(type=char(40) "
    "name=city dbname='city') "
    "column=(type=char(1) name=kind dbname='kind') column=(type=long name=stock dbname='stock') column=(type=decimal(2) name=price "
    "dbname='price') "
    "column=(type=decimal(3) name=weight dbname='weight') column=(type=number name=factor dbname='factor') column=(type=datetime name=made "
    "dbname='made') "
    "column=(type=date name=changed dbname='changed'))";

// The rows repeat after this many, so that the baseline can have their texts ready.
constexpr long distinctRowCount = 1000;

// A Vantile with a million rows, and the report file that it has been saved to.
struct MillionRows {
  const std::unique_ptr<VnInstance> vantile = makeVantile(savedDefinition);
  const std::string file = temporaryFile("kqbench-rows.hvr");
  std::vector<std::array<std::string, savedColumnCount>> texts{distinctRowCount};

  MillionRows() {
    for (long row = 0; row < oneMillion; row++) appendRow(row % distinctRowCount);
    for (long row = 0; row < distinctRowCount; row++)
      for (int column = 0; column < savedColumnCount; column++)
        texts[row][column] = evaluate(*vantile, "#" + std::to_string(column + 1), row);
    save();
  }
  ~MillionRows() { std::remove(file.c_str()); }

  static MillionRows& instance() {
    static MillionRows rows;
    return rows;
  }

  void appendRow(long number) {
    const std::string name = "A product with the name " + std::to_string(number);
    const VnDateTime day = *vm::addDays(*vm::makeDateTime(2024, 1, 1), int(number));
    const Cell cells[] = {double(number),
                          Cell::text(name),
                          Cell::text("Salzburg"),
                          Cell::text("p"),
                          double(number % 10),
                          Decimal{number * 125, 2},
                          Decimal{number, 3},
                          double(number) / 7,
                          day,
                          day};
    viewOf(*vantile).rows->append(cells);
  }

  bool save() const { return saveAs(*vantile, file, VNSAVE_REPORT) == oneMillion; }

  bool loadInto(VnInstance& target) const {
    const auto stored = StoredFile::open(file);
    return stored && takeRows(stored->root(), target, RowState::dropped) && viewOf(target).rowCount() == oneMillion;
  }
};

// ---- Time ----

void saveRows(benchmark::State& state) {
  const MillionRows& rows = MillionRows::instance();
  for (auto _ : state)
    if (!rows.save()) state.SkipWithError("the save failed");
}

void loadRows(benchmark::State& state) {
  const MillionRows& rows = MillionRows::instance();
  for (auto _ : state)
    if (!rows.loadInto(*makeVantile(savedDefinition))) state.SkipWithError("the load failed");
}

void insertTexts(benchmark::State& state) {
  const MillionRows& rows = MillionRows::instance();
  for (auto _ : state) {
    sqlite3_close(makeSqliteTable("a, b, c, d, e, f, g, h, i, j", [&](sqlite3_stmt* insert, long row) {
      int column = 1;
      for (const std::string& text : rows.texts[row % distinctRowCount])
        sqlite3_bind_text(insert, column++, text.data(), int(text.size()), SQLITE_STATIC);
    }));
  }
}

const Compare savingRows({"storage: save a million rows", "SQLite inserts their texts in memory", 1.2, saveRows, insertTexts});
const Compare loadingRows({"storage: load a million rows", "SQLite inserts their texts in memory", 1.2, loadRows, insertTexts});

// ---- Memory ----

double memoryOfSave() {
  const MillionRows& rows = MillionRows::instance();
  return extraMemoryOf([&] { rows.save(); }) / double(std::filesystem::file_size(rows.file));
}

double memoryOfLoad() {
  const MillionRows& rows = MillionRows::instance();
  const auto target = makeVantile(savedDefinition);
  return extraMemoryOf([&] { rows.loadInto(*target); }) / double(std::filesystem::file_size(rows.file));
}

const Compare savingMemory({"storage: extra memory to save a million rows", "the size of the file", 2, memoryOfSave});
const Compare loadingMemory({"storage: extra memory to load a million rows", "the size of the file", 2, memoryOfLoad});

// ---- Many streams ----

// Where page faults are expensive, this ratio mostly measures malloc, which returns the memory of the larger run to the system after each
// iteration and keeps that of the smaller. MALLOC_TRIM_THRESHOLD_=4000000000 MALLOC_MMAP_THRESHOLD_=33554432 makes it keep both.
template <int count>
void writeAndReadStreams(benchmark::State& state) {
  constexpr std::size_t streamSize = 400;
  for (auto _ : state) {
    Storage root;
    for (int i = 0; i < count; i++) root.createStream("datanest_" + std::to_string(i) + "_1_1").assign(streamSize, 'x');
    if (!platform::readCompound(platform::writeCompound(root).value())) state.SkipWithError("the file was refused");
  }
}

const Compare manyStreams({"storage: write and read 20,000 streams", "5,000 streams", 6, writeAndReadStreams<20000>,
                           writeAndReadStreams<5000>});

}  // namespace
