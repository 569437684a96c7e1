// Painting a window whose cells are all looked up in a drop-down Vantile.
#include <array>
#include <filesystem>
#include <fstream>
#include <string>

#include "bench/bench.h"
#include "bench/support.h"
#include "vantile/children/lookup.h"
#include "vantile/window/testing/testtable.h"
#include "vantile/window/testing/windowfixture.h"

namespace {

constexpr int lookupColumnCount = 5;
constexpr long lookupRowCount = 30;

// All texts have the same length, so that drawing them costs the same for every size of list.
void fillLookupList(vn::VnInstance& list, long size) {
  for (long key = 0; key < size; key++) {
    const std::array values{DbValue(double(key)), DbValue(std::to_string(oneMillion + key))};
    vn::appendValues(*vn::viewOf(list).rows, values);
  }
}

// The items are spread over the whole list. The fixture is never destroyed, because the window system's static data may be gone by then.
vn::Window openWindowWithLists(long listSize) {
  const std::filesystem::path library = temporaryFile("kqbench-lists");
  std::filesystem::create_directory(library);
  std::ofstream(library / "keys.vn") << vn::TestTable{{{"k"}, {"v", "char(10)"}}}.definition();
  static vm::HostContext host;
  host.libraries = {library.string()};

  vn::TestTable table;
  const std::string style = "ddvn.name=keys ddvn.datacolumn=k ddvn.displaycolumn=v ddvn.useasborder=no";
  for (int column = 0; column < lookupColumnCount; column++) table.columns.push_back({"c" + std::to_string(column), "long", style});

  constexpr long prime = 7919;
  for (long item = 0; item < lookupRowCount * lookupColumnCount; item++) {
    table.data += (item ? ", " : "") + std::to_string(item * prime % listSize);
  }

  const auto* const fixture = new vn::WindowFixture(table.definition(), {400, 600}, 0, &host);
  for (const vn::VnColumnObject* column : fixture->vantile().columnObjects()) fillLookupList(vn::lookupOf(*column)->list, listSize);
  std::filesystem::remove_all(library);

  // The first paint builds the indexes.
  fixture->window.invalidateRect();
  fixture->window.updateWindow();
  return fixture->window;
}

template <long listSize>
void paintLookedUpCells(benchmark::State& state) {
  static const vn::Window window = openWindowWithLists(listSize);
  for (auto _ : state) {
    window.invalidateRect();
    window.updateWindow();
  }
}

const Compare lookingUp({"paint cells from lists of 100,000 rows", "lists of 10 rows", 1.5, paintLookedUpCells<100000>,
                         paintLookedUpCells<10>});

}  // namespace
