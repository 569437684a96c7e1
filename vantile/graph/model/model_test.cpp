#include <gtest/gtest.h>

#include <string>

#include "hostapi/formats/datetime.h"
#include "hostapi/testing/userlocale.h"
#include "vantile/graph/model/axis.h"
#include "vantile/graph/model/data.h"
#include "vantile/graph/model/labels.h"
#include "vantile/graph/model/placeholder.h"
#include "vantile/graph/model/settings.h"
#include "vantile/syntax/compiler.h"

namespace vn::graph {
namespace {

constexpr Size graphSize{400, 300};

// Writes the data as "a b | North: 1 - | South: 2 3", with "-" for a null item and "_" for a gap.
std::string dataOf(const Graph& graph) {
  std::string text;
  for (const Value& category : graph.categories) text += formatValue(category) + " ";
  for (const Series& series : graph.series) {
    text += "| " + series.name + ": ";
    for (const std::optional<Item>& item : series.items)
      text += (!item ? "_" : item->value.isNull() ? "-" : formatValue(toValue(item->value))) + " ";
  }
  if (!text.empty()) text.pop_back();
  return text;
}

int add(Graph& graph, std::string_view series, Value category, Cell value, int position = 0) {
  return insertItem(graph, *seriesAt(graph, createSeries(graph, series)), position, {std::move(category), value});
}

Graph salesGraph() {
  Graph graph = newGraph(graphSize);
  add(graph, "South", "c", 6.0);
  add(graph, "North", "b", 7.5);
  add(graph, "South", "a", 4.0);
  return graph;
}

VnDateTime dateOrTime(std::string_view text) { return std::get<VnDateTime>(parseValue(text, BGR_DATA_DATETIME).value()); }

TEST(GraphValue, TextIsParsedByTheWantedType) {
  const struct {
    const char* text;
    int wanted;
    std::optional<int> found;
  } cases[] = {
      {"9:30", BGR_DATA_DATE, BGR_DATA_TIME},
      {"2025-03-03", BGR_DATA_TIME, BGR_DATA_DATE},
      {"2025-03-03 9:30", BGR_DATA_DATE, BGR_DATA_DATETIME},
      {"12", BGR_DATA_NUMBER, BGR_DATA_NUMBER},
      {"12", BGR_DATA_TEXT, BGR_DATA_TEXT},
      {"twelve", BGR_DATA_NUMBER, std::nullopt},
      {"12", BGR_DATA_DATETIME, std::nullopt},
      {"1e999", BGR_DATA_NUMBER, std::nullopt},
  };
  for (const auto& [text, wanted, found] : cases) {
    const std::optional<Value> value = parseValue(text, wanted);
    EXPECT_EQ(value ? std::optional(dataTypeOf(*value)) : std::nullopt, found) << text;
  }
  EXPECT_EQ(compareValues(dateOrTime("2025-03-03"), dateOrTime("2025-03-03 9:30")), 0);

  const vm::ScopedUserLocale german("sDecimal=,\nsThousand=.\nsShortDate=dd.mm.yyyy\n");
  EXPECT_EQ(std::get<double>(parseValue("10.000", BGR_DATA_NUMBER).value()), 10000);
  EXPECT_EQ(std::get<double>(parseValue("0,5", BGR_DATA_NUMBER).value()), 0.5);
  EXPECT_EQ(compareValues(dateOrTime("05.03.2025"), dateOrTime("2025-03-05")), 0);
}

TEST(GraphValue, CalendarStepsCarry) {
  const struct {
    const char* start;
    int unit;
    int amount;
    const char* result;
  } cases[] = {
      {"2024-12-31 23:30", BGR_UNIT_MINUTES, 90, "2025-01-01 01:00"},
      {"2024-12-31 0:00", BGR_UNIT_MONTHS, 14, "2026-02-28 00:00"},
      {"2024-02-29 0:00", BGR_UNIT_YEARS, 4, "2028-02-29 00:00"},
      {"9999-12-31 0:00", BGR_UNIT_DAYS, 1, ""},
      {"20:00", BGR_UNIT_HOURS, 110, ""},
      {"20:00", BGR_UNIT_DAYS, 1, ""},
  };
  for (const auto& [start, unit, amount, result] : cases) {
    const std::optional<VnDateTime> moved = advanceDateTime(dateOrTime(start), unit, amount);
    EXPECT_EQ(moved ? formatValue(*moved, "yyyy-mm-dd hh:mm") : "", result) << start;
  }
}

TEST(GraphData, ItemsStayWithTheirCategories) {
  Graph graph = salesGraph();
  EXPECT_EQ(dataOf(graph), "a b c | North: - 7.5 | South: 4 - 6");

  setCategorySort(graph, BGR_DESCENDING);
  setSeriesSort(graph, BGR_DESCENDING);
  EXPECT_EQ(dataOf(graph), "c b a | South: 6 - 4 | North: _ 7.5 -");
  EXPECT_EQ(add(graph, "East", "bb", 1.0), 2);
  EXPECT_EQ(dataOf(graph), "c bb b a | South: 6 - - 4 | North: _ - 7.5 - | East: _ 1");

  setCategorySort(graph, BGR_UNSORTED);
  EXPECT_EQ(deleteCategory(graph, "b"), BGR_DONE);
  EXPECT_EQ(add(graph, "East", "z", 2.0, 1), 1);
  EXPECT_EQ(setItem(graph, graph.series[0], 2, {"y", 9.0}), 2);
  EXPECT_EQ(setItem(graph, graph.series[0], 2, {"a", 5.0}), 4);
  EXPECT_EQ(dataOf(graph), "z y bb a | South: - 9 - 5 | North: - _ - - | East: 2 _ 1");
  EXPECT_EQ(setItem(graph, graph.series[0], maxItemPosition + 1, {.value = 1.0}), BGR_FAILED);
}

TEST(GraphData, ReplacedCategoriesAreFoundAndNullReplacesNone) {
  Graph graph = salesGraph();
  setCategory(graph, 1, "z");
  EXPECT_EQ(add(graph, "North", "z", 1.0), 1);
  EXPECT_EQ(add(graph, "North", "b", 2.0), 2);
  EXPECT_EQ(setItem(graph, graph.series[0], 2, {Value{}, Cell()}), 2);
  EXPECT_EQ(dataOf(graph), "z b c | North: 1 - | South: 4 - 6");
}

TEST(GraphData, SeriesGetTheLookOfTheirPosition) {
  Graph graph = salesGraph();
  EXPECT_EQ(graph.series[1].fill.color, paletteColor(2)) << "inserting North before South recolors South";
  EXPECT_EQ(createSeries(graph, "@overlay\tPlan"), 1);
  EXPECT_EQ(findSeries(graph, "Plan"), 1);
  EXPECT_EQ(leadingOverlayCount(graph), 1);
  EXPECT_EQ(graph.series[0].lineType, BGR_LINE_SOLID);
  EXPECT_EQ(graph.series[1].marker, BGR_MARKER_NONE);

  setType(graph, BGR_LINE);
  EXPECT_EQ(leadingOverlayCount(graph), 0);
  EXPECT_EQ(graph.series[1].marker, BGR_MARKER_X);

  setType(graph, BGR_PIE);
  const Graph copy = graph;
  changeItemStyle(*itemAt(graph.series[2], 1), [](ItemStyle& style) { style.fill = Fill{.color = 0x123456}; });
  EXPECT_EQ(itemFill(graph, graph.series[2], 1).color, 0x123456u);
  EXPECT_EQ(itemFill(copy, copy.series[2], 1).color, paletteColor(1));
}

TEST(GraphData, RangeCoversStacksAndSkipsWhatALogarithmCannotShow) {
  Graph graph = salesGraph();
  add(graph, "North", "c", 3.0);
  add(graph, "North", "a", -2.0);
  add(graph, "West", "a", 0.0);
  const auto range = [&] { return std::pair(valueRangeOf(graph).low.number(), valueRangeOf(graph).high.number()); };
  EXPECT_EQ(range(), std::pair(-2.0, 7.5));
  graph.axes[BGR_VALUE_AXIS].scaleType = BGR_SCALE_LOG10;
  EXPECT_EQ(range(), std::pair(3.0, 7.5));
  setType(graph, BGR_COLUMN_STACKED);
  EXPECT_EQ(range(), std::pair(3.0, 9.0));
  graph.axes[BGR_VALUE_AXIS].scaleType = BGR_SCALE_LINEAR;
  EXPECT_EQ(range(), std::pair(-2.0, 9.0));

  // An overlay counts like the other series.
  add(graph, "@overlay\tTotal", "c", 9.0);
  EXPECT_EQ(range(), std::pair(-2.0, 18.0));
}

TEST(GraphAxis, AnotherDataTypeRemovesTheData) {
  Graph graph = salesGraph();
  EXPECT_FALSE(acceptDataType(graph, BGR_VALUE_AXIS, BGR_DATA_TEXT));
  EXPECT_TRUE(acceptDataType(graph, BGR_CATEGORY_AXIS, BGR_DATA_DATE));
  add(graph, "North", dateOrTime("2025-03-03"), 1.0);
  EXPECT_TRUE(acceptDataType(graph, BGR_CATEGORY_AXIS, BGR_DATA_DATETIME));
  EXPECT_EQ(dataOf(graph), "3/3/25 | North: 1 | South:");

  EXPECT_EQ(setDataType(graph, BGR_VALUE_AXIS, BGR_DATA_TIME), BGR_DONE);
  EXPECT_EQ(graph.texts[BGR_TEXT_VALUE_LABELS].displayFormat, "[TIME]");
  setType(graph, BGR_PIE);
  EXPECT_EQ(graph.texts[BGR_TEXT_VALUE_LABELS].displayFormat, "[General]");
  EXPECT_EQ(setDataType(graph, BGR_VALUE_AXIS, BGR_DATA_DATE), BGR_FAILED);
}

TEST(GraphAxis, CategoriesOfTheAcceptedTypeStay) {
  Graph graph = newGraph(graphSize);
  acceptDataType(graph, BGR_CATEGORY_AXIS, BGR_DATA_NUMBER);
  add(graph, "North", 2024.0, 1.0);
  setType(graph, BGR_LINE);
  EXPECT_TRUE(acceptDataType(graph, BGR_CATEGORY_AXIS, BGR_DATA_NUMBER));
  EXPECT_EQ(graph.axes[BGR_CATEGORY_AXIS].dataType, BGR_DATA_NUMBER);
  EXPECT_EQ(dataOf(graph), "2024 | North: 1");
}

TEST(GraphAxis, RefusedBoundsChangeNothing) {
  Axis numbers = newGraph(graphSize).axes[BGR_VALUE_AXIS];
  EXPECT_EQ(setMinimum(numbers, 100), BGR_FAILED);
  EXPECT_EQ(setBoundsFromText(numbers, "5", "12abc"), BoundsError::invalidMaximum);
  EXPECT_EQ(numbers.minimum, 0);

  Axis dates{.dataType = BGR_DATA_DATE};
  EXPECT_EQ(setMinimum(dates, 1), BGR_UNCHANGED);
  EXPECT_EQ(setLatest(dates, dateOrTime("2025-05-20")), BoundsError::invalidMinimum);
  EXPECT_EQ(setBoundsFromText(dates, "2025-03-03", "2025-05-20"), std::nullopt);
  EXPECT_EQ(setEarliest(dates, dateOrTime("2025-05-20")), BoundsError::wrongOrder);
  EXPECT_EQ(formatValue(minimumOf(dates)), "3/3/25");
  EXPECT_EQ(setRoundToUnit(dates, BGR_UNIT_HOURS), BGR_FAILED);
}

TEST(GraphPlaceholders, FollowTheType) {
  Graph graph = newGraph(graphSize);
  makePlaceholders(graph, DataMode::test);
  EXPECT_EQ(graph.series.size(), 3u);
  setType(graph, BGR_PIE_3D);
  EXPECT_EQ(dataOf(graph), "A B C D E | Unix: 250 150 200 130 100");
  EXPECT_EQ(graph.elevation, -60);
  setType(graph, BGR_SCATTER);
  EXPECT_EQ(xRangeOf(graph).high.number(), 82);
}

TEST(GraphLabels, ExpressionsReadTheFactsOfTheirSubject) {
  const struct {
    const char* expression;
    const char* displayFormat;
    LabelSubject subject;
    const char* text;
  } cases[] = {
      {"series + ' ' + string(seriespercentofgraph, '0%')", "[General]", {.series = 1}, "North 43%"},
      {"category + \"=\" + string(sumforcategory)", "[General]", {.item = 3}, "c=6"},
      {"percentofseries", "0.0%", {2, 1}, "40.0%"},
      {"percentofcategory", "0;0;0;\"none\"", {1, 1}, "\"none\""},
      {"value / 1000", "0.0'k'", {.tick = 2500.0}, "2.5k"},
      {"value", "[", {.tick = 2.5}, "2.5"},
      {"value * 1.1", "[General]", {.tick = 19.8}, "21.78"},
      {"sum(value for all)", "[General]", {2, 3}, "6"},
      {"graphtype * 100 + seriescount * 10 + categorycount", "[General]", {}, "723"},
      {"value > 5", "[General]", {2, 3}, "true"},
      {"series", "[General]", {}, ""},
      {"Sales in \"2025\" ~", "[General]", {}, "Sales in \"2025\" ~"},
  };
  for (const auto& [expression, displayFormat, subject, text] : cases) {
    Graph graph = salesGraph();
    graph.texts[BGR_TEXT_VALUE_LABELS] = {.displayFormat = displayFormat, .expression = expression};
    EXPECT_EQ(Labels(graph, nullptr).text(BGR_TEXT_VALUE_LABELS, subject).text, text) << expression;
  }
}

TEST(GraphLabels, SharesOfAPieAreThoseOfItsSlices) {
  Graph graph = newGraph(graphSize);
  setType(graph, BGR_PIE);
  for (const auto& [category, value] : {std::pair{"a", 100.0}, {"b", 100.0}, {"c", -50.0}}) add(graph, "Sales", category, value);
  graph.texts[BGR_TEXT_PIE_LABELS] = {.displayFormat = "[General]",
                                      .expression =
                                          "string(percentofseries, '0%') + ' ' + string(percentofgraph, '0%') + ' ' + "
                                          "string(categorypercentofgraph, '0%') + ' of ' + sumforseries"};
  Labels labels(graph, nullptr);
  EXPECT_EQ(labels.text(BGR_TEXT_PIE_LABELS, {.series = 1, .item = 2}).text, "50% 50% 50% of 150");
  EXPECT_EQ(labels.text(BGR_TEXT_PIE_LABELS, {.series = 1, .item = 3}).text, "0% 0% 0% of 150");
}

TEST(GraphLabels, MomentsOfADayHaveDifferentTexts) {
  const std::string date = formatValue(dateOrTime("2025-03-03"));
  EXPECT_EQ(formatValue(dateOrTime("2025-03-03 0:00")), date);
  EXPECT_EQ(formatValue(dateOrTime("2025-03-03 9:30")), date + " 09:30:00");
  EXPECT_EQ(formatValue(dateOrTime("2025-03-03 9:30"), "hh:mm"), "09:30");
}

TEST(GraphLabels, DefaultsShowTitlesAndShares) {
  Graph graph = salesGraph();
  setType(graph, BGR_PIE);
  destroySeries(graph, 1);
  Labels labels(graph, nullptr);
  EXPECT_EQ(labels.text(BGR_TEXT_VALUE_TITLE).text, "(None)");
  EXPECT_EQ(labels.text(BGR_TEXT_LEGEND, {.item = 3}).text, "c");
  EXPECT_EQ(labels.text(BGR_TEXT_PIE_LABELS, {1, 3}).text, "60.00%");
}

TEST(GraphLabels, AnchorHasOnlyTheFactsOfItsText) {
  const std::unique_ptr<VnInstance> anchor = compileSyntax(anchorSyntax(newGraph(graphSize), BGR_TEXT_CATEGORY_LABELS)).vantile;
  ASSERT_TRUE(anchor);
  std::string names;
  for (const VnColumn& column : anchor->table->columns) names += column.name + " ";
  EXPECT_EQ(
      names,
      "title seriesaxislabel categoryaxislabel valuesaxislabel category sumforgraph sumforcategory categorypercentofgraph seriescount "
      "categorycount graphtype categorynumber ");
}

}  // namespace
}  // namespace vn::graph
