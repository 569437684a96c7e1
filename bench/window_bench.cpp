// A key that scrolls through a million rows.
#include "bench/bench.h"
#include "vantile/window/testing/windowfixture.h"

namespace {

using namespace platform;
using namespace vn;

constexpr long allRows = 1000000;
constexpr int columnCount = 10;

std::string definition() {
  std::string table, objects;
  for (int i = 1; i <= columnCount; i++) {
    const std::string number = std::to_string(i), name = "c" + number;
    table += "column=(type=long name=" + name + " dbname=\"" + name + "\") ";
    objects += "column(name=" + name + " band=detail id=" + number + " x=\"" + std::to_string(i * 60) +
               "\" y=\"1\" height=\"16\" width=\"56\" tabsequence=" + number + "0 font.face=\"Arial\" font.height=\"-9\") ";
  }
  return "release 8; vantile(units=1) detail(height=18) table(" + table + ") " + objects;
}

const WindowFixture& stage() {
  static const WindowFixture* const made = [] {
    const auto* const stage = new WindowFixture(definition(), {700, 600}, WS_VSCROLL);  // never ends: windows last as long as the program
    Rows& rows = *viewOf(stage->vantile()).rows;
    for (long row = 0; row < allRows; row++) {
      Cell cells[columnCount];
      for (int column = 0; column < columnCount; column++) cells[column] = double(row * column % 9973);
      rows.append(cells);
    }
    arrangeRows(stage->vantile());
    return stage;
  }();
  return *made;
}

void pressKeys(benchmark::State& state) {
  const Window window = stage().window;
  bool isBack = false;
  for (auto _ : state) {
    window.sendMessage(WM_KEYDOWN, isBack ? VK_PRIOR : VK_NEXT);
    isBack = !isBack;
  }
}

void paintPage(benchmark::State& state) {
  const Window window = stage().window;
  for (auto _ : state) {
    window.invalidateRect();
    window.updateWindow();
  }
}

const Compare paging({"scroll a page of a million rows by a key", "painting that page alone", 3, pressKeys, paintPage});

}  // namespace
