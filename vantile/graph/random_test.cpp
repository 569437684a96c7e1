// Composes, draws and clicks graphs with random settings, sizes and values. The sanitizers find most of the faults that this provokes.
#include <gtest/gtest.h>

#include <iterator>
#include <limits>
#include <string>

#include "platform/draw/dc.h"
#include "platform/draw/metafile.h"
#include "platform/testing/seededruns.h"
#include "vantile/graph/live.h"
#include "vantile/graph/model/axis.h"
#include "vantile/graph/model/data.h"
#include "vantile/graph/model/settings.h"

namespace vn::graph {
namespace {

class RandomGraphMaker {
 public:
  explicit RandomGraphMaker(platform::RandomSource& random) : random_(random), graph_(newGraph({400, 300})) {}

  Graph make() {
    setType(graph_, random_.between(0, BGR_GRAPH_TYPE_COUNT - 1));
    if (random_.oneIn(5)) setDataType(graph_, BGR_VALUE_AXIS, random_.between(BGR_DATA_DATETIME, BGR_DATA_TIME));
    if (random_.oneIn(5)) setDataType(graph_, BGR_CATEGORY_AXIS, random_.between(BGR_DATA_NUMBER, BGR_DATA_TIME));
    for (int count = random_.between(0, 4); count > 0; count--) addSeries();

    changeGraph();
    for (Axis& axis : graph_.axes) changeAxis(axis);
    for (TextFormat& format : graph_.texts) changeText(format);
    return graph_;
  }

 private:
  // Leaves the setting alone, or gives it a usual value, or sometimes any that an application could pass.
  void change(int& setting, int lowest, int highest) {
    constexpr int wildValues[] = {-1, 88, 99, 0x7F01, 32767, std::numeric_limits<int>::min(), std::numeric_limits<int>::max()};
    if (random_.oneIn(2)) setting = random_.oneIn(40) ? random_.pick(wildValues) : random_.between(lowest, highest);
  }

  double number() {
    constexpr double extremes[] = {0, 1, -1, 1e-7, 1e-300, 5e-324, 1e15, 1e300, 1.7e308, -1.7e308};
    return random_.oneIn(8) ? random_.pick(extremes) : random_.between(-30, 100);
  }

  std::string text() {
    const std::string texts[] = {"", "North", "a~nb", "~n", "~", std::string(300, 'W')};
    return random_.pick(texts);
  }

  Value value(int dataType) {
    constexpr const char* dates[] = {"2025-03-03", "2025-05-20", "1000-01-01", "2999-12-31", "2025-03-03 00:00:00.000001"};
    constexpr const char* times[] = {"00:00", "9:30", "9:30:00.000001", "23:59:59"};
    if (dataType == BGR_DATA_TEXT) return text() + std::to_string(random_.below(5));
    if (dataType == BGR_DATA_NUMBER) return number();
    return parseValue(dataType == BGR_DATA_TIME ? random_.pick(times) : random_.pick(dates), dataType).value();
  }

  void changeFill(Fill& fill) {
    constexpr ColorCode colors[] = {0, 0xFFFFFF, 0x3366CC, transparentColor, 0xFFFFFFFF};
    for (ColorCode* color : {&fill.color, &fill.background, &fill.shade}) *color = random_.pick(colors);
    change(fill.pattern, 0, 6);
  }

  void addSeries() {
    const int position = createSeries(graph_, text() + std::to_string(graph_.series.size()));
    if (random_.oneIn(4)) setOverlay(graph_, position, /*isOverlay=*/true);
    Series& series = *seriesAt(graph_, position);
    changeFill(series.fill);
    change(series.marker, BGR_MARKER_NONE, BGR_MARKER_PLUS);
    change(series.lineType, BGR_LINE_SOLID, BGR_LINE_NONE);

    const bool repeatsValue = random_.oneIn(5);
    Value itemValue = value(graph_.axes[BGR_VALUE_AXIS].dataType);
    for (int count = random_.between(0, 6); count > 0; count--) {
      if (!repeatsValue) itemValue = random_.oneIn(6) ? Value() : value(graph_.axes[BGR_VALUE_AXIS].dataType);
      DataPoint point{.value = toCell(itemValue)};
      if (!random_.oneIn(10)) point.category = value(graph_.axes[BGR_CATEGORY_AXIS].dataType);

      Item* const item = itemAt(series, insertItem(graph_, series, random_.oneIn(8) ? random_.between(1, 12) : 0, point));
      if (item && random_.oneIn(4)) changeItemStyle(*item, [&](ItemStyle& style) { changeItem(style); });
    }
  }

  void changeItem(ItemStyle& style) {
    if (random_.oneIn(2)) changeFill(style.fill.emplace());
    change(style.marker, BGR_MARKER_NONE, BGR_MARKER_PLUS);
    change(style.lineType, BGR_LINE_SOLID, BGR_LINE_NONE);
    change(style.explodePercent, 0, 100);
  }

  void changeGraph() {
    graph_.title = text();
    changeFill(graph_.fill);
    change(graph_.legendPosition, BGR_LEGEND_NONE, BGR_LEGEND_BOTTOM);
    setOverlap(graph_, random_.between(0, 100));
    for (const LimitedSetting& setting : {gapSetting, depthSetting, elevationSetting, rotationSetting, perspectiveSetting}) {
      if (random_.oneIn(2)) setLimited(graph_, setting, random_.between(setting.minimum - 20, setting.maximum + 20));
    }
    if (random_.oneIn(10)) set3D(graph_, 0);
    if (random_.oneIn(10)) graph_.isSolid = !graph_.isSolid;
    if (random_.oneIn(10)) graph_.isStacked = !graph_.isStacked;
  }

  void changeAxis(Axis& axis) {
    axis.title = text();
    if (random_.oneIn(4)) {
      axis.autoScale = 0;
      const double minimum = number();
      setBounds(axis, minimum, number());
    }
    if (random_.oneIn(6)) axis.roundTo = number();
    setRoundToUnit(axis, random_.between(BGR_UNIT_DEFAULT, BGR_UNIT_TEXTS));

    change(axis.scaleType, BGR_SCALE_LINEAR, BGR_SCALE_LOGE);
    change(axis.shadeBackEdge, 0, 1);
    for (int* count : {&axis.majorDivisions, &axis.minorDivisions, &axis.labelEveryN}) change(*count, 0, 6);
    for (int* tick : {&axis.majorTick, &axis.minorTick}) change(*tick, BGR_TICK_NONE, BGR_TICK_STRADDLE);
    for (int* line : {&axis.frame, &axis.primaryLine, &axis.secondaryLine, &axis.majorGridLine, &axis.minorGridLine, &axis.dropLines,
                      &axis.originLine}) {
      change(*line, BGR_LINE_SOLID, BGR_LINE_NONE);
    }
  }

  void changeText(TextFormat& format) {
    if (!random_.oneIn(4)) return;

    constexpr int angles[] = {0, 1, 450, 899, 900, 1800, 2700, -450};
    constexpr const char* expressions[] = {"value", "category", "percentofseries", "1 / 0", "nonsense(", "''"};
    format.font.escapement = random_.pick(angles);
    format.expression = random_.pick(expressions);
    change(format.font.escapement, 0, fullTurn);
    change(format.alignment, BGR_ALIGN_LEFT, BGR_ALIGN_RIGHT);
    change(format.autoSize, 0, 1);
    change(format.font.height, -20, 20);
    changeFill(format.ink);
  }

  platform::RandomSource& random_;
  Graph graph_;
};

void expectHitsNameExistingData(const LiveGraph& live, platform::RandomSource& random) {
  for (int click = 0; click < 20; click++) {
    const Point point{random.between(-5, live.size().cx + 5), random.between(-5, live.size().cy + 5)};
    const HitInfo hit = live.hitTest(point).value_or(HitInfo{});
    EXPECT_LE(hit.series, std::ssize(live.graph().series));
    EXPECT_LE(hit.item, maxItemCount(live.graph()));
  }
}

TEST(RandomGraphs, AreDrawnWithinTheirPlaceAndCanBeClicked) {
  platform::forEachSeed(150, [](platform::RandomSource& random) {
    constexpr int sides[] = {0, 1, 7, 30, 120, 200, 200, 300, 300, 300, 5000, 40'000};
    const Size size{random.pick(sides), random.pick(sides)};
    const auto live = LiveGraph::create(RandomGraphMaker(random).make(), size);

    constexpr Color behind = 0x010203;
    platform::Bitmap bitmap(302, 302, behind);
    Dc dc(bitmap);
    live->showDirect(dc, {1, 1, 1 + size.cx, 1 + size.cy});
    for (int i = 0; i < 302; i++) {
      for (const Point outside : {Point{i, 0}, Point{0, i}}) ASSERT_EQ(bitmap.getPixel(outside), behind);
    }
    expectHitsNameExistingData(*live, random);

    platform::MetafileDc recording({400, 300});
    live->show(recording, {0, 0, 400, 300});
    EXPECT_TRUE(platform::Metafile::fromBits(recording.closeMetaFile().bits()));
  });
}

}  // namespace
}  // namespace vn::graph
