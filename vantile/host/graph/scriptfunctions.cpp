// The functions with which scripts work on graphs, such as fngrAddData. Each wraps one or two exported graph functions. A new one needs a
// row in the table, its name in the list below, and its declaration in kqvne80_graph.h.
#include <cstdint>
#include <iterator>
#include <optional>
#include <stdexcept>
#include <string>
#include <string_view>
#include <utility>

#include "hostapi/scripting/cvalue.h"
#include "include/kqvne80.h"
#include "platform/support/cstring.h"
#include "platform/window/input.h"
#include "vantile/host/graph/access.h"
#include "vantile/host/graph/filedialogs.h"
#include "vantile/host/graph/scriptcall.h"
#include "vantile/host/withvantile.h"
#include "vantile/render/painting/graphs/graphcache.h"
#include "vantile/window/viewport/bandgeometry.h"
#include "vantile/window/viewport/hittest.h"

namespace vn::graph {

namespace {

using vm::Enumerated;
using vm::HostValue;
using vm::Reference;
using MaybeInt = std::optional<int>;
using MaybeValue = std::optional<HostValue>;
using AnyEnumerated = Enumerated<>;
using LineStyleVariable = Reference<Enumerated<BGR_ENUM_LINE_STYLE>>;
using WidthVariable = std::optional<Reference<int>>;

int scriptResult(int result) { return result < 0 ? VNE_FAILED : VN_DONE; }
int changeResult(const GraphCall& call, int result) { return scriptResult(call.repaintAfter(result)); }

// A series that does not exist gives a position at which every function fails.
int seriesNamed(const GraphCall& call, const std::string& name) { return BGR_GetSeriesByName(call.graph, name.c_str()); }

// ---- Categories and items ----

int insertScriptCategory(const GraphCall& call, const HostValue& category, int position) {
  return call.repaintAfter(BGR_InsertCategoryObData(call.graph, position, &vm::CValueView().show(category)));
}

// `store` is BGR_InsertItemObData or BGR_SetItemObData. Both take the category first.
int storeScriptItem(const GraphCall& call, decltype(&BGR_SetItemObData) store, int series, int item, const HostValue& first,
                    const MaybeValue& second) {
  vm::CValueView firstView;
  vm::CValueView secondView;
  VmValue values[] = {firstView.show(first), second ? secondView.show(*second) : VmValue{}};
  if (second && call.objectKind != VMO_GRAPHDATA) std::swap(values[0], values[1]);
  return call.repaintAfter(store(call.graph, series, item, values, second ? 2 : 1));
}

int coordinateOrValue(std::optional<AnyEnumerated> coordinate) { return coordinate ? coordinate->value : int{BGR_Y}; }

constexpr auto getDataFunction = [](const GraphCall& call, vm::Nullable<int> series, vm::Nullable<int> item,
                                    std::optional<AnyEnumerated> coordinate) -> double {
  if (!series.value || !item.value || !findGraph(call.graph)) return VNE_FAILED;
  return BGR_GetItemNumber(call.graph, *series.value, *item.value, coordinateOrValue(coordinate));
};

constexpr auto getDataValueFunction = [](const GraphCall& call, int series, int item, vm::AnyReference result,
                                         std::optional<AnyEnumerated> givenCoordinate) -> int {
  if (!findGraph(call.graph)) return VNE_FAILED;

  const int coordinate = coordinateOrValue(givenCoordinate);
  if (const auto number = result.as<double>()) {
    number->store(BGR_GetItemNumber(call.graph, series, item, coordinate));
    return VN_DONE;
  }
  if (const auto text = result.as<std::string>()) {
    const char* const value = BGR_GetItemString(call.graph, series, item, coordinate);
    if (value) text->store(value);
    return value ? VN_DONE : VNE_FAILED;
  }

  const auto dateTime = result.as<VnDateTime>();
  VnDateTime value{};
  if (!dateTime || BGR_GetItemDateTime(call.graph, series, item, coordinate, &value) != BGR_DONE) return VNE_FAILED;
  dateTime->store(value);
  return VN_DONE;
};

// ---- Styles ----

// The exported functions for the style of a series, or those for an item. `Position` is one int for the former, and two for the latter.
template <class... Position>
struct StyleFunctions {
  template <class... Arguments>
  using Function = int (*)(BgrGraph*, Position..., Arguments...);

  // Both are indexed by BgrColorKind.
  Function<uint32_t*> getColor[BGR_LINE_COLOR + 1];
  Function<uint32_t> setColor[BGR_LINE_COLOR + 1];
  Function<int> setPattern;
  Function<int> setMarker;
  Function<int*, int*> getLine;
  Function<int> setLineType;
  Function<int, int> setLine;

  static int colorIndex(int kind) { return kind >= BGR_FOREGROUND_COLOR && kind <= BGR_SHADE_COLOR ? kind : int{BGR_LINE_COLOR}; }

  int readColor(const GraphCall& call, Position... position, AnyEnumerated kind, Reference<int> result) const {
    uint32_t color = 0;
    if (getColor[colorIndex(kind.value)](call.graph, position..., &color) < 0) return VNE_FAILED;
    result.store(int(color));
    return VN_DONE;
  }

  int readLine(const GraphCall& call, Position... position, LineStyleVariable styleResult, WidthVariable widthResult) const {
    int style = 0;
    int width = 0;
    if (getLine(call.graph, position..., &style, &width) < 0) return VNE_FAILED;
    styleResult.store({style});
    if (widthResult) widthResult->store(width);
    return VN_DONE;
  }

  // The type of `style` says what is set.
  int set(const GraphCall& call, Position... position, const HostValue& style, MaybeInt colorOrWidth) const {
    const MaybeInt value = vm::Conversion<int>::read(style);
    if (!value) return BGR_FAILED;

    switch (int(style.type)) {
      case BGR_ENUM_PATTERN:
        return setPattern(call.graph, position..., *value);
      case BGR_ENUM_COLOR_KIND:
        return setColor[colorIndex(*value)](call.graph, position..., uint32_t(colorOrWidth.value_or(0)));
      case BGR_ENUM_MARKER:
        return setMarker(call.graph, position..., *value);
      default:
        return colorOrWidth ? setLine(call.graph, position..., *value, *colorOrWidth) : setLineType(call.graph, position..., *value);
    }
  }
};

constexpr StyleFunctions<int> seriesStyle{
    .getColor = {BGR_GetSeriesColor, BGR_GetSeriesBkColor, BGR_GetSeriesShadeColor, BGR_GetSeriesLineColor},
    .setColor = {BGR_SetSeriesColor, BGR_SetSeriesBkColor, BGR_SetSeriesShadeColor, BGR_SetSeriesLineColor},
    .setPattern = BGR_SetSeriesFill,
    .setMarker = BGR_SetSeriesBitmapEnum,
    .getLine = BGR_GetSeriesLineTypeEx,
    .setLineType = BGR_SetSeriesLineType,
    .setLine = BGR_SetSeriesLineTypeEx};

constexpr StyleFunctions<int, int> itemStyle{
    .getColor = {BGR_GetItemColor, BGR_GetItemBkColor, BGR_GetItemShadeColor, BGR_GetItemLineColor},
    .setColor = {BGR_SetItemColor, BGR_SetItemBkColor, BGR_SetItemShadeColor, BGR_SetItemLineColor},
    .setPattern = BGR_SetItemFill,
    .setMarker = BGR_SetItemBitmapEnum,
    .getLine = BGR_GetItemLineTypeEx,
    .setLineType = BGR_SetItemLineType,
    .setLine = BGR_SetItemLineTypeEx};

constexpr auto setSeriesStyleFunction = [](const GraphCall& call, std::string name, HostValue style, MaybeInt colorOrWidth) {
  const int series = seriesNamed(call, name);
  if (style.type != vm::HostType::boolean) return changeResult(call, seriesStyle.set(call, series, style, colorOrWidth));
  return changeResult(call, BGR_SetSeriesOverlay(call.graph, series, vm::Conversion<bool>::read(style).value_or(false)));
};

// These make the functions that store the number of one exported getter in a variable.
template <auto getter, class T>
constexpr auto seriesGetter = [](const GraphCall& call, std::string name, Reference<T> result) -> int {
  int value = 0;
  if (getter(call.graph, seriesNamed(call, name), &value) < 0) return VNE_FAILED;
  result.store(T(value));
  return VN_DONE;
};

template <auto getter, class T>
constexpr auto itemGetter = [](const GraphCall& call, int series, int item, Reference<T> result) -> int {
  int value = 0;
  if (getter(call.graph, series, item, &value) < 0) return VNE_FAILED;
  result.store(T(value));
  return VN_DONE;
};

// ---- The pointer ----

// Returns where the pointer is in the graph, or nullopt if it is not over the graph object of a Vantile.
std::optional<BgrPoint> pointerInGraph(const GraphCall& call) {
  const Point point = call.window.screenToClient(platform::getCursorPos());
  if (call.objectKind != VMO_VANTILE) return BgrPoint{point.x, point.y};
  if (vnClientToObject(call.window.id(), call.objectName.c_str(), point.x, point.y) != VN_OK) return std::nullopt;

  std::optional<Rect> place;
  withVantile(call.window.id(), [&](VnInstance& vantile) {
    const VnObject* const object = vantile.findObject(call.objectName);
    const PaintedGraph painted = paintedGraphOf(vantile, object);
    if (!painted.live) return;

    // A graph of all rows is the same wherever its band is repeated. Of any other, only the one that was painted last is known.
    const long rowAtPointer = hitTest(vantile, point).row;
    const bool isSameEverywhere = static_cast<const VnGraph*>(object)->range == 0;
    place = objectRect(vantile, *object, isSameEverywhere && rowAtPointer >= 0 ? rowAtPointer : painted.row);
  });
  if (!place || !place->ptInRect(point)) return std::nullopt;
  return BgrPoint{point.x - place->left, point.y - place->top};
}

constexpr auto objectAtPointerFunction = [](const GraphCall& call, Reference<int> seriesResult, Reference<int> itemResult) {
  Enumerated<BGR_ENUM_OBJECT_TYPE> type{BGR_OBJECT_GRAPH};
  int series = 0;
  int item = 0;
  const std::optional<BgrPoint> point = call.window.isWindow() ? pointerInGraph(call) : std::nullopt;
  if (point && BGR_GetClickedObject(call.graph, &*point, &type.value, &series, &item) == BGR_DONE) {
    seriesResult.store(series);
    itemResult.store(item);
  }
  return type;
};

// ---- Importing and saving. The last parameter of the imports has no effect, because the three fields have fixed meanings. ----

int importForScript(const GraphCall& call, VnImportKind kind, const char* source, MaybeInt firstRow, MaybeInt lastRow,
                    MaybeInt firstColumn) {
  const BgrImport request{source, kind, firstRow.value_or(1), lastRow.value_or(0), firstColumn.value_or(1)};
  const int result = BGR_Import(call.graph, &request);

  // The rows before an error have been imported too.
  if (findGraph(call.graph)) call.repaintAfter(BGR_DONE);
  return result;
}

constexpr auto importFileFunction = [](const GraphCall& call, vm::Nullable<std::string> file, MaybeInt firstRow, MaybeInt lastRow,
                                       MaybeInt firstColumn, MaybeInt) -> int {
  constexpr int noFileChosen = -3;
  if (!findGraph(call.graph)) return VNE_FAILED;
  if (file.value && !file.value->empty()) return importForScript(call, VNIMPORT_FILE, file.value->c_str(), firstRow, lastRow, firstColumn);

  const std::optional<std::string> chosen = askForImportFile(call.window);
  return chosen ? importForScript(call, VNIMPORT_FILE, chosen->c_str(), {}, {}, {}) : noFileChosen;
};

// Scripts count the types from 0. Without a type the user is asked.
constexpr auto saveAsFunction = [](const GraphCall& call, std::optional<std::string> file, std::optional<AnyEnumerated> type,
                                   std::optional<bool> hasHeadings) {
  constexpr int withHeadings = -1;
  const bool isKnownType = type && type->value >= 0 && type->value < VNSAVE_CLIPBOARD;
  return scriptResult(BGR_SaveAs(call.graph, type ? file->c_str() : nullptr, isKnownType ? type->value + 1 : int{VNSAVE_TEXT},
                                 hasHeadings.value_or(!type) ? withHeadings : 0));
};

constexpr auto onlyControls = GraphFunction::onlyControls;
constexpr auto alsoVantiles = GraphFunction::alsoVantiles;

constexpr GraphFunction graphFunctions[] = {
    // ---- Categories ----
    {"fngrAddCategory", onlyControls, "category",
     [](const GraphCall& call, HostValue category) { return insertScriptCategory(call, category, 0); }},
    {"fngrInsertCategory", onlyControls, "category position",
     [](const GraphCall& call, HostValue category, int position) { return insertScriptCategory(call, category, position); }},
    {"fngrDeleteCategory", onlyControls, "category",
     [](const GraphCall& call, HostValue category) {
       return changeResult(call, BGR_DeleteCategoryObData(call.graph, &vm::CValueView().show(category)));
     }},
    {"fngrCategoryCount", alsoVantiles, "", [](const GraphCall& call) { return BGR_GetCategoryCount(call.graph); }},
    {"fngrCategoryName", alsoVantiles, "position",
     [](const GraphCall& call, int position) { return platform::textOrEmpty(BGR_GetCategoryLabel(call.graph, position)); }},
    {"fngrFindCategory", alsoVantiles, "category",
     [](const GraphCall& call, HostValue category) { return BGR_FindCategoryObData(call.graph, &vm::CValueView().show(category)); }},

    // ---- Series ----
    {"fngrAddSeries", onlyControls, "name",
     [](const GraphCall& call, std::string name) { return call.repaintAfter(BGR_CreateSeries(call.graph, name.c_str(), 0)); }},
    {"fngrInsertSeries", onlyControls, "name position",
     [](const GraphCall& call, std::string name, int position) {
       return call.repaintAfter(BGR_CreateSeries(call.graph, name.c_str(), position));
     }},
    {"fngrDeleteSeries", onlyControls, "name",
     [](const GraphCall& call, std::string name) { return changeResult(call, BGR_DestroySeries(call.graph, seriesNamed(call, name))); }},
    {"fngrSeriesCount", alsoVantiles, "", [](const GraphCall& call) { return BGR_GetSeriesCount(call.graph); }},
    {"fngrSeriesName", alsoVantiles, "series",
     [](const GraphCall& call, int series) { return platform::textOrEmpty(BGR_GetSeriesName(call.graph, series)); }},
    {"fngrFindSeries", alsoVantiles, "name", [](const GraphCall& call, std::string name) { return seriesNamed(call, name); }},

    // ---- Items ----
    {"fngrAddData", onlyControls, "series value category",
     [](const GraphCall& call, int series, HostValue first, MaybeValue second) {
       return storeScriptItem(call, BGR_InsertItemObData, series, 0, first, second);
     }},
    {"fngrInsertData", onlyControls, "series item value category",
     [](const GraphCall& call, int series, int item, HostValue first, MaybeValue second) {
       return storeScriptItem(call, BGR_InsertItemObData, series, item, first, second);
     }},
    {"fngrModifyData", onlyControls, "series item value category",
     [](const GraphCall& call, int series, int item, HostValue first, MaybeValue second) {
       return scriptResult(storeScriptItem(call, BGR_SetItemObData, series, item, first, second));
     }},
    {"fngrDeleteData", onlyControls, "series item",
     [](const GraphCall& call, int series, int item) { return changeResult(call, BGR_DeleteItem(call.graph, series, item)); }},
    {"fngrReset", onlyControls, "mode",
     [](const GraphCall& call, AnyEnumerated mode) { return changeResult(call, BGR_Reset(call.graph, mode.value)); }},
    {"fngrDataCount", alsoVantiles, "name",
     [](const GraphCall& call, std::string name) { return BGR_GetItemCount(call.graph, seriesNamed(call, name)); }},
    {"fngrGetData", alsoVantiles, "series item coordinate", getDataFunction},
    {"fngrGetDataValue", alsoVantiles, "series item value coordinate", getDataValueFunction},

    // ---- The style of an item ----
    {"fngrSetDataStyle", alsoVantiles, "series item style colorOrWidth",
     [](const GraphCall& call, int series, int item, HostValue style, MaybeInt colorOrWidth) {
       return changeResult(call, itemStyle.set(call, series, item, style, colorOrWidth));
     }},
    {"fngrResetDataColors", alsoVantiles, "series item",
     [](const GraphCall& call, int series, int item) { return changeResult(call, BGR_ResetItemColors(call.graph, series, item)); }},
    {"fngrDataStyleColor", alsoVantiles, "series item kind color",
     [](const GraphCall& call, int series, int item, AnyEnumerated kind, Reference<int> color) {
       return itemStyle.readColor(call, series, item, kind, color);
     }},
    {"fngrDataStyleLine", alsoVantiles, "series item style width",
     [](const GraphCall& call, int series, int item, LineStyleVariable style, WidthVariable width) {
       return itemStyle.readLine(call, series, item, style, width);
     }},
    {"fngrDataStyleFillPat", alsoVantiles, "series item pattern", itemGetter<BGR_GetItemFill, Enumerated<BGR_ENUM_PATTERN>>},
    {"fngrDataStyleSymType", alsoVantiles, "series item marker", itemGetter<BGR_GetItemBitmapEnum, Enumerated<BGR_ENUM_MARKER>>},
    {"fngrGetDataPieExplode", alsoVantiles, "series item percent", itemGetter<BGR_GetItemPieExplodePercent, int>},
    {"fngrSetDataPieExplode", alsoVantiles, "series item percent",
     [](const GraphCall& call, int series, int item, int percent) {
       return changeResult(call, BGR_SetItemPieExplodePercent(call.graph, series, item, percent));
     }},

    // ---- The style of a series ----
    {"fngrSetSeriesStyle", alsoVantiles, "name style colorOrWidth", setSeriesStyleFunction},
    {"fngrSeriesStyleColor", alsoVantiles, "name kind color",
     [](const GraphCall& call, std::string name, AnyEnumerated kind, Reference<int> color) {
       return seriesStyle.readColor(call, seriesNamed(call, name), kind, color);
     }},
    {"fngrSeriesStyleLine", alsoVantiles, "name style width",
     [](const GraphCall& call, std::string name, LineStyleVariable style, WidthVariable width) {
       return seriesStyle.readLine(call, seriesNamed(call, name), style, width);
     }},
    {"fngrSeriesStyleFillPat", alsoVantiles, "name pattern", seriesGetter<BGR_GetSeriesFill, Enumerated<BGR_ENUM_PATTERN>>},
    {"fngrSeriesStyleSymType", alsoVantiles, "name marker", seriesGetter<BGR_GetSeriesBitmapEnum, Enumerated<BGR_ENUM_MARKER>>},
    {"fngrSeriesStyleBool", alsoVantiles, "name isOverlay", seriesGetter<BGR_GetSeriesOverlay, bool>},

    // ---- The picture ----
    {"fngrObjectAtPointer", alsoVantiles, "series item", objectAtPointerFunction},
    {"fngrClipboard", alsoVantiles, "", [](const GraphCall& call) { return scriptResult(BGR_Clipboard(call.graph)); }},

    // ---- Importing and saving ----
    {"fngrImportString", onlyControls, "text firstRow lastRow firstColumn toColumn",
     [](const GraphCall& call, std::string text, MaybeInt firstRow, MaybeInt lastRow, MaybeInt firstColumn, MaybeInt) {
       return importForScript(call, VNIMPORT_STRING, text.c_str(), firstRow, lastRow, firstColumn);
     }},
    {"fngrImportClipboard", onlyControls, "firstRow lastRow firstColumn toColumn",
     [](const GraphCall& call, MaybeInt firstRow, MaybeInt lastRow, MaybeInt firstColumn, MaybeInt) {
       return importForScript(call, VNIMPORT_CLIPBOARD, nullptr, firstRow, lastRow, firstColumn);
     }},
    {"fngrImportFile", onlyControls, "file firstRow lastRow firstColumn toColumn", importFileFunction, vm::HostMethod::unrestrictedOnly},
    {"fngrSaveAs", alsoVantiles, "file type headings", saveAsFunction, vm::HostMethod::unrestrictedOnly},
};

consteval const GraphFunction& graphFunctionNamed(std::string_view name) {
  for (const GraphFunction& function : graphFunctions) {
    if (function.name == name) return function;
  }
  throw std::logic_error("The table has no function of this name.");
}

}  // namespace

}  // namespace vn::graph

#define VN_GRAPH_FUNCTION_NAMES(EACH) \
  EACH(fngrAddCategory)               \
  EACH(fngrInsertCategory)            \
  EACH(fngrDeleteCategory)            \
  EACH(fngrCategoryCount)             \
  EACH(fngrCategoryName)              \
  EACH(fngrFindCategory)              \
  EACH(fngrAddSeries)                 \
  EACH(fngrInsertSeries)              \
  EACH(fngrDeleteSeries)              \
  EACH(fngrSeriesCount)               \
  EACH(fngrSeriesName)                \
  EACH(fngrFindSeries)                \
  EACH(fngrAddData)                   \
  EACH(fngrInsertData)                \
  EACH(fngrModifyData)                \
  EACH(fngrDeleteData)                \
  EACH(fngrReset)                     \
  EACH(fngrDataCount)                 \
  EACH(fngrGetData)                   \
  EACH(fngrGetDataValue)              \
  EACH(fngrSetDataStyle)              \
  EACH(fngrResetDataColors)           \
  EACH(fngrDataStyleColor)            \
  EACH(fngrDataStyleLine)             \
  EACH(fngrDataStyleFillPat)          \
  EACH(fngrDataStyleSymType)          \
  EACH(fngrGetDataPieExplode)         \
  EACH(fngrSetDataPieExplode)         \
  EACH(fngrSetSeriesStyle)            \
  EACH(fngrSeriesStyleColor)          \
  EACH(fngrSeriesStyleLine)           \
  EACH(fngrSeriesStyleFillPat)        \
  EACH(fngrSeriesStyleSymType)        \
  EACH(fngrSeriesStyleBool)           \
  EACH(fngrObjectAtPointer)           \
  EACH(fngrClipboard)                 \
  EACH(fngrImportString)              \
  EACH(fngrImportClipboard)           \
  EACH(fngrImportFile)                \
  EACH(fngrSaveAs)

#define VN_DESCRIBE_GRAPH_FUNCTION(name) {graphFunctionNamed(#name), name},
#define VN_DEFINE_GRAPH_FUNCTION(name) \
  int name(VmCall* call, int count) { return vn::graph::callGraphFunction(vn::graph::graphFunctionNamed(#name), call, count); }

VN_GRAPH_FUNCTION_NAMES(VN_DEFINE_GRAPH_FUNCTION)

const VmMethod* vn::graph::graphFunctionAt(int index) {
  static const GraphFunctionDescription descriptions[] = {VN_GRAPH_FUNCTION_NAMES(VN_DESCRIBE_GRAPH_FUNCTION)};
  static_assert(std::size(descriptions) == std::size(graphFunctions), "Each function must be in the list of exports.");
  return index >= 0 && index < std::ssize(descriptions) ? &descriptions[index].method() : nullptr;
}
