#include "vantile/graph/model/axis.h"

#include <algorithm>
#include <cmath>

#include "hostapi/formats/datetime.h"
#include "mbcs/mbcs.h"
#include "vantile/graph/model/data.h"
#include "vantile/graph/model/placeholder.h"

namespace vn::graph {

namespace {

constexpr double defaultMaximum = 100;

// In tenths of a degree.
constexpr int readingUpwards = 900;

// How the title and the labels of an axis stand beside it.
struct TextPlacement {
  VerticalAnchor titleAnchor;
  int titleRotation;
  int labelAlignment;
  VerticalAnchor labelAnchor;
};

constexpr TextPlacement belowHorizontalAxis{VerticalAnchor::top, 0, BGR_ALIGN_CENTER, VerticalAnchor::top};
constexpr TextPlacement besideVerticalAxis{VerticalAnchor::baseline, readingUpwards, BGR_ALIGN_RIGHT, VerticalAnchor::baseline};
constexpr TextPlacement besideDepthAxis{VerticalAnchor::top, 0, BGR_ALIGN_LEFT, VerticalAnchor::baseline};

// What has to go when an axis changes its type, indexed by BgrAxisCode.
constexpr int resetModeOfAxis[BGR_AXIS_COUNT] = {BGR_RESET_SERIES, BGR_RESET_CATEGORIES, BGR_RESET_ITEMS};

void placeAxisTexts(Graph& graph, int axisCode, const TextPlacement& placement) {
  TextFormat& title = graph.texts[titleTextOf(axisCode)];
  title.alignment = BGR_ALIGN_CENTER;
  title.anchor = placement.titleAnchor;
  title.font.escapement = placement.titleRotation;

  TextFormat& labels = graph.texts[labelsTextOf(axisCode)];
  labels.alignment = placement.labelAlignment;
  labels.anchor = placement.labelAnchor;
}

int defaultDataType(const Graph& graph, int axisCode) { return hasScale(graph, axisCode) ? BGR_DATA_NUMBER : BGR_DATA_TEXT; }

// The general format shows no time of day, so an axis of times has a default format of its own.
void adaptDefaultFormat(std::string& displayFormat, int dataType) {
  const bool isDefault = mbcs::compareNoCase(displayFormat, dataType == BGR_DATA_TIME ? generalFormat : timeFormat) == 0;
  if (isDefault) displayFormat = dataType == BGR_DATA_TIME ? timeFormat : generalFormat;
}

int defaultUnitOf(int dataType) {
  if (dataType == BGR_DATA_TEXT) return BGR_UNIT_TEXTS;
  return dataType == BGR_DATA_NUMBER ? BGR_UNIT_NUMBERS : BGR_UNIT_DEFAULT;
}

void storeDataType(Graph& graph, int axisCode, int dataType) {
  graph.axes[axisCode].dataType = dataType;
  adaptDefaultFormat(graph.texts[labelsTextOf(axisCode)].displayFormat, dataType);
}

bool hasCalendarDate(int dataType) { return dataType == BGR_DATA_DATE || dataType == BGR_DATA_DATETIME; }

// Returns whether the graph lists categories of the application's, and all of them can stand beside one of this type.
bool hasOnlyCategoriesLike(const Graph& graph, int dataType) {
  const auto isAlike = [&](const Value& category) {
    const int type = dataTypeOf(category);
    return isNull(category) || type == dataType || (hasCalendarDate(type) && hasCalendarDate(dataType));
  };
  return graph.dataMode == DataMode::real && !graph.isScatter() && !graph.categories.empty() &&
         std::ranges::all_of(graph.categories, isAlike);
}

bool isValidBound(const VnDateTime& bound) { return (hasDate(bound) || hasTime(bound)) && vm::isValidDateTime(bound); }

Value boundOf(const Axis& axis, double number, const std::optional<VnDateTime>& dateTime) {
  if (axis.dataType == BGR_DATA_NUMBER) return number;
  if (isDateOrTimeType(axis.dataType) && dateTime) return *dateTime;
  return {};
}

}  // namespace

bool hasScale(const Graph& graph, int axisCode) {
  return axisCode == BGR_VALUE_AXIS || (axisCode == BGR_CATEGORY_AXIS && graph.isScatter());
}

bool isAxisShown(const Graph& graph, int axisCode) { return !graph.isPie() && (axisCode != BGR_SERIES_AXIS || graph.is3D); }

void initializeAxes(Graph& graph) {
  graph.axes[BGR_CATEGORY_AXIS].shadeBackEdge = 1;
  graph.axes[BGR_VALUE_AXIS].maximum = defaultMaximum;
  graph.axes[BGR_VALUE_AXIS].originLine = BGR_LINE_SOLID;
  adaptAxesToClass(graph);
}

void adaptAxesToClass(Graph& graph) {
  const bool isSideways = graph.graphClass() == GraphClass::bar;
  placeAxisTexts(graph, BGR_SERIES_AXIS, besideDepthAxis);
  placeAxisTexts(graph, BGR_CATEGORY_AXIS, isSideways ? besideVerticalAxis : belowHorizontalAxis);
  placeAxisTexts(graph, BGR_VALUE_AXIS, isSideways ? belowHorizontalAxis : besideVerticalAxis);
  for (int axisCode = 0; axisCode < BGR_AXIS_COUNT; axisCode++) storeDataType(graph, axisCode, defaultDataType(graph, axisCode));

  if (graph.isScatter()) {
    Axis& axis = graph.axes[BGR_CATEGORY_AXIS];
    axis.maximum = defaultMaximum;
    axis.majorDivisions = 0;
    axis.originLine = BGR_LINE_SOLID;
  }
}

bool canShowDataType(const Graph& graph, int axisCode, int dataType) {
  if (dataType < BGR_DATA_TEXT || dataType > BGR_DATA_TIME) return false;
  if (axisCode == BGR_SERIES_AXIS) return dataType == BGR_DATA_TEXT;
  if (axisCode == BGR_VALUE_AXIS && (graph.isPie() || graph.isStacked)) return dataType == BGR_DATA_NUMBER;
  return dataType != BGR_DATA_TEXT || !hasScale(graph, axisCode);
}

int setDataType(Graph& graph, int axisCode, int dataType) {
  Axis& axis = graph.axes[axisCode];
  if (dataType == axis.dataType) return BGR_UNCHANGED;
  if (dataType == BGR_DATA_DEFAULT) dataType = defaultDataType(graph, axisCode);
  if (!canShowDataType(graph, axisCode, dataType)) return BGR_FAILED;

  resetData(graph, resetModeOfAxis[axisCode]);
  storeDataType(graph, axisCode, dataType);
  axis.roundToUnit = defaultUnitOf(dataType);
  refreshPlaceholders(graph);
  return BGR_DONE;
}

bool acceptDataType(Graph& graph, int axisCode, int dataType) {
  if (!canShowDataType(graph, axisCode, dataType)) return false;

  Axis& axis = graph.axes[axisCode];
  if (dataType == axis.dataType) return true;

  if (hasCalendarDate(dataType) && hasCalendarDate(axis.dataType)) {
    axis.dataType = BGR_DATA_DATETIME;
  } else if (axisCode == BGR_CATEGORY_AXIS && hasOnlyCategoriesLike(graph, dataType)) {
    // The axis is one of texts after a change of the graph's type, and when the categories were inserted before their items.
    const bool hasTimesOfDay = std::ranges::count(graph.categories, int{BGR_DATA_DATETIME}, dataTypeOf) > 0;
    storeDataType(graph, axisCode, hasTimesOfDay ? int{BGR_DATA_DATETIME} : dataType);
    axis.roundToUnit = defaultUnitOf(dataType);
  } else {
    setDataType(graph, axisCode, dataType);
  }
  return true;
}

int setMinimum(Axis& axis, double minimum) { return setBounds(axis, minimum, axis.maximum); }
int setMaximum(Axis& axis, double maximum) { return setBounds(axis, axis.minimum, maximum); }

int setBounds(Axis& axis, double minimum, double maximum) {
  if (axis.dataType != BGR_DATA_NUMBER) return BGR_UNCHANGED;
  if (!std::isfinite(minimum) || !std::isfinite(maximum) || minimum >= maximum) return BGR_FAILED;

  axis.minimum = minimum;
  axis.maximum = maximum;
  return BGR_DONE;
}

std::optional<BoundsError> setEarliest(Axis& axis, const VnDateTime& earliest) {
  if (axis.latest) return setBounds(axis, earliest, *axis.latest);
  if (!isValidBound(earliest)) return BoundsError::invalidMinimum;

  axis.earliest = earliest;
  return std::nullopt;
}

std::optional<BoundsError> setLatest(Axis& axis, const VnDateTime& latest) {
  return setBounds(axis, axis.earliest.value_or(nullDateTime), latest);
}

std::optional<BoundsError> setBounds(Axis& axis, const VnDateTime& earliest, const VnDateTime& latest) {
  if (!isValidBound(earliest)) return BoundsError::invalidMinimum;
  if (!isValidBound(latest)) return BoundsError::invalidMaximum;
  if (hasDate(earliest) != hasDate(latest) || compareValues(earliest, latest) >= 0) return BoundsError::wrongOrder;

  axis.earliest = earliest;
  axis.latest = latest;
  return std::nullopt;
}

std::optional<BoundsError> setBoundsFromText(Axis& axis, std::string_view minimum, std::string_view maximum) {
  const std::optional<Value> low = parseValue(minimum, axis.dataType);
  const std::optional<Value> high = parseValue(maximum, axis.dataType);
  if (axis.dataType == BGR_DATA_TEXT || !low) return BoundsError::invalidMinimum;
  if (!high) return BoundsError::invalidMaximum;

  if (axis.dataType != BGR_DATA_NUMBER) return setBounds(axis, std::get<VnDateTime>(*low), std::get<VnDateTime>(*high));
  if (setBounds(axis, std::get<double>(*low), std::get<double>(*high)) != BGR_DONE) return BoundsError::wrongOrder;
  return std::nullopt;
}

Value minimumOf(const Axis& axis) { return boundOf(axis, axis.minimum, axis.earliest); }
Value maximumOf(const Axis& axis) { return boundOf(axis, axis.maximum, axis.latest); }

bool isUnitOfDataType(int unit, int dataType) {
  if (unit >= BGR_UNIT_YEARS && unit <= BGR_UNIT_DAYS) return hasCalendarDate(dataType);
  if (unit >= BGR_UNIT_HOURS && unit <= BGR_UNIT_MICROSECONDS) return dataType == BGR_DATA_DATETIME || dataType == BGR_DATA_TIME;
  if (unit == BGR_UNIT_NUMBERS) return dataType == BGR_DATA_NUMBER;
  if (unit == BGR_UNIT_TEXTS) return dataType == BGR_DATA_TEXT;
  return unit == BGR_UNIT_DEFAULT;
}

int setRoundToUnit(Axis& axis, int unit) {
  if (!isUnitOfDataType(unit, axis.dataType)) return BGR_FAILED;
  axis.roundToUnit = unit;
  return BGR_DONE;
}

}  // namespace vn::graph
