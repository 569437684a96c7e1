// A long list on paper, against cairo told only what has to be on the pages; a million rows laid out, against their sort.
#include <cairo-ft.h>
#include <cairo-pdf.h>

#include <cstdio>
#include <fstream>

#include "bench/bench.h"
#include "vantile/render/layout.h"
#include "vantile/render/print.h"
#include "vantile/rows/notifications.h"
#include "vantile/rows/ordering/sort.h"
#include "vantile/rows/testing/fixtures.h"

namespace {

using namespace vn;

constexpr int columns = 8, listRows = 100000, rowsOnPage = 53;  // letter paper with an inch of margin, a row 100 pixels high

std::string fileNamed(const char* name) { return (std::filesystem::temp_directory_path() / name).string(); }
std::string textOf(int row, int column) { return column % 2 ? "item " + std::to_string(row % 977) : std::to_string(row + column); }

std::unique_ptr<VnInstance> listOf(const std::string& file) {
  std::string table, objects;
  for (int column = 0; column < columns; column++) {
    const std::string name = "c" + std::to_string(column), id = std::to_string(column + 1), x = std::to_string(column * 800);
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
    std::array<std::string, columns> texts;
    std::array<Cell, columns> cells;
    for (int column = 0; column < columns; column++) {
      texts[column] = textOf(row, column);
      cells[column] = column % 2 ? Cell::text(texts[column]) : Cell(double(row + column));
    }
    rows.append(cells);
  }
  return vantile;
}

long residentPages() {
  long size = 0, resident = 0;
  std::ifstream("/proc/self/statm") >> size >> resident;
  return resident;
}

struct MemoryWatch : Owner {
  long early = 0, late = 0;
  int onNotification(VnInstance&, int code, std::span<const NotificationArg> slots) override {
    if (code == printPage.code) (std::get<Param>(slots[0]) <= 100 ? early : late) = residentPages();
    return 0;
  }
};

void printList(benchmark::State& state) {
  const std::string file = fileNamed("kqbench-list.pdf");
  static const auto vantile = listOf(file);
  const auto watch = std::make_shared<MemoryWatch>();
  setOwner(*vantile, watch);
  for (auto _ : state) {
    if (printJob(*vantile, PrintDialogs::suppressed) != 0) state.SkipWithError("the job failed");
  }
  constexpr long tenMegabytes = 2560;
  if (watch->late > watch->early + tenMegabytes) state.SkipWithError("memory grows with the pages");
  std::remove(file.c_str());
}

void bareCairo(benchmark::State& state) {
  const std::string file = fileNamed("kqbench-bare.pdf");
  for (auto _ : state) {
    constexpr double point = 72.0 / 600;
    cairo_surface_t* const paper = cairo_pdf_surface_create(file.c_str(), 612, 792);
    cairo_t* const cairo = cairo_create(paper);
    cairo_scale(cairo, point, point);
    cairo_select_font_face(cairo, "Liberation Sans", CAIRO_FONT_SLANT_NORMAL, CAIRO_FONT_WEIGHT_NORMAL);
    cairo_set_font_size(cairo, 75);
    for (int row = 0; row < listRows; row++) {
      for (int column = 0; column < columns; column++) {
        cairo_move_to(cairo, 600 + column * 480, 600 + row % rowsOnPage * 100 + 75);
        cairo_show_text(cairo, textOf(row, column).c_str());
      }
      if (row % rowsOnPage == rowsOnPage - 1 || row == listRows - 1) cairo_show_page(cairo);
    }
    cairo_destroy(cairo);
    cairo_surface_finish(paper);
    if (cairo_surface_status(paper) != CAIRO_STATUS_SUCCESS) state.SkipWithError("the file failed");
    cairo_surface_destroy(paper);
  }
  std::remove(file.c_str());
}

const Compare printing({"print 100,000 rows of eight columns", "bare cairo", 1 / 0.7, printList, bareCairo});

VnInstance& grouped() {
  static const auto vantile = [] {
    auto made = makeVantile(
        "release 8; vantile(units=2) detail(height=166) table(column=(type=char(40) name=name dbname=\"name\") "
        "column=(type=long name=dept dbname=\"dept\") sort=\"name A\") group(level=1 by=(\"dept\") header.height=200)");
    Rows& rows = *viewOf(*made).rows;
    for (long row = 0; row < 1000000; row++) {
      const std::string name = "item " + std::to_string(row * 7919 % 300007);
      rows.append(std::array<Cell, 2>{Cell::text(name), Cell(double(row / 2000))});
    }
    return made;
  }();
  return *vantile;
}

void layOutRows(benchmark::State& state) {
  constexpr Target screen{.scale = {.units = 2}, .page = {800, 600}};
  for (auto _ : state) {
    markDefinitionChanged(grouped());  // groups are found anew too
    benchmark::DoNotOptimize(buildLayout(grouped(), viewOf(grouped()), screen).height());
  }
}

void sortRows(benchmark::State& state) {
  const VnSortKey& key = grouped().table->sort.keys.front();
  const SortKey keys[] = {{key.expression->expression, key.descending}};
  for (auto _ : state) benchmark::DoNotOptimize(sortedOrder(viewOf(grouped()), keys).data());
}

const Compare layout({"lay out a million rows in groups", "sorting them by a text", 1, layOutRows, sortRows});

}  // namespace
