#include "vantile/render/painting/graphs/graphsettings.h"

#include <initializer_list>
#include <iterator>
#include <optional>
#include <string>

#include "vantile/expr/attributes.h"
#include "vantile/graph/model/axis.h"
#include "vantile/graph/model/data.h"
#include "vantile/graph/model/settings.h"
#include "vantile/render/appearance/appearance.h"

namespace vn {

namespace {

using graph::Axis;
using graph::Graph;

// ---- From the numbers of definitions to those of graphs ----

// Returns the element of `values` for a number that counts from `first`, or `other` if there is none.
int translate(int number, int first, std::initializer_list<int> values, int other) {
  return number >= first && number - first < std::ssize(values) ? values.begin()[number - first] : other;
}

int asGiven(int number) { return number; }

int toLineStyle(int number) {
  return translate(number, 0, {BGR_LINE_NONE, BGR_LINE_SOLID, BGR_LINE_DASH, BGR_LINE_DOT, BGR_LINE_DASHDOT, BGR_LINE_DASHDOTDOT},
                   BGR_LINE_SOLID);
}

int toTickStyle(int number) {
  return translate(number, 1, {BGR_TICK_NONE, BGR_TICK_INSIDE, BGR_TICK_OUTSIDE, BGR_TICK_STRADDLE}, BGR_TICK_OUTSIDE);
}

int toScaleType(int number) { return translate(number, 2, {BGR_SCALE_LOG10, BGR_SCALE_LOGE}, BGR_SCALE_LINEAR); }

int toValueType(int number) {
  return translate(number, 2, {BGR_VALUE_CUMULATIVE, BGR_VALUE_PERCENTAGE, BGR_VALUE_CUMULATIVE_PERCENTAGE}, BGR_VALUE_ACTUAL);
}

int toAlignment(int number) { return translate(number, alignRight, {BGR_ALIGN_RIGHT, BGR_ALIGN_CENTER}, BGR_ALIGN_LEFT); }
int toSortOrder(int number) { return number == BGR_ASCENDING || number == BGR_DESCENDING ? number : int{BGR_UNSORTED}; }
int toLegendPosition(int number) { return number >= BGR_LEGEND_NONE && number <= BGR_LEGEND_TOP ? number : int{BGR_LEGEND_BOTTOM}; }
int toRoundToUnit(int number) { return number >= BGR_UNIT_YEARS && number <= BGR_UNIT_MICROSECONDS ? number : int{BGR_UNIT_DEFAULT}; }
int toColor(int number) { return int(resolveColor(number)); }
int toBackgroundColor(int number) { return number & transparentColor ? number : toColor(number); }

// The type of an axis is that of the first expression of its list.
int dataTypeOfList(const ListAttr& list) {
  if (!list || !list->expression || list->expression->operands.empty()) return BGR_DATA_DEFAULT;
  switch (list->expression->operands.front()->type()) {
    case ResultType::text:
    case ResultType::boolean:
      return BGR_DATA_TEXT;
    case ResultType::number:
      return BGR_DATA_NUMBER;
    case ResultType::time:
      return BGR_DATA_TIME;
    case ResultType::date:
      return BGR_DATA_DATETIME;
    default:
      return BGR_DATA_DEFAULT;
  }
}

// ---- Which property gives which setting ----

struct AxisProperty {
  IntAttr VnAxis::*property;
  int Axis::*setting;
  int (*convert)(int) = asGiven;
};

constexpr AxisProperty axisProperties[] = {
    {&VnAxis::autoScale, &Axis::autoScale},
    {&VnAxis::displayEveryNLabels, &Axis::labelEveryN},
    {&VnAxis::dropLines, &Axis::dropLines, toLineStyle},
    {&VnAxis::frame, &Axis::frame, toLineStyle},
    {&VnAxis::majorDivisions, &Axis::majorDivisions},
    {&VnAxis::majorGridLine, &Axis::majorGridLine, toLineStyle},
    {&VnAxis::majorTic, &Axis::majorTick, toTickStyle},
    {&VnAxis::minorDivisions, &Axis::minorDivisions},
    {&VnAxis::minorGridLine, &Axis::minorGridLine, toLineStyle},
    {&VnAxis::minorTic, &Axis::minorTick, toTickStyle},
    {&VnAxis::originLine, &Axis::originLine, toLineStyle},
    {&VnAxis::primaryLine, &Axis::primaryLine, toLineStyle},
    {&VnAxis::scaleType, &Axis::scaleType, toScaleType},
    {&VnAxis::scaleValue, &Axis::valueType, toValueType},
    {&VnAxis::secondaryLine, &Axis::secondaryLine, toLineStyle},
    {&VnAxis::shadeBackEdge, &Axis::shadeBackEdge},
};

struct LimitedProperty {
  IntAttr VnGraph::*property;
  graph::LimitedSetting setting;
};

constexpr LimitedProperty limitedProperties[] = {
    {&VnGraph::perspective, graph::perspectiveSetting},
    {&VnGraph::rotation, graph::rotationSetting},
    {&VnGraph::depth, graph::depthSetting},
    {&VnGraph::elevation, graph::elevationSetting},
    {&VnGraph::spacing, graph::gapSetting},
};

struct AxisSource {
  VnAxis VnGraph::*properties;
  ListAttr VnGraph::*expressions;
};

// Indexed by BgrAxisCode.
constexpr AxisSource axisSources[BGR_AXIS_COUNT] = {
    {&VnGraph::seriesAxis, &VnGraph::series}, {&VnGraph::categoryAxis, &VnGraph::category}, {&VnGraph::valuesAxis, &VnGraph::values}};

// Returns the properties of a BgrTextObject from BGR_TEXT_TITLE on. The labels of a pie follow the legend unless they have a color.
const VnDisplayText& displayTextOf(const VnGraph& object, const Graph& graph, int textObject) {
  for (int axisCode = 0; axisCode < BGR_AXIS_COUNT; axisCode++) {
    const VnAxis& axis = object.*axisSources[axisCode].properties;
    if (textObject == graph::titleTextOf(axisCode)) return axis.labels;
    if (textObject == graph::labelsTextOf(axisCode)) return axis.text;
  }
  if (textObject == BGR_TEXT_TITLE) return object.titleText;

  const bool hasOwnPieLabels = graph.isPie() && (object.pieText.backColor || object.pieText.textColor);
  return textObject == BGR_TEXT_PIE_LABELS && hasOwnPieLabels ? object.pieText : object.legendText;
}

// Each function stores the values of the properties that are given.
class GraphPropertyReader {
 public:
  explicit GraphPropertyReader(Evaluation& evaluation) : evaluation_(evaluation) {}

  template <class Integer>
  void read(const VnAttr& property, Integer& setting, int (*convert)(int) = asGiven) {
    if (property) setting = Integer(convert(evalInt(property, evaluation_)));
  }

  void read(const VnAttr& property, std::string& setting) {
    if (property) setting = evalText(property, evaluation_);
  }

  void readAxis(const VnAxis& properties, Axis& axis) {
    for (const auto& [property, setting, convert] : axisProperties) read(properties.*property, axis.*setting, convert);
    read(properties.label, axis.title);
    readNumberBounds(properties, axis);
    readDateBounds(properties, axis);
    if (properties.roundTo) axis.roundTo = numberOrZero(properties.roundTo);
    if (properties.roundToUnit) graph::setRoundToUnit(axis, toRoundToUnit(evalInt(properties.roundToUnit, evaluation_)));
  }

  void readText(const VnDisplayText& properties, graph::TextFormat& text) {
    read(properties.textColor, text.ink.color, toColor);
    read(properties.backColor, text.ink.background, toBackgroundColor);
    read(properties.alignment, text.alignment, toAlignment);
    read(properties.format, text.displayFormat);
    read(properties.displayExpression, text.expression);
    readFont(properties.font, text.font);

    // A height that is given is meant to be used.
    if (properties.font.height) text.autoSize = 0;
    read(properties.autoSize, text.autoSize);
  }

 private:
  double numberOrZero(const VnAttr& property) {
    const double number = evalNumber(property, evaluation_);
    return isNull(number) ? 0 : number;
  }

  std::optional<VnDateTime> dateTimeIfGiven(const VnAttr& property) {
    const VnDateTime value = property ? evalDateTime(property, evaluation_) : nullDateTime;
    return hasDate(value) || hasTime(value) ? std::optional(value) : std::nullopt;
  }

  void readNumberBounds(const VnAxis& properties, Axis& axis) {
    graph::setBounds(axis, properties.minimumValue ? numberOrZero(properties.minimumValue) : axis.minimum,
                     properties.maximumValue ? numberOrZero(properties.maximumValue) : axis.maximum);
  }

  void readDateBounds(const VnAxis& properties, Axis& axis) {
    const std::optional<VnDateTime> earliest = dateTimeIfGiven(properties.minValDateTime);
    const std::optional<VnDateTime> latest = dateTimeIfGiven(properties.maxValDateTime);
    if (earliest && latest)
      graph::setBounds(axis, *earliest, *latest);
    else if (earliest)
      graph::setEarliest(axis, *earliest);
  }

  void readFont(const VnFont& properties, platform::LogFont& font) {
    read(properties.face, font.faceName);
    read(properties.weight, font.weight);
    read(properties.escapement, font.escapement);
    read(properties.orientation, font.orientation);
    read(properties.italic, font.italic);
    read(properties.underline, font.underline);
    read(properties.strikethrough, font.strikeOut);
    read(properties.charset, font.charSet);
    if (properties.pitch || properties.family)
      font.pitchAndFamily = pitchAndFamilyOf(evalInt(properties.pitch, evaluation_), evalInt(properties.family, evaluation_));
  }

  Evaluation& evaluation_;
};

}  // namespace

Graph graphWithSettingsOf(const VnGraph& object, Evaluation& evaluation, Size size) {
  Graph graph = graph::newGraph(size);
  graph.hasBorder = 0;
  if (object.graphType) graph::setType(graph, graph::typeFromDefinition(evalInt(object.graphType, evaluation)).value_or(BGR_BAR));

  GraphPropertyReader reader(evaluation);
  reader.read(object.color, graph.fill.color, toColor);
  reader.read(object.backColor, graph.fill.background, toBackgroundColor);
  reader.read(object.shadeColor, graph.fill.shade, toBackgroundColor);
  reader.read(object.title, graph.title);
  reader.read(object.legend, graph.legendPosition, toLegendPosition);
  reader.read(object.seriesSort, graph.seriesSort, toSortOrder);
  reader.read(object.categorySort, graph.categorySort, toSortOrder);
  for (const auto& [property, setting] : limitedProperties)
    if (object.*property) graph::setLimited(graph, setting, evalInt(object.*property, evaluation));
  if (object.overlapPercent) graph::setOverlap(graph, evalInt(object.overlapPercent, evaluation));

  for (int axisCode = 0; axisCode < BGR_AXIS_COUNT; axisCode++) {
    graph::setDataType(graph, axisCode, dataTypeOfList(object.*axisSources[axisCode].expressions));
    reader.readAxis(object.*axisSources[axisCode].properties, graph.axes[axisCode]);
  }

  for (int textObject = BGR_TEXT_TITLE; textObject < BGR_TEXT_OBJECT_COUNT; textObject++)
    reader.readText(displayTextOf(object, graph, textObject), graph.texts[textObject]);
  graph::fillEmptyExpressions(graph);
  return graph;
}

void setGraphFontSizes(Graph& graph, const VnGraph& object, Evaluation& evaluation, const Scale& scale) {
  for (int textObject = BGR_TEXT_TITLE; textObject < BGR_TEXT_OBJECT_COUNT; textObject++) {
    const VnFont& properties = displayTextOf(object, graph, textObject).font;
    graph::TextFormat& text = graph.texts[textObject];
    if (properties.height && !text.autoSize) text.font.height = fontHeightInPixels(evalInt(properties.height, evaluation), scale);
    if (properties.width) text.font.width = fontWidthInPixels(evalInt(properties.width, evaluation), scale);
  }
}

}  // namespace vn
