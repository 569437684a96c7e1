#include "vantile/graph/scene/ruler.h"

#include <gtest/gtest.h>

#include <cmath>
#include <vector>

namespace vn::graph {
namespace {

std::vector<double> tickNumbers(const Ruler& ruler) {
  std::vector<double> numbers;
  for (const Tick& tick : ruler.ticks()) numbers.push_back(std::get<double>(tick.value));
  return numbers;
}

Cell momentCell(const char* text, int dataType) { return toCell(parseValue(text, dataType).value()); }

TEST(Ruler, RoundsBoundsAndCountsTicks) {
  const struct {
    Axis axis;
    double low;
    double high;
    std::vector<double> ticks;
  } cases[] = {
      {{}, 3, 87, {0, 30, 60, 90}},
      {{}, 12, 1050, {0, 500, 1000, 1500}},
      {{}, -40, 95, {0, 50, 100, -50}},
      {{}, -87, -3, {0, -30, -60, -90}},
      {{}, 0, 0, {0, 5, 10}},
      {{}, 0.1, 0.93, {0, 0.25, 0.5, 0.75, 1}},
      {{}, 0.02, 0.034, {0, 0.125, 0.25, 0.375, 0.5}},
      {{.majorDivisions = 5}, -20, 50, {0, 20, 40, 60, 80, -20}},
      {{.roundTo = 25}, 0, 180, {0, 50, 100, 150, 200}},
      {{.scaleType = BGR_SCALE_LOG10}, 0.5, 700, {0.1, 1, 10, 100, 1000}},
      {{.scaleType = BGR_SCALE_LOG10}, 3, 4.9e8, {1, 1e3, 1e6, 1e9}},
      {{.autoScale = 0, .minimum = 0.1, .maximum = 0.5, .majorDivisions = 2}, 0, 9, {0.1, 0.3, 0.5}},
      {{.autoScale = 0, .minimum = -50, .maximum = -10}, 0, 9, {-10, -20, -30, -40, -50}},
      {{.autoScale = 0, .maximum = 2e-8, .majorDivisions = 2}, 0, 9, {0, 1e-8, 2e-8}},
      {{.autoScale = 0}, 0, 9, {}},
  };
  for (auto [axis, low, high, ticks] : cases) {
    axis.dataType = BGR_DATA_NUMBER;
    EXPECT_EQ(tickNumbers(Ruler(axis, {low, high})), ticks) << low << " to " << high;
    EXPECT_FALSE(axis.minimum == 0 && std::signbit(axis.minimum));
  }
}

TEST(Ruler, PlacesNumbers) {
  Axis axis{.dataType = BGR_DATA_NUMBER};
  const Ruler linear(axis, {-40.0, 95.0});
  EXPECT_EQ(axis.minimum, -50);
  EXPECT_EQ(axis.maximum, 100);
  EXPECT_EQ(linear.origin(300, 0), 200);
  EXPECT_EQ(linear.position(0.25, 300, 0), 199);
  EXPECT_EQ(linear.position(1e300, 300, 0), 0);
  EXPECT_EQ(linear.tickPosition(linear.ticks().back(), 300, 0), 300);

  axis.scaleType = BGR_SCALE_LOG10;
  const Ruler logarithmic(axis, {0.1, 100.0});
  EXPECT_EQ(logarithmic.position(10.0, 0, 300), 200);
  EXPECT_EQ(logarithmic.position(0.0, 0, 300), 0);
  EXPECT_EQ(logarithmic.position(-5.0, 0, 300), 0);

  axis = {.dataType = BGR_DATA_NUMBER, .autoScale = 0, .minimum = -9, .maximum = -1};
  EXPECT_EQ(Ruler(axis, {}).origin(0, 300), std::nullopt);
  EXPECT_EQ(Ruler(axis, {}).baseline(0, 300), 300);
}

TEST(Ruler, DividesDatesAndTimesIntoCalendarSteps) {
  const struct {
    int dataType;
    const char* low;
    const char* high;
    const char* second;
    const char* last;
  } cases[] = {
      {BGR_DATA_DATE, "2025-03-03", "2025-05-20", "2025-03-17", "2025-05-26"},
      {BGR_DATA_DATE, "1990-02-01", "2009-12-31", "1995-01-01", "2010-01-01"},
      {BGR_DATA_DATE, "2025-02-10", "2026-01-05", "2025-03-01", "2026-03-01"},
      {BGR_DATA_DATE, "2025-02-10", "2025-02-10", "2025-03-01", "2025-09-01"},
      {BGR_DATA_TIME, "08:00", "17:30", "04:00", "20:00"},
      {BGR_DATA_TIME, "08:00", "16:30", "04:00", "20:00"},  // The scale does not end before the last value.
      {BGR_DATA_TIME, "00:00", "00:03", "00:00:30", "00:03"},
      {BGR_DATA_DATETIME, "2025-02-10 09:00", "2025-02-12 13:00", "2025-02-10 12:00", "2025-02-13 00:00"},
  };
  for (const auto& [dataType, low, high, second, last] : cases) {
    // The number of divisions must not move the ticks away from their values.
    Axis axis{.dataType = dataType, .majorDivisions = 3};
    const Ruler ruler(axis, {momentCell(low, dataType), momentCell(high, dataType)});
    ASSERT_GE(ruler.ticks().size(), 2u) << high;
    EXPECT_EQ(compareValues(ruler.ticks()[1].value, *parseValue(second, dataType)), 0) << high;
    EXPECT_EQ(compareValues(ruler.ticks().back().value, *parseValue(last, dataType)), 0) << high;
    EXPECT_EQ(compareValues(axis.latest.value(), *parseValue(last, dataType)), 0) << high;
    for (const Tick& tick : ruler.ticks()) EXPECT_NEAR(ruler.tickPosition(tick, 0, 600), ruler.position(toCell(tick.value), 0, 600), 0.51);
    EXPECT_EQ(ruler.tickPosition(ruler.ticks().back(), 0, 600), 600) << high;
  }
}

TEST(Ruler, FixedBoundsAreMovedToWholeStepsOnlyOnce) {
  const struct {
    int unit;
    double step;
    const char* last;
  } cases[] = {{BGR_UNIT_MONTHS, 18, "2026-07-01 00:00"},
               {BGR_UNIT_MONTHS, 5, "2026-04-01 00:00"},
               {BGR_UNIT_HOURS, 7, "2025-12-02 01:00"},
               {BGR_UNIT_MINUTES, 90, "2025-12-02 00:00"}};
  for (const auto& [unit, step, last] : cases) {
    Axis axis{.dataType = BGR_DATA_DATETIME, .autoScale = 0, .roundTo = step, .roundToUnit = unit};
    axis.earliest = momentCell(unit == BGR_UNIT_MONTHS ? "2025-02-10 00:00" : "2025-11-30 00:00", BGR_DATA_DATETIME).dateTime();
    axis.latest = momentCell("2025-12-01 22:40", BGR_DATA_DATETIME).dateTime();
    for (int paint = 0; paint < 2; paint++) {
      const Ruler ruler(axis, {});
      EXPECT_EQ(compareValues(axis.latest.value(), *parseValue(last, BGR_DATA_DATETIME)), 0) << step;
      EXPECT_EQ(ruler.tickPosition(ruler.ticks().back(), 0, 600), 600) << step;
    }
  }
}

}  // namespace
}  // namespace vn::graph
