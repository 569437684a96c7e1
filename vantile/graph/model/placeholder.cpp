#include "vantile/graph/model/placeholder.h"

#include <string>
#include <string_view>

#include "hostapi/formats/datetime.h"
#include "vantile/graph/model/data.h"
#include "vantile/record/messages.h"

namespace vn::graph {

namespace {

constexpr int placeholderCategoryCount = 5;

struct PlaceholderSeries {
  std::string_view testName;
  Message sampleName;
  double values[placeholderCategoryCount];
  double numericCategories[placeholderCategoryCount];
};

constexpr PlaceholderSeries placeholderSeries[] = {
    {"Unix", Message::graphSampleSeries1, {250, 150, 200, 130, 100}, {10, 20, 30, 40, 50}},
    {"Mac", Message::graphSampleSeries2, {500, 450, 300, 200, 175}, {10, 45, 30, 62, 17}},
    {"Windows", Message::graphSampleSeries3, {689, 721, 823, 893, 949}, {82, 52, 12, 61, 32}},
};

// Each series has its own year, and each category its own month. Both indexes count from 0.
VnDateTime placeholderDateTime(int dataType, int series, int category) {
  constexpr int firstYear = 1995;
  constexpr int firstHour = 8;
  VnDateTime value = *vm::makeDateTime(firstYear + series, category + 1, 1, firstHour + series + category);
  if (dataType == BGR_DATA_DATE) value.hour = nullDateTime.hour;
  if (dataType == BGR_DATA_TIME) value.year = nullDateTime.year;
  return value;
}

Value placeholderCategory(const Graph& graph, int series, int category) {
  // Only in a scatter graph does each series have its own places along the axis.
  if (!graph.isScatter()) series = 0;

  const int dataType = graph.axes[BGR_CATEGORY_AXIS].dataType;
  if (dataType == BGR_DATA_NUMBER) return placeholderSeries[series].numericCategories[category];
  if (isDateOrTimeType(dataType)) return placeholderDateTime(dataType, series, category);
  return std::string(1, char('A' + category));
}

Cell placeholderValue(const Graph& graph, int series, int category) {
  const int dataType = graph.axes[BGR_VALUE_AXIS].dataType;
  return isDateOrTimeType(dataType) ? Cell(placeholderDateTime(dataType, series, category))
                                    : Cell(placeholderSeries[series].values[category]);
}

}  // namespace

void makePlaceholders(Graph& graph, DataMode mode) {
  resetData(graph, BGR_RESET_ALL);
  graph.dataMode = mode;

  const bool hasOneSeries = mode == DataMode::oneSampleSeries || (mode == DataMode::test && graph.isPie());
  const int seriesCount = hasOneSeries ? 1 : int(std::size(placeholderSeries));
  for (int index = 0; index < seriesCount; index++) {
    const PlaceholderSeries& source = placeholderSeries[index];
    const std::string name = mode == DataMode::test ? std::string(source.testName) : message(source.sampleName);
    Series& series = *seriesAt(graph, createSeries(graph, name));
    for (int category = 0; category < placeholderCategoryCount; category++)
      insertItem(graph, series, 0, {placeholderCategory(graph, index, category), placeholderValue(graph, index, category)});
  }
}

void refreshPlaceholders(Graph& graph) {
  if (graph.dataMode != DataMode::real) makePlaceholders(graph, graph.dataMode);
}

}  // namespace vn::graph
