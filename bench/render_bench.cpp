// Printing a Vantile with a long list, and laying out a million grouped rows.
#include <array>
#include <cstdio>
#include <fstream>
#include <memory>
#include <span>
#include <string>

#include "bench/bench.h"
#include "bench/longtext.h"
#include "bench/support.h"
#include "vantile/render/layout/layoutbuilder.h"
#include "vantile/render/printing/print.h"
#include "vantile/rows/arranging/sort.h"
#include "vantile/rows/notifications.h"
#include "vantile/rows/testing/fixtures.h"

namespace {

using namespace vn;

constexpr int listColumns = 8;
constexpr int listRows = 100000;

std::string textOf(int row, int column) { return column % 2 ? "item " + std::to_string(row % 977) : std::to_string(row + column); }

std::unique_ptr<VnInstance> makeList(const std::string& file) {
  std::string table;
  std::string objects;
  for (int column = 0; column < listColumns; column++) {
    const std::string name = "c" + std::to_string(column);
    const std::string id = std::to_string(column + 1);
    const std::string x = std::to_string(column * 800);
    table += std::string(" column=(type=") + (column % 2 ? "char(20)" : "long") + " name=" + name + " dbname=\"" + name + "\")";
    objects += " column(id=" + id + " name=" + name + " x=\"" + x + "\" y=\"0\" width=\"780\" height=\"160\" font.face=\"Arial\" " +
               "font.height=\"-9\" background.mode=\"1\")";
  }
  auto vantile = makeVantile("release 8; vantile(units=2 print.filename=\"" + file +
                             "\" print.margin.left=1000 print.margin.top=1000 print.margin.right=1000 print.margin.bottom=1000) "
                             "detail(height=166) table(" +
                             table + ")" + objects);
  Rows& rows = *viewOf(*vantile).rows;
  for (int row = 0; row < listRows; row++) {
    std::array<std::string, listColumns> texts;
    std::array<Cell, listColumns> cells;
    for (int column = 0; column < listColumns; column++) {
      texts[column] = textOf(row, column);
      cells[column] = column % 2 ? Cell::text(texts[column]) : Cell(double(row + column));
    }
    rows.append(cells);
  }
  return vantile;
}

long residentPages() {
  long size = 0;
  long resident = 0;
  std::ifstream("/proc/self/statm") >> size >> resident;
  return resident;
}

// Records the memory in use at page 100 and at the last page.
struct MemoryWatch : Owner {
  long early = 0;
  long late = 0;

  int onNotification(VnInstance&, int code, std::span<const NotificationArg> arguments) override {
    if (code == vn::printPage.code) (std::get<Param>(arguments[0]) <= 100 ? early : late) = residentPages();
    return 0;
  }
};

void printList(benchmark::State& state) {
  const std::string file = temporaryFile("kqbench-list.pdf");
  static const auto vantile = makeList(file);
  const auto watch = std::make_shared<MemoryWatch>();
  setOwner(*vantile, watch);
  for (auto _ : state) {
    if (printJob(*vantile, PrintDialogs::suppressed) != 0) state.SkipWithError("the job failed");
  }
  constexpr long pagesInTenMegabytes = 2560;
  if (watch->late > watch->early + pagesInTenMegabytes) state.SkipWithError("memory grows with the pages");
  std::remove(file.c_str());
}

// The same list on letter paper with a margin of one inch.
void printListWithCairo(benchmark::State& state) {
  constexpr TextGrid grid{.rowCount = listRows,
                          .rowsPerPage = 53,
                          .columnCount = listColumns,
                          .columnWidth = 480,
                          .margin = TextGrid::dotsPerInch,
                          .textAt = textOf};
  for (auto _ : state) {
    if (!printWithCairo(grid)) state.SkipWithError("the file could not be written");
  }
}

const Compare printingList({"print 100,000 rows of eight columns", "bare cairo", 1.3, printList, printListWithCairo});

// One row with a text that continues on many pages.
template <int paragraphCount>
void printLongText(benchmark::State& state) {
  const std::string file = temporaryFile("kqbench-remarks.pdf");
  const auto vantile = makeVantile("release 8; vantile(units=2 print.filename=\"" + file +
                                   "\" print.margin.left=1000 print.margin.top=1000 print.margin.right=1000 print.margin.bottom=1000) "
                                   "detail(height=200 height.autosize=yes) table(column=(type=char(9) name=a dbname=\"a\")) "
                                   "column(id=1 x=\"0\" y=\"0\" width=\"6500\" height=\"200\" height.autosize=yes font.face=\"Arial\" "
                                   "font.height=\"-9\")");
  std::string text;
  for (int number = 0; number < paragraphCount; number++) text += longTextParagraph(number) + "\r\n";
  viewOf(*vantile).rows->append(std::array<Cell, 1>{Cell::text(text)});
  for (auto _ : state) {
    if (printJob(*vantile, PrintDialogs::suppressed) != 0) state.SkipWithError("the job failed");
  }
  std::remove(file.c_str());
}

constexpr int paragraphsOfAMegabyte = 1700;
const Compare printingLongText({"print a text of 1 MB on many pages", "one of 100 KB", 25, printLongText<paragraphsOfAMegabyte>,
                                printLongText<paragraphsOfAMegabyte / 10>});

VnInstance& groupedVantile() {
  static const auto vantile = [] {
    auto result = makeVantile(
        "release 8; vantile(units=2) detail(height=166) table(column=(type=char(40) name=name dbname=\"name\") "
        "column=(type=long name=dept dbname=\"dept\") sort=\"name A\") group(level=1 by=(\"dept\") header.height=200)");
    Rows& rows = *viewOf(*result).rows;
    for (long row = 0; row < oneMillion; row++) {
      const std::string name = "item " + std::to_string(row * 7919 % 300007);
      rows.append(std::array<Cell, 2>{Cell::text(name), Cell(double(row / 2000))});
    }
    return result;
  }();
  return *vantile;
}

void layOutRows(benchmark::State& state) {
  constexpr Target screen{.scale = {.units = 2}, .page = {800, 600}};
  for (auto _ : state) {
    // This discards the cached groups, so that finding them is measured too.
    markDefinitionChanged(groupedVantile());
    benchmark::DoNotOptimize(buildLayout(groupedVantile(), viewOf(groupedVantile()), screen).height());
  }
}

void sortRows(benchmark::State& state) {
  const VnSortKey& key = groupedVantile().table->sort.keys.front();
  const SortKey keys[] = {{key.expression->expression, key.descending}};
  for (auto _ : state) benchmark::DoNotOptimize(sortedOrder(viewOf(groupedVantile()), keys).data());
}

const Compare layout({"lay out a million rows in groups", "sorting them by a text", 1, layOutRows, sortRows});

}  // namespace
