#pragma once
// A graph as a plain value: its settings, its three axes, its categories and its series. Nothing in it points to anything else, so an
// assignment copies a graph. Settings that an application may set to any number are ints; the enumerations of kqvne80_graph.h name their
// values. data.h, axis.h and settings.h hold the operations that must keep several members consistent.

#include <array>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "include/kqvne80_graph.h"
#include "platform/draw/font.h"
#include "vantile/graph/model/colors.h"
#include "vantile/graph/model/value.h"
#include "vantile/record/basetypes.h"

namespace vn::graph {

// Which point of a line of text is placed at the position where the text is drawn.
enum class VerticalAnchor { top, bottom, baseline };

// The display formats that show a value in the usual way. An axis of times uses the second.
constexpr std::string_view generalFormat = "[General]";
constexpr std::string_view timeFormat = "[TIME]";

// The settings of one BgrTextObject.
struct TextFormat {
  Fill ink{.background = transparentColor};
  platform::LogFont font{};
  int alignment = BGR_ALIGN_LEFT;
  VerticalAnchor anchor = VerticalAnchor::bottom;

  // Unless this is 0, painting sets the height of the font from the size of the graph.
  int autoSize = 1;
  std::string displayFormat{generalFormat};

  // The text is the value of this expression; see labels.h.
  std::string expression{};
};

struct Axis {
  std::string title{};
  int dataType = BGR_DATA_TEXT;

  // Unless this is 0, painting computes the bounds from the data and stores them here.
  int autoScale = 1;

  // The bounds of an axis of numbers, and those of an axis of dates or times.
  double minimum = 0;
  double maximum = 0;
  std::optional<VnDateTime> earliest{};
  std::optional<VnDateTime> latest{};

  // Automatic bounds are rounded to a multiple of this many units, unless it is 0.
  double roundTo = 0;
  int roundToUnit = BGR_UNIT_DEFAULT;

  int scaleType = BGR_SCALE_LINEAR;

  // This is stored for the application and has no effect.
  int valueType = BGR_VALUE_ACTUAL;

  // 0 major divisions means that their number is automatic.
  int majorDivisions = 0;
  int minorDivisions = 0;
  int labelEveryN = 0;
  int majorTick = BGR_TICK_OUTSIDE;
  int minorTick = BGR_TICK_NONE;
  int shadeBackEdge = 0;

  // These are line types.
  int frame = BGR_LINE_SOLID;
  int primaryLine = BGR_LINE_SOLID;
  int secondaryLine = BGR_LINE_NONE;
  int majorGridLine = BGR_LINE_NONE;
  int minorGridLine = BGR_LINE_NONE;
  int dropLines = BGR_LINE_NONE;
  int originLine = BGR_LINE_NONE;
};

// The ways in which an item differs from its series. data.h resolves them.
struct ItemStyle {
  std::optional<Fill> fill{};
  std::optional<ColorCode> lineColor{};
  int marker = BGR_AS_SERIES;
  int lineType = BGR_AS_SERIES;

  // How far the item's slice is pulled out of a pie.
  int explodePercent = 0;
};

struct Item {
  // Only the points of a scatter graph have an x value.
  Cell x{};

  // A number, a date or a time. An item whose value is null is not drawn.
  Cell value{};

  // Null if the item looks like its series. Copies of a graph share it; changeItemStyle() replaces it.
  std::shared_ptr<const ItemStyle> style{};
};

struct Series {
  // The name finds and sorts the series, and the label is the text for it in saved data.
  std::string name{};
  std::string label{};
  Fill fill{};

  // Without this, lines have the color of the fill.
  std::optional<ColorCode> lineColor{};
  int marker = BGR_MARKER_NONE;
  int lineType = BGR_LINE_NONE;

  // An overlay is drawn as a line in front of the bars, columns or areas of the other series.
  bool isOverlay = false;

  // One for each category, in the same order. The list may be shorter or longer than that of the categories, and may have gaps.
  std::vector<std::optional<Item>> items{};
};

// The families of graph types, which differ in the shapes that they draw.
enum class GraphClass { area, bar, column, line, pie, scatter };

// Whether the items are the application's or placeholders; see placeholder.h.
enum class DataMode { real, test, oneSampleSeries, threeSampleSeries };

struct Graph {
  int type = BGR_COLUMN;

  // These three flags follow from the type, but can be set separately.
  int is3D = 0;
  int isSolid = 0;
  int isStacked = 0;

  int hasBorder = 1;
  int legendPosition = BGR_LEGEND_BOTTOM;

  // This is stored for the application and has no effect.
  int xIsString = 0;
  int allowsDataTypeChange = 0;
  DataMode dataMode = DataMode::real;

  // How far the bars of a category overlap and how wide the gap between categories is, in percent of a bar's width.
  int overlapPercent = 0;
  int gapPercent = 100;

  // The view of a 3-D graph. The depth is in percent of the width, and the angles are in degrees.
  int depthPercent = 100;
  int elevation = 20;
  int rotation = -20;
  int perspective = 2;

  int seriesSort = BGR_ASCENDING;
  int categorySort = BGR_ASCENDING;

  // The color draws the border and the axes.
  Fill fill{};
  std::string title{};

  // Indexed by BgrTextObject, without the first element; use textFormatOf().
  std::array<TextFormat, BGR_TEXT_OBJECT_COUNT> texts{};

  // Indexed by BgrAxisCode.
  std::array<Axis, BGR_AXIS_COUNT> axes{};
  std::vector<Value> categories{};
  std::vector<Series> series{};

  // A category that is replaced keeps its position, so after that the list may be out of order despite `categorySort`.
  bool hasReplacedCategories = false;

  GraphClass graphClass() const;
  bool isPie() const { return graphClass() == GraphClass::pie; }
  bool isScatter() const { return graphClass() == GraphClass::scatter; }

  // Only area, bar and column graphs can have overlays.
  bool allowsOverlays() const;
};

// Sets the heights of the fonts whose size is automatic.
void setAutomaticFontHeights(Graph& graph, Size size);

// Returns null if `textObject` is no BgrTextObject.
TextFormat* textFormatOf(Graph& graph, int textObject);
const TextFormat* textFormatOf(const Graph& graph, int textObject);

// The BgrTextObject of the title, and that of the labels, of an axis.
constexpr int titleTextOf(int axisCode) { return BGR_TEXT_SERIES_TITLE + axisCode; }
constexpr int labelsTextOf(int axisCode) { return BGR_TEXT_SERIES_LABELS + axisCode; }

// Gives every text whose expression is empty its default expression.
void fillEmptyExpressions(Graph& graph);

// Stores a BgrGraphType with the flags, the view and the legend that belong to it. setType() also adapts the axes and the series.
void applyType(Graph& graph, int type);

// Definitions and label expressions number the types differently from BgrGraphType. The second function returns nullopt for a number that
// is no type.
int definitionTypeOf(int type);
std::optional<int> typeFromDefinition(int definitionType);

// A setting that has a range.
struct LimitedSetting {
  int Graph::*member;
  int minimum;
  int maximum;
};

constexpr LimitedSetting overlapSetting{&Graph::overlapPercent, 0, 100};
constexpr LimitedSetting gapSetting{&Graph::gapPercent, 0, 999};
constexpr LimitedSetting depthSetting{&Graph::depthPercent, 10, 500};
constexpr LimitedSetting elevationSetting{&Graph::elevation, -90, 90};
constexpr LimitedSetting rotationSetting{&Graph::rotation, -90, 90};
constexpr LimitedSetting perspectiveSetting{&Graph::perspective, 1, 100};

// Returns BGR_DONE or BGR_CLAMPED.
int setLimited(Graph& graph, const LimitedSetting& setting, int value);

// The range is 0 to 100. Fails unless the graph is a plain bar or column graph.
int setOverlap(Graph& graph, int percent);

// Turning the flag on fails unless the type is a 3-D one.
int set3D(Graph& graph, int flag);

}  // namespace vn::graph
