#include <gtest/gtest.h>

#include <cmath>
#include <cstddef>
#include <optional>
#include <set>
#include <string>
#include <vector>

#include "platform/draw/bitmap.h"
#include "platform/draw/dc.h"
#include "vantile/graph/compose.h"
#include "vantile/graph/model/data.h"
#include "vantile/graph/model/settings.h"
#include "vantile/graph/scene/view.h"

namespace vn::graph {
namespace {

constexpr Size plotTestSize{600, 400};
const Cell nullItem;

// Returns a graph without texts. Its axes are not drawn.
Graph bareGraph(int type, const std::vector<std::vector<Cell>>& values) {
  Graph graph = newGraph(plotTestSize);
  setType(graph, type);
  graph.title.clear();
  graph.legendPosition = BGR_LEGEND_NONE;
  for (Axis& axis : graph.axes) {
    axis.title.clear();
    axis.primaryLine = BGR_LINE_NONE;
  }
  for (const std::vector<Cell>& cells : values) {
    Series& series = *seriesAt(graph, createSeries(graph, std::to_string(graph.series.size())));
    std::string category = "A";
    for (const Cell& cell : cells) {
      insertItem(graph, series, 0, {category, cell});
      category[0]++;
    }
  }
  return graph;
}

// The picture of a graph, as shapes and as pixels.
struct DrawnPlot {
  explicit DrawnPlot(Graph graph) : picture(compose(graph, plotTestSize, nullptr)), plot(picture.layout.plot) {
    Dc dc(bitmap);
    picture.draw(dc, {});
  }

  // Returns the point at these shares of the plot's width and height, counted from its bottom left corner.
  Point at(double x, double y) const { return {roundToPixel(plot.left + x * plot.width()), roundToPixel(plot.bottom - y * plot.height())}; }

  // Returns the type, the series and the item that a click on a shape reports.
  std::vector<int> click(Point point) const {
    const std::optional<HitInfo> hit = picture.scene.hitTest(point);
    return hit ? std::vector{hit->clickedType, hit->series, hit->item} : std::vector<int>{};
  }

  Point project(Point point, double shareOfDepth) const {
    return roundToPixel(picture.layout.view.project({point.x, point.y, shareOfDepth * picture.layout.depth}));
  }

  int inkIn(const Rect& rect) const {
    int count = 0;
    for (int y = rect.top; y < rect.bottom; y++)
      for (int x = rect.left; x < rect.right; x++) count += bitmap.getPixel({x, y}) != platform::whiteColor;
    return count;
  }

  bool hasInkNear(Point point) const { return inkIn(Rect::spanning(point, point).inflateRect(2, 2)) > 0; }

  Picture picture;
  Rect plot;
  platform::Bitmap bitmap{plotTestSize.cx, plotTestSize.cy};
};

std::vector<int> itemClick(int series, int item) { return {BGR_OBJECT_ITEM, series, item}; }
const std::vector<int> noClick;

TEST(GraphPlot, SolidBarsCoverTheSidesOfTheirNeighbors) {
  for (const int type : {BGR_COLUMN_SOLID, BGR_COLUMN_STACKED_SOLID, BGR_BAR_SOLID, BGR_BAR_STACKED_SOLID}) {
    Graph graph = bareGraph(type, {{30.0, 90.0}, {60.0, nullItem}});
    graph.gapPercent = 0;
    const DrawnPlot drawn(graph);
    for (const double value : {0.2, 0.5}) {
      const Point front = graph.graphClass() == GraphClass::bar ? drawn.at(value, 0.52) : drawn.at(0.52, value);
      EXPECT_EQ(drawn.click(front), itemClick(1, 2)) << type;
      EXPECT_EQ(drawn.bitmap.getPixel(front), paletteColor(1)) << type;
    }
  }
}

TEST(GraphPlot, OnlyPositiveValuesGetASlice) {
  const std::vector<std::vector<Cell>> values{{10.0, -5.0, 30.0, nullItem, 60.0}};
  const DrawnPlot pie(bareGraph(BGR_PIE, values));
  EXPECT_EQ(pie.click({320, 120}), itemClick(1, 1));
  EXPECT_EQ(pie.click({400, 230}), itemClick(1, 3));
  EXPECT_EQ(pie.click({220, 230}), itemClick(1, 5));
  EXPECT_EQ(DrawnPlot(bareGraph(BGR_PIE_3D, values)).click({260, 200}), itemClick(1, 5));
}

TEST(GraphPlot, ThinSlicesLeaveNoGaps) {
  const DrawnPlot pie(bareGraph(BGR_PIE, {std::vector<Cell>(1000, 1.0)}));
  const auto [x, y] = pie.picture.layout.center;
  const int side = pie.picture.layout.pieDiameter / 2;
  const Rect square{x - side / 2, y - side / 2, x + side / 2, y + side / 2};
  EXPECT_EQ(pie.inkIn(square), square.width() * square.height());
}

TEST(GraphPlot, PiesHaveRingsAndExplodedSlices) {
  const DrawnPlot rings(bareGraph(BGR_PIE, {{1.0, 1.0}, {1.0, 9.0}}));
  const auto [x, y] = rings.picture.layout.center;
  const int radius = rings.picture.layout.pieDiameter / 2;
  EXPECT_EQ(rings.click({x + radius / 4, y}), itemClick(1, 1));
  EXPECT_EQ(rings.click({x + radius * 3 / 4, y}), itemClick(2, 2));

  Graph graph = bareGraph(BGR_PIE, {{1.0, 1.0}});
  changeItemStyle(*itemAt(graph.series[0], 1), [](ItemStyle& style) { style.explodePercent = 100; });
  const DrawnPlot exploded(graph);
  const Point center = exploded.picture.layout.center;
  const int reach = exploded.picture.layout.pieDiameter / 2;
  EXPECT_EQ(exploded.click({center.x + reach / 4, center.y + 10}), noClick);
  EXPECT_EQ(exploded.click({center.x + reach - 5, center.y + 10}), itemClick(1, 1));
  EXPECT_EQ(exploded.click({center.x + reach + 5, center.y + 10}), noClick);
}

TEST(GraphPlot, RingWithALongNameLeavesThePieItsSpace) {
  for (const int type : {BGR_PIE, BGR_PIE_3D}) {
    Graph graph = bareGraph(type, {{1.0, 1.0}, {1.0, 9.0}});
    graph.series[1].name = "Companies with more than a thousand employees in several countries, and their suppliers";
    const Layout layout = compose(graph, {300, 200}, nullptr).layout;
    EXPECT_TRUE(layout.hasPlot);
    EXPECT_GT(layout.pieDiameter, 100);
  }
}

TEST(GraphPlot, PieLabelsStayInsideThePicture) {
  Graph graph = bareGraph(BGR_PIE, {{1.0, 1.0}});
  graph.hasBorder = 0;
  graph.texts[BGR_TEXT_PIE_LABELS].expression = "'A rather long label'";
  const DrawnPlot drawn(graph);
  const Rect area = drawn.picture.layout.area;
  EXPECT_GT(drawn.inkIn({area.right - 20, 0, area.right, plotTestSize.cy}), 0);
  EXPECT_EQ(drawn.inkIn({area.right + 1, 0, plotTestSize.cx, plotTestSize.cy}), 0);
}

TEST(GraphPlot, LabelsOfSmallSlicesDoNotCoverOthers) {
  for (const int type : {BGR_PIE, BGR_PIE_3D}) {
    std::vector<Cell> values(50, 1.0);
    values[20] = 100.0;
    Graph graph = bareGraph(type, {values});
    const auto labelledItems = [&] {
      const Picture picture = compose(graph, plotTestSize, nullptr);
      std::set<int> items;
      for (int y = 0; y < plotTestSize.cy; y++) {
        for (int x = 0; x < plotTestSize.cx; x++) {
          const HitInfo hit = picture.scene.hitTest({x, y}).value_or(HitInfo{});
          if (hit.clickedType != hit.painterType) items.insert(hit.item);
        }
      }
      return items;
    };
    EXPECT_TRUE(labelledItems().contains(21)) << type;
    EXPECT_LT(labelledItems().size(), 25u) << type;

    graph = bareGraph(type, {{1.0, 2.0, 3.0, 4.0}});
    EXPECT_EQ(labelledItems(), (std::set{1, 2, 3, 4})) << type;
  }
}

// A line of that many ticks would be a thick bar.
TEST(GraphPlot, TicksOfThousandsOfCategoriesStayApart) {
  Graph graph = bareGraph(BGR_LINE, {{}});
  for (int category = 1; category <= 3000; category++) insertCategory(graph, double(category));
  graph.axes[BGR_CATEGORY_AXIS].primaryLine = BGR_LINE_SOLID;
  const DrawnPlot drawn(graph);
  const int ink = drawn.inkIn({drawn.plot.left, drawn.plot.bottom + 3, drawn.plot.right, drawn.plot.bottom + 4});
  EXPECT_GT(ink, 2);
  EXPECT_LT(ink, drawn.plot.width() / 10);

  struct PrinterDc : Dc {
    PrinterDc() : Dc(Device{.logPixelsX = 600, .logPixelsY = 600}) {}
  } paper;
  graph.categories.resize(365);
  const Picture page = compose(graph, {4800, 3200}, nullptr);
  platform::Bitmap pixels(4800, 3200);
  paper.attach(pixels, {0, 0}, Rect{0, 0, 4800, 3200});
  page.draw(paper, {});
  int inkOnPaper = 0;
  for (int x = page.layout.plot.left; x < page.layout.plot.right; x++)
    inkOnPaper += pixels.getPixel({x, page.layout.plot.bottom + 20}) != platform::whiteColor;
  EXPECT_GT(inkOnPaper, 2);
  EXPECT_LT(inkOnPaper, page.layout.plot.width() / 4);
}

TEST(GraphPlot, StacksGrowAwayFromTheOrigin) {
  // The scale reaches from -50 to 100.
  const std::vector<std::vector<Cell>> values{{40.0}, {-20.0}, {55.0}, {-20.0}};
  const DrawnPlot columns(bareGraph(BGR_COLUMN_STACKED, values));
  const DrawnPlot bars(bareGraph(BGR_BAR_STACKED, values));
  const struct {
    double value;
    int series;
  } cases[] = {{2, 1}, {38, 1}, {42, 3}, {93, 3}, {97, 0}, {-2, 2}, {-22, 4}, {-42, 0}};
  for (const auto& [value, series] : cases) {
    const double share = (value + 50) / 150;
    EXPECT_EQ(columns.click(columns.at(0.5, share)), series ? itemClick(series, 1) : noClick) << value;
    EXPECT_EQ(bars.click(bars.at(share, 0.5)), series ? itemClick(series, 1) : noClick) << value;
  }
}

TEST(GraphPlot, LogarithmicStacksShowPartsBelow1) {
  for (const int type : {BGR_COLUMN_STACKED, BGR_BAR_STACKED}) {
    Graph graph = bareGraph(type, {{0.2, 0.0}, {0.3, 300.0}});
    graph.axes[BGR_VALUE_AXIS].scaleType = BGR_SCALE_LOG10;
    const DrawnPlot drawn(graph);

    // The scale reaches from 0.1 to 1000.
    const struct {
      double category;
      double value;
      int series;
      int item;
    } cases[] = {{0.3, 0.15, 1, 1}, {0.3, 0.25, 2, 1}, {0.3, 0.45, 2, 1}, {0.3, 0.6, 0, 0}, {0.7, 0.15, 2, 2}, {0.7, 250, 2, 2}};
    for (const auto& [category, value, series, item] : cases) {
      const double share = (std::log10(value) + 1) / 4;
      const Point point = type == BGR_BAR_STACKED ? drawn.at(share, category) : drawn.at(category, share);
      EXPECT_EQ(drawn.click(point), series ? itemClick(series, item) : noClick) << type << " " << value;
    }
  }
}

TEST(GraphPlot, ZeroHasNoBarOnALogarithmicScale) {
  const struct {
    double value;
    bool hasBar;
  } cases[] = {{0, false}, {-3, false}, {0.1, true}, {1, true}};
  for (const int type : {BGR_COLUMN, BGR_BAR, BGR_COLUMN_3D, BGR_BAR_3D}) {
    const auto inkWith = [&](const Cell& value) {
      Graph graph = bareGraph(type, {{0.05, value, 20.0}});
      graph.axes[BGR_VALUE_AXIS].scaleType = BGR_SCALE_LOG10;
      return DrawnPlot(graph).inkIn({0, 0, plotTestSize.cx, plotTestSize.cy});
    };
    for (const auto& [value, hasBar] : cases) EXPECT_EQ(inkWith(value) > inkWith(nullItem), hasBar) << type << " " << value;
  }
}

TEST(GraphPlot, DatesCountAsTheirPositionsInStacksAndPies) {
  const Cell date = toCell(parseValue("2025-03-03", BGR_DATA_DATE).value());
  for (const int type : {BGR_COLUMN_STACKED, BGR_PIE}) {
    const DrawnPlot dates(bareGraph(type, {{date, nullItem, date}, {date, date}}));
    const DrawnPlot numbers(bareGraph(type, {{1.0, nullItem, 3.0}, {1.0, 2.0}}));
    for (const double x : {0.2, 0.4, 0.6, 0.8})
      for (const double y : {0.1, 0.4, 0.6, 0.9}) EXPECT_EQ(dates.click(dates.at(x, y)), numbers.click(numbers.at(x, y))) << type;
  }
}

TEST(GraphPlot, BoxesStayAtTheirCategoriesFromEverySide) {
  for (const int type : {BGR_COLUMN_3D, BGR_BAR_3D}) {
    for (const int angle : {-10, 10}) {
      // The series is shorter than the list of categories.
      Graph graph = bareGraph(type, {{90.0, 90.0, 90.0}});
      graph.series[0].items.pop_back();
      graph.rotation = angle;
      graph.elevation = -angle;
      const DrawnPlot drawn(graph);
      for (const int item : {1, 2}) {
        const double category = (2 * item - 0.5) / 7;
        const Point front = type == BGR_BAR_3D ? drawn.at(0.5, category) : drawn.at(category, 0.5);
        EXPECT_EQ(drawn.click(drawn.project(front, 1.0 / 3)), itemClick(1, item)) << type << " at " << angle;
      }
    }
  }
}

TEST(GraphPlot, NullItemsAreBridgedByLinesAndBreakAreasAndRibbons) {
  const std::vector<std::vector<Cell>> values{{60.0, 60.0, nullItem, 60.0, 90.0}};
  const DrawnPlot line(bareGraph(BGR_LINE, values));
  EXPECT_TRUE(line.hasInkNear(line.at(0.5, 2.0 / 3)));
  EXPECT_EQ(line.click(line.at(0.75, 2.0 / 3)), itemClick(1, 4));

  const std::vector<int> band{BGR_OBJECT_SERIES, 1, 0};
  const DrawnPlot area(bareGraph(BGR_AREA, values));
  EXPECT_EQ(area.click(area.at(0.1, 0.3)), band);
  EXPECT_EQ(area.click(area.at(0.25, 0.3)), itemClick(1, 2));
  EXPECT_FALSE(area.hasInkNear(area.at(0.6, 0.3)));

  const DrawnPlot ribbon(bareGraph(BGR_LINE_3D, values));
  EXPECT_EQ(ribbon.click(ribbon.project(ribbon.at(0.12, 2.0 / 3), 0.5)), (std::vector<int>{BGR_OBJECT_SERIES, 1, -1}));
  EXPECT_EQ(ribbon.click(ribbon.project(ribbon.at(0.5, 2.0 / 3), 0.5)), noClick);
}

TEST(GraphPlot, ThinBarsAndSingleItemsAreVisible) {
  for (const int categoryCount : {150, 400}) {
    const DrawnPlot columns(bareGraph(BGR_COLUMN, {std::vector<Cell>(categoryCount, 90.0)}));
    int coloredPixels = 0;
    for (int x = columns.plot.left; x <= columns.plot.right; x++)
      coloredPixels += columns.bitmap.getPixel({x, columns.at(0, 0.5).y}) == paletteColor(1);
    EXPECT_GE(coloredPixels, categoryCount);
  }

  const DrawnPlot ribbon(bareGraph(BGR_LINE_3D, {{60.0}}));
  const Point middle = ribbon.project(ribbon.at(0.5, 6.0 / 7), 0.5);
  EXPECT_GT(ribbon.inkIn(Rect::spanning(middle, middle).inflateRect(20, 20)), 0);
}

TEST(GraphPlot, SolidAreaIsSplitAtTheBaseline) {
  const DrawnPlot drawn(bareGraph(BGR_AREA_3D, {{100.0, -100.0}}));
  for (const Point front : {drawn.at(0.3, 0.6), drawn.at(0.7, 0.4)})
    EXPECT_EQ(drawn.bitmap.getPixel(drawn.project(front, 1.0 / 3)), paletteColor(1));
  EXPECT_EQ(drawn.click(drawn.project(drawn.at(0.3, 0.3), 1.0 / 3)), noClick);
}

TEST(GraphPlot, OverlaysRunThroughTheMiddleOfTheBars) {
  for (const int type : {BGR_COLUMN, BGR_BAR}) {
    Graph graph = bareGraph(type, {{30.0, 30.0}, {90.0, 90.0}});
    setOverlay(graph, 1, /*isOverlay=*/true);
    graph.series[0].marker = BGR_MARKER_SOLID_BOX;
    graph.series[0].lineType = BGR_LINE_SOLID;
    const DrawnPlot drawn(graph);
    const auto at = [&](double category, double value) { return type == BGR_BAR ? drawn.at(value, category) : drawn.at(category, value); };
    EXPECT_EQ(drawn.click(at(0.7, 1.0 / 3)), itemClick(1, 2)) << type;
    EXPECT_EQ(drawn.click(at(0.7, 0.2)), itemClick(2, 2)) << type;
    EXPECT_EQ(drawn.click(at(0.5, 1.0 / 3)), (std::vector<int>{BGR_OBJECT_SERIES, 1, -1})) << type;
  }
}

TEST(GraphPlot, ScatterPointsLieOnTwoScales) {
  Graph graph = bareGraph(BGR_SCATTER, {});
  Series& series = *seriesAt(graph, createSeries(graph, "points"));
  insertItem(graph, series, 0, {30.0, 90.0});
  insertItem(graph, series, 0, {90.0, 30.0});
  graph.axes[BGR_CATEGORY_AXIS].dropLines = BGR_LINE_SOLID;
  const DrawnPlot drawn(graph);
  EXPECT_EQ(drawn.click(drawn.at(1, 1.0 / 3)), itemClick(1, 2));
  EXPECT_EQ(drawn.click(drawn.at(1.0 / 3, 0.5)), itemClick(1, 1));
  EXPECT_EQ(drawn.click(drawn.at(2.0 / 3, 2.0 / 3)), noClick);
}

// The minor ticks of a decade stand at 2 to 9. Longer steps have none.
TEST(GraphAxes, TicksAndGridLinesOfALogarithmicScale) {
  const struct {
    double highest;
    int minorDivisions;
    int minorTicks;
  } cases[] = {{1e3, 1, 3 * 8}, {1e3, 5, 3 * 8}, {1e3, 0, 0}, {1e9, 1, 0}};
  for (const auto& [highest, minorDivisions, minorTicks] : cases) {
    Graph graph = bareGraph(BGR_COLUMN, {{1.0, nullItem, highest}});
    Axis& axis = graph.axes[BGR_VALUE_AXIS];
    axis.primaryLine = axis.majorGridLine = BGR_LINE_SOLID;
    axis.scaleType = BGR_SCALE_LOG10;
    axis.minorTick = BGR_TICK_INSIDE;
    axis.minorDivisions = minorDivisions;
    const DrawnPlot drawn(graph);
    const auto [left, top, right, bottom] = drawn.plot;
    EXPECT_EQ(drawn.inkIn({left - 3, top, left - 2, bottom + 1}), 4);
    EXPECT_EQ(drawn.inkIn({left + 50, top, left + 51, bottom}), 3);
    EXPECT_EQ(drawn.inkIn({left + 1, top, left + 2, bottom}), 3 + minorTicks) << highest << " " << minorDivisions;
  }
}

TEST(GraphAxes, TicksAreRepeatedOnlyOnAnOriginLine) {
  const struct {
    double lowest;
    int scaleType;
    int valueLine;
    bool hasOriginLine;
  } cases[] = {
      {-100, BGR_SCALE_LINEAR, BGR_LINE_SOLID, true},
      {-100, BGR_SCALE_LINEAR, BGR_LINE_NONE, false},
      {0.01, BGR_SCALE_LOG10, BGR_LINE_SOLID, false},
  };
  for (const auto& test : cases) {
    Graph graph = bareGraph(BGR_LINE, {{test.lowest, nullItem, 100.0}});
    graph.series[0].lineType = BGR_LINE_NONE;
    graph.axes[BGR_CATEGORY_AXIS].primaryLine = BGR_LINE_SOLID;
    graph.axes[BGR_VALUE_AXIS].primaryLine = test.valueLine;
    graph.axes[BGR_VALUE_AXIS].scaleType = test.scaleType;
    const DrawnPlot drawn(graph);
    EXPECT_EQ(drawn.hasInkNear(drawn.at(0.5, 0.5)), test.hasOriginLine) << test.lowest << " " << test.valueLine;
  }
}

TEST(GraphAxes, CrowdedLabelsAreSkippedInsteadOfCut) {
  Graph graph = bareGraph(BGR_COLUMN, {{nullItem}});
  graph.hasBorder = 0;
  Axis& axis = graph.axes[BGR_CATEGORY_AXIS];
  axis.primaryLine = BGR_LINE_SOLID;
  axis.dataType = BGR_DATA_NUMBER;
  const auto inkOfLabels = [&](std::size_t categoryCount) {
    graph.categories.assign(categoryCount, 202501.0);
    const DrawnPlot drawn(graph);
    return drawn.inkIn({0, drawn.plot.bottom + drawn.picture.layout.labelGap(), plotTestSize.cx, plotTestSize.cy});
  };
  const int inkOfOne = inkOfLabels(1);
  for (const int categoryCount : {4, 31, 365}) {
    const int ink = inkOfLabels(categoryCount);
    EXPECT_GE(ink, 4 * inkOfOne) << categoryCount;
    EXPECT_EQ(ink % inkOfOne, 0) << categoryCount;
  }

  setType(graph, BGR_LINE);
  graph.categories.assign(2000, std::string("label"));
  axis.labelEveryN = 500;
  const DrawnPlot drawn(graph);
  EXPECT_EQ(drawn.click({drawn.at(0.5, 0).x, drawn.plot.bottom + 15}), (std::vector<int>{BGR_OBJECT_CATEGORY, 0, 1001}));
}

TEST(GraphAxes, RotatedLabelsAreNotCut) {
  for (const int type : {BGR_COLUMN, BGR_BAR}) {
    const auto inkOfLabels = [&](int angle) {
      Graph graph = bareGraph(type, {{nullItem, nullItem, nullItem}});
      graph.categories = {std::string(), std::string("Hamburg"), std::string()};
      graph.hasBorder = 0;
      graph.axes[BGR_CATEGORY_AXIS].primaryLine = BGR_LINE_SOLID;
      graph.texts[BGR_TEXT_CATEGORY_LABELS].font.escapement = angle;
      const DrawnPlot drawn(graph);

      // The darkness of a text, unlike the number of its pixels, hardly depends on its angle.
      const Rect band = type == BGR_BAR ? Rect{0, 0, drawn.plot.left, 400} : Rect{0, drawn.plot.bottom + 1, 600, 400};
      double darkness = 0;
      for (int y = band.top; y < band.bottom; y++)
        for (int x = band.left; x < band.right; x++) darkness += 0xFF - (drawn.bitmap.getPixel({x, y}) & 0xFF);
      return darkness;
    };
    const double upright = inkOfLabels(900);
    for (const int angle : {300, 450, 600, 1350, 1800, 2250, 2700, 3000, 3150})
      EXPECT_NEAR(inkOfLabels(angle) / upright, 1, 0.1) << type << " at " << angle;
  }
}

}  // namespace
}  // namespace vn::graph
