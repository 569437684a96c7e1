// Nested reports under many parents and with many rows: printing, retrieving, memory and painting.
#include <malloc.h>

#include <array>
#include <cstdio>
#include <filesystem>
#include <fstream>
#include <string>

#include "bench/bench.h"
#include "bench/support.h"
#include "platform/window/messages.h"
#include "vantile/children/nestedloader.h"
#include "vantile/rows/database/retrieve.h"
#include "vantile/rows/operations/rowoperations.h"
#include "vantile/rows/store/rows.h"
#include "vantile/window/testing/nestedfixture.h"

namespace {

constexpr long usualParentCount = 10000;
constexpr long rowsPerParent = 5;

const std::string productObjects =
    "detail(height=250)" + vn::fieldAt("detail", "id") + vn::fieldAt("detail", "name", 1500) + vn::fieldAt("detail", "city", 3000);

std::string productTable(const std::string& condition, const std::string& arguments) {
  return "table(column=(type=long name=id dbname='id') column=(type=char(40) name=name dbname='name') column=(type=char(40) name=city "
         "dbname='city') retrieve='select id, name, city from products where " +
         condition + "' " + arguments + ")";
}

// The window is never destroyed, because the window system's static data may be gone by then.
vn::Window openConnectedReport(const std::string& definition, vm::HostContext* host) {
  auto* const vantile = reinterpret_cast<VnVantile*>(vn::compileSyntax(definition, host).vantile.release());
  const vn::Window window(vnCreateWindow(0, "", platform::WS_VISIBLE | platform::WS_POPUP, 0, 0, 800, 600, 0, 0, 0, vantile));
  vnSetTrans(window.id(), reinterpret_cast<VmTransaction*>(&ProductDatabase::instance().connection()));
  return window;
}

// Replaces the rows of the parent, which retrieves all children.
void fillParents(vn::Window window, long count) {
  vn::VnInstance& vantile = *vn::instanceOf(window);
  vn::discardRows(vantile);
  for (long row = 0; row < count; row++) vn::appendValues(*vn::viewOf(vantile).rows, std::array{DbValue(double(row))});
  vn::arrangeRows(vantile);
}

vn::Window openNestedReport(long parentCount, long childRows) {
  const std::filesystem::path library = temporaryFile("kqbench-nested");
  std::filesystem::create_directory(library);
  std::ofstream(library / "kid.vn") << vn::reportHead() << productObjects
                                    << productTable("id > :low and id <= :high", "arguments=(('low', number), ('high', number))");
  static vm::HostContext host;
  host.libraries = {library.string()};

  const std::string size = std::to_string(childRows);
  const vn::Window window =
      openConnectedReport(vn::reportHead() + "table(column=(type=long name=p dbname='p')) detail(height=500 height.autosize=yes)" +
                              vn::fieldAt("detail", "p") + "report(band=detail dataobject='kid' height.autosize=yes" +
                              vn::placeOf(0, 250, 6000, 250) + vn::nestArguments({"p * " + size, "(p + 1) * " + size}) + ")",
                          &host);
  fillParents(window, parentCount);
  std::filesystem::remove_all(library);
  return window;
}

// Setting the file name also discards the layout.
void printReportWindow(benchmark::State& state, vn::Window window) {
  const std::string file = temporaryFile("kqbench-nested.pdf");
  for (auto _ : state) {
    vnModify(window.id(), ("vantile.print.filename='" + file + "'").c_str());
    if (window.sendMessage(VNM_PRINT, /*withoutDialogs=*/1) != VN_OK) state.SkipWithError("the job failed");
  }
  std::remove(file.c_str());
}

template <long parentCount>
void printNestedReport(benchmark::State& state) {
  static const vn::Window window = openNestedReport(parentCount, rowsPerParent);
  printReportWindow(state, window);
}

void printGroupedReport(benchmark::State& state) {
  static const vn::Window window = [] {
    const std::string parent = "int((id - 1) / " + std::to_string(rowsPerParent) + ")";
    const vn::Window grouped =
        openConnectedReport(vn::reportHead() + productTable("id > 0 and id <= " + std::to_string(usualParentCount * rowsPerParent), "") +
                                productObjects + "group(level=1 by=('" + parent + "') header.height=250)" + vn::fieldAt("header.1", parent),
                            nullptr);
    vnRetrieve(grouped.id(), 0, nullptr);
    return grouped;
  }();
  printReportWindow(state, window);
}

void retrieveChildren(benchmark::State& state) {
  static const vn::Window window = openNestedReport(1, rowsPerParent);
  for (auto _ : state) fillParents(window, usualParentCount);
  if (window.sendMessage(VNM_NESTEDROWCOUNT) != usualParentCount * rowsPerParent) state.SkipWithError("rows are missing");
}

void runBareStatements(benchmark::State& state) {
  vm::Transaction& database = ProductDatabase::instance().connection();
  for (auto _ : state) {
    for (long low = 0; low < usualParentCount * rowsPerParent; low += rowsPerParent) {
      database.prepare("select id, name, city from products where id > " + std::to_string(low) +
                       " and id <= " + std::to_string(low + rowsPerParent));
      if (!database.execute()) state.SkipWithError("the statement failed");
      while (database.fetch()) benchmark::DoNotOptimize(database.columns().data());
    }
  }
}

// This includes the layout for the screen.
double kilobytesPerParent() {
  const vn::Window window = openNestedReport(1, rowsPerParent);
  const auto bytesInUse = [] { return double(mallinfo2().uordblks + mallinfo2().hblkhd); };
  const double before = bytesInUse();
  fillParents(window, usualParentCount);
  window.updateWindow();
  return (bytesInUse() - before) / usualParentCount / 1024;
}

template <long childRows, bool isPreview>
void paintInsideChild(benchmark::State& state) {
  static const vn::Window window = [] {
    const vn::Window opened = openNestedReport(1, childRows);
    if (isPreview) vnModify(opened.id(), "vantile.print.preview=yes");
    opened.sendMessage(platform::WM_VSCROLL, platform::SB_PAGEDOWN);
    opened.updateWindow();
    return opened;
  }();
  for (auto _ : state) {
    window.invalidateRect();
    window.updateWindow();
  }
}

const Compare printingNested({"print 10,000 parents of 5 rows", "one grouped report", 2, printNestedReport<usualParentCount>,
                              printGroupedReport});
const Compare printingMoreNested({"print 40,000 parents of 5 rows", "10,000 parents", 5, printNestedReport<4 * usualParentCount>,
                                  printNestedReport<usualParentCount>});
const Compare retrievingNested({"retrieve 10,000 nested reports", "the bare statements", 4, retrieveChildren, runBareStatements});
const Compare nestedMemory(MemoryComparison{"memory of a parent with 5 nested rows", "1 KB", 5, kilobytesPerParent});
const Compare paintingNested({"paint in a nested report of 100,000 rows", "one of 100 rows", 2, paintInsideChild<100000, false>,
                              paintInsideChild<100, false>});
const Compare previewingNested({"preview in a nested report of 100,000 rows", "one of 100 rows", 2, paintInsideChild<100000, true>,
                                paintInsideChild<100, true>});

}  // namespace
