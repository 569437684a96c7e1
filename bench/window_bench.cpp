// Scrolling a window with a million rows by the Page Up and Page Down keys.
#include <string>

#include "bench/bench.h"
#include "bench/support.h"
#include "vantile/window/testing/windowfixture.h"

namespace {

using namespace platform;
using namespace vn;

constexpr int columnCount = 10;

std::string definition() {
  std::string table;
  std::string objects;
  for (int i = 1; i <= columnCount; i++) {
    const std::string number = std::to_string(i);
    const std::string name = "c" + number;
    table += "column=(type=long name=" + name + " dbname=\"" + name + "\") ";
    objects += "column(name=" + name + " band=detail id=" + number + " x=\"" + std::to_string(i * 60) +
               "\" y=\"1\" height=\"16\" width=\"56\" tabsequence=" + number + "0 font.face=\"Arial\" font.height=\"-9\") ";
  }
  return "release 8; vantile(units=1) detail(height=18) table(" + table + ") " + objects;
}

// The fixture is never destroyed, because the window system's static data may be gone by then.
const WindowFixture& sharedFixture() {
  static const WindowFixture* const shared = [] {
    const auto* const fixture = new WindowFixture(definition(), {700, 600}, WS_VSCROLL);
    Rows& rows = *viewOf(fixture->vantile()).rows;
    for (long row = 0; row < oneMillion; row++) {
      Cell cells[columnCount];
      for (int column = 0; column < columnCount; column++) cells[column] = double(row * column % 9973);
      rows.append(cells);
    }
    arrangeRows(fixture->vantile());
    return fixture;
  }();
  return *shared;
}

void pressKeys(benchmark::State& state) {
  const Window window = sharedFixture().window;
  bool isPageUp = false;
  for (auto _ : state) {
    window.sendMessage(WM_KEYDOWN, isPageUp ? VK_PRIOR : VK_NEXT);
    isPageUp = !isPageUp;
  }
}

void paintPage(benchmark::State& state) {
  const Window window = sharedFixture().window;
  for (auto _ : state) {
    window.invalidateRect();
    window.updateWindow();
  }
}

const Compare paging({"scroll a page of a million rows by a key", "painting that page alone", 3, pressKeys, paintPage});

}  // namespace
