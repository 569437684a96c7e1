#include "vantile/graph/model/graph.h"

#include <algorithm>
#include <iterator>
#include <utility>

namespace vn::graph {

namespace {

struct TypeTraits {
  GraphClass graphClass;

  // The number of the type in definitions.
  int definitionType;
  bool is3D = false;
  bool isStacked = false;
  bool isSolid = false;
};

// Indexed by BgrGraphType.
constexpr TypeTraits typeTraits[BGR_GRAPH_TYPE_COUNT] = {
    {.graphClass = GraphClass::area, .definitionType = 1},
    {.graphClass = GraphClass::bar, .definitionType = 2},
    {.graphClass = GraphClass::bar, .definitionType = 3, .is3D = true},
    {.graphClass = GraphClass::bar, .definitionType = 4, .isSolid = true},
    {.graphClass = GraphClass::bar, .definitionType = 5, .isStacked = true},
    {.graphClass = GraphClass::bar, .definitionType = 6, .isStacked = true, .isSolid = true},
    {.graphClass = GraphClass::column, .definitionType = 7},
    {.graphClass = GraphClass::column, .definitionType = 8, .is3D = true},
    {.graphClass = GraphClass::column, .definitionType = 9, .isSolid = true},
    {.graphClass = GraphClass::column, .definitionType = 10, .isStacked = true},
    {.graphClass = GraphClass::column, .definitionType = 11, .isStacked = true, .isSolid = true},
    {.graphClass = GraphClass::line, .definitionType = 12},
    {.graphClass = GraphClass::pie, .definitionType = 13},
    {.graphClass = GraphClass::scatter, .definitionType = 14},
    {.graphClass = GraphClass::pie, .definitionType = 17, .is3D = true},
    {.graphClass = GraphClass::area, .definitionType = 15, .is3D = true},
    {.graphClass = GraphClass::line, .definitionType = 16, .is3D = true},
};

// Indexed by BgrTextObject. The legend's depends on the graph's class.
constexpr std::string_view defaultExpressions[BGR_TEXT_OBJECT_COUNT] = {"",
                                                                        "title",
                                                                        "seriesaxislabel",
                                                                        "categoryaxislabel",
                                                                        "valuesaxislabel",
                                                                        "series",
                                                                        "category",
                                                                        "value",
                                                                        "series",
                                                                        "if(seriescount > 1, series,string(percentofseries,\"0.00%\"))"};

// An automatic font is this fraction of the graph's smaller side high.
constexpr int automaticLinesPerGraph = 20;

std::string_view defaultExpression(const Graph& graph, int textObject) {
  const bool listsCategories = textObject == BGR_TEXT_LEGEND && graph.isPie();
  return defaultExpressions[listsCategories ? int{BGR_TEXT_CATEGORY_LABELS} : textObject];
}

void applyViewDefaults(Graph& graph) {
  const Graph defaults;
  graph.elevation = defaults.elevation;
  graph.rotation = defaults.rotation;
  graph.perspective = defaults.perspective;
  graph.depthPercent = defaults.depthPercent;

  // A 3-D pie is a flat disc that is tilted far back.
  if (graph.type == BGR_PIE_3D) {
    graph.elevation = -60;
    graph.perspective = 1;
    graph.depthPercent = 50;
  }
}

}  // namespace

GraphClass Graph::graphClass() const { return typeTraits[type].graphClass; }

bool Graph::allowsOverlays() const {
  const GraphClass family = graphClass();
  return family == GraphClass::area || family == GraphClass::bar || family == GraphClass::column;
}

void setAutomaticFontHeights(Graph& graph, Size size) {
  const int height = std::min(size.cx, size.cy) / automaticLinesPerGraph;
  for (int textObject = BGR_TEXT_TITLE; textObject < BGR_TEXT_OBJECT_COUNT; textObject++) {
    TextFormat& text = graph.texts[textObject];
    if (text.autoSize) text.font.height = textObject == BGR_TEXT_TITLE ? height * 3 / 2 : height;
  }
}

const TextFormat* textFormatOf(const Graph& graph, int textObject) {
  if (textObject < 0 || textObject >= BGR_TEXT_OBJECT_COUNT) return nullptr;
  return &graph.texts[textObject == BGR_TEXT_GRAPH ? int{BGR_TEXT_LEGEND} : textObject];
}

TextFormat* textFormatOf(Graph& graph, int textObject) { return const_cast<TextFormat*>(textFormatOf(std::as_const(graph), textObject)); }

void fillEmptyExpressions(Graph& graph) {
  for (int textObject = BGR_TEXT_TITLE; textObject < BGR_TEXT_OBJECT_COUNT; textObject++) {
    std::string& expression = graph.texts[textObject].expression;
    if (expression.empty()) expression = defaultExpression(graph, textObject);
  }
}

void applyType(Graph& graph, int type) {
  graph.type = type;
  graph.is3D = typeTraits[type].is3D;
  graph.isStacked = typeTraits[type].isStacked;
  graph.isSolid = typeTraits[type].isSolid;
  applyViewDefaults(graph);

  if (graph.legendPosition != BGR_LEGEND_NONE) graph.legendPosition = graph.isPie() ? BGR_LEGEND_LEFT : BGR_LEGEND_BOTTOM;
  graph.texts[BGR_TEXT_LEGEND].expression = defaultExpression(graph, BGR_TEXT_LEGEND);
}

int definitionTypeOf(int type) { return typeTraits[type].definitionType; }

std::optional<int> typeFromDefinition(int definitionType) {
  const TypeTraits* found = std::ranges::find(typeTraits, definitionType, &TypeTraits::definitionType);
  if (found == std::end(typeTraits)) return std::nullopt;
  return int(found - typeTraits);
}

int setLimited(Graph& graph, const LimitedSetting& setting, int value) {
  graph.*setting.member = std::clamp(value, setting.minimum, setting.maximum);
  return graph.*setting.member == value ? BGR_DONE : BGR_CLAMPED;
}

int setOverlap(Graph& graph, int percent) {
  if (graph.type != BGR_BAR && graph.type != BGR_COLUMN) return BGR_FAILED;
  return setLimited(graph, overlapSetting, percent);
}

int set3D(Graph& graph, int flag) {
  if (flag && !typeTraits[graph.type].is3D) return BGR_FAILED;
  graph.is3D = flag;
  return BGR_DONE;
}

}  // namespace vn::graph
