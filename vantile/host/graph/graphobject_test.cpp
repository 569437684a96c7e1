// Graph objects of a Vantile, as their owner sees them.
#include <gtest/gtest.h>
#include <unistd.h>

#include <cstdio>
#include <cstdlib>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "hostapi/hostcontext.h"
#include "platform/files/file.h"
#include "vantile/graph/model/labels.h"
#include "vantile/host/graph/access.h"
#include "vantile/host/graph/testing/graphfixture.h"
#include "vantile/render/painting/metafile.h"
#include "vantile/window/testing/scriptcalls.h"
#include "vantile/window/testing/windowfixture.h"

namespace vn {
namespace {

struct GraphWindow : WindowFixture {
  explicit GraphWindow(const TestTable& table, Size size = {500, 200}, vm::HostContext* host = nullptr)
      : WindowFixture(table.definition(), size, 0, host) {}

  BgrGraph* graph() const { return graphNamed(window.id()); }

  std::string data() {
    settle();
    return graphDataText(graph());
  }

  // Paints the whole window, and returns the data of each graph that is built for that.
  std::string dataBuiltByPainting() {
    std::string all;
    owner->on(VNN_GRAPHCREATED, [&] {
      all += "[" + graphDataText(graph()) + "]";
      return 0;
    });
    window.invalidateRect();
    settle();
    owner->removeHandlers();
    return all;
  }
};

bool showsColor(const platform::Bitmap& picture, Color color) {
  for (int y = 0; y < picture.size().cy; y++)
    for (int x = 0; x < picture.size().cx; x++)
      if (picture.getPixel({x, y}) == color) return true;
  return false;
}

TEST(GraphObject, MakesItemsFromRows) {
  const struct {
    std::string properties;
    const char* data;
  } cases[] = {
      {averagesByRegion, "North: 1=7.5 2=null; South: 1=4 2=null 3=6"},
      {std::string(averagesByRegion) + "series.sort='2' category.sort='2'", "South: 3=6 2=null 1=4; North: 3=null 2=null 1=7.5"},
      {"series='amount > 5' category='4 - period' values='count(period for graph)' category.sort='0'",
       "false: 2=1 3=2; true: 2=null 3=1 1=1"},
      {"category='period' values='amount' category.sort='0'", ": 1=10 1=4 2=null 1=5 3=6"},
      {"series='amount' category='region' values='period'",
       ": North=2; 10: North=1; 4: North=null South=1; 5: North=1; 6: North=null South=3"},
      {"category='region' values='amount'", ": North=10 North=null North=5 South=4 South=6"},
      {"category='amount' values='count(period for graph)'", ": =null 4=1 5=1 6=1 10=1"},
      {"category='region' values='sum(amount for graph) / sum(amount for all)'", ": North=0.6 South=0.4"},
      {"category='region' values='len(max(region + \"with a long tail\" for graph))'", ": North=21 South=21"},
      {"category='date(2025, period, 1)' values='sum(amount for graph)' category.dispattr.format='mmm'", ": Jan=19 Feb=0 Mar=6"},
      {"series='region, \"@overlay~tAll\"' category='period' values='max(amount for graph), sum(amount for graph)'",
       "All: 1=19 2=0 3=6; North: 1=10 2=null; South: 1=4 2=null 3=6"},
      {std::string(averagesByRegion) + "graphtype='14'", "North: 1=10 1=5 2=null; South: 1=4 3=6"},
      {"category='period' values='region'", ": 1=null 1=null 1=null 2=null 3=null"},
      {"category='period'", ""},
  };
  for (const auto& [properties, data] : cases) EXPECT_EQ(GraphWindow(salesWithGraph(properties)).data(), data) << properties;
}

// As doubles, the two accounts are the same.
TEST(GraphObject, HasOneCategoryForEachLongCode) {
  const TestTable table{.columns = {{"account", "decimal(0)"}, {"amount", "number"}},
                        .data = "123456789012345677, 100, 123456789012345678, 5, 123456789012345677, 1",
                        .statements =
                            "graph(band=foreground name=gr x='200' y='0' width='300' height='200' category='account' "
                            "values='sum(amount for graph)')"};
  EXPECT_EQ(GraphWindow(table).data(), ": 123456789012345677=101 123456789012345678=5");
}

TEST(GraphObject, GetsNoSeriesWhenThereWouldBeTooManyItems) {
  TestTable table = salesWithGraph("series='id' category='id' values='id'");
  table.columns = {{"id"}};
  table.data = numbersUpTo(4473);
  EXPECT_EQ(GraphWindow(table).data(), "");
}

TEST(GraphObject, TakesItsSettingsFromItsProperties) {
  GraphWindow fixture(salesWithGraph(
      std::string(averagesByRegion) +
      "graphtype='15' title='x\tstring(rowcount()) + \" sales\"' legend='9' spacing='40' backcolor='536870912' values.majorgridline='3' "
      "values.minortic='2' values.scaletype='3' values.autoscale='0' values.minimumvalue='2' values.label='Euros' "
      "values.dispattr.alignment='2' values.dispattr.font.height='-9' values.labeldispattr.textcolor='255' "
      "legend.dispattr.displayexpression=\"series + ' ' + string(seriespercentofgraph, '0%')\""));
  const auto live = graph::findGraph(fixture.graph());
  ASSERT_TRUE(live);
  const graph::Graph& graph = live->graph();
  const graph::Axis& axis = graph.axes[BGR_VALUE_AXIS];
  EXPECT_EQ(graph.title + " " + axis.title, "5 sales Euros");
  EXPECT_EQ((std::vector{graph.type, graph.legendPosition, graph.gapPercent, graph.hasBorder, int(graph.fill.background)}),
            (std::vector<int>{BGR_AREA_3D, BGR_LEGEND_BOTTOM, 40, 0, BGR_TRANSPARENT}));
  EXPECT_EQ((std::vector{axis.majorGridLine, axis.minorTick, axis.scaleType, int(axis.minimum), int(axis.maximum)}),
            (std::vector<int>{BGR_LINE_DOT, BGR_TICK_INSIDE, BGR_SCALE_LOGE, 2, 100}));
  EXPECT_EQ(graph.texts[BGR_TEXT_VALUE_LABELS].alignment, BGR_ALIGN_CENTER);
  EXPECT_EQ(graph.texts[BGR_TEXT_VALUE_LABELS].font.height, -12);
  EXPECT_EQ(graph.texts[BGR_TEXT_VALUE_TITLE].ink.color, 255u);

  graph::Labels labels(graph, nullptr);
  EXPECT_EQ(labels.text(BGR_TEXT_LEGEND, {.series = 1}).text + ", " + labels.text(BGR_TEXT_LEGEND, {.series = 2}).text,
            "North 43%, South 57%");
  EXPECT_EQ(BGR_DestroyGraph(fixture.graph()), BGR_FAILED);
}

TEST(GraphObject, ShowsTheRowsOfItsRange) {
  TestTable grouped = salesWithGraph("band=trailer.1 height='40' range=1 category='period' values='sum(amount for graph)'");
  grouped.statements = "group(level=1 header.height=0 trailer.height=40 by=('region')) " + grouped.statements;
  EXPECT_EQ(GraphWindow(grouped, {500, 300}).dataBuiltByPainting(), "[: 1=10][: 1=4][: 1=5 2=0][: 3=6]");

  GraphWindow page(salesWithGraph("range=-1 category='period' values='sum(amount for graph)'"), {500, 41});
  EXPECT_EQ(page.data(), ": 1=14");
  page.send(platform::WM_VSCROLL, platform::SB_PAGEDOWN);
  EXPECT_EQ(page.data(), ": 1=5 2=0");
  EXPECT_TRUE(page.matchesFreshPainting());
}

TEST(GraphObject, GraphStyleFillsTheWindowAndIgnoresTheWheel) {
  TestTable table = salesWithGraph(std::string(averagesByRegion) + "sizetodisplay=1 border='2' backcolor='255'");
  table.vantile = "processing=3";
  table.hasColumnObjects = false;
  GraphWindow fixture(table, {150, 60});
  EXPECT_EQ(fixture.window.picture().getPixel({0, 0}), 255u);
  EXPECT_EQ(fixture.window.picture().getPixel({149, 59}), 255u);

  fixture.person.wheel(fixture.window, {9, 9}, -1);
  EXPECT_EQ(fixture.describe("vantile.firstrowonpage"), "1");
}

TEST(GraphObject, IsBuiltAgainOnlyWhenSomethingThatItShowsChanges) {
  TestTable table = salesWithGraph("category='region' values='sum(doubled for graph)' title='x\tstring(currentrow())'");
  table.statements += "compute(band=detail name=doubled expression='2 * amount' x='0' y='0' width='0' height='0')";
  GraphWindow fixture(table);
  EXPECT_TRUE(fixture.modify("vantile.print.copies=2 amount.color=255"));
  EXPECT_EQ(fixture.dataBuiltByPainting(), "");

  const double seven = 7;
  vnSetItemDouble(fixture.window.id(), 3, 3, &seven);
  EXPECT_EQ(fixture.graph(), nullptr);
  EXPECT_EQ(fixture.data(), ": North=44 South=20");
  EXPECT_TRUE(fixture.matchesFreshPainting());

  EXPECT_TRUE(fixture.modify("doubled.expression='3 * amount'"));
  EXPECT_EQ(fixture.data(), ": North=66 South=30");
  EXPECT_TRUE(fixture.modify("gr.category='period'"));
  EXPECT_EQ(fixture.data(), ": 1=57 2=21 3=18");

  fixture.person.press(platform::VK_DOWN);
  EXPECT_STREQ(BGR_GetTitle(fixture.graph()), "2");
  EXPECT_EQ(graphNamed(fixture.window.id(), "amount"), nullptr);
}

TEST(GraphObject, MakesAVantileThatSharesItsRowsRetrieveThemAll) {
  const NumbersDatabase database(50);
  TestTable table = NumbersDatabase::asNeededTable();
  const std::string listDefinition = table.definition();
  table.statements = salesWithGraph("category='1' values='count(id for graph)'").statements;
  GraphWindow fixture(table);

  const VnWindow list =
      vnCreateWindow(0, "", platform::WS_POPUP, 0, 0, 99, 50, 0, 0, 0, vnCompile(listDefinition.c_str(), nullptr, nullptr, 0));
  vnSetTrans(list, database.connection());
  vnShareData(list, fixture.window.id());
  vnRetrieve(list, 0, nullptr);
  EXPECT_EQ(fixture.data(), ": 1=50");
}

TEST(GraphObject, KeepsTheOwnersColorsOnOtherDevices) {
  constexpr Color teal = 0x817F03;
  GraphWindow fixture(salesWithGraph(std::string(averagesByRegion) + "title.dispattr.font.height='-9'"));
  fixture.owner->once(VNN_GRAPHCREATED, [&] {
    const MethodCall call(fngrSetSeriesStyle, fixture.window.id(),
                          {textValue("gr"), textValue("North"), numberValue(BGR_FOREGROUND_COLOR, BGR_ENUM_COLOR_KIND), numberValue(teal)});
    EXPECT_EQ(call.outcome(), "1");
  });
  fixture.modify("gr.spacing=50");
  fixture.settle();
  EXPECT_TRUE(showsColor(fixture.window.picture(), teal));

  const std::string stem = testing::TempDir() + "graphcolors" + std::to_string(getpid());
  EXPECT_TRUE(fixture.modify("vantile.print.filename='" + stem + ".pdf'"));
  ASSERT_EQ(fixture.send(VNM_PRINT), VN_OK);
  ASSERT_EQ(std::system(("pdftoppm -png -r 48 -singlefile " + stem + ".pdf " + stem).c_str()), 0);
  EXPECT_TRUE(showsColor(platform::Bitmap::decode(platform::readFile(stem + ".png").value()).at(0).bitmap, teal));
  for (const char* extension : {".pdf", ".png"}) std::remove((stem + extension).c_str());

  EXPECT_NE(drawAsMetafile(fixture.vantile(), {500, 200}).value().metafile.bits().find("\x03\x7F\x81"), std::string::npos);
  EXPECT_TRUE(fixture.modify("vantile.zoom=200"));
  EXPECT_EQ(fixture.dataBuiltByPainting(), "");
  EXPECT_EQ(BGR_GetFontHeight(fixture.graph(), BGR_TEXT_TITLE), -24);
}

TEST(GraphObject, OwnerMayDoAnythingInTheNotification) {
  GraphWindow fixture(salesWithGraph(std::string(averagesByRegion) + "band=detail height='18' title='x\tregion'"));
  fixture.owner->once(VNN_GRAPHCREATED, [&] {
    EXPECT_FALSE(fixture.modify("destroy gr"));
    for (int count = 0; count < 4; count++) fixture.send(VNM_DELETEROW, 0, 1);
    fixture.window.updateWindow();
  });
  fixture.modify("gr.spacing=50");
  EXPECT_EQ(fixture.data(), "South: 3=6");
  EXPECT_TRUE(fixture.matchesFreshPainting());

  BgrGraph* announced = nullptr;
  fixture.owner->once(VNN_GRAPHCREATED, [&] {
    announced = fixture.graph();
    fixture.window.destroyWindow();
  });
  fixture.modify("gr.spacing=60");
  fixture.settle();
  EXPECT_FALSE(fixture.isOpen());
  EXPECT_TRUE(announced);
  EXPECT_EQ(BGR_GetSeriesCount(announced), BGR_FAILED);
}

TEST(GraphObject, FunctionOfTheApplicationMayPaintTheWindow) {
  for (const char* properties : {"series='repaint()'", "title='x\trepaint()'", "category.dispattr.displayexpression='repaint()'"}) {
    Window windowToPaint;
    vm::HostFunction repaint{vm::HostType::text, [&](auto) {
                               if (const Window window = std::exchange(windowToPaint, {}); window.isWindow()) {
                                 window.invalidateRect();
                                 window.updateWindow();
                               }
                               return vm::HostValue{vm::HostType::text, std::string("T")};
                             }};
    vm::HostContext host;
    host.findFunction = [&](std::string_view, auto) { return &repaint; };

    // The graph lies behind the cells, whose texts would be drawn twice.
    GraphWindow fixture(salesWithGraph(std::string("band=background category='period' values='amount' ") + properties), {500, 200}, &host);
    fixture.modify("gr.spacing=50");
    windowToPaint = fixture.window;
    fixture.settle();
    EXPECT_FALSE(windowToPaint.isWindow()) << properties;
    EXPECT_TRUE(fixture.matchesFreshPainting()) << properties;
  }
}

TEST(GraphObject, PaintingEndsAlthoughTheOwnerInterruptsEveryPaint) {
  // Each row has a graph of its own, so every paint notifies the owner.
  GraphWindow fixture(salesWithGraph(std::string(averagesByRegion) + "band=detail height='18' title='x\tregion'"));
  fixture.owner->on(VNN_GRAPHCREATED, [&] {
    fixture.window.invalidateRect();
    fixture.window.updateWindow();
    return 0;
  });
  fixture.window.invalidateRect();
  for (const bool needsRepair : {true, false}) {
    fixture.window.updateWindow();
    EXPECT_EQ(!fixture.window.getUpdateRgn().rects().empty(), needsRepair);
  }
}

TEST(GraphObject, CopyKeepsTheHostOfAClosedVantile) {
  const auto loader = std::make_shared<int>();
  OwnedGraph copy{nullptr, BGR_DestroyGraph};
  {
    GraphWindow fixture(salesWithGraph("category='period' values='amount' title='Sales'"));
    detachHostContext(fixture.vantile()).webLoader = [loader](std::string_view) { return std::nullopt; };
    ASSERT_TRUE(fixture.modify("gr.title='Sales of the year'"));
    fixture.settle();
    copy.reset(BGR_CopyGraph(fixture.graph()));
  }
  EXPECT_GT(loader.use_count(), 1);

  platform::Bitmap picture(300, 200);
  platform::Dc dc(picture);
  EXPECT_EQ(BGR_ShowGraph(copy.get(), &dc, 0, 0, 300, 200), BGR_DONE);
}

}  // namespace
}  // namespace vn
