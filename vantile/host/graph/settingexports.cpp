// The exported functions for the settings, texts and colors of a whole graph.
#include <cstdint>
#include <memory>

#include "include/kqvne80_graph.h"
#include "platform/support/cstring.h"
#include "vantile/graph/model/axis.h"
#include "vantile/graph/model/placeholder.h"
#include "vantile/graph/model/settings.h"
#include "vantile/host/graph/access.h"
#include "vantile/host/graph/anchor.h"
#include "vantile/host/graph/records.h"

using namespace vn::graph;

namespace {

int getSetting(BgrGraph* handle, int Graph::*setting) {
  return readGraph(handle, [&](const Graph& graph) { return graph.*setting; });
}

int getSetting(BgrGraph* handle, int Graph::*setting, int* result) {
  return readGraph(handle, [&](const Graph& graph) { return deliver(result, graph.*setting); });
}

int setSetting(BgrGraph* handle, int Graph::*setting, int value) {
  return changeGraph(handle, [&](Graph& graph) { return assign(graph.*setting, value); });
}

int setSetting(BgrGraph* handle, const LimitedSetting& setting, int value) {
  return changeGraph(handle, [&](Graph& graph) { return setLimited(graph, setting, value); });
}

int setSetting(BgrGraph* handle, int (*setter)(Graph&, int), int value) {
  return changeGraph(handle, [&](Graph& graph) { return setter(graph, value); });
}

int setSortOrder(BgrGraph* handle, void (*sort)(Graph&, int), int order) {
  return changeGraph(handle, [&](Graph& graph) {
    sort(graph, order);
    return BGR_DONE;
  });
}

int getAxisDataType(BgrGraph* handle, int axisCode, int* type) {
  return readAxis(handle, axisCode, [&](const Axis& axis) { return deliver(type, axis.dataType); });
}

int setAxisDataType(BgrGraph* handle, int axisCode, int type) {
  return changeGraph(handle,
                     [&](Graph& graph) { return graph.allowsDataTypeChange ? setDataType(graph, axisCode, type) : int{BGR_FAILED}; });
}

template <class Function>
int readText(BgrGraph* handle, int textObject, Function function) {
  return readGraph(handle, [&](const Graph& graph) {
    const TextFormat* text = textFormatOf(graph, textObject);
    return text ? function(*text) : int{BGR_FAILED};
  });
}

template <class Function>
int changeText(BgrGraph* handle, int textObject, Function function) {
  return changeGraph(handle, [&](Graph& graph) {
    TextFormat* text = textFormatOf(graph, textObject);
    if (!text) return BGR_FAILED;

    function(*text);
    fillEmptyExpressions(graph);
    return BGR_DONE;
  });
}

// The id of a series is that of its graph, with the position of the series in the bits from here on.
constexpr int seriesIdShift = 40;
constexpr std::uintptr_t graphIdBits = (std::uintptr_t{1} << seriesIdShift) - 1;

// What the `object` of an exported function stands for.
class ColoredObject {
 public:
  explicit ColoredObject(void* object)
      : live_(LiveGraph::find(reinterpret_cast<std::uintptr_t>(object) & graphIdBits)),
        series_(int(reinterpret_cast<std::uintptr_t>(object) >> seriesIdShift)) {}

  bool exists() const { return live_ && (series_ == 0 || seriesAt(live_->graph(), series_)); }

  // The object must exist for these two.
  const Fill& fill() const { return series_ ? seriesAt(live_->graph(), series_)->fill : live_->graph().fill; }
  Fill& changeFill() const { return series_ ? seriesAt(live_->change(), series_)->fill : live_->change().fill; }

  ColorCode color(ColorCode Fill::*member) const { return exists() ? resolveColor(fill().*member) : 0; }

  int setColor(ColorCode Fill::*member, ColorCode code) const {
    if (!exists()) return BGR_FAILED;

    // Series take the color of their outlines from the graph when they are created.
    const int result = vn::graph::setColor(changeFill().*member, code);
    if (series_ == 0 && member != &Fill::shade) refreshPlaceholders(live_->change());
    return result;
  }

 private:
  std::shared_ptr<LiveGraph> live_;
  int series_;
};

}  // namespace

int BGR_GetGraphType(BgrGraph* handle) { return getSetting(handle, &Graph::type); }

int BGR_SetGraphType(BgrGraph* handle, int type) {
  return withLiveGraph(handle, [&](LiveGraph& live) {
    const int result = setType(live.change(), type);
    if (result == BGR_DONE) destroyAnchor(live);
    return result;
  });
}

int BGR_Get3D(BgrGraph* handle) { return getSetting(handle, &Graph::is3D); }
int BGR_Set3D(BgrGraph* handle, int flag) { return setSetting(handle, set3D, flag); }
int BGR_Get3DObjects(BgrGraph* handle) { return getSetting(handle, &Graph::isSolid); }
int BGR_Set3DObjects(BgrGraph* handle, int flag) { return setSetting(handle, &Graph::isSolid, flag); }
int BGR_GetStacked(BgrGraph* handle) { return getSetting(handle, &Graph::isStacked); }
int BGR_SetStacked(BgrGraph* handle, int flag) { return setSetting(handle, &Graph::isStacked, flag); }
int BGR_GetBorder(BgrGraph* handle) { return getSetting(handle, &Graph::hasBorder); }
int BGR_SetBorder(BgrGraph* handle, int flag) { return setSetting(handle, &Graph::hasBorder, flag); }
int BGR_GetLegend(BgrGraph* handle) { return getSetting(handle, &Graph::legendPosition); }
int BGR_SetLegend(BgrGraph* handle, int position) { return setSetting(handle, &Graph::legendPosition, position); }
int BGR_GetOverlap(BgrGraph* handle) { return getSetting(handle, &Graph::overlapPercent); }
int BGR_SetOverlap(BgrGraph* handle, int percent) { return setSetting(handle, setOverlap, percent); }
int BGR_GetGap(BgrGraph* handle) { return getSetting(handle, &Graph::gapPercent); }
int BGR_SetGap(BgrGraph* handle, int percent) { return setSetting(handle, gapSetting, percent); }
int BGR_GetDepth(BgrGraph* handle) { return getSetting(handle, &Graph::depthPercent); }
int BGR_SetDepth(BgrGraph* handle, int percent) { return setSetting(handle, depthSetting, percent); }
int BGR_GetElevation(BgrGraph* handle) { return getSetting(handle, &Graph::elevation); }
int BGR_SetElevation(BgrGraph* handle, int degrees) { return setSetting(handle, elevationSetting, degrees); }
int BGR_GetRotation(BgrGraph* handle) { return getSetting(handle, &Graph::rotation); }
int BGR_SetRotation(BgrGraph* handle, int degrees) { return setSetting(handle, rotationSetting, degrees); }
int BGR_GetPerspective(BgrGraph* handle) { return getSetting(handle, &Graph::perspective); }
int BGR_SetPerspective(BgrGraph* handle, int value) { return setSetting(handle, perspectiveSetting, value); }
int BGR_GetXisString(BgrGraph* handle) { return getSetting(handle, &Graph::xIsString); }
int BGR_SetXisString(BgrGraph* handle, int flag) { return setSetting(handle, &Graph::xIsString, flag); }

int BGR_SetAllowDataTypeChange(BgrGraph* handle, int flag) { return setSetting(handle, &Graph::allowsDataTypeChange, flag); }
int BGR_GetSeriesDataType(BgrGraph* handle, int* type) { return getAxisDataType(handle, BGR_SERIES_AXIS, type); }
int BGR_SetSeriesDataType(BgrGraph* handle, int type) { return setAxisDataType(handle, BGR_SERIES_AXIS, type); }
int BGR_GetCategoryDataType(BgrGraph* handle, int* type) { return getAxisDataType(handle, BGR_CATEGORY_AXIS, type); }
int BGR_SetCategoryDataType(BgrGraph* handle, int type) { return setAxisDataType(handle, BGR_CATEGORY_AXIS, type); }
int BGR_GetValueDataType(BgrGraph* handle, int* type) { return getAxisDataType(handle, BGR_VALUE_AXIS, type); }
int BGR_SetValueDataType(BgrGraph* handle, int type) { return setAxisDataType(handle, BGR_VALUE_AXIS, type); }

int BGR_ValidItemDataType(BgrGraph* handle, int axis, int type) {
  return isAxisCode(axis) ? changeGraph(handle, [&](Graph& graph) { return int(acceptDataType(graph, axis, type)); }) : BGR_FAILED;
}

int BGR_GetSeriesSort(BgrGraph* handle, int* order) { return getSetting(handle, &Graph::seriesSort, order); }
int BGR_SetSeriesSort(BgrGraph* handle, int order) { return setSortOrder(handle, setSeriesSort, order); }
int BGR_GetCategorySort(BgrGraph* handle, int* order) { return getSetting(handle, &Graph::categorySort, order); }
int BGR_SetCategorySort(BgrGraph* handle, int order) { return setSortOrder(handle, setCategorySort, order); }

const char* BGR_GetTitle(BgrGraph* handle) {
  return readGraph(handle, [](const Graph& graph) { return graph.title.c_str(); });
}

int BGR_SetTitle(BgrGraph* handle, const char* title) {
  return withLiveGraph(handle, [&](LiveGraph& live) -> int {
    live.change().title = platform::textOrEmpty(title);
    updateAnchorTitles(live);
    return BGR_DONE;
  });
}

int BGR_GetFontHeight(BgrGraph* handle, int textObject) {
  return readText(handle, textObject, [](const TextFormat& text) { return text.font.height; });
}

int BGR_SetFontHeight(BgrGraph* handle, int textObject, int height) {
  return changeText(handle, textObject, [&](TextFormat& text) { text.font.height = height; });
}

int BGR_GetDisplayAttributes(BgrGraph* handle, int textObject, BgrDisplayAttributes* attributes) {
  return readText(handle, textObject, [&](const TextFormat& text) { return deliver(attributes, displayAttributesOf(text)); });
}

int BGR_SetDisplayAttributes(BgrGraph* handle, int textObject, const BgrDisplayAttributes* attributes) {
  return attributes ? changeText(handle, textObject, [&](TextFormat& text) { applyDisplayAttributes(text, *attributes); }) : BGR_FAILED;
}

void* BGR_GetSeriesBySequence(BgrGraph* handle, int series) {
  return readSeries(handle, series, [&](const Graph&, const Series&) {
    return reinterpret_cast<void*>(reinterpret_cast<std::uintptr_t>(handle) | std::uintptr_t(series) << seriesIdShift);
  });
}

int BGR_DumpStorage(void* object, intptr_t) { return ColoredObject(object).exists() ? BGR_DONE : BGR_FAILED; }

uint32_t BGR_GetColor(void* object) { return ColoredObject(object).color(&Fill::color); }
int BGR_SetColor(void* object, uint32_t color) { return ColoredObject(object).setColor(&Fill::color, color); }
uint32_t BGR_GetBkColor(void* object) { return ColoredObject(object).color(&Fill::background); }
int BGR_SetBkColor(void* object, uint32_t color) { return ColoredObject(object).setColor(&Fill::background, color); }
uint32_t BGR_GetShadeColor(void* object) { return ColoredObject(object).color(&Fill::shade); }
int BGR_SetShadeColor(void* object, uint32_t color) { return ColoredObject(object).setColor(&Fill::shade, color); }
int BGR_SetAllColors(void* object, uint32_t color) { return BGR_SetColor(object, color); }
int BGR_SetAllBkColors(void* object, uint32_t color) { return BGR_SetBkColor(object, color); }

int BGR_GetFill(void* object) {
  const ColoredObject colored(object);
  return colored.exists() ? colored.fill().pattern : BGR_FAILED;
}

int BGR_SetFill(void* object, int pattern) {
  const ColoredObject colored(object);
  return colored.exists() ? setPattern(colored.changeFill(), pattern) : BGR_FAILED;
}
