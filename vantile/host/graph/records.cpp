#include "vantile/host/graph/records.h"

#include <algorithm>
#include <iterator>
#include <string>
#include <utility>

#include "mbcs/mbcs.h"
#include "platform/support/cstring.h"
#include "vantile/graph/model/axis.h"
#include "vantile/graph/model/data.h"
#include "vantile/graph/model/labels.h"
#include "vantile/graph/model/settings.h"

namespace vn::graph {

namespace {

using platform::LogFont;

// The members that a BgrFont and a LogFont have in common.
template <class To, class From>
To convertFont(const From& from) {
  To to{};
  to.height = from.height;
  to.width = from.width;
  to.escapement = from.escapement;
  to.orientation = from.orientation;
  to.weight = from.weight;
  to.italic = from.italic;
  to.underline = from.underline;
  to.strikeOut = from.strikeOut;
  to.charSet = from.charSet;
  to.outPrecision = from.outPrecision;
  to.clipPrecision = from.clipPrecision;
  to.quality = from.quality;
  to.pitchAndFamily = from.pitchAndFamily;
  return to;
}

struct PlainAxisValue {
  int BgrAxisValues::*inRecord;
  int Axis::*inAxis;
};

// The settings that are copied as they are.
constexpr PlainAxisValue plainAxisValues[] = {
    {&BgrAxisValues::autoScale, &Axis::autoScale},
    {&BgrAxisValues::majorDivisions, &Axis::majorDivisions},
    {&BgrAxisValues::minorDivisions, &Axis::minorDivisions},
    {&BgrAxisValues::valueType, &Axis::valueType},
    {&BgrAxisValues::scaleType, &Axis::scaleType},
    {&BgrAxisValues::frame, &Axis::frame},
    {&BgrAxisValues::primaryLine, &Axis::primaryLine},
    {&BgrAxisValues::secondaryLine, &Axis::secondaryLine},
    {&BgrAxisValues::majorGridLine, &Axis::majorGridLine},
    {&BgrAxisValues::minorGridLine, &Axis::minorGridLine},
    {&BgrAxisValues::dropLines, &Axis::dropLines},
    {&BgrAxisValues::originLine, &Axis::originLine},
    {&BgrAxisValues::majorTic, &Axis::majorTick},
    {&BgrAxisValues::minorTic, &Axis::minorTick},
    {&BgrAxisValues::shadeBackEdge, &Axis::shadeBackEdge},
    {&BgrAxisValues::labelEveryN, &Axis::labelEveryN},
};

void applyBounds(Axis& axis, const BgrAxisValues& values) {
  axis.minimum = 0;
  axis.maximum = 0;
  axis.earliest.reset();
  axis.latest.reset();
  if (values.autoScale) return;

  setBounds(axis, values.minimum, values.maximum);
  if (isDateOrTimeType(axis.dataType)) setBounds(axis, values.earliest, values.latest);
}

// The type of the values is not asked for, because it can change later with the data or the expression.
bool isDisplayFormat(std::string_view text) {
  constexpr int dataTypes[] = {BGR_DATA_TEXT, BGR_DATA_NUMBER, BGR_DATA_DATETIME};
  return std::ranges::any_of(dataTypes, [&](int dataType) { return compileDisplayFormat(text, dataType).has_value(); });
}

}  // namespace

void copyToBuffer(std::string_view text, std::span<char> buffer) {
  const std::size_t size = text.size() < buffer.size() ? text.size() : mbcs::charStart(text, buffer.size() - 1);
  buffer[text.copy(buffer.data(), size)] = '\0';
}

BgrDisplayAttributes displayAttributesOf(const TextFormat& text) {
  auto font = convertFont<BgrFont>(text.font);
  copyToBuffer(text.font.faceName, font.faceName);
  if (text.autoSize) font.height = 0;

  return {.textColor = resolveColor(text.ink.color),
          .backColor = resolveColor(text.ink.background),
          .pattern = text.ink.pattern,
          .autoSize = text.autoSize,
          .alignment = text.alignment,
          .font = font,
          .format = text.displayFormat.c_str(),
          .expression = text.expression.c_str()};
}

void applyDisplayAttributes(TextFormat& text, const BgrDisplayAttributes& attributes) {
  text.ink.color = attributes.textColor;
  text.ink.background = attributes.backColor;
  text.ink.pattern = attributes.pattern;
  text.autoSize = attributes.autoSize;

  const bool isKnownAlignment = attributes.alignment == BGR_ALIGN_CENTER || attributes.alignment == BGR_ALIGN_RIGHT;
  text.alignment = isKnownAlignment ? attributes.alignment : int{BGR_ALIGN_LEFT};

  const auto& face = attributes.font.faceName;
  text.font = convertFont<LogFont>(attributes.font);
  text.font.faceName.assign(std::begin(face), std::ranges::find(face, '\0'));

  if (attributes.format && isDisplayFormat(attributes.format)) text.displayFormat = attributes.format;
  if (attributes.expression) text.expression = attributes.expression;
}

BgrAxisValues axisValuesOf(const Graph& graph, int axisCode) {
  const Axis& axis = graph.axes[axisCode];
  BgrAxisValues values{};
  for (const auto& [inRecord, inAxis] : plainAxisValues) values.*inRecord = axis.*inAxis;
  values.title = axis.title.c_str();
  values.roundTo = axis.roundTo;
  values.roundToUnit = axis.roundToUnit;
  values.dataType = axis.dataType;
  values.labelAttributes = displayAttributesOf(graph.texts[labelsTextOf(axisCode)]);
  values.titleAttributes = displayAttributesOf(graph.texts[titleTextOf(axisCode)]);
  if (axis.autoScale) return values;

  if (axis.dataType == BGR_DATA_NUMBER) {
    values.minimum = axis.minimum;
    values.maximum = axis.maximum;
  } else if (isDateOrTimeType(axis.dataType)) {
    values.earliest = axis.earliest.value_or(VnDateTime{});
    values.latest = axis.latest.value_or(VnDateTime{});
  }
  return values;
}

void applyAxisValues(Graph& graph, int axisCode, const BgrAxisValues& values) {
  // The texts of the record may point into the graph, so all of them are read before the graph changes.
  std::string title = platform::textOrEmpty(values.title);
  TextFormat labelsText = graph.texts[labelsTextOf(axisCode)];
  TextFormat titleText = graph.texts[titleTextOf(axisCode)];
  applyDisplayAttributes(labelsText, values.labelAttributes);
  applyDisplayAttributes(titleText, values.titleAttributes);

  if (values.dataType != BGR_DATA_DEFAULT) setDataType(graph, axisCode, values.dataType);
  Axis& axis = graph.axes[axisCode];
  for (const auto& [inRecord, inAxis] : plainAxisValues) axis.*inAxis = values.*inRecord;
  applyBounds(axis, values);
  axis.roundTo = values.roundTo;
  setRoundToUnit(axis, values.roundToUnit);

  axis.title = std::move(title);
  graph.texts[labelsTextOf(axisCode)] = std::move(labelsText);
  graph.texts[titleTextOf(axisCode)] = std::move(titleText);
  fillEmptyExpressions(graph);
}

Graph graphFromDefinition(const BgrGraphDefinition& definition) {
  const ColorCode shade = definition.useDefaults ? halfIntensity(definition.backColor) : definition.shadeColor;
  Graph graph = newGraph({definition.width, definition.height}, {definition.color, definition.backColor, shade});
  if (definition.useDefaults) return graph;

  setType(graph, definition.type);
  graph.hasBorder = definition.border;
  graph.legendPosition = definition.legend;
  graph.title = platform::textOrEmpty(definition.title);
  setLimited(graph, overlapSetting, definition.overlap);
  setLimited(graph, gapSetting, definition.gap);
  setLimited(graph, depthSetting, definition.depth);
  setLimited(graph, elevationSetting, definition.elevation);
  setLimited(graph, rotationSetting, definition.rotation);
  setLimited(graph, perspectiveSetting, definition.perspective);
  setCategorySort(graph, definition.categorySort);
  setSeriesSort(graph, definition.seriesSort);

  applyDisplayAttributes(graph.texts[BGR_TEXT_TITLE], definition.titleAttributes);
  applyDisplayAttributes(graph.texts[BGR_TEXT_LEGEND], definition.legendAttributes);
  applyDisplayAttributes(graph.texts[BGR_TEXT_PIE_LABELS], definition.pieAttributes);
  for (int axisCode = 0; axisCode < BGR_AXIS_COUNT; axisCode++) applyAxisValues(graph, axisCode, definition.axes[axisCode]);
  return graph;
}

}  // namespace vn::graph
