#include "vantile/graph/model/data.h"

#include <algorithm>
#include <iterator>
#include <numeric>
#include <optional>
#include <string_view>
#include <unordered_map>
#include <utility>
#include <vector>

#include "hostapi/formats/arithmetic.h"
#include "hostapi/text.h"
#include "mbcs/mbcs.h"

namespace vn::graph {

namespace {

template <class List>
int countOf(const List& list) {
  return int(list.size());
}

template <class List>
bool hasPosition(const List& list, int position) {
  return position >= 1 && position <= countOf(list);
}

bool isSortingOrder(int order) { return order == BGR_ASCENDING || order == BGR_DESCENDING; }

// Takes the result of a comparison, and returns whether its first operand comes first in a BgrSortOrder.
bool precedes(int comparison, int order) { return order == BGR_DESCENDING ? comparison > 0 : comparison < 0; }

// A series whose name begins with this text, in any letter case, is an overlay. The prefix is not part of the stored name.
constexpr std::string_view overlayPrefix = "@OVERLAY\t";

bool hasOverlayPrefix(std::string_view name) { return vm::equalsIgnoringAsciiCase(name.substr(0, overlayPrefix.size()), overlayPrefix); }

std::string_view withoutOverlayPrefix(std::string_view name) { return hasOverlayPrefix(name) ? name.substr(overlayPrefix.size()) : name; }

// The name is compared byte by byte, and with its prefix, which puts a new overlay before the series whose names begin with a letter.
int sortedSeriesPosition(const Graph& graph, std::string_view name) {
  const auto isGreater = [&](const Series& series) { return series.label > name; };
  if (graph.seriesSort == BGR_ASCENDING) return int(std::ranges::find_if(graph.series, isGreater) - graph.series.begin()) + 1;
  return int(graph.series.rend() - std::find_if(graph.series.rbegin(), graph.series.rend(), isGreater)) + 1;
}

Series newSeries(const Graph& graph, std::string_view name) {
  const std::string bareName(withoutOverlayPrefix(name));
  return {.name = bareName, .label = bareName, .fill = graph.fill, .isOverlay = hasOverlayPrefix(name)};
}

int defaultMarker(int position) { return (position - 1) % BGR_MARKER_PLUS + 1; }

void resetLineAndMarker(Graph& graph, int position) {
  Series& series = graph.series[position - 1];
  series.isOverlay = series.isOverlay && graph.allowsOverlays();

  const bool isLine = series.isOverlay || graph.graphClass() == GraphClass::line;
  series.lineType = isLine ? BGR_LINE_SOLID : BGR_LINE_NONE;
  series.marker = isLine || graph.isScatter() ? defaultMarker(position) : int{BGR_MARKER_NONE};
}

void resetColors(Graph& graph, int position) {
  Fill& fill = graph.series[position - 1].fill;
  fill.color = paletteColor(position);
  fill.shade = halfIntensity(fill.color);
  fill.background = graph.fill.color;
}

void resetAllColors(Graph& graph) {
  for (int position = 1; position <= countOf(graph.series); position++) resetColors(graph, position);
}

// Returns the item at a position from 1, which is created if it is missing. A position beyond the end leaves a gap.
Item& ensureItem(Series& series, int position) {
  if (position > countOf(series.items)) series.items.resize(position);
  std::optional<Item>& item = series.items[position - 1];
  return item ? *item : item.emplace();
}

Item& insertNullItem(Series& series, int position) {
  if (hasPosition(series.items, position)) series.items.emplace(series.items.begin() + (position - 1));
  return ensureItem(series, position);
}

// Returns the position of the first category that does not come before this one in a sorted list, or the position after the last.
int sortedCategoryPosition(const Graph& graph, const Value& category) {
  const auto comesBefore = [&](const Value& other) { return precedes(compareValues(other, category), graph.categorySort); };
  const auto place = graph.hasReplacedCategories ? std::ranges::find_if_not(graph.categories, comesBefore)
                                                 : std::ranges::partition_point(graph.categories, comesBefore);
  return int(place - graph.categories.begin()) + 1;
}

bool isValidItemPosition(int position) { return position >= 0 && position <= maxItemPosition; }

bool goesUnderCategory(const Graph& graph, const DataPoint& point) { return point.category && !graph.isScatter(); }

void storePoint(Item& item, const DataPoint& point) {
  if (point.category) item.x = toCell(*point.category);
  item.value = point.value;
}

int compareCells(const Cell& a, const Cell& b) {
  if (!vn::isNull(a.number()) && !vn::isNull(b.number())) return a.number() < b.number() ? -1 : a.number() > b.number();
  return compareValues(toValue(a), toValue(b));
}

void extendTo(ValueRange& range, const Cell& cell) {
  if (range.low.isNull() || compareCells(cell, range.low) < 0) range.low = cell;
  if (range.high.isNull() || compareCells(cell, range.high) > 0) range.high = cell;
}

ValueRange rangeOfItems(const Graph& graph, Cell Item::*coordinate, const Axis& axis) {
  ValueRange range;
  for (const Series& series : graph.series) {
    for (const std::optional<Item>& item : series.items)
      if (item && !item->value.isNull() && isOnScale(axis, (*item).*coordinate)) extendTo(range, (*item).*coordinate);
  }
  return range;
}

// Positive values are stacked upwards, and negative ones downwards. The range contains the end of each part of a stack. The values of
// overlays are added as well, although they are drawn as lines.
ValueRange rangeOfStacks(const Graph& graph, const Axis& axis) {
  // A stack may be too high for a double. The greatest double is not used, because it stands for null.
  constexpr double limit = nullNumber / 2;

  ValueRange range;
  const auto include = [&](double number) {
    const Cell end = std::clamp(number, -limit, limit);
    if (isOnScale(axis, end)) extendTo(range, end);
  };
  for (int position = maxItemCount(graph); position >= 1; position--) {
    double below = 0;
    double above = 0;
    for (const Series& series : graph.series) {
      const double number = weightAt(series, position);
      double& sum = number < 0 ? below : above;
      include(sum += number);
    }
  }
  return range;
}

}  // namespace

int resetData(Graph& graph, int mode) {
  if (mode < BGR_RESET_ALL || mode > BGR_RESET_ITEMS) return BGR_FAILED;

  if (mode == BGR_RESET_ALL || mode == BGR_RESET_SERIES) graph.series.clear();
  if (mode == BGR_RESET_ALL || mode == BGR_RESET_CATEGORIES) {
    graph.categories.clear();
    graph.hasReplacedCategories = false;
  }
  for (Series& series : graph.series) series.items.clear();
  return BGR_DONE;
}

Series* seriesAt(Graph& graph, int position) { return hasPosition(graph.series, position) ? &graph.series[position - 1] : nullptr; }

const Series* seriesAt(const Graph& graph, int position) {
  return hasPosition(graph.series, position) ? &graph.series[position - 1] : nullptr;
}

int findSeries(const Graph& graph, std::string_view name) {
  const auto found =
      std::ranges::find(graph.series, withoutOverlayPrefix(name), [](const Series& series) { return withoutOverlayPrefix(series.name); });
  return found == graph.series.end() ? int{BGR_FAILED} : int(found - graph.series.begin()) + 1;
}

int createSeries(Graph& graph, std::string_view name, int position) {
  const int existing = findSeries(graph, name);
  return position >= 0 && existing > 0 ? existing : insertSeries(graph, name, position);
}

int insertSeries(Graph& graph, std::string_view name, int position) {
  if (position < 0) return BGR_FAILED;

  if (isSortingOrder(graph.seriesSort))
    position = sortedSeriesPosition(graph, name);
  else if (!hasPosition(graph.series, position))
    position = countOf(graph.series) + 1;

  graph.series.insert(graph.series.begin() + (position - 1), newSeries(graph, name));
  resetLineAndMarker(graph, position);
  if (position == countOf(graph.series))
    resetColors(graph, position);
  else
    resetAllColors(graph);
  return position;
}

int destroySeries(Graph& graph, int position) {
  if (!hasPosition(graph.series, position)) return BGR_FAILED;

  graph.series.erase(graph.series.begin() + (position - 1));
  resetAllColors(graph);
  return BGR_DONE;
}

std::vector<int> replaceAllSeries(Graph& graph, std::span<const std::string> names) {
  std::unordered_map<std::string_view, int> positionByName;
  std::vector<std::string_view> distinctNames;
  for (const std::string& name : names)
    if (positionByName.try_emplace(withoutOverlayPrefix(name)).second) distinctNames.push_back(name);
  if (isSortingOrder(graph.seriesSort))
    std::ranges::stable_sort(distinctNames, [&](auto a, auto b) { return precedes(a.compare(b), graph.seriesSort); });

  graph.series.clear();
  for (const std::string_view name : distinctNames) {
    graph.series.push_back(newSeries(graph, name));
    positionByName[withoutOverlayPrefix(name)] = countOf(graph.series);
  }
  resetLinesAndMarkers(graph);
  resetAllColors(graph);

  std::vector<int> positions;
  for (const std::string& name : names) positions.push_back(positionByName[withoutOverlayPrefix(name)]);
  return positions;
}

void sortSeries(Graph& graph) {
  if (!isSortingOrder(graph.seriesSort)) return;

  std::ranges::stable_sort(graph.series, [&](const Series& a, const Series& b) {
    return precedes(mbcs::compareNoCase(withoutOverlayPrefix(a.name), withoutOverlayPrefix(b.name)), graph.seriesSort);
  });
}

int setOverlay(Graph& graph, int position, bool isOverlay) {
  Series* series = seriesAt(graph, position);
  if (!series) return BGR_FAILED;

  series->isOverlay = isOverlay && graph.allowsOverlays();
  if (series->isOverlay) resetLineAndMarker(graph, position);
  return graph.allowsOverlays() ? BGR_DONE : BGR_UNCHANGED;
}

void resetLinesAndMarkers(Graph& graph) {
  for (int position = 1; position <= countOf(graph.series); position++) resetLineAndMarker(graph, position);
}

int leadingOverlayCount(const Graph& graph) {
  return int(std::ranges::find(graph.series, false, &Series::isOverlay) - graph.series.begin());
}

int findCategory(const Graph& graph, const Value& category) {
  const auto found = std::ranges::find_if(graph.categories, [&](const Value& other) { return compareValues(other, category) == 0; });
  return found == graph.categories.end() ? int{BGR_FAILED} : int(found - graph.categories.begin()) + 1;
}

int insertCategory(Graph& graph, Value category, int position) {
  if (position < 0) return BGR_FAILED;

  std::vector<Value>& categories = graph.categories;
  const bool isSorted = isSortingOrder(graph.categorySort);
  if (!isSorted || graph.hasReplacedCategories)
    if (const int existing = findCategory(graph, category); existing > 0) return existing;

  if (isSorted) {
    position = sortedCategoryPosition(graph, category);
    if (hasPosition(categories, position) && compareValues(categories[position - 1], category) == 0) return position;
  }

  if (!hasPosition(categories, position)) {
    categories.push_back(std::move(category));
    return countOf(categories);
  }

  categories.insert(categories.begin() + (position - 1), std::move(category));
  for (Series& series : graph.series) insertNullItem(series, position);
  return position;
}

int setCategory(Graph& graph, int position, Value category) {
  if (position < 1) return 0;

  if (!hasPosition(graph.categories, position)) {
    graph.categories.emplace_back();
    position = countOf(graph.categories);
  }
  graph.categories[position - 1] = std::move(category);
  graph.hasReplacedCategories = true;
  return position;
}

int deleteCategory(Graph& graph, const Value& category) {
  const int position = findCategory(graph, category);
  if (position < 0) return BGR_FAILED;

  graph.categories.erase(graph.categories.begin() + (position - 1));
  for (Series& series : graph.series)
    if (hasPosition(series.items, position)) series.items.erase(series.items.begin() + (position - 1));
  return BGR_DONE;
}

void sortCategories(Graph& graph) {
  if (!isSortingOrder(graph.categorySort)) return;

  std::vector<std::size_t> order(graph.categories.size());
  std::iota(order.begin(), order.end(), 0);
  std::ranges::stable_sort(order, [&](std::size_t a, std::size_t b) {
    return precedes(compareValues(graph.categories[a], graph.categories[b]), graph.categorySort);
  });

  const auto reorder = [&](auto& list) {
    auto unsorted = list;
    for (std::size_t index = 0; index < order.size(); index++) list[index] = std::move(unsorted[order[index]]);
  };
  reorder(graph.categories);
  graph.hasReplacedCategories = false;
  for (Series& series : graph.series) {
    const std::size_t length = series.items.size();
    series.items.resize(std::max(length, order.size()));
    reorder(series.items);
    while (series.items.size() > length && !series.items.back()) series.items.pop_back();
  }
}

const Item* itemAt(const Series& series, int position) {
  return hasPosition(series.items, position) && series.items[position - 1] ? &*series.items[position - 1] : nullptr;
}

Item* itemAt(Series& series, int position) { return const_cast<Item*>(itemAt(std::as_const(series), position)); }

int maxItemCount(const Graph& graph) {
  int count = countOf(graph.categories);
  for (const Series& series : graph.series) count = std::max(count, countOf(series.items));
  return count;
}

int insertItem(Graph& graph, Series& series, int position, const DataPoint& point) {
  if (!isValidItemPosition(position)) return BGR_FAILED;

  if (goesUnderCategory(graph, point)) {
    position = insertCategory(graph, *point.category, position);
    ensureItem(series, position).value = point.value;
    return position;
  }

  if (position == 0) position = countOf(series.items) + 1;
  storePoint(insertNullItem(series, position), point);
  return position;
}

int setItem(Graph& graph, Series& series, int position, const DataPoint& point) {
  if (!isValidItemPosition(position)) return BGR_FAILED;

  // A null category must not wipe out the label that the items of other series stand under.
  const bool keepsCategory = position != 0 && point.category && isNull(*point.category);
  if (goesUnderCategory(graph, point) && !keepsCategory) {
    const int existing = position == 0 ? insertCategory(graph, *point.category) : findCategory(graph, *point.category);
    position = existing > 0 ? existing : setCategory(graph, position, *point.category);
    ensureItem(series, position).value = point.value;
    return position;
  }

  if (position == 0) return BGR_FAILED;
  storePoint(ensureItem(series, position), point);
  return position;
}

int deleteItem(Series& series, int position) {
  if (!itemAt(series, position)) return BGR_FAILED;
  series.items.erase(series.items.begin() + (position - 1));
  return BGR_DONE;
}

const ItemStyle& styleOf(const Item& item) {
  static constexpr ItemStyle likeSeries;
  return item.style ? *item.style : likeSeries;
}

void changeItemStyle(Item& item, const std::function<void(ItemStyle&)>& change) {
  auto style = std::make_shared<ItemStyle>(styleOf(item));
  change(*style);
  item.style = std::move(style);
}

Fill itemFill(const Graph& graph, const Series& series, int position) {
  const Item* item = itemAt(series, position);
  Fill fill = item ? styleOf(*item).fill.value_or(series.fill) : series.fill;
  if (graph.isPie() && fill.color == series.fill.color) {
    fill.color = paletteColor(position);
    fill.shade = halfIntensity(fill.color);
  }
  return fill;
}

int itemMarker(const Series& series, const Item& item) {
  const int marker = styleOf(item).marker;
  return marker == BGR_AS_SERIES ? series.marker : marker;
}

int itemLineType(const Series& series, const Item& item) {
  const int lineType = styleOf(item).lineType;
  return lineType == BGR_AS_SERIES ? series.lineType : lineType;
}

ColorCode itemLineColor(const Series& series, const Item& item) {
  const ItemStyle& style = styleOf(item);
  if (style.lineColor) return *style.lineColor;
  return style.fill ? style.fill->color : series.lineColor.value_or(series.fill.color);
}

double numberAt(const Series& series, int position) {
  const Item* item = itemAt(series, position);
  return item && !vn::isNull(item->value.number()) ? item->value.number() : 0;
}

double weightAt(const Series& series, int position) {
  const Item* item = itemAt(series, position);
  if (!item || item->value.isNull()) return 0;
  return vn::isNull(item->value.number()) ? position : item->value.number();
}

double sliceSizeAt(const Series& series, int position) { return std::max(weightAt(series, position), 0.0); }

double sumOf(const Series& series) {
  vm::NumberSum sum;
  for (int position = 1; position <= countOf(series.items); position++) sum.add(numberAt(series, position));
  return sum.value();
}

bool isOnScale(const Axis& axis, const Cell& value) {
  return !value.isNull() && (axis.scaleType == BGR_SCALE_LINEAR || value.number() > 0);
}

ValueRange valueRangeOf(const Graph& graph) {
  const Axis& axis = graph.axes[BGR_VALUE_AXIS];
  return graph.isStacked ? rangeOfStacks(graph, axis) : rangeOfItems(graph, &Item::value, axis);
}

ValueRange xRangeOf(const Graph& graph) { return rangeOfItems(graph, &Item::x, graph.axes[BGR_CATEGORY_AXIS]); }

}  // namespace vn::graph
