#include <gtest/gtest.h>
#include <unistd.h>

#include <cstdint>
#include <filesystem>
#include <limits>
#include <regex>
#include <string>
#include <string_view>

#include "platform/controls/filedialog.h"
#include "platform/controls/messagebox.h"
#include "platform/draw/dc.h"
#include "platform/files/file.h"
#include "platform/files/testing/fulldisk.h"
#include "platform/testing/seededruns.h"
#include "platform/window/clipboard.h"
#include "platform/window/testing/person.h"
#include "vantile/host/graph/testing/graphcases.h"
#include "vantile/host/graph/testing/graphfixture.h"

namespace vn {
namespace {

TEST(GraphExports, EachIsCalledFromC) {
  static std::string called;
  platform::Person person;
  platform::Bitmap picture(600, 400);
  platform::Dc dc(picture);
  const platform::Window window =
      platform::createWindow({.className = "static", .style = platform::WS_VISIBLE | platform::WS_POPUP, .width = 600, .height = 400});
  runGraphCases(window.id(), &dc, [](const char* text, int line, int holds) {
    called += std::string(text) + "(";
    EXPECT_TRUE(holds) << "graphcases.c:" << line << ": " << text;
  });

  const std::string header = platform::readFile("include/kqvne80_graph.h").value();
  const std::regex declaration("\n\\w[^(\n]* (BGR_\\w+\\()");
  int count = 0;
  for (std::sregex_iterator match(header.begin(), header.end(), declaration); match != std::sregex_iterator(); ++match) {
    const std::string name = (*match)[1];
    EXPECT_NE(called.find(name), called.npos) << name;
    count++;
  }
  EXPECT_EQ(count, 201);
}

TEST(GraphImport, ReadsRowsOfThreeFields) {
  const struct {
    BgrImport request;
    int result;
    const char* data;
  } cases[] = {
      {{"B\tx\t1\r\nA\ty\t2\r\nB\tx\t3", VNIMPORT_STRING, 1, 0, 0}, 3, "A: x=null y=2; B: x=3"},
      {{"A\tx\t1\nA\ty\t2\n", VNIMPORT_STRING, 0, 0, 0}, 2, "A: x=1 y=2"},
      {{"A\nB\tx\ny\t1\n", VNIMPORT_STRING, 1, 0, 0}, 1, "A\nB: x\ny=1"},
      {{"head\r\n1\tA\tx\t1\tmore\r\n2\tA\ty\t2\r\nrest", VNIMPORT_STRING, 2, 3, 2}, 2, "A: x=1 y=2"},
      {{"A\tx\t1\r\n\x1A", VNIMPORT_STRING, 1, 0, 0}, 1, "A: x=1"},
      {{"A\tx\t1\r\nB\ty\tmany\r\nA\tz\t3", VNIMPORT_STRING, 1, 0, 0}, -1, "A: x=1; B:"},
      {{"A\tx\t1\r\nA\ty\r\nA\tz\t3", VNIMPORT_STRING, 1, 0, 0}, -2, "A: x=1"},
      {{"A\tx\t1\r\n\r\nA\tz\t3", VNIMPORT_STRING, 1, 0, 0}, -2, ":; A: x=1"},
      {{"A\tx\t1", VNIMPORT_STRING, 2, 0, 0}, VNIE_NOROW, ""},
      {{"A\tx\t1", VNIMPORT_STRING, 2, 1, 0}, -3, ""},
      {{"A\tx\t1", 9, 1, 0, 0}, VNIE_BADKIND, ""},
      {{"folder.txt/data", VNIMPORT_FILE, 1, 0, 0}, VNIE_BADEXTENSION, ""},
      {{"missing.txt", VNIMPORT_FILE, 1, 0, 0}, VNIE_CANNOTOPEN, ""},
  };
  for (const auto& [request, result, data] : cases) {
    const OwnedGraph graph = makeGraph();
    EXPECT_EQ(BGR_Import(graph.get(), &request), result) << request.source;
    EXPECT_EQ(graphDataText(graph.get()), data) << request.source;
  }

  const OwnedGraph scatter = makeGraph();
  BGR_SetGraphType(scatter.get(), BGR_SCATTER);
  EXPECT_EQ(importText(scatter.get(), "A\t2\t1\r\nA\t2\t3\r\nA\tx\t4"), -1);
  EXPECT_EQ(graphDataText(scatter.get()), "A: 2=1 2=3");
}

TEST(GraphImport, DataAfterAResetIsNotReplacedByPlaceholders) {
  const OwnedGraph graph = makeGraph();
  BGR_CreateTestData(graph.get());
  BGR_Reset(graph.get(), BGR_RESET_ALL);
  importText(graph.get(), "a\tx\t1\r\nB\tx\t2");
  BGR_SetGraphType(graph.get(), BGR_LINE);
  EXPECT_EQ(graphDataText(graph.get()), "B: x=2; a: x=1");
}

struct GraphSaving : testing::Test {
  GraphSaving() {
    std::filesystem::create_directories(folder);
    importText(graph.get(), "North\tb\t1.5\r\nSouth\ta\t2\r\nSouth\tc\t-3");
    BGR_SetAxisLabel(graph.get(), BGR_SERIES_AXIS, "Region");
    BGR_SetAxisLabel(graph.get(), BGR_CATEGORY_AXIS, "Kind");
  }
  ~GraphSaving() override { std::filesystem::remove_all(folder); }

  // The name is longer than 128 bytes, and has a point before that of the extension.
  const std::string folder = testing::TempDir() + "graph." + std::string(130, 'x') + std::to_string(getpid());
  const std::string rows = "North\tb\t1.5\r\nSouth\ta\t2\r\nSouth\tc\t-3\r\n";
  platform::Person person;
  const OwnedGraph graph = makeGraph();
};

TEST_F(GraphSaving, WritesEveryTypeAndReadsTextAndDbaseBack) {
  for (int type = VNSAVE_EXCEL; type <= VNSAVE_SQL; type++) {
    const bool isDbase = type == VNSAVE_DBASE2 || type == VNSAVE_DBASE3;
    const std::string file = folder + "/data" + std::to_string(type) + (isDbase ? ".dbf" : ".TXT");
    for (const int headers : {-1, 0}) ASSERT_EQ(BGR_SaveAs(graph.get(), file.c_str(), type, headers), BGR_DONE) << type;

    // A workbook has its texts in UTF-16.
    std::string contents = platform::readFile(file).value();
    std::erase(contents, '\0');
    EXPECT_NE(contents.find("North"), contents.npos) << type;
    if (!isDbase && type != VNSAVE_TEXT) continue;

    const OwnedGraph copy = makeGraph();
    const BgrImport request{file.c_str(), VNIMPORT_FILE, 1, 0, 0};
    EXPECT_EQ(BGR_Import(copy.get(), &request), 3) << type;
    EXPECT_EQ(graphDataText(copy.get()), graphDataText(graph.get())) << type;
  }

  EXPECT_EQ(BGR_SaveAs(graph.get(), nullptr, VNSAVE_CLIPBOARD, -1), BGR_DONE);
  EXPECT_EQ(platform::getClipboardData(platform::CF_TEXT), "Region\tKind\t(None)\r\n" + rows);
}

TEST_F(GraphSaving, FailureLeavesTheOldFile) {
  const std::string file = folder + "/data.txt";
  ASSERT_EQ(BGR_SaveAs(graph.get(), file.c_str(), VNSAVE_TEXT, 0), BGR_DONE);
  {
    const platform::ScopedFullDisk fullDisk(5);
    EXPECT_EQ(BGR_SaveAs(graph.get(), file.c_str(), VNSAVE_CSV, 0), BGR_FAILED);
  }

  // This item has no category.
  BGR_InsertItem(graph.get(), 2, 0, 9, nullptr);
  EXPECT_EQ(BGR_SaveAs(graph.get(), file.c_str(), VNSAVE_CSV, 0), BGR_FAILED);
  EXPECT_EQ(platform::readFile(file), rows);
}

TEST_F(GraphSaving, DialogChoosesFileTypeAndHeadings) {
  person.answer(platform::IDCANCEL);
  EXPECT_EQ(BGR_SaveAs(graph.get(), "", VNSAVE_TEXT, 0), 1);

  person.onNextModal([&](platform::Dialog dialog) {
    EXPECT_EQ(dialog.getWindowText(), "Save Graph Data As");
    dialog.setDlgItemText(platform::fileNameEditId, folder + "/chosen");
    person.press('S', platform::MK_ALT);
    person.press('T', platform::MK_ALT);
    person.press(platform::VK_DOWN);
    person.press(platform::VK_RETURN);
  });
  EXPECT_EQ(BGR_SaveAs(graph.get(), nullptr, VNSAVE_SQL, 0), BGR_DONE);
  EXPECT_TRUE(platform::readFile(folder + "/chosen.csv").value_or("").starts_with("Region,Kind,"));
}

// Makes random calls on a few graphs, some of which have been destroyed.
class RandomGraphCaller {
 public:
  explicit RandomGraphCaller(platform::RandomSource& random) : random_(random) {}

  void step() {
    OwnedGraph& owned = graphs_[random_.below(std::size(graphs_))];
    BgrGraph* const graph = owned.get();
    const int first = number();
    const int second = number();
    const int third = number();
    const VmValue values[] = {value(), value()};

    switch (random_.below(12)) {
      case 0:
        if (random_.oneIn(4)) BGR_DestroyGraph(graph);
        if (random_.oneIn(2)) owned = makeGraph();
        break;
      case 1:
        random_.pick(withOneNumber)(graph, random_.between(-1, BGR_GRAPH_TYPE_COUNT));
        break;
      case 2:
        random_.pick(withTwoNumbers)(graph, first, second);
        break;
      case 3:
        random_.pick(withThreeNumbers)(graph, first, second, third);
        break;
      case 4:
        BGR_InsertItemObData(graph, first, second, values, random_.between(1, 2));
        break;
      case 5:
        BGR_SetItemObData(graph, first, second, values, random_.between(1, 2));
        BGR_InsertItem(graph, first, third, values[0].number, values[1].bytes);
        break;
      case 6:
        BGR_InsertCategoryObData(graph, first, values);
        BGR_DeleteCategoryObData(graph, values + 1);
        break;
      case 7:
      case 8:
        importText(graph, damagedRows());
        break;
      case 9:
        BGR_SaveAs(graph, nullptr, VNSAVE_CLIPBOARD, first);
        graphDataText(graph);
        break;
      default:
        BGR_UpdateGraph(graph, nullptr);
    }
  }

 private:
  static constexpr int (*withOneNumber[])(BgrGraph*, int) = {BGR_SetGraphType,    BGR_SetGraphType,    BGR_SetStacked,
                                                             BGR_Reset,           BGR_Set3D,           BGR_DestroySeries,
                                                             BGR_SetCategorySort, BGR_CreateSampleData};
  static constexpr int (*withTwoNumbers[])(BgrGraph*, int, int) = {BGR_DeleteItem,       BGR_SetItemNull,         BGR_ValidItemDataType,
                                                                   BGR_SetSeriesOverlay, BGR_SetSeriesBitmapEnum, BGR_SetSeriesFill,
                                                                   BGR_SetAxisAutoScale, BGR_SetAxisScaleType,    BGR_SetFontHeight};
  static constexpr int (*withThreeNumbers[])(BgrGraph*, int, int, int) = {BGR_SetItemFill, BGR_SetItemLineType, BGR_SetItemBitmapEnum,
                                                                          BGR_SetSeriesLineTypeEx, BGR_SetItemPieExplodePercent};

  int number() {
    constexpr int wild[] = {-1, 99, std::numeric_limits<int>::max(), std::numeric_limits<int>::min()};
    return random_.oneIn(8) ? random_.pick(wild) : random_.between(0, 3);
  }

  VmValue value() {
    constexpr int types[] = {VMT_NUMBER, VMT_NUMBER, VMT_NUMBER, VMT_TEXT, VMT_DATE, VMT_TIME, VMT_DATETIME, VMT_BOOLEAN, VMT_DECIMAL};
    constexpr double numbers[] = {0, 3, -7.5, 1e308, 1e-300, std::numeric_limits<double>::infinity()};
    VmValue value{};
    value.type = random_.pick(types);
    value.isNull = random_.oneIn(8);
    value.number = random_.pick(numbers);
    value.bytes = random_.oneIn(2) ? "12" : "text";
    value.moment.year = 125;
    value.moment.day = std::uint8_t(random_.between(0, 32));
    return value;
  }

  std::string damagedRows() {
    constexpr std::string_view noise = "\t\r\n\"\x1A-e9:/.\xFF";
    std::string text = "A\t1\t5\r\n@overlay\t2\t-3\r\nB\t2025-03-01\t7\r\nB\t10:30\t2025-01-01\r\n";
    for (int count = random_.between(0, 3); count > 0; count--) {
      const std::size_t offset = random_.below(text.size());
      text[offset] = random_.pick(noise);
    }
    return text;
  }

  platform::RandomSource& random_;
  OwnedGraph graphs_[2] = {makeGraph(), makeGraph()};
};

TEST(GraphExports, SurviveRandomCalls) {
  platform::forEachSeed(40, [](platform::RandomSource& random) {
    RandomGraphCaller caller(random);
    for (int step = 0; step < 80; step++) caller.step();
  });
}

}  // namespace
}  // namespace vn
