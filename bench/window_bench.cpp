// Windows with a million rows: scrolling by the Page Up and Page Down keys, and selecting and resizing a column of a grid.
#include <string>

#include "bench/bench.h"
#include "bench/support.h"
#include "vantile/record/gridtable.h"
#include "vantile/window/testing/windowfixture.h"

namespace {

using namespace platform;
using namespace vn;

constexpr int windowColumnCount = 10;

constexpr int columnWidth = 56;
constexpr int gridHeaderHeight = 20;

std::string definition(VnStyle style) {
  std::string table;
  std::string objects;
  for (int i = 1; i <= windowColumnCount; i++) {
    const std::string number = std::to_string(i);
    const std::string name = "c" + number;
    table += "column=(type=long name=" + name + " dbname=\"" + name + "\") ";
    objects += "column(name=" + name + " band=detail id=" + number + " x=\"" + std::to_string(i * 60) +
               "\" y=\"1\" height=\"16\" width=\"" + std::to_string(columnWidth) + "\" tabsequence=" + number +
               "0 font.face=\"Arial\" font.height=\"-9\") ";
  }
  const int headerHeight = style == gridStyle ? gridHeaderHeight : 0;
  return "release 8; vantile(units=1 processing=" + std::to_string(style) + ") header(height=" + std::to_string(headerHeight) +
         ") detail(height=18) table(" + table + ") " + objects;
}

// The fixture is never destroyed, because the window system's static data may be gone by then.
template <VnStyle style>
const WindowFixture& sharedFixture() {
  static const WindowFixture* const shared = [] {
    const auto* const fixture = new WindowFixture(definition(style), {700, 600}, WS_VSCROLL);
    Rows& rows = *viewOf(fixture->vantile()).rows;
    for (long row = 0; row < oneMillion; row++) {
      Cell cells[windowColumnCount];
      for (int column = 0; column < windowColumnCount; column++) cells[column] = double(row * column % 9973);
      rows.append(cells);
    }
    arrangeRows(fixture->vantile());
    return fixture;
  }();
  return *shared;
}

void pressKeys(benchmark::State& state) {
  const Window window = sharedFixture<formStyle>().window;
  bool isPageUp = false;
  for (auto _ : state) {
    window.sendMessage(WM_KEYDOWN, isPageUp ? VK_PRIOR : VK_NEXT);
    isPageUp = !isPageUp;
  }
}

template <VnStyle style>
void paintPage(benchmark::State& state) {
  const Window window = sharedFixture<style>().window;
  for (auto _ : state) {
    window.invalidateRect();
    window.updateWindow();
  }
}

void selectColumn(benchmark::State& state) {
  const WindowFixture& grid = sharedFixture<gridStyle>();
  const std::string statement = "vantile.selected='1/" + std::to_string(oneMillion) + "/c2'";
  for (auto _ : state) {
    if (!grid.modify(statement)) state.SkipWithError("the column could not be selected");
    grid.window.updateWindow();
  }
  grid.modify("vantile.selected=''");
}

// The border of the first column is dragged back and forth.
void resizeColumn(benchmark::State& state) {
  const WindowFixture& grid = sharedFixture<gridStyle>();
  constexpr int distance = 10;
  constexpr int y = gridHeaderHeight / 2;
  for (auto _ : state) {
    const int width = std::stoi(grid.describe("c1.width"));
    const int from = gridColumnGap + width;
    const int to = width > columnWidth ? from - distance : from + distance;
    grid.send(WM_LBUTTONDOWN, MK_LBUTTON, makeParam(from, y));
    grid.send(WM_MOUSEMOVE, MK_LBUTTON, makeParam(to, y));
    grid.send(WM_LBUTTONUP, 0, makeParam(to, y));
    grid.window.updateWindow();
    if (std::stoi(grid.describe("c1.width")) == width) state.SkipWithError("the column was not resized");
  }
}

// The last full sheet of a report is painted in the print preview.
template <int rowCount>
void previewLastSheet(benchmark::State& state) {
  const Window window(
      vnCreateWindow(0, "", WS_VISIBLE | WS_POPUP, 0, 0, 850, 700, 0, 0, 0, vnCompile(definition(formStyle).c_str(), nullptr, nullptr, 0)));
  VnInstance& vantile = *instanceOf(window);
  const Cell cells[windowColumnCount] = {1.0, 2.0, 3.0, 4.0, 5.0, 6.0, 7.0, 8.0, 9.0, 10.0};
  for (int row = 0; row < rowCount; row++) viewOf(vantile).rows->append(cells);
  arrangeRows(vantile);
  vnModify(window.id(), "vantile.print.preview=yes");
  window.sendMessage(VNM_SCROLLLASTROW);
  window.sendMessage(VNM_SCROLLPRIORPAGE);

  for (auto _ : state) {
    window.invalidateRect();
    window.updateWindow();
  }
  window.destroyWindow();
}

const Compare previewing({"preview a sheet of 100,000 rows", "one of 100 rows", 2, previewLastSheet<100'000>, previewLastSheet<100>});
const Compare selecting({"select a column of a million rows", "painting the page alone", 1.5, selectColumn, paintPage<gridStyle>});
const Compare resizing({"resize a column of a million rows", "painting the page alone", 3, resizeColumn, paintPage<gridStyle>});
const Compare paging({"scroll a page of a million rows by a key", "painting that page alone", 3, pressKeys, paintPage<formStyle>});

}  // namespace
