// Filling a window row by row, as an application does, while redraw is off. Groups and their totals must not be computed until it is on
// again, or the time grows with the square of the number of rows.
#include <cstdint>
#include <string>

#include "bench/bench.h"
#include "vantile/window/testing/testtable.h"
#include "vantile/window/testing/windowfixture.h"

namespace {

constexpr int filledRowCount = 8000;
constexpr int rowsPerFilledGroup = 10;

// The fixture is never destroyed, because that would destroy the windows of other benchmarks too.
vn::WindowFixture& openWindowToFill(const std::string& statements) {
  const vn::TestTable table{.columns = {{"team"}, {"amount"}}, .statements = statements};
  return *new vn::WindowFixture(table.definition(), {400, 300}, VNS_VSCROLL);
}

void fillRowByRow(benchmark::State& state, const vn::WindowFixture& fixture) {
  for (auto _ : state) {
    fixture.send(VNM_RESET);
    fixture.send(platform::WM_SETREDRAW, /*isOn=*/false);
    for (int row = 1; row <= filledRowCount; row++) {
      const std::int32_t team = row / rowsPerFilledGroup;
      fixture.send(VNM_INSERTROW);
      vnSetItemLong(fixture.window.id(), row, 1, &team);
    }
    fixture.send(platform::WM_SETREDRAW, /*isOn=*/true);
    fixture.window.updateWindow();
  }
}

void fillWithGroups(benchmark::State& state) {
  static const vn::WindowFixture& fixture = openWindowToFill(
      "group(level=1 by=('team') trailer.height=20) "
      "compute(band=trailer.1 expression='sum(team for group 1)' x='0' y='0' width='58' height='18')");
  fillRowByRow(state, fixture);
}

void fillWithoutGroups(benchmark::State& state) {
  static const vn::WindowFixture& fixture = openWindowToFill("");
  fillRowByRow(state, fixture);
}

const Compare fillingGroups({"insert and set 8,000 grouped rows with redraw off", "the same without groups", 2, fillWithGroups,
                             fillWithoutGroups});

}  // namespace
