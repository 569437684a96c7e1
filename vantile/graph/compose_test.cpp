#include "vantile/graph/compose.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cstdint>
#include <cstdlib>
#include <functional>
#include <memory>
#include <optional>
#include <set>
#include <string>
#include <utility>
#include <vector>

#include "platform/draw/dc.h"
#include "platform/draw/metafile.h"
#include "platform/draw/testing/asciiart.h"
#include "platform/window/clipboard.h"
#include "platform/window/testing/messagelog.h"
#include "vantile/graph/live.h"
#include "vantile/graph/model/data.h"
#include "vantile/graph/paint/spacing.h"

namespace vn::graph {
namespace {

using platform::Bitmap;

constexpr Size pictureSize{600, 400};
constexpr Rect wholePicture{0, 0, pictureSize.cx, pictureSize.cy};

Graph graphOfValues(int type, const std::vector<std::vector<double>>& valuesBySeries) {
  Graph graph = newGraph(pictureSize);
  setType(graph, type);
  for (const std::vector<double>& values : valuesBySeries) {
    Series& series = *seriesAt(graph, createSeries(graph, "Series " + std::to_string(graph.series.size() + 1)));
    char category = 'a';
    for (const double value : values) insertItem(graph, series, 0, {std::string(1, category++), value});
  }
  return graph;
}

Graph twoByTwoGraph(int type = BGR_COLUMN) { return graphOfValues(type, {{30, 60}, {45, 90}}); }

// Without texts, no position depends on a font.
Graph withoutTexts(Graph graph) {
  graph.title.clear();
  graph.legendPosition = BGR_LEGEND_NONE;
  for (Axis& axis : graph.axes) {
    axis.title.clear();
    axis.primaryLine = BGR_LINE_NONE;
  }
  return graph;
}

Picture pictureOf(Graph graph, Size size = pictureSize) { return compose(graph, size, nullptr); }

Point middleOf(const Rect& rect) { return {(rect.left + rect.right) / 2, (rect.top + rect.bottom) / 2}; }
Point middleOf(const Quadrangle& corners) { return {(corners[0].x + corners[2].x) / 2, (corners[0].y + corners[2].y) / 2}; }
int typeAt(const Picture& picture, Point point) { return picture.hitTest(point).value_or(HitInfo{BGR_OBJECT_NONE}).clickedType; }
HitInfo itemHit(int series, int item) { return {BGR_OBJECT_ITEM, BGR_OBJECT_ITEM, series, item}; }

Bitmap shownPixels(LiveGraph& live, Color behind = platform::whiteColor) {
  Bitmap bitmap(pictureSize.cx, pictureSize.cy, behind);
  Dc dc(bitmap);
  live.show(dc, wholePicture);
  return bitmap;
}

TEST(GraphLayout, ColumnsStandWhereTheyAreClicked) {
  const auto live = LiveGraph::create(withoutTexts(twoByTwoGraph()), pictureSize);
  const Bitmap pixels = shownPixels(*live);
  EXPECT_EQ(live->picture()->layout.plot, (Rect{32, 51, 577, 373}));
  EXPECT_EQ(live->graph().axes[BGR_VALUE_AXIS].maximum, 90);

  const struct {
    Point corner;
    HitInfo hit;
  } columns[] = {{{111, 266}, itemHit(1, 1)}, {{188, 212}, itemHit(2, 1)}, {{344, 158}, itemHit(1, 2)}, {{421, 51}, itemHit(2, 2)}};
  for (const auto& [corner, hit] : columns) {
    EXPECT_EQ(live->hitTest(corner), hit);
    EXPECT_EQ(live->hitTest({corner.x + 76, 372}), hit);
    EXPECT_NE(live->hitTest({corner.x - 1, corner.y}), hit);
    EXPECT_NE(live->hitTest({corner.x, corner.y - 1}), hit);
    EXPECT_NE(live->hitTest({corner.x + 77, 372}), hit);
    EXPECT_EQ(pixels.getPixel({corner.x + 77, 373}), platform::blackColor);
    EXPECT_EQ(pixels.getPixel({corner.x + 1, corner.y + 1}), paintColor(live->graph().series[hit.series - 1].fill.color));
  }
  EXPECT_EQ(live->hitTest({470, 100}), itemHit(2, 2));
  EXPECT_EQ(live->hitTest({400, 100}), std::nullopt);
  EXPECT_EQ(live->hitTest({26, 200}), (HitInfo{BGR_OBJECT_VALUE_AXIS, BGR_OBJECT_VALUE_AXIS}));
  EXPECT_EQ(typeAt(pictureOf(withoutTexts(twoByTwoGraph(BGR_BAR))), {26, 200}), BGR_OBJECT_CATEGORY_AXIS);
}

TEST(GraphLayout, BoxesAreClickedAndAPieHasNoAxes) {
  const Picture columns = pictureOf(withoutTexts(twoByTwoGraph(BGR_COLUMN_3D)));
  EXPECT_EQ(columns.hitTest({210, 270}), itemHit(1, 1));
  EXPECT_EQ(columns.hitTest({260, 190}), itemHit(2, 1));
  EXPECT_EQ(columns.hitTest({340, 230}), itemHit(1, 2));
  EXPECT_EQ(columns.hitTest({380, 130}), itemHit(2, 2));

  EXPECT_EQ(pictureOf(withoutTexts(graphOfValues(BGR_PIE, {{10, 30, 60}}))).hitTest({26, 200}), std::nullopt);
}

TEST(GraphLayout, LegendTakesItsSideFromTheArea) {
  // The margins are 48 and 32, and the title ends at 31.
  Graph graph = withoutTexts(twoByTwoGraph());
  const Size label = TextStyle(graph.texts[BGR_TEXT_LEGEND]).extent("Series 2");
  const int width = label.cx + 17 + 64;
  const int height = 2 * (label.cy + label.cy / 10) + 50;
  const int top = (400 - height) / 2;
  const struct {
    int position;
    Rect legend;
    Rect area;
  } cases[] = {
      {BGR_LEGEND_NONE, {}, {16, 51, 584, 380}},
      {BGR_LEGEND_LEFT, {16, top, 16 + width, top + height}, {32 + width, 51, 584, 380}},
      {BGR_LEGEND_RIGHT, {568 - width, top, 568, top + height}, {16, 51, 552 - width, 380}},
      {BGR_LEGEND_TOP, {32, 51, 568, 91}, {16, 121, 584, 390}},
      {BGR_LEGEND_BOTTOM, {32, 328, 568, 368}, {16, 51, 584, 318}},
  };
  for (const auto& [position, legend, area] : cases) {
    graph.legendPosition = position;
    const Layout layout = pictureOf(graph).layout;
    EXPECT_EQ(layout.legend, legend) << position;
    EXPECT_EQ(layout.area, area) << position;
  }

  destroySeries(graph, 2);
  EXPECT_EQ(pictureOf(graph).layout.legend, Rect{});
}

TEST(GraphLayout, LegendListsOverlaysFirstAndCategoriesForAPie) {
  // The row has the keys of its two entries from x = 48 and x = 308 on.
  Graph graph = withoutTexts(twoByTwoGraph());
  graph.legendPosition = BGR_LEGEND_BOTTOM;
  setOverlay(graph, 2, /*isOverlay=*/true);
  const Picture columns = pictureOf(graph);
  EXPECT_EQ(columns.hitTest({120, 350}), (HitInfo{BGR_OBJECT_SERIES, BGR_OBJECT_LEGEND, 2}));
  EXPECT_EQ(columns.hitTest({315, 350}), (HitInfo{BGR_OBJECT_SERIES, BGR_OBJECT_LEGEND, 1}));
  EXPECT_EQ(columns.hitTest({300, 332}), (HitInfo{BGR_OBJECT_LEGEND, BGR_OBJECT_LEGEND}));

  const auto pie = LiveGraph::create(withoutTexts(graphOfValues(BGR_PIE, {{1, 2}})), pictureSize);
  pie->change().legendPosition = BGR_LEGEND_BOTTOM;
  changeItemStyle(*itemAt(pie->change().series[0], 2), [](ItemStyle& style) { style.fill = Fill{0x123456}; });
  const Bitmap pixels = shownPixels(*pie);
  EXPECT_EQ(pixels.getPixel({60, 350}), paletteColor(1));
  EXPECT_EQ(pixels.getPixel({315, 350}), 0x123456u);
  EXPECT_EQ(pie->hitTest({315, 350}), (HitInfo{BGR_OBJECT_CATEGORY, BGR_OBJECT_LEGEND, 0, 2}));
}

// One long name among short ones is cut, and leaves the font nearly as large as it is without it.
TEST(GraphLayout, LongNameDoesNotShrinkTheLegend) {
  const auto heightWith = [](const std::string& name) {
    Graph graph = graphOfValues(BGR_COLUMN, {{1}, {2}, {3}, {4}});
    graph.legendPosition = BGR_LEGEND_BOTTOM;
    graph.series[1].name = name;
    compose(graph, pictureSize, nullptr);
    return graph.texts[BGR_TEXT_LEGEND].font.height;
  };
  EXPECT_GE(heightWith("Companies with more than a thousand employees in several countries"), heightWith("Companies") * 3 / 4);
}

TEST(GraphLayout, PlotGivesWayToNumbersButNotToNames) {
  constexpr Size narrow{200, 130};
  for (const int type : {BGR_COLUMN, BGR_BAR}) {
    Graph graph = graphOfValues(type, {{2e12}});
    graph.categories[0] = "A category with a name that is longer than the picture";
    graph.texts[BGR_TEXT_VALUE_LABELS].displayFormat = "'Rp '#,##0";
    for (const int text : {BGR_TEXT_VALUE_LABELS, BGR_TEXT_CATEGORY_LABELS}) {
      graph.texts[text].autoSize = false;
      graph.texts[text].font.height = -12;
    }
    const Layout layout = pictureOf(graph, narrow).layout;
    const int needed = layout.labelExtents[verticalAxisOf(graph)].cx;
    ASSERT_GT(needed, narrow.cx / 3);
    EXPECT_EQ(layout.verticalLabels.width() - layout.labelGap(), type == BGR_COLUMN ? needed : narrow.cx / 3);
  }
}

TEST(GraphLayout, NamesAreTurnedOnlyInPicturesThatAreTooNarrowForThem) {
  Graph graph = graphOfValues(BGR_COLUMN, {{1, 2, 3, 4, 5, 6, 7, 8, 9}});
  graph.categories.assign(9, std::string("Northampton"));
  const auto isUpright = [&](Size size) {
    const Size name = compose(graph, size, nullptr).layout.labelExtents[BGR_CATEGORY_AXIS];
    return name.cy > name.cx;
  };
  EXPECT_FALSE(isUpright({1200, 400}));
  EXPECT_TRUE(isUpright({400, 400}));
  EXPECT_FALSE(isUpright({1200, 400}));
}

Graph graphOfOffices(int type, int seriesCount) {
  Graph graph = graphOfValues(type, std::vector<std::vector<double>>(std::size_t(seriesCount), {5, 7, 3, 9}));
  graph.categories = {"Customer Relationship Management, Northern Territories", "Human Resources and Organisation of the Mainland",
                      "Legal Affairs, Patents and Trademarks for the Islands", "Accounting and Central Administration Abroad"};
  return graph;
}

// The ends of long names are seen in 3-D graphs, too.
TEST(GraphLayout, NamesBelow3DGraphsAreWhole) {
  for (const int type : {BGR_COLUMN_3D, BGR_AREA_3D, BGR_LINE_3D}) {
    Graph graph = graphOfValues(type, {{5, 7, 3, 9, 4}});
    graph.categories = {"Co-productions abroad", "School concerts", "State subsidy", "Guest performances", "Subscriptions"};
    const auto pixels = [&] {
      Bitmap bitmap(500, 300);
      Dc dc(bitmap);
      pictureOf(graph, {500, 300}).draw(dc, {});
      return bitmap.toDib();
    };
    const auto before = pixels();
    for (auto& category : graph.categories) {
      const auto name = category;
      std::get<std::string>(category).back() = 'W';
      EXPECT_FALSE(pixels() == before) << type << " " << std::get<std::string>(name);
      category = name;
    }
  }
}

// Returns the outlines of the names that are turned. Those of 3-D graphs stand beside other texts, which are not.
std::vector<TextOutline> turnedTexts(const Picture& picture) {
  std::vector<TextOutline> texts = picture.scene.textOutlines();
  std::erase_if(texts, [](const TextOutline& text) { return std::abs(text[0].y - text[1].y) < 1 && text[0].x < text[1].x; });
  return texts;
}

// Names stand closer to each other than whole lines, but each has all of its tails and accents.
TEST(GraphLayout, TurnedNamesHaveAllTheirInk) {
  for (const int type : {BGR_COLUMN, BGR_COLUMN_3D, BGR_BAR_3D, BGR_LINE_3D}) {
    for (const int angle : {300, 450, 900, 2700, 3150}) {
      const bool runsAlongAxis = type == BGR_BAR_3D && angle % halfTurn == quarterTurn;
      if (runsAlongAxis) continue;

      // No series has this color.
      constexpr Color magenta = 0xFF00FF;

      // Returns how much ink a name has on average.
      const auto inkOfName = [&](std::size_t count) {
        Graph graph = withoutTexts(graphOfValues(type, {std::vector<double>(count, 0)}));
        graph.axes[BGR_CATEGORY_AXIS].primaryLine = BGR_LINE_SOLID;
        graph.categories.assign(count, std::string("Eggyp"));
        TextFormat& format = graph.texts[BGR_TEXT_CATEGORY_LABELS];
        format.autoSize = false;
        format.font.height = -20;
        format.font.escapement = angle;
        format.ink.color = magenta;

        const Picture picture = pictureOf(graph, {600, 600});
        Bitmap pixels(600, 600);
        Dc dc(pixels);
        picture.draw(dc, {});
        double ink = 0;
        for (int y = 0; y < 600; y++) {
          for (int x = 0; x < 600; x++) {
            const Color color = pixels.getPixel({x, y});
            if ((color & magenta) == magenta) ink += 0xFF - int(color >> 8 & 0xFF);
          }
        }
        return ink / double(turnedTexts(picture).size());
      };
      const double whole = inkOfName(2);
      for (const std::size_t count : {17, 24, 29}) EXPECT_NEAR(inkOfName(count) / whole, 1, 0.03) << type << " " << angle << " " << count;
    }
  }
}

// A title at the lower edge or above the legend has its tails on the screen and on paper.
TEST(GraphLayout, TailsOfTitlesBelow3DGraphsAreInThePicture) {
  for (const int legend : {BGR_LEGEND_TOP, BGR_LEGEND_BOTTOM}) {
    for (const Size size : {Size{900, 640}, Size{5400, 3840}}) {
      Graph graph = graphOfOffices(BGR_COLUMN_3D, 3);
      graph.legendPosition = legend;
      graph.axes[BGR_CATEGORY_AXIS].title = "Typography (pages)";
      const Picture picture = pictureOf(graph, size);
      const int limit = legend == BGR_LEGEND_BOTTOM ? picture.layout.legend.top : size.cy;
      for (const TextOutline& text : picture.scene.textOutlines()) {
        const bool isAboveLimit = text[0].y < limit && text[0].y == text[1].y;
        if (!isAboveLimit) continue;

        constexpr double tailPerHeight = 1.0 / 3;
        EXPECT_LE(text[3].y + (text[3].y - text[0].y) * tailPerHeight, limit + 1) << legend << " " << size.cx;
      }
    }
  }
}

// Names that run along their axis get smaller before any is left out.
TEST(GraphLayout, NamesAlongTheirAxisAreAllShown) {
  const struct {
    int type;
    int angle;
  } cases[] = {{BGR_BAR, 900}, {BGR_BAR, 2700}, {BGR_BAR_3D, 900}, {BGR_BAR_3D, 2700}, {BGR_COLUMN, 1800}, {BGR_COLUMN_3D, 1800}};
  for (const auto& [type, angle] : cases) {
    Graph graph = withoutTexts(graphOfValues(type, {{5, 7, 3, 9, 4}}));
    graph.axes[BGR_CATEGORY_AXIS].primaryLine = BGR_LINE_SOLID;
    graph.categories = {"Acquisitions", "Bindery", "Children's corner", "Events office", "Reading room"};
    graph.texts[BGR_TEXT_CATEGORY_LABELS].font.escapement = angle;
    EXPECT_EQ(turnedTexts(pictureOf(graph, {900, 640})).size(), 5) << type << " " << angle;
  }
}

// A name with many lines does not displace those that have enough space.
TEST(GraphLayout, EachNameBesideBarsIsCenteredOnItsBar) {
  for (const int type : {BGR_BAR, BGR_BAR_3D, BGR_BAR_SOLID, BGR_BAR_STACKED, BGR_BAR_STACKED_SOLID}) {
    Graph graph = withoutTexts(graphOfValues(type, {{30, 60, 90}}));
    graph.categories = {"Ada", "Ben", "Gustav\nand\nhis\nsons"};
    graph.axes[BGR_CATEGORY_AXIS].primaryLine = BGR_LINE_SOLID;

    const Picture picture = pictureOf(graph);
    const std::vector<TextOutline> names = picture.scene.textOutlines();
    ASSERT_EQ(names.size(), 3u) << type;
    const auto [left, top, right, bottom] = picture.layout.plot;
    for (int item = 0; item < 3; item++) {
      const double bar =
          bottom - categoryGap(graph, bottom - top) - item * categoryStep(graph, bottom - top) - groupWidth(graph, bottom - top) / 2;
      const Point3D tick = graph.is3D ? picture.layout.view.project({left, bar}) : Point3D(left, bar);
      EXPECT_NEAR((names[item][0].y + names[item][2].y) / 2, tick.y, 2) << type << " " << item;
    }
  }
}

// The points of the first and of the last category are at the ends of the axis, and their names are centered there.
TEST(GraphLayout, NamesAtTheEndsOfAnAxisStayInThePicture) {
  for (const int type : {BGR_LINE, BGR_AREA}) {
    for (const std::size_t count : {2, 3, 4}) {
      for (const bool hasLegend : {false, true}) {
        Graph graph = graphOfOffices(type, 2);
        graph.legendPosition = hasLegend ? BGR_LEGEND_RIGHT : BGR_LEGEND_NONE;
        graph.categories.resize(count);
        for (Series& series : graph.series) series.items.resize(count);
        const Layout layout = pictureOf(graph).layout;
        const Size name = layout.labelExtents[BGR_CATEGORY_AXIS];
        EXPECT_GT(name.cx, name.cy / 2) << "The names need not be turned.";
        EXPECT_GE(layout.plot.left - name.cx / 2, 0) << type << " " << count;
        EXPECT_LE(layout.plot.right + name.cx / 2, hasLegend ? layout.legend.left : pictureSize.cx) << type << " " << count;
      }
    }
  }
}

TEST(GraphLayout, LongNamesLeaveThePlotASixthOfThePicture) {
  for (const Size size : {pictureSize, Size{300, 200}, Size{900, 300}, Size{400, 600}}) {
    for (const int type : {BGR_COLUMN, BGR_LINE}) {
      Graph graph = graphOfOffices(type, 4);
      graph.title = "Expenses of all offices";
      graph.legendPosition = BGR_LEGEND_BOTTOM;
      for (std::size_t i = 0; i < graph.series.size(); i++)
        graph.series[i].name = "Expenses of an office with a long name in year " + std::to_string(i);
      EXPECT_GE(pictureOf(graph, size).layout.plot.height(), size.cy / 6) << type << " " << size.cx;
    }
  }
}

TEST(GraphLayout, FewLongCodesBelowThePlotAreNotLeftOut) {
  std::int64_t code = 123'456'789;
  for (int digit = 1; digit <= 9; digit++) {
    code = code * 10 + digit;
    for (const Size size : {Size{900, 600}, pictureSize}) {
      Graph graph = graphOfValues(BGR_COLUMN, {{1, 2, 3, 4, 5, 6}});
      graph.legendPosition = BGR_LEGEND_BOTTOM;
      graph.categories.assign(6, Decimal{code, 0});
      const Layout layout = pictureOf(graph, size).layout;
      EXPECT_GT(layout.horizontalLabels.height(), layout.labelGap()) << code << " " << size.cx;
    }
  }
}

// Names of series are cut, because the scale of a 3-D bar graph needs the width for its numbers.
TEST(GraphLayout, LongNamesLeave3DBarsAQuarterOfThePicture) {
  for (const Size size : {pictureSize, Size{900, 1200}}) {
    for (const int legend : {BGR_LEGEND_NONE, BGR_LEGEND_BOTTOM}) {
      Graph graph = graphOfOffices(BGR_BAR_3D, 4);
      graph.legendPosition = legend;
      for (Series& series : graph.series) series.name += " of offices with long names";
      EXPECT_GE(pictureOf(graph, size).layout.plot.width(), size.cx / 4) << legend << " " << size.cx;
    }
  }
}

// An upright sheet has little room for a legend beside the plot.
TEST(GraphLayout, ALegendWithLongNamesLeavesThePlotAFifthOfThePicture) {
  for (const Size size : {Size{600, 800}, Size{900, 1200}}) {
    for (const int type : {BGR_BAR_3D, BGR_BAR_SOLID, BGR_COLUMN_3D, BGR_LINE_3D}) {
      for (const char* const addition : {"", " of offices", " of offices with long names"}) {
        Graph graph = graphOfOffices(type, 4);
        graph.legendPosition = BGR_LEGEND_LEFT;
        graph.texts[BGR_TEXT_VALUE_LABELS].displayFormat = "#,##0.00";
        for (Series& series : graph.series) series.name += addition;
        const Layout layout = pictureOf(graph, size).layout;
        EXPECT_TRUE(layout.hasPlot);
        EXPECT_GE(layout.plot.width(), size.cx / 5) << type << addition << " " << size.cx;
      }
    }
  }
}

TEST(GraphLayout, NumbersThatAreLeftOutTakeNoRoom) {
  Graph graph = graphOfValues(BGR_COLUMN, {{2e12}});
  TextFormat& format = graph.texts[BGR_TEXT_VALUE_LABELS];
  format.autoSize = false;
  format.font.height = -80;
  const Layout layout = pictureOf(graph).layout;
  EXPECT_EQ(layout.verticalLabels.width(), layout.labelGap());
}

// The outermost labels of a horizontal scale are centered on the ends of the axis.
TEST(GraphLayout, NumbersAtTheEndsOfAHorizontalScaleStayInThePicture) {
  for (const int legend : {BGR_LEGEND_NONE, BGR_LEGEND_RIGHT}) {
    Graph graph = graphOfValues(BGR_BAR, {{-2e12}, {2e12}});
    graph.legendPosition = legend;
    graph.texts[BGR_TEXT_VALUE_LABELS].displayFormat = "'Rp '#,##0";
    const Layout layout = pictureOf(graph).layout;
    const int reach = layout.labelExtents[BGR_VALUE_AXIS].cx / 2;
    EXPECT_GE(layout.plot.left - reach, 0);
    EXPECT_LE(layout.plot.right + reach, legend == BGR_LEGEND_NONE ? pictureSize.cx : layout.legend.left);
  }
}

// Without its first digit, 800000 reads as another number. The box of a high graph leans far to the side.
TEST(GraphLayout, NoLabelOf3DGraphsReachesBeyondThePicture) {
  for (const int type : {BGR_COLUMN_3D, BGR_BAR_3D, BGR_LINE_3D}) {
    for (const Size size : {Size{600, 400}, Size{460, 800}, Size{300, 900}}) {
      for (const int rotation : {-20, 20, 45}) {
        Graph graph = graphOfValues(type, {{800'000, 250'000}});
        graph.legendPosition = BGR_LEGEND_NONE;
        graph.rotation = rotation;
        for (Axis& axis : graph.axes) axis.title.clear();
        Bitmap pixels(size.cx, size.cy);
        Dc dc(pixels);
        LiveGraph::create(graph, size)->show(dc, {0, 0, size.cx, size.cy});

        // The picture has a frame of one pixel.
        int inkAtEdges = 0;
        for (int y = 1; y < size.cy - 1; y++) {
          for (const int x : {1, 2, size.cx - 3, size.cx - 2}) inkAtEdges += pixels.getPixel({x, y}) != platform::whiteColor;
        }
        EXPECT_EQ(inkAtEdges, 0) << type << ", " << size.cx << " x " << size.cy << ", " << rotation;
      }
    }
  }
}

// The box gets smaller until its texts are in the picture, and the numbers of its scale with it.
TEST(GraphLayout, ScalesOf3DGraphsHaveTheirNumbersInEverySize) {
  for (const int type : {BGR_COLUMN_3D, BGR_BAR_3D, BGR_AREA_3D, BGR_LINE_3D}) {
    for (const int width : {900, 1000, 3300, 5400, 5555, 6000}) {
      for (const double largest : {9.0, 15'000.0, 1'234'567.0}) {
        Graph graph = graphOfValues(type, {{largest, 1, 2, 3, 4}, {1, 2, 3, 4, 5}});
        graph.categories = {"Bosnia and Herzegovina", "Letters and diaries", "History of science", "Dictionaries", "Travel"};
        const auto countTexts = [&] { return pictureOf(graph, {width, width * 7 / 10}).scene.textOutlines().size(); };
        const std::size_t all = countTexts();
        graph.texts[BGR_TEXT_VALUE_LABELS].expression = "''";
        EXPECT_GE(all, countTexts() + 2) << type << " " << width << " " << largest;
      }
    }
  }
}

// Short names would fit beside each other in a single row, but the markers in front of them would be dots.
TEST(GraphLayout, KeysOfALegendWithManySeriesAreReadable) {
  for (const int type : {BGR_LINE, BGR_COLUMN}) {
    for (const int count : {12, 17, 24, 40}) {
      Graph graph = graphOfValues(type, std::vector<std::vector<double>>(std::size_t(count), {1, 2}));
      for (int i = 0; i < count; i++) graph.series[std::size_t(i)].name = std::to_string(i + 1);
      graph.legendPosition = BGR_LEGEND_BOTTOM;
      const Picture picture = pictureOf(graph, {900, 600});
      const Rect legend = picture.layout.legend;
      const int endOfFirstKey = legend.left + picture.layout.margin.cx / 3 + 8;
      bool isFirstKeyReadable = false;
      std::set<int> listed;
      for (int y = legend.top; y < legend.bottom; y++) {
        for (int x = legend.left; x < legend.right; x++) {
          const HitInfo hit = picture.hitTest({x, y}).value_or(HitInfo{});
          if (hit.clickedType != BGR_OBJECT_SERIES) continue;
          listed.insert(hit.series);
          if (x == endOfFirstKey) isFirstKeyReadable = true;
        }
      }
      EXPECT_EQ(listed.size(), std::size_t(count)) << type;
      EXPECT_TRUE(isFirstKeyReadable) << type << " " << count;
    }
  }
}

// The title of the series axis takes room beside the plot, which the names can use as well.
TEST(GraphLayout, NamesOfSeriesAreWholeIfTheirTitleIsWider) {
  for (const Size size : {Size{500, 600}, Size{3100, 3750}}) {
    Graph graph = graphOfValues(BGR_AREA_3D, {{14'000, 6000, 8000}, {7000, 4000, 14'000}});
    graph.series[0].name = "Audio";
    graph.series[1].name = "Book";
    graph.axes[BGR_SERIES_AXIS].title = "Edition";
    graph.legendPosition = BGR_LEGEND_RIGHT;
    graph.texts[BGR_TEXT_VALUE_LABELS].displayFormat = "#,##0.00";
    const Layout layout = pictureOf(graph, size).layout;
    EXPECT_GE(layout.seriesLabels.width(), layout.labelExtents[BGR_SERIES_AXIS].cx + layout.labelGap()) << size.cx;
  }
}

// Bars whose scale has only the number 0 say nothing. Beside the names and a legend, the scale has little room.
TEST(GraphLayout, ScalesOfLargeAmountsHaveTwoNumbers) {
  for (const int type : {BGR_BAR, BGR_BAR_3D, BGR_BAR_SOLID, BGR_BAR_STACKED, BGR_SCATTER}) {
    for (const Size size : {Size{500, 700}, Size{640, 900}, Size{3900, 5500}, pictureSize}) {
      for (const double largest : {1.1e7, 3e8, -2e7}) {
        Graph graph = graphOfValues(type, {{largest, largest / 2}, {largest / 3, 0}});
        if (graph.isScatter()) {
          graph = newGraph(size);
          setType(graph, type);
          insertItem(graph, *seriesAt(graph, createSeries(graph, "Hardback")), 0, {largest, largest});
        } else {
          graph.categories = {"Austria", "Bosnia and Herzegovina"};
        }
        graph.legendPosition = BGR_LEGEND_RIGHT;
        graph.title.clear();
        for (Axis& axis : graph.axes) axis.title.clear();
        graph.texts[labelsTextOf(horizontalAxisOf(graph))].displayFormat = "#,##0";
        const Picture picture = pictureOf(graph, size);
        const auto [left, top, right, bottom] = picture.layout.plot;
        const double axis = graph.is3D ? picture.layout.view.project({left, bottom}).y : bottom;
        const auto isBelowAxis = [&](const TextOutline& text) { return text[0].y > axis; };
        EXPECT_GE(std::ranges::count_if(picture.scene.textOutlines(), isBelowAxis), 2) << type << " " << size.cx << " " << largest;
      }
    }
  }
}

TEST(GraphLayout, BillionsBesideAnUprightGraphAreShownAndLeaveItSpace) {
  for (const int type : {BGR_COLUMN, BGR_LINE, BGR_COLUMN_3D, BGR_AREA_3D, BGR_LINE_3D}) {
    for (const Size size : {Size{600, 880}, Size{4200, 6200}}) {
      Graph graph = graphOfValues(type, {{1.2e9, 3.7e9, 2.1e9}, {3.6e9, 1.11e10, 6.3e9}});
      graph.legendPosition = BGR_LEGEND_RIGHT;
      for (Axis& axis : graph.axes) axis.title = "Turnover";
      graph.texts[BGR_TEXT_VALUE_LABELS].displayFormat = "#,##0.00";
      const Layout layout = pictureOf(graph, size).layout;
      EXPECT_GT(layout.verticalLabels.width(), size.cx / 10) << type << " " << size.cx;
      EXPECT_GE(layout.plot.width(), size.cx / 10) << type << " " << size.cx;
    }
  }
}

// A format can round the number of a tick to one that belongs elsewhere on the scale.
TEST(GraphLayout, LabelsOfAScaleShowTheNumbersAtWhichTheyStand) {
  const struct {
    std::vector<double> values;
    const char* format;
    const char* expression;
    std::vector<double> labelledNumbers;
  } cases[] = {
      {{3, 1}, "[GENERAL]", "value", {0, 0.5, 1, 1.5, 2, 2.5, 3}},
      {{3, 1}, "#,##0", "value", {0, 1, 2, 3}},
      {{-1.5, 1.5}, "#,##0", "value", {-1, 0, 1}},
      {{3000}, "#,##0", "value / 1000", {0, 1000, 2000, 3000}},
      {{3000}, "#,##0", "string(value / 1000, '0.0')", {0, 500, 1000, 1500, 2000, 2500, 3000}},
      {{0.3}, "0%", "value", {0, 0.25, 0.5}},
      {{0.3}, "#,##0", "value", {0}},
  };
  for (const auto& [values, format, expression, labelledNumbers] : cases) {
    SCOPED_TRACE(std::string(format) + " " + expression + " " + std::to_string(values[0]));
    Graph graph = withoutTexts(graphOfValues(BGR_COLUMN, {values}));
    Axis& axis = graph.axes[BGR_VALUE_AXIS];
    axis.primaryLine = BGR_LINE_SOLID;
    graph.texts[BGR_TEXT_VALUE_LABELS].displayFormat = format;
    graph.texts[BGR_TEXT_VALUE_LABELS].expression = expression;

    const Picture picture = compose(graph, {600, 800}, nullptr);
    const Rect plot = picture.layout.plot;
    std::vector<double> numbers;
    for (const TextOutline& text : picture.scene.textOutlines()) {
      const double share = (plot.bottom - (text[0].y + text[3].y) / 2) / plot.height();
      numbers.push_back(axis.minimum + share * (axis.maximum - axis.minimum));
    }
    std::ranges::sort(numbers);
    ASSERT_EQ(numbers.size(), labelledNumbers.size());
    for (std::size_t i = 0; i < numbers.size(); i++) EXPECT_NEAR(numbers[i], labelledNumbers[i], 0.02 * (axis.maximum - axis.minimum));
  }

  // Nobody sees that 0.33 stands beside a third.
  Graph thirds = withoutTexts(graphOfValues(BGR_COLUMN, {{1}}));
  thirds.axes[BGR_VALUE_AXIS].primaryLine = BGR_LINE_SOLID;
  thirds.axes[BGR_VALUE_AXIS].majorDivisions = 3;
  thirds.texts[BGR_TEXT_VALUE_LABELS].displayFormat = "0.00";
  EXPECT_EQ(pictureOf(thirds).scene.textOutlines().size(), 4u);

  // Two decades lie between the ticks, of which the two lowest would read 0.00.
  Graph powers = withoutTexts(graphOfValues(BGR_COLUMN, {{1e-6, 1e4}}));
  powers.axes[BGR_VALUE_AXIS].primaryLine = BGR_LINE_SOLID;
  powers.axes[BGR_VALUE_AXIS].scaleType = BGR_SCALE_LOG10;
  powers.texts[BGR_TEXT_VALUE_LABELS].displayFormat = "0.00";
  EXPECT_EQ(pictureOf(powers).scene.textOutlines().size(), 4u);
}

TEST(GraphLayout, LegendOfManyCategoriesListsThoseThatFit) {
  for (const int count : {10, 80, 2000}) {
    Graph graph = newGraph(pictureSize);
    setType(graph, BGR_PIE);
    Series& series = *seriesAt(graph, createSeries(graph, "A"));
    for (int category = 1; category <= count; category++) insertItem(graph, series, 0, {double(category), Cell(1.0)});

    const Picture picture = pictureOf(graph);
    EXPECT_LE(picture.layout.legend.bottom, pictureSize.cy) << count;
    int lastListed = 0;
    for (int y = picture.layout.legend.top; y <= picture.layout.legend.bottom; y++) {
      const HitInfo hit = picture.hitTest({picture.layout.legend.left + picture.layout.margin.cx / 3 + 3, y}).value_or(HitInfo{});
      if (hit.clickedType != BGR_OBJECT_CATEGORY) continue;
      EXPECT_TRUE(hit.item == lastListed || hit.item == lastListed + 1) << hit.item;
      lastListed = hit.item;
    }
    EXPECT_GE(lastListed, std::min(count, 20));
    EXPECT_LT(lastListed, 80);
  }
}

TEST(GraphLayout, LegendIsNotHatchedOnAMonochromePrinter) {
  struct MonochromeDc : Dc {
    MonochromeDc() : Dc(Device{.monochrome = true}) {}
  } dc;
  Bitmap pixels(pictureSize.cx, pictureSize.cy);
  dc.attach(pixels, {0, 0}, wholePicture);

  Graph graph = twoByTwoGraph();
  graph.fill.background = 0xD0D0D0;
  const Picture picture = pictureOf(graph);
  picture.draw(dc, {});
  const Rect& legend = picture.layout.legend;
  EXPECT_EQ(pixels.getPixel({legend.left + 3, legend.top + 3}), pixels.getPixel({3, 3}));
}

TEST(GraphLayout, OnlyAutomaticFontsShrinkToFit) {
  Graph graph = twoByTwoGraph();
  TextFormat& format = graph.texts[BGR_TEXT_TITLE];
  graph.title = std::string(40, 'W');
  const int available = compose(graph, pictureSize, nullptr).layout.title.width();
  EXPECT_LE(TextStyle(format).extent(graph.title).cx, available);
  format.font.height++;
  EXPECT_GT(TextStyle(format).extent(graph.title).cx, available);

  graph.title = std::string(400, 'W');
  graph.axes[BGR_VALUE_AXIS].title = std::string(30, 'W');
  graph.axes[BGR_CATEGORY_AXIS].title = graph.title;
  graph.texts[BGR_TEXT_CATEGORY_TITLE].autoSize = 0;
  compose(graph, pictureSize, nullptr);
  EXPECT_EQ(format.font.height, 4);
  EXPECT_LT(graph.texts[BGR_TEXT_VALUE_TITLE].font.height, 20);
  EXPECT_EQ(graph.texts[BGR_TEXT_CATEGORY_TITLE].font.height, 20);

  graph.title = "Short";
  compose(graph, pictureSize, nullptr);
  EXPECT_EQ(format.font.height, 30);

  graph.texts[BGR_TEXT_LEGEND].expression = "'The rather long name of a series'";
  compose(graph, pictureSize, nullptr);
  EXPECT_LT(graph.texts[BGR_TEXT_LEGEND].font.height, 20);
  EXPECT_GE(graph.texts[BGR_TEXT_LEGEND].font.height, 10);

  setType(graph, BGR_PIE);
  graph.categories.assign(30, std::string("Category"));
  const Layout layout = compose(graph, pictureSize, nullptr).layout;
  EXPECT_GE(layout.legend.top, layout.title.bottom);
  EXPECT_LE(layout.legend.bottom, pictureSize.cy);
}

TEST(GraphLayout, WithoutRoomOnlyTitleAndLegendRemain) {
  Graph graph = twoByTwoGraph();
  graph.texts[BGR_TEXT_TITLE].autoSize = 0;
  graph.texts[BGR_TEXT_TITLE].font.height = 300;
  const Picture picture = pictureOf(graph);
  EXPECT_FALSE(picture.layout.hasPlot);
  EXPECT_EQ(typeAt(picture, {300, 100}), BGR_OBJECT_TITLE);
  EXPECT_EQ(typeAt(picture, {300, 366}), BGR_OBJECT_LEGEND);
}

TEST(GraphLayout, AxesOf3DGraphsMoveTowardsTheViewer) {
  for (const int elevation : {20, -20}) {
    for (const int rotation : {-20, 20}) {
      SCOPED_TRACE(std::to_string(elevation) + " " + std::to_string(rotation));
      Graph graph = twoByTwoGraph(BGR_COLUMN_3D);
      graph.elevation = elevation;
      graph.rotation = rotation;
      const Picture picture = pictureOf(graph);
      const Layout& layout = picture.layout;
      EXPECT_EQ(layout.horizontalLabels.bottom == layout.plot.top, elevation < 0);
      EXPECT_EQ(layout.verticalLabels.left == layout.plot.right, rotation > 0);
      EXPECT_EQ(layout.seriesLabels.right == layout.plot.left, rotation > 0);
      for (const int type : {BGR_OBJECT_CATEGORY_TITLE, BGR_OBJECT_VALUE_TITLE, BGR_OBJECT_SERIES_TITLE, BGR_OBJECT_VALUE_AXIS}) {
        EXPECT_EQ(typeAt(picture, middleOf(picture.outlines.at(type))), type);
      }
    }
  }
}

TEST(GraphLayout, BarGraphsExchangeTheirAxisTitles) {
  const Picture picture = pictureOf(twoByTwoGraph(BGR_BAR));
  EXPECT_EQ(typeAt(picture, middleOf(picture.layout.horizontalTitle)), BGR_OBJECT_VALUE_TITLE);
  EXPECT_EQ(typeAt(picture, middleOf(picture.layout.verticalTitle)), BGR_OBJECT_CATEGORY_TITLE);
}

TEST(GraphLayout, BarsShareTheAxis) {
  const struct {
    int type;
    int overlapPercent;
    double thickness;
    double groupWidth;
  } cases[] = {{BGR_COLUMN, 0, 60, 120}, {BGR_COLUMN, 50, 70, 105}, {BGR_COLUMN_SOLID, 50, 60, 120}, {BGR_COLUMN_STACKED, 0, 84, 84}};
  for (const auto& [type, overlapPercent, thickness, width] : cases) {
    Graph graph = twoByTwoGraph(type);
    graph.overlapPercent = overlapPercent;
    EXPECT_EQ(barThickness(graph, 420), thickness) << type;
    EXPECT_EQ(groupWidth(graph, 420), width) << type;
    EXPECT_EQ(categoryStep(graph, 420), width + (420 - 2 * width) / 3) << type;
    EXPECT_EQ(solidOffset(graph, {0, 0, 420, 10}), type == BGR_COLUMN_SOLID ? 21 : 0) << type;
  }
}

// Makes the title of a graph call a function of the host, which shows when a picture is composed.
struct TitleSpy {
  TitleSpy() {
    host.findFunction = [this](std::string_view, auto) { return &function; };
    Graph graph = twoByTwoGraph();
    graph.texts[BGR_TEXT_TITLE].expression = "spy()";
    live = LiveGraph::create(graph, pictureSize, {}, &host);
  }

  int calls = 0;
  std::function<void()> onCall = [] {};
  vm::HostFunction function{vm::HostType::text, [this](auto) {
                              calls++;
                              onCall();
                              return vm::HostValue{vm::HostType::text, std::string("Title")};
                            }};
  vm::HostContext host;
  std::shared_ptr<LiveGraph> live;
};

TEST(LiveGraph, ComposesOnlyAfterAChange) {
  TitleSpy spy;
  const std::string first = shownPixels(*spy.live).toDib();
  EXPECT_GT(std::exchange(spy.calls, 0), 0);
  EXPECT_EQ(shownPixels(*spy.live).toDib(), first);
  EXPECT_EQ(spy.calls, 0);

  spy.live->change().fill.background = platform::green;
  EXPECT_EQ(shownPixels(*spy.live).getPixel({2, 2}), platform::green);

  Bitmap bitmap(100, 100);
  Dc dc(bitmap);
  spy.live->show(dc, {10, 20, 90, 70});
  EXPECT_EQ(spy.live->picture()->layout.size, (Size{80, 50}));
  EXPECT_EQ(bitmap.getPixel({89, 69}), platform::blackColor);
  EXPECT_EQ(bitmap.getPixel({90, 69}), platform::whiteColor);
}

TEST(LiveGraph, SurvivesAnExpressionThatShowsChangesAndReleasesIt) {
  TitleSpy spy;
  const Param id = spy.live->id();
  spy.onCall = [&] {
    const auto live = LiveGraph::find(id);
    shownPixels(*live);
    resetData(live->change(), BGR_RESET_ALL);
    spy.live.reset();
  };
  shownPixels(*spy.live);
  EXPECT_EQ(LiveGraph::find(id), nullptr);
}

TEST(LiveGraph, DirectDrawingLooksLikeTheBitmapAndStaysInItsPlace) {
  const auto live = LiveGraph::create(twoByTwoGraph(), pictureSize);
  Bitmap direct(300, 200);
  Bitmap cached = direct;
  Dc directDc(direct);
  Dc cachedDc(cached);
  live->change().texts[BGR_TEXT_TITLE].autoSize = 0;
  live->change().title = "A title that is far too long for the picture";
  live->showDirect(directDc, {16, 24, 216, 174});
  live->show(cachedDc, {16, 24, 216, 174});
  EXPECT_EQ(toAsciiArt(direct), toAsciiArt(cached));
}

TEST(LiveGraph, TransparentBackgroundIsNotFilled) {
  const auto live = LiveGraph::create(twoByTwoGraph(), pictureSize);
  live->change().fill.background = transparentColor;
  const Bitmap pixels = shownPixels(*live, platform::green);
  EXPECT_EQ(pixels.getPixel({2, 2}), platform::green);
  EXPECT_EQ(pixels.getPixel({300, 331}), platform::green) << "inside the legend";
}

TEST(LiveGraph, OtherDevicesDoNotMoveWhatIsClicked) {
  const auto live = LiveGraph::create(withoutTexts(twoByTwoGraph()), pictureSize);
  EXPECT_EQ(live->hitTest({470, 100}), std::nullopt);
  shownPixels(*live);

  platform::MetafileDc recording({3000, 3000});
  live->show(recording, {0, 0, 3000, 3000});
  EXPECT_LT(recording.closeMetaFile().bits().size(), 10'000u) << "it holds no bitmap";
  EXPECT_EQ(live->hitTest({470, 100}), itemHit(2, 2));
  EXPECT_EQ(live->size(), pictureSize);
}

TEST(LiveGraph, CopiesItsPictureToTheClipboard) {
  const auto live = LiveGraph::create(twoByTwoGraph(), pictureSize);
  ASSERT_TRUE(live->copyToClipboard());
  EXPECT_TRUE(platform::getClipboardData(platform::CF_BITMAP) == shownPixels(*live).toDib());

  live->resize({30'000, 30'000});
  EXPECT_FALSE(live->copyToClipboard());
}

TEST(LiveGraph, InvertingTwiceLeavesNoTrace) {
  platform::MessageLog log;
  const Window window = log.addWindow("main", platform::WS_POPUP | platform::WS_VISIBLE, {0, 0, 620, 420});
  const auto live = LiveGraph::create(twoByTwoGraph(BGR_COLUMN_3D), pictureSize);
  live->change().axes[BGR_SERIES_AXIS].title.clear();
  EXPECT_FALSE(live->invert(window, {}, BGR_OBJECT_TITLE));

  constexpr Point origin{10, 20};
  Dc dc = window.getDc();
  live->show(dc, wholePicture.offsetRect(origin.x, origin.y));
  const Bitmap before = window.picture();
  for (const int type : {BGR_OBJECT_TITLE, BGR_OBJECT_VALUE_TITLE, BGR_OBJECT_LEGEND, BGR_OBJECT_SERIES_AXIS, BGR_OBJECT_CATEGORY_AXIS}) {
    const Point middle = middleOf(live->picture()->outlines.at(type));
    const Point inWindow{middle.x + origin.x, middle.y + origin.y};
    ASSERT_TRUE(live->invert(window, origin, type));
    EXPECT_EQ(window.picture().getPixel(inWindow), before.getPixel(inWindow) ^ platform::whiteColor) << type;
    live->invert(window, origin, type);
    EXPECT_TRUE(window.picture().toDib() == before.toDib()) << type;
  }
  EXPECT_FALSE(live->invert(window, origin, BGR_OBJECT_SERIES_TITLE));
  EXPECT_FALSE(live->invert(window, origin, BGR_OBJECT_ITEM));
}

}  // namespace
}  // namespace vn::graph
