// Applying the changes that a browser posts. Each row has to be found, and that must not take longer because there are many.
#include <string>
#include <vector>

#include "bench/bench.h"
#include "bench/support.h"
#include "vantile/rows/operations/rowoperations.h"
#include "vantile/rows/store/view.h"
#include "vantile/window/testing/testtable.h"
#include "vantile/window/testing/windowfixture.h"

namespace {

constexpr long postedChanges = 1000;

// The fixture is never destroyed, because that would destroy the windows of other benchmarks too.
vn::WindowFixture& openWindowWithRows(long rowCount) {
  const vn::TestTable table{.columns = {{.name = "id", .column = "key=yes"}, {.name = "price", .type = "decimal(2)"}},
                            .table = "update='products'"};
  vn::WindowFixture& fixture = *new vn::WindowFixture(table.definition(), {400, 300}, VNS_VSCROLL);
  vn::Rows& rows = *vn::viewOf(fixture.vantile()).rows;
  for (long row = 0; row < rowCount; row++) rows.append(std::vector<vn::Cell>{double(row), vn::Decimal{row, 2}});
  vn::arrangeRows(fixture.vantile());
  return fixture;
}

void postChanges(benchmark::State& state, const vn::WindowFixture& fixture) {
  const long distance = fixture.send(VNM_ROWCOUNT) / postedChanges;
  std::string context = "(products 0)(1 )(";
  for (long change = 0; change < postedChanges; change++) {
    const std::string row = std::to_string(change * distance);
    context += "(ModifyRow " + row + " ((1 0 '" + row + "')) ((2 0 '12.50')))";
  }
  context += ")";

  for (auto _ : state) {
    if (vnSetHTMLAction(fixture.window.id(), "PageNext", context.c_str()) != 0) state.SkipWithError("The changes were refused.");
  }
}

void postToMillionRows(benchmark::State& state) {
  static const vn::WindowFixture& fixture = openWindowWithRows(oneMillion);
  postChanges(state, fixture);
}

void postToFewRows(benchmark::State& state) {
  static const vn::WindowFixture& fixture = openWindowWithRows(10000);
  postChanges(state, fixture);
}

const Compare postingChanges({"apply 1,000 posted changes to a million rows", "the same with 10,000 rows", 3, postToMillionRows,
                              postToFewRows});

}  // namespace
