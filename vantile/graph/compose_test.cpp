#include "vantile/graph/compose.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <functional>
#include <memory>
#include <optional>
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
#include "vantile/graph/model/settings.h"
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

// The first number of the scale stands beside the title.
TEST(GraphLayout, ATitleIsClickedUpToItsEdges) {
  Graph graph = graphOfValues(BGR_COLUMN, {{900'000, 1'400'000}});
  graph.title = "Sales";
  graph.legendPosition = BGR_LEGEND_NONE;
  EXPECT_EQ(typeAt(pictureOf(graph), {50, 20}), BGR_OBJECT_TITLE);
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

  // The size of this font is not automatic.
  graph.texts[BGR_TEXT_CATEGORY_LABELS].autoSize = false;
  EXPECT_TRUE(isUpright({400, 400}));
}

// A blank may separate the thousands of a number.
TEST(GraphLayout, NumbersBelowThePlotHaveOneLine) {
  for (const int width : {300, 500, 700}) {
    Graph graph = graphOfValues(BGR_COLUMN, {{1, 2, 3, 4, 5, 6}});
    graph.categories.assign(6, 12'500'000.0);
    graph.texts[BGR_TEXT_CATEGORY_LABELS].expression = "category";
    graph.texts[BGR_TEXT_CATEGORY_LABELS].displayFormat = "00' '000' '000";
    graph.axes[BGR_CATEGORY_AXIS].dataType = BGR_DATA_NUMBER;
    const Size label = compose(graph, {width, 400}, nullptr).layout.labelExtents[BGR_CATEGORY_AXIS];
    EXPECT_LT(std::min(label.cx, label.cy), 2 * TextStyle(graph.texts[BGR_TEXT_CATEGORY_LABELS]).lineHeight()) << width;
  }
}

// Returns the middles of the texts in a band of the picture, from left to right or from top to bottom. Beside each other, texts are further
// apart than letters.
std::vector<double> middlesOfTexts(const Picture& picture, const Rect& band, bool isVertical) {
  const int spaceBetweenTexts = isVertical ? 1 : 6;
  Bitmap pixels(picture.layout.size.cx, picture.layout.size.cy);
  Dc dc(pixels);
  picture.draw(dc, {});
  const auto hasInk = [&](int along) {
    for (int across = isVertical ? band.left : band.top; across < (isVertical ? band.right : band.bottom); across++) {
      if (pixels.getPixel(isVertical ? Point{across, along} : Point{along, across}) != platform::whiteColor) return true;
    }
    return false;
  };

  struct Extent {
    int first;
    int last;
  };
  std::vector<Extent> texts;
  for (int along = isVertical ? band.top : band.left; along < (isVertical ? band.bottom : band.right); along++) {
    if (!hasInk(along)) continue;
    if (texts.empty() || along - texts.back().last > spaceBetweenTexts) texts.push_back({along, along});
    texts.back().last = along;
  }

  std::vector<double> middles;
  for (const auto& [first, last] : texts) middles.push_back((first + last) / 2.0);
  return middles;
}

std::vector<double> middlesOfLabelsBeside(const Picture& picture) {
  const Layout& layout = picture.layout;
  return middlesOfTexts(picture, {2, 2, layout.plot.left - layout.labelGap(), layout.size.cy - 2}, /*isVertical=*/true);
}

std::vector<double> middlesOfLabelsBelow(const Picture& picture) {
  const Layout& layout = picture.layout;
  return middlesOfTexts(picture, {2, layout.plot.bottom + layout.labelGap(), layout.size.cx - 2, layout.horizontalLabels.bottom},
                        /*isVertical=*/false);
}

// Texts that consist of digits are names like others.
TEST(GraphLayout, TwoYearsOfMonthsAreAllShown) {
  Graph graph = graphOfValues(BGR_COLUMN, {std::vector<double>(24, 1)});
  for (int month = 0; month < 24; month++)
    graph.categories[std::size_t(month)] = std::to_string(10 + month % 12) + "/" + std::to_string(2024 + month / 12);
  EXPECT_EQ(middlesOfLabelsBelow(pictureOf(graph)).size(), 24u);
}

// A format can round the number of a tick to one that belongs elsewhere on the scale.
TEST(GraphLayout, LabelsOfAScaleShowTheNumbersAtWhichTheyStand) {
  const struct {
    std::vector<double> values;
    const char* format;
    const char* expression;
    std::vector<double> labelledNumbers;
  } cases[] = {
      {{3, 1}, "[GENERAL]", "value", {3, 2.5, 2, 1.5, 1, 0.5, 0}},
      {{3, 1}, "#,##0", "value", {3, 2, 1, 0}},
      {{-1.5, 1.5}, "#,##0", "value", {1, 0, -1}},
      {{3000}, "#,##0", "value / 1000", {3000, 2000, 1000, 0}},
      {{3000}, "#,##0", "string(value / 1000, '0.0')", {3000, 2500, 2000, 1500, 1000, 500, 0}},
      {{0.3}, "0%", "value", {0.5, 0.25, 0}},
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
    const double length = axis.maximum - axis.minimum;
    const std::vector<double> middles = middlesOfLabelsBeside(picture);
    ASSERT_EQ(middles.size(), labelledNumbers.size());
    for (std::size_t i = 0; i < middles.size(); i++)
      EXPECT_NEAR(axis.minimum + (plot.bottom - middles[i]) / plot.height() * length, labelledNumbers[i], 0.02 * length);
  }

  // Nobody sees that 0.33 stands beside a third.
  Graph thirds = withoutTexts(graphOfValues(BGR_COLUMN, {{1}}));
  thirds.axes[BGR_VALUE_AXIS].primaryLine = BGR_LINE_SOLID;
  thirds.axes[BGR_VALUE_AXIS].majorDivisions = 3;
  thirds.texts[BGR_TEXT_VALUE_LABELS].displayFormat = "0.00";
  EXPECT_EQ(middlesOfLabelsBeside(pictureOf(thirds)).size(), 4u);

  // The ticks stand at 0.001, 0.01 and so on up to 100, of which the lowest would read 0.00.
  Graph powers = withoutTexts(graphOfValues(BGR_COLUMN, {{0.001, 100}}));
  powers.axes[BGR_VALUE_AXIS].primaryLine = BGR_LINE_SOLID;
  powers.axes[BGR_VALUE_AXIS].scaleType = BGR_SCALE_LOG10;
  powers.texts[BGR_TEXT_VALUE_LABELS].displayFormat = "0.00";
  EXPECT_EQ(middlesOfLabelsBeside(pictureOf(powers)).size(), 5u);
}

TEST(GraphLayout, NumbersBeside3DGraphsStayInThePicture) {
  for (const int type : {BGR_COLUMN_3D, BGR_AREA_3D, BGR_LINE_3D}) {
    for (const Size size : {Size{300, 400}, Size{460, 800}, pictureSize}) {
      for (const int rotation : {-20, 45}) {
        Graph graph = graphOfValues(type, {{800'000, 250'000}});
        graph.hasBorder = 0;
        graph.legendPosition = BGR_LEGEND_NONE;
        graph.rotation = rotation;
        for (Axis& axis : graph.axes) axis.title.clear();
        const Picture picture = compose(graph, size, nullptr);
        const int edge = picture.layout.isTurned ? size.cx - 1 : 0;
        EXPECT_EQ(middlesOfTexts(picture, {edge, 0, edge + 1, size.cy}, /*isVertical=*/true).size(), 0u)
            << type << ", " << size.cx << " x " << size.cy << ", " << rotation;
      }
    }
  }
}

// Seen from above and from the side, the axis leans so much that its ticks are hardly higher than each other.
TEST(GraphLayout, NumbersBesideALeaningAxisCoverNoOther) {
  Graph graph = graphOfValues(BGR_COLUMN_3D, {{3'300'000, 1'400'000, 2'100'000}, {900'000, 1'500'000, 0}});
  graph.hasBorder = 0;
  graph.elevation = 65;
  graph.rotation = -45;
  graph.axes[BGR_VALUE_AXIS].title.clear();
  const Picture picture = pictureOf(graph);
  const Layout& layout = picture.layout;
  const int topOfAxis = roundToPixel(layout.view.project({layout.plot.left, layout.plot.top})).x;
  const Rect besideBox{0, layout.title.bottom, topOfAxis - layout.labelGap(), layout.horizontalTitle.top};
  EXPECT_GE(middlesOfTexts(picture, besideBox, /*isVertical=*/true).size(), 2u);
}

// The ends of names are often all that differs.
TEST(GraphLayout, NamesBelow3DGraphsAreWhole) {
  for (const int type : {BGR_COLUMN_3D, BGR_AREA_3D, BGR_LINE_3D}) {
    Graph graph = graphOfValues(type, {{5, 7, 3, 9, 4}});
    graph.categories = {"Computer accessories", "Office furniture", "Printers and paper", "Telephones", "Books"};
    const auto pixels = [&] {
      Bitmap bitmap(pictureSize.cx, pictureSize.cy);
      Dc dc(bitmap);
      pictureOf(graph).draw(dc, {});
      return bitmap.toDib();
    };
    const auto before = pixels();
    for (Value& category : graph.categories) {
      const Value name = category;
      std::get<std::string>(category).back() = 'W';
      EXPECT_FALSE(pixels() == before) << type << " " << std::get<std::string>(name);
      category = name;
    }
  }
}

TEST(GraphLayout, TitlesOf3DGraphsCoverNoOtherText) {
  Graph graph = graphOfValues(BGR_COLUMN_3D, {{5, 7, 3, 9, 4}, {1, 2, 3, 4, 5}});
  graph.categories = {"Computer accessories", "Office furniture", "Printers and paper", "Telephones", "Books"};
  for (const Size size : {pictureSize, Size{300, 400}, Size{900, 300}}) {
    const Picture picture = pictureOf(graph, size);
    EXPECT_LE(picture.outlines.at(BGR_OBJECT_CATEGORY_TITLE)[2].y, picture.layout.legend.top) << size.cx;

    Graph seenFromBelow = graph;
    seenFromBelow.elevation = -20;
    const Picture raised = pictureOf(seenFromBelow, size);
    EXPECT_GE(raised.outlines.at(BGR_OBJECT_CATEGORY_TITLE)[0].y, raised.layout.title.bottom) << size.cx;
  }
}

TEST(GraphLayout, AThickPieStaysBelowTheTitle) {
  const Picture picture = pictureOf(graphOfValues(BGR_PIE_3D, {{5, 7, 3}}), {900, 300});
  const Rect title = picture.layout.title;
  for (int x = title.left; x < title.right; x++) EXPECT_NE(typeAt(picture, {x, title.bottom}), BGR_OBJECT_ITEM) << x;
}

// A name with many lines does not displace those that have enough space.
TEST(GraphLayout, EachNameBesideBarsIsCenteredOnItsBar) {
  Graph graph = withoutTexts(graphOfValues(BGR_BAR, {{30, 60, 90}}));
  graph.categories = {"Ada", "Ben", "Gustav\nand\nhis\nsons"};
  graph.axes[BGR_CATEGORY_AXIS].primaryLine = BGR_LINE_SOLID;
  const Picture picture = pictureOf(graph);
  const std::vector<double> names = middlesOfLabelsBeside(picture);
  const Rect& plot = picture.layout.plot;
  for (const int item : {0, 1}) {
    const double bar =
        plot.bottom - categoryGap(graph, plot.height()) - item * categoryStep(graph, plot.height()) - groupWidth(graph, plot.height()) / 2;
    EXPECT_NEAR(names.at(names.size() - 1 - std::size_t(item)), bar, 3) << item;
  }
}

// The points of the first and of the last category are at the ends of the axis, and their names are centered there.
TEST(GraphLayout, NamesAtTheEndsOfAnAxisStayInThePicture) {
  for (const int type : {BGR_LINE, BGR_AREA}) {
    for (const bool hasLegend : {false, true}) {
      Graph graph = graphOfValues(type, {{5, 7, 3}, {1, 2, 3}});
      graph.legendPosition = hasLegend ? BGR_LEGEND_RIGHT : BGR_LEGEND_NONE;
      graph.categories = {"Office furniture", "Telephones", "Printers and paper"};
      const Layout layout = pictureOf(graph).layout;
      const int half = layout.labelExtents[BGR_CATEGORY_AXIS].cx / 2;
      EXPECT_GE(layout.plot.left - half, 0) << type;
      EXPECT_LE(layout.plot.right + half, hasLegend ? layout.legend.left : pictureSize.cx) << type;
    }
  }
}

// Bars whose scale has only the number 0 say nothing. Beside the names and a legend, the scale has little space.
TEST(GraphLayout, ScalesOfLargeAmountsHaveTwoNumbers) {
  for (const int type : {BGR_BAR, BGR_BAR_SOLID, BGR_BAR_STACKED, BGR_SCATTER}) {
    for (const Size size : {Size{300, 400}, Size{640, 900}, pictureSize}) {
      Graph graph = newGraph(size);
      setType(graph, type);
      for (const char* const series : {"Hardback", "Paperback"}) {
        for (const double amount : {1.1e7, 2.1e7}) insertItem(graph, *seriesAt(graph, createSeries(graph, series)), 0, {amount, amount});
      }
      graph.legendPosition = BGR_LEGEND_RIGHT;
      for (Axis& axis : graph.axes) axis.title.clear();
      graph.texts[labelsTextOf(horizontalAxisOf(graph))].displayFormat = "#,##0.00";
      EXPECT_GE(middlesOfLabelsBelow(pictureOf(graph, size)).size(), 2u) << type << " " << size.cx;
    }
  }
}

// Upright names stand closer to each other than whole lines, but each has all of its tails.
TEST(GraphLayout, UprightNamesHaveAllTheirInk) {
  const auto inkOfName = [](std::size_t count, int angle) {
    Graph graph = withoutTexts(graphOfValues(BGR_COLUMN, {std::vector<double>(count, 0)}));
    graph.hasBorder = 0;
    graph.axes[BGR_CATEGORY_AXIS].primaryLine = BGR_LINE_SOLID;
    graph.categories.assign(count, std::string("Eggyp"));
    TextFormat& format = graph.texts[BGR_TEXT_CATEGORY_LABELS];
    format.autoSize = false;
    format.font.height = -20;
    format.font.escapement = angle;

    const Picture picture = pictureOf(graph, {600, 600});
    Bitmap pixels(600, 600);
    Dc dc(pixels);
    picture.draw(dc, {});
    double ink = 0;
    for (int y = picture.layout.plot.bottom + picture.layout.labelGap(); y < 600; y++)
      for (int x = 0; x < 600; x++) ink += 0xFF - int(pixels.getPixel({x, y}) & 0xFF);
    return ink / double(count);
  };
  for (const int angle : {900, 2700}) EXPECT_NEAR(inkOfName(25, angle) / inkOfName(2, angle), 1, 0.03) << angle;
}

// Short names would fit beside each other in a single row, but the keys in front of them would be dots.
TEST(GraphLayout, KeysOfALegendWithManySeriesAreReadable) {
  Graph graph = graphOfValues(BGR_LINE, std::vector<std::vector<double>>(17, {1, 2}));
  for (std::size_t i = 0; i < graph.series.size(); i++) graph.series[i].name = std::to_string(i + 1);
  graph.legendPosition = BGR_LEGEND_BOTTOM;
  const Picture picture = pictureOf(graph, {900, 600});
  EXPECT_GT(picture.layout.legendRows, 1);
  EXPECT_EQ(picture.layout.legendEntryCount, 17);
}

TEST(GraphLayout, NumbersThatAreLeftOutTakeNoSpace) {
  Graph graph = graphOfValues(BGR_COLUMN, {{2e12}});
  TextFormat& format = graph.texts[BGR_TEXT_VALUE_LABELS];
  format.autoSize = false;
  format.font.height = -80;
  const Layout layout = pictureOf(graph).layout;
  EXPECT_EQ(layout.verticalLabels.width(), layout.labelGap());
}

// There are more categories than names would fit beside each other.
TEST(GraphLayout, AnAxisWithoutALineNeedsNoSpaceForNames) {
  Graph graph = withoutTexts(graphOfValues(BGR_COLUMN, {{1}}));
  graph.categories.assign(100, std::string("January"));
  const Layout layout = pictureOf(graph).layout;
  EXPECT_EQ(layout.horizontalLabels.height(), layout.labelGap());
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

// 10001 must not read as 10. There is no space for any number, so that both pictures are the same.
TEST(GraphLayout, NumbersInALegendAreNotCut) {
  const auto pixelsWithNumbersFrom = [](double first) {
    Graph graph = graphOfValues(BGR_PIE, {{}});
    graph.legendPosition = BGR_LEGEND_BOTTOM;
    graph.axes[BGR_CATEGORY_AXIS].dataType = BGR_DATA_NUMBER;
    for (int i = 0; i < 400; i++) insertItem(graph, graph.series[0], 0, {first + i, 1.0});
    Bitmap pixels(pictureSize.cx, pictureSize.cy);
    Dc dc(pixels);
    pictureOf(graph).draw(dc, {});
    return pixels.toDib();
  };
  EXPECT_TRUE(pixelsWithNumbersFrom(10'001) == pixelsWithNumbersFrom(20'001));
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

TEST(GraphLayout, WithoutSpaceOnlyTitleAndLegendRemain) {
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

      const double firstColumn = layout.plot.left + 0.3 * layout.plot.width();
      const Point edge = roundToPixel(layout.view.project({firstColumn, elevation < 0 ? layout.plot.top : layout.plot.bottom}));
      EXPECT_EQ(picture.hitTest({edge.x, edge.y + (elevation < 0 ? -16 : 16)}).value().item, 1);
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
