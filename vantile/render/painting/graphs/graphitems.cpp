#include "vantile/render/painting/graphs/graphitems.h"

#include <algorithm>
#include <cmath>
#include <cstddef>
#include <numeric>
#include <span>
#include <string>
#include <utility>
#include <vector>

#include "platform/files/pagememory.h"
#include "vantile/expr/attributes.h"
#include "vantile/expr/exactnumber.h"
#include "vantile/graph/model/data.h"
#include "vantile/rows/arranging/partition.h"

namespace vn {

namespace {

struct DataSet {
  // This is null in a graph without series.
  ExpressionPtr series;
  ExpressionPtr category;
  ExpressionPtr value;
};

// The last element of a list stands for all later ones.
ExpressionPtr elementAt(std::span<const ExpressionPtr> list, std::size_t index) {
  if (list.empty()) return nullptr;
  return list[std::min(index, list.size() - 1)]->operands.front();
}

std::vector<DataSet> dataSetsOf(const VnGraph& object) {
  const auto series = listItemsOf(object.series);
  const auto categories = listItemsOf(object.category);
  const auto values = listItemsOf(object.values);

  std::vector<DataSet> sets;
  if (categories.empty() || values.empty()) return sets;
  for (std::size_t index = 0; index < std::max<std::size_t>(series.size(), 1); index++)
    sets.push_back({elementAt(series, index), elementAt(categories, index), elementAt(values, index)});
  return sets;
}

// A graph has no place for an infinity or not-a-number.
graph::Value evaluateGraphNumber(const Expression& expression, Evaluation& evaluation) {
  const Cell number = displayedNumber(expression, evaluation);
  return std::isfinite(number.number()) ? graph::toValue(number) : graph::Value();
}

graph::Value evaluateGraphValue(const Expression& expression, Evaluation& evaluation) {
  switch (expression.type()) {
    case ResultType::number:
      return evaluateGraphNumber(expression, evaluation);
    case ResultType::date:
    case ResultType::time:
      return graph::toValue(expression.dateTime(evaluation));
    case ResultType::text:
      return graph::toValue(Cell::text(expression.text(evaluation)));
    default:
      return evaluateToText(expression, evaluation);
  }
}

// The items of all data sets, before they have their places in the graph. Element i of each of the last three lists belongs to item i.
struct CollectedItems {
  std::vector<std::string> seriesNames;
  std::vector<unsigned> nameIndexes;
  std::vector<graph::Value> categories;
  std::vector<Cell> values;

  // Whether items with equal categories stand at the same place.
  bool sharesCategories = false;
};

class ItemCollector {
 public:
  ItemCollector(const graph::Graph& graph, const View& view, RowSpan rows) : graph_(graph), view_(view), rows_(rows), evaluator_(view) {}

  CollectedItems collect(std::span<const DataSet> sets) && {
    for (const DataSet& set : sets) {
      items_.sharesCategories = set.series || hasAggregate(*set.value);
      if (items_.sharesCategories)
        addParts(set);
      else
        addSingleRows(set);
    }
    return std::move(items_);
  }

 private:
  void addSingleRows(const DataSet& set) {
    items_.seriesNames.emplace_back();
    const std::size_t count = std::size_t(rows_.end - rows_.first);
    platform::reserveWithHugePages(items_.nameIndexes, count);
    platform::reserveWithHugePages(items_.categories, count);
    platform::reserveWithHugePages(items_.values, count);
    for (auto row = unsigned(rows_.first); row < rows_.end; row++) addItem(set, {&row, 1});
  }

  void addParts(const DataSet& set) {
    std::vector<SortKey> keys{{set.category}};
    if (set.series) keys.insert(keys.begin(), {set.series});

    const Partition parts(view_, rows_, keys);
    for (std::size_t part = 0; part < parts.size(); part++) {
      const std::span<const unsigned> rows = parts.rows(part);
      const bool startsSeries = set.series ? parts.differsAt(part) == 0 : part == 0;
      if (startsSeries)
        items_.seriesNames.push_back(set.series ? evaluateToText(*set.series, evaluator_.on(rows), vm::readableDigits) : "");

      // Points are never merged.
      const std::size_t rowsPerItem = graph_.isScatter() ? 1 : rows.size();
      for (std::size_t first = 0; first < rows.size(); first += rowsPerItem) addItem(set, rows.subspan(first, rowsPerItem));
    }
  }

  void addItem(const DataSet& set, std::span<const unsigned> rows) {
    Evaluation& evaluation = evaluator_.on(rows);
    graph::Value category = evaluateGraphValue(*set.category, evaluation);
    const graph::Value value = evaluateGraphValue(*set.value, evaluation);
    const bool hasPlace = graph_.isScatter() ? suitsScale(BGR_CATEGORY_AXIS, category) : !graph::isNull(category);

    items_.nameIndexes.push_back(unsigned(items_.seriesNames.size() - 1));
    items_.categories.push_back(std::move(category));
    items_.values.push_back(hasPlace && suitsScale(BGR_VALUE_AXIS, value) ? graph::toCell(value) : Cell());
  }

  bool suitsScale(int axisCode, const graph::Value& value) const {
    const int type = graph::dataTypeOf(value);
    return graph::isDateOrTimeType(graph_.axes[axisCode].dataType) ? graph::isDateOrTimeType(type) : type == BGR_DATA_NUMBER;
  }

  const graph::Graph& graph_;
  const View& view_;
  const RowSpan rows_;
  PartEvaluator evaluator_;
  CollectedItems items_;
};

// Returns the numbers from 0 up to the size of `values`, stably sorted by those values.
std::vector<unsigned> orderOfValues(const std::vector<graph::Value>& values, int sortOrder) {
  std::vector<unsigned> order(values.size());
  std::iota(order.begin(), order.end(), 0);

  const int sign = sortOrder == BGR_DESCENDING ? -1 : 1;
  const auto precedes = [&](unsigned a, unsigned b) { return sign * graph::compareValues(values[a], values[b]) < 0; };
  if (sortOrder != BGR_UNSORTED && !std::ranges::is_sorted(order, precedes)) std::ranges::stable_sort(order, precedes);
  return order;
}

// Returns for each item the first item that has the same category.
std::vector<unsigned> firstItemsOfCategories(const CollectedItems& items) {
  std::vector<unsigned> firstItems = orderOfValues(items.categories, BGR_UNSORTED);
  if (!items.sharesCategories) return firstItems;

  const std::vector<unsigned> order = orderOfValues(items.categories, BGR_ASCENDING);
  for (std::size_t index = 1; index < order.size(); index++) {
    const unsigned previous = firstItems[order[index - 1]];
    if (graph::compareValues(items.categories[previous], items.categories[order[index]]) == 0) firstItems[order[index]] = previous;
  }
  return firstItems;
}

// Moves the categories into the graph, and returns for each item the index of its category there.
std::vector<unsigned> placeCategories(graph::Graph& graph, CollectedItems& items) {
  const std::vector<unsigned> firstItems = firstItemsOfCategories(items);
  std::vector<unsigned> places(firstItems.size());
  if (!items.sharesCategories) platform::reserveWithHugePages(graph.categories, places.size());

  // The sort is stable, so the first item of a category comes before its others.
  for (const unsigned item : orderOfValues(items.categories, graph.categorySort)) {
    places[item] = firstItems[item] == item ? unsigned(graph.categories.size()) : places[firstItems[item]];
    if (firstItems[item] == item) graph.categories.push_back(std::move(items.categories[item]));
  }
  return places;
}

}  // namespace

// Inserting the items one by one would take quadratic time.
void fillGraphFromRows(graph::Graph& graph, const VnGraph& object, const View& view, RowSpan rows) {
  if (rows.first >= rows.end) return;

  CollectedItems items = ItemCollector(graph, view, rows).collect(dataSetsOf(object));
  const std::vector<int> seriesPositions = graph::replaceAllSeries(graph, items.seriesNames);
  const auto itemsOfSeries = [&](std::size_t item) -> auto& {
    return graph::seriesAt(graph, seriesPositions[items.nameIndexes[item]])->items;
  };

  if (graph.isScatter()) {
    for (std::size_t item = 0; item < items.values.size(); item++)
      itemsOfSeries(item).push_back(graph::Item{graph::toCell(items.categories[item]), items.values[item]});
    return;
  }

  const std::vector<unsigned> places = placeCategories(graph, items);
  if (graph.series.size() * graph.categories.size() > std::size_t{graph::maxItemPosition}) {
    graph::resetData(graph, BGR_RESET_ALL);
    return;
  }

  if (graph.series.size() == 1) platform::reserveWithHugePages(graph.series.front().items, graph.categories.size());
  for (std::size_t item = 0; item < items.values.size(); item++) {
    auto& list = itemsOfSeries(item);
    if (list.size() <= places[item]) list.resize(places[item] + 1, graph::Item{});
    list[places[item]]->value = items.values[item];
  }
}

}  // namespace vn
