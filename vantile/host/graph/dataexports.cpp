// The exported functions for the categories, series and items of a graph.
#include <algorithm>
#include <optional>
#include <string>
#include <variant>

#include "hostapi/scripting/cvalue.h"
#include "include/kqvne80_graph.h"
#include "platform/support/cstring.h"
#include "vantile/graph/model/axis.h"
#include "vantile/graph/model/labels.h"
#include "vantile/host/graph/access.h"

using namespace vn::graph;
using platform::textOrEmpty;

namespace {

// The ways in which the functions that take several values for an item refuse them.
enum ItemValuesError { badValueCount = -2, badFirstValue = -3, badSecondValue = -4, typeRefusedByAxis = -5 };

// This is insertItem or setItem.
using ItemStorer = int (*)(Graph&, Series&, int, const DataPoint&);

// The functions that replace an item do not return its position.
int withoutPosition(int result) { return result < 0 ? result : int{BGR_DONE}; }

// Calls `function` with the category that a script's value stands for.
template <class Function>
int withCategory(const VmValue* value, Function function) {
  if (!value) return BGR_FAILED;
  const std::optional<Value> category = valueFromHost(vm::fromCValue(*value));
  return category && !isNull(*category) ? function(*category) : int{BGR_BAD_VALUE};
}

// A text means the category of which it is the label, so on an axis of numbers "1" is the number 1. A text that is no value of the axis's
// type stands for itself.
Value categoryFromText(const Graph& graph, const char* text) {
  // After a change of the graph's type, the axis can be one of texts although the categories are values.
  const auto example = std::ranges::find_if_not(graph.categories, isNull);
  int dataType = graph.axes[BGR_CATEGORY_AXIS].dataType;
  if (dataType == BGR_DATA_TEXT && example != graph.categories.end()) dataType = dataTypeOf(*example);
  return parseValue(textOrEmpty(text), dataType).value_or(textOrEmpty(text));
}

int storeNumber(ItemStorer store, BgrGraph* handle, int seriesPosition, int item, double value, const char* category) {
  return changeSeries(handle, seriesPosition, [&](Graph& graph, Series& series) -> int {
    // A point of a scatter graph needs a number for its place.
    if (graph.isScatter()) return BGR_FAILED;

    DataPoint point{.value = toCell(value)};
    if (category && *category) point.category = categoryFromText(graph, category);
    return store(graph, series, item, point);
  });
}

int storeCoordinates(ItemStorer store, BgrGraph* handle, int seriesPosition, int item, const double* values) {
  if (!values) return BGR_FAILED;
  return changeSeries(handle, seriesPosition, [&](Graph& graph, Series& series) {
    const int position = store(graph, series, item, {.value = toCell(values[BGR_Y])});
    if (position > 0) itemAt(series, position)->x = toCell(values[BGR_X]);
    return position;
  });
}

// Both types are checked before either is accepted, because accepting one removes the values of other types.
bool acceptTypesOf(Graph& graph, const Value& category, const Value& value) {
  const auto suits = [&](int axisCode, const Value& given) { return isNull(given) || canShowDataType(graph, axisCode, dataTypeOf(given)); };
  if (!suits(BGR_CATEGORY_AXIS, category) || !suits(BGR_VALUE_AXIS, value)) return false;

  if (!isNull(category)) acceptDataType(graph, BGR_CATEGORY_AXIS, dataTypeOf(category));
  if (!isNull(value)) acceptDataType(graph, BGR_VALUE_AXIS, dataTypeOf(value));
  return true;
}

int storeScriptValues(ItemStorer store, BgrGraph* handle, int seriesPosition, int item, const VmValue* values, int count) {
  if (!values || item < 0) return BGR_FAILED;
  if (count != 1 && count != 2) return badValueCount;

  const std::optional<Value> first = valueFromHost(vm::fromCValue(values[0]));
  const std::optional<Value> value = valueFromHost(vm::fromCValue(values[count - 1]));
  if (!first) return badFirstValue;
  if (!value) return badSecondValue;

  DataPoint point{.value = toCell(*value)};
  if (count == 2) point.category = first;
  if (isNull(*first)) point.value = {};

  return changeSeries(handle, seriesPosition, [&](Graph& graph, Series&) -> int {
    if (!acceptTypesOf(graph, point.category.value_or(Value{}), *value)) return typeRefusedByAxis;

    // Accepting a type makes placeholders anew.
    Series* series = seriesAt(graph, seriesPosition);
    return series ? store(graph, *series, item, point) : int{BGR_FAILED};
  });
}

// Returns nullopt if there is no such item, or if the coordinate is neither BGR_X nor BGR_Y.
std::optional<vn::Cell> coordinateOf(BgrGraph* handle, int seriesPosition, int position, int coordinate) {
  return readSeries(handle, seriesPosition, [&](const Graph&, const Series& series) -> std::optional<vn::Cell> {
    const Item* item = itemAt(series, position);
    if (!item || (coordinate != BGR_X && coordinate != BGR_Y)) return std::nullopt;
    return coordinate == BGR_X ? item->x : item->value;
  });
}

}  // namespace

// ---- Categories ----

int BGR_GetCategoryCount(BgrGraph* handle) {
  return readGraph(handle, [](const Graph& graph) { return int(graph.categories.size()); });
}

const char* BGR_GetCategoryLabel(BgrGraph* handle, int position) {
  static std::string formatted;
  return readGraph(handle, [&](const Graph& graph) -> const char* {
    if (position < 1 || position > std::ssize(graph.categories)) return nullptr;

    const Value& category = graph.categories[position - 1];
    if (const auto* text = std::get_if<std::string>(&category)) return text->c_str();
    formatted = formatValue(category, graph.texts[BGR_TEXT_CATEGORY_LABELS].displayFormat);
    return formatted.c_str();
  });
}

int BGR_SetCategoryLabel(BgrGraph* handle, int position, const char* category) {
  return changeGraph(handle, [&](Graph& graph) { return setCategory(graph, position, categoryFromText(graph, category)); });
}

int BGR_InsertCategory(BgrGraph* handle, int position, const char* category) {
  return changeGraph(handle, [&](Graph& graph) { return insertCategory(graph, categoryFromText(graph, category), position); });
}

int BGR_FindCategory(BgrGraph* handle, const char* category) {
  return readGraph(handle, [&](const Graph& graph) { return findCategory(graph, categoryFromText(graph, category)); });
}

int BGR_DeleteCategory(BgrGraph* handle, const char* category) {
  return changeGraph(handle, [&](Graph& graph) { return deleteCategory(graph, categoryFromText(graph, category)); });
}

int BGR_InsertCategoryObData(BgrGraph* handle, int position, const VmValue* value) {
  return withCategory(value, [&](const Value& category) {
    return changeGraph(handle, [&](Graph& graph) { return insertCategory(graph, category, position); });
  });
}

int BGR_FindCategoryObData(BgrGraph* handle, const VmValue* value) {
  return withCategory(
      value, [&](const Value& category) { return readGraph(handle, [&](const Graph& graph) { return findCategory(graph, category); }); });
}

int BGR_DeleteCategoryObData(BgrGraph* handle, const VmValue* value) {
  return withCategory(
      value, [&](const Value& category) { return changeGraph(handle, [&](Graph& graph) { return deleteCategory(graph, category); }); });
}

// ---- Series ----

int BGR_CreateSeries(BgrGraph* handle, const char* name, int position) {
  return changeGraph(handle, [&](Graph& graph) { return (name ? createSeries : insertSeries)(graph, textOrEmpty(name), position); });
}

int BGR_DestroySeries(BgrGraph* handle, int position) {
  return changeGraph(handle, [&](Graph& graph) { return destroySeries(graph, position); });
}

int BGR_GetSeriesCount(BgrGraph* handle) {
  return readGraph(handle, [](const Graph& graph) { return int(graph.series.size()); });
}

int BGR_GetSeriesByName(BgrGraph* handle, const char* name) {
  return readGraph(handle, [&](const Graph& graph) { return findSeries(graph, textOrEmpty(name)); });
}

const char* BGR_GetSeriesName(BgrGraph* handle, int position) {
  return readSeries(handle, position, [](const Graph&, const Series& series) { return series.name.c_str(); });
}

int BGR_SetSeriesName(BgrGraph* handle, int position, const char* name) {
  return name ? changeSeries(handle, position, [&](Graph&, Series& series) { return assign(series.name, name); }) : BGR_FAILED;
}

int BGR_SetSeriesLabel(BgrGraph* handle, int position, const char* label) {
  return changeSeries(handle, position, [&](Graph&, Series& series) { return assign(series.label, textOrEmpty(label)); });
}

// ---- Items ----

int BGR_GetItemCount(BgrGraph* handle, int position) {
  return readSeries(handle, position, [](const Graph&, const Series& series) { return int(series.items.size()); });
}

int BGR_InsertItem(BgrGraph* handle, int series, int item, double value, const char* category) {
  return storeNumber(insertItem, handle, series, item, value, category);
}

int BGR_SetItem(BgrGraph* handle, int series, int item, double value, const char* category) {
  return withoutPosition(storeNumber(setItem, handle, series, item, value, category));
}

int BGR_InsertItemDouble(BgrGraph* handle, int series, int item, const double* values, int count) {
  constexpr int thirdNumberRefused = -3;
  if (count == 3) return thirdNumberRefused;
  return count == 2 ? storeCoordinates(insertItem, handle, series, item, values) : int{badValueCount};
}

int BGR_SetItemDouble(BgrGraph* handle, int series, int item, const double* values, int count) {
  return count == 2 || count == 3 ? withoutPosition(storeCoordinates(setItem, handle, series, item, values)) : int{badValueCount};
}

int BGR_InsertItemObData(BgrGraph* handle, int series, int item, const VmValue* values, int count) {
  const int result = storeScriptValues(insertItem, handle, series, item, values, count);
  return result < 0 ? int{BGR_FAILED} : result;
}

int BGR_SetItemObData(BgrGraph* handle, int series, int item, const VmValue* values, int count) {
  return withoutPosition(storeScriptValues(setItem, handle, series, item, values, count));
}

int BGR_DeleteItem(BgrGraph* handle, int position, int item) {
  return changeSeries(handle, position, [&](Graph&, Series& series) { return deleteItem(series, item); });
}

int BGR_SetItemNull(BgrGraph* handle, int seriesPosition, int position) {
  return changeSeries(handle, seriesPosition, [&](Graph&, Series& series) {
    if (Item* item = itemAt(series, position)) *item = {.style = item->style};
    return position < 1 ? BGR_FAILED : BGR_DONE;
  });
}

int BGR_ItemIsNull(BgrGraph* handle, int series, int item) {
  return findGraph(handle) ? int(coordinateOf(handle, series, item, BGR_Y).value_or(vn::Cell()).isNull()) : int{BGR_FAILED};
}

double BGR_GetItemNumber(BgrGraph* handle, int series, int item, int coordinate) {
  if (coordinate == BGR_Z) return coordinateOf(handle, series, item, BGR_Y) ? series : 0;

  const std::optional<vn::Cell> cell = coordinateOf(handle, series, item, coordinate);
  if (!cell || cell->isNull()) return 0;
  return vn::isNull(cell->number()) ? item : cell->number();
}

int BGR_GetItemDateTime(BgrGraph* handle, int series, int item, int coordinate, VnDateTime* value) {
  if (coordinate == BGR_Z) return coordinateOf(handle, series, item, BGR_Y) ? series : int{BGR_FAILED};

  const VnDateTime dateTime = coordinateOf(handle, series, item, coordinate).value_or(vn::Cell()).dateTime();
  return vn::hasDate(dateTime) || vn::hasTime(dateTime) ? deliver(value, dateTime) : int{BGR_FAILED};
}

const char* BGR_GetItemString(BgrGraph* handle, int series, int item, int coordinate) {
  const char* const seriesName = BGR_GetSeriesName(handle, series);
  if (seriesName && coordinate == BGR_X) return BGR_GetCategoryLabel(handle, item);
  return coordinate == BGR_Z ? seriesName : nullptr;
}
