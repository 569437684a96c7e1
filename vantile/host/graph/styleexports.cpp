// The exported functions for how series and items look: colors, patterns, markers, lines and exploded slices.
#include <cstdint>

#include "include/kqvne80_graph.h"
#include "vantile/graph/scene/markers.h"
#include "vantile/host/graph/access.h"

using namespace vn::graph;

namespace {

// This code stands for a marker from a bitmap, which no function can supply.
constexpr int bitmapMarker = 77;

// Takes the result of storing a marker. A code without a symbol stays stored, and nothing is drawn for it.
int resultOfMarker(int result, int marker) {
  const bool isKnown = marker == BGR_MARKER_NONE || isVisibleMarker(marker);
  return result == BGR_DONE && !isKnown ? int{BGR_BAD_VALUE} : result;
}

constexpr int maxExplodePercent = 500;

// A line type has its style in the lowest byte, and its width in the next.
constexpr int lineWidthShift = 8;
constexpr int lineStyleOfType(int lineType) { return std::uint8_t(lineType); }
constexpr int lineWidthOfType(int lineType) { return std::int8_t(lineType >> lineWidthShift); }

constexpr int makeLineType(int style, int width) {
  const bool hasNoWidth = style == BGR_AS_SERIES || style == BGR_NOTHING || style == BGR_LINE_NONE;
  return hasNoWidth ? style : style | std::uint8_t(width) << lineWidthShift;
}

// Stores what `function` returns for a series, or returns `withoutSeries`.
template <class T, class Function>
int getOfSeries(BgrGraph* handle, int position, T* result, int withoutSeries, Function function) {
  if (!result) return BGR_FAILED;
  return readSeries(
      handle, position, [&](const Graph&, const Series& series) { return assign(*result, function(series)); }, withoutSeries);
}

// Stores what `function` returns for an item, or `withoutItem`.
template <class T>
int getOfItem(BgrGraph* handle, int seriesPosition, int position, T* result, T withoutItem, T (*function)(const Series&, const Item&)) {
  return getOfSeries(handle, seriesPosition, result, BGR_NO_SERIES, [&](const Series& series) {
    const Item* item = itemAt(series, position);
    return item ? function(series, *item) : withoutItem;
  });
}

int getSeriesColor(BgrGraph* handle, int position, ColorCode Fill::*member, uint32_t* color) {
  return getOfSeries(handle, position, color, BGR_FAILED, [&](const Series& series) { return resolveColor(series.fill.*member); });
}

int setSeriesColor(BgrGraph* handle, int position, ColorCode Fill::*member, ColorCode color) {
  return changeSeries(handle, position, [&](Graph&, Series& series) { return setColor(series.fill.*member, color); });
}

template <class Function>
int readItemFill(BgrGraph* handle, int seriesPosition, int position, Function function) {
  return readSeries(handle, seriesPosition, [&](const Graph& graph, const Series& series) {
    return itemAt(series, position) ? function(itemFill(graph, series, position)) : int{BGR_FAILED};
  });
}

// Calls `function` with the series and the item's own style, and returns its result.
template <class Function>
int changeStyle(BgrGraph* handle, int seriesPosition, int position, Function function) {
  return changeSeries(handle, seriesPosition, [&](Graph&, Series& series) {
    int result = BGR_FAILED;
    if (Item* item = itemAt(series, position)) changeItemStyle(*item, [&](ItemStyle& style) { result = function(series, style); });
    return result;
  });
}

Fill& ownFill(const Series& series, ItemStyle& style) { return style.fill ? *style.fill : style.fill.emplace(series.fill); }

int getItemColor(BgrGraph* handle, int series, int item, ColorCode Fill::*member, uint32_t* color) {
  return readItemFill(handle, series, item, [&](const Fill& fill) { return deliver(color, resolveColor(fill.*member)); });
}

int setItemColor(BgrGraph* handle, int position, int item, ColorCode Fill::*member, ColorCode color) {
  return changeStyle(handle, position, item,
                     [&](Series& series, ItemStyle& style) { return setColor(ownFill(series, style).*member, color); });
}

int setOfItemStyle(BgrGraph* handle, int series, int item, int ItemStyle::*member, int value) {
  return changeStyle(handle, series, item, [&](Series&, ItemStyle& style) { return assign(style.*member, value); });
}

// Takes the result of a getter that has stored a whole line type in `style`.
int splitLineType(int result, int* style, int* width) {
  if (result != BGR_DONE) return result;
  deliver(width, lineWidthOfType(*style));
  return assign(*style, lineStyleOfType(*style));
}

}  // namespace

// ---- Series ----

int BGR_GetSeriesColor(BgrGraph* handle, int series, uint32_t* color) { return getSeriesColor(handle, series, &Fill::color, color); }
int BGR_SetSeriesColor(BgrGraph* handle, int series, uint32_t color) { return setSeriesColor(handle, series, &Fill::color, color); }
int BGR_GetSeriesBkColor(BgrGraph* handle, int series, uint32_t* color) { return getSeriesColor(handle, series, &Fill::background, color); }
int BGR_SetSeriesBkColor(BgrGraph* handle, int series, uint32_t color) { return setSeriesColor(handle, series, &Fill::background, color); }
int BGR_GetSeriesShadeColor(BgrGraph* handle, int series, uint32_t* color) { return getSeriesColor(handle, series, &Fill::shade, color); }
int BGR_SetSeriesShadeColor(BgrGraph* handle, int series, uint32_t color) { return setSeriesColor(handle, series, &Fill::shade, color); }

int BGR_GetSeriesFill(BgrGraph* handle, int position, int* pattern) {
  return getOfSeries(handle, position, pattern, BGR_FAILED, [](const Series& series) { return series.fill.pattern; });
}

int BGR_SetSeriesFill(BgrGraph* handle, int position, int pattern) {
  return changeSeries(handle, position, [&](Graph&, Series& series) { return setPattern(series.fill, pattern); });
}

int BGR_GetSeriesOverlay(BgrGraph* handle, int position, int* flag) {
  return getOfSeries(handle, position, flag, BGR_NO_SERIES, [](const Series& series) { return series.isOverlay; });
}

int BGR_SetSeriesOverlay(BgrGraph* handle, int position, int flag) {
  return changeGraph(handle, [&](Graph& graph) { return setOverlay(graph, position, flag != 0); });
}

int BGR_GetSeriesBitmapEnum(BgrGraph* handle, int position, int* marker) {
  return getOfSeries(handle, position, marker, BGR_NO_SERIES, [](const Series& series) { return series.marker; });
}

int BGR_SetSeriesBitmapEnum(BgrGraph* handle, int position, int marker) {
  if (marker == bitmapMarker) return BGR_FAILED;
  const int result = changeSeries(handle, position, [&](Graph&, Series& series) { return assign(series.marker, marker); });
  return resultOfMarker(result, marker);
}

int BGR_GetSeriesLineType(BgrGraph* handle, int position, int* style) { return BGR_GetSeriesLineTypeEx(handle, position, style, nullptr); }

int BGR_GetSeriesLineTypeEx(BgrGraph* handle, int position, int* style, int* width) {
  const int result = getOfSeries(handle, position, style, BGR_NO_SERIES, [](const Series& series) { return series.lineType; });
  return splitLineType(result, style, width);
}

int BGR_SetSeriesLineType(BgrGraph* handle, int position, int lineType) {
  return changeSeries(handle, position, [&](Graph&, Series& series) { return assign(series.lineType, lineType); });
}

int BGR_SetSeriesLineTypeEx(BgrGraph* handle, int position, int style, int width) {
  return BGR_SetSeriesLineType(handle, position, makeLineType(style, width));
}

int BGR_GetSeriesLineColor(BgrGraph* handle, int position, uint32_t* color) {
  return getOfSeries(handle, position, color, BGR_NO_SERIES,
                     [](const Series& series) { return resolveColor(series.lineColor.value_or(series.fill.color)); });
}

int BGR_SetSeriesLineColor(BgrGraph* handle, int position, uint32_t color) {
  return changeSeries(handle, position, [&](Graph&, Series& series) {
    series.lineColor = series.lineColor.value_or(series.fill.color);
    return setColor(*series.lineColor, color);
  });
}

// ---- Items ----

int BGR_GetItemColor(BgrGraph* handle, int series, int item, uint32_t* color) {
  return getItemColor(handle, series, item, &Fill::color, color);
}

int BGR_SetItemColor(BgrGraph* handle, int series, int item, uint32_t color) {
  return setItemColor(handle, series, item, &Fill::color, color);
}

int BGR_GetItemBkColor(BgrGraph* handle, int series, int item, uint32_t* color) {
  return getItemColor(handle, series, item, &Fill::background, color);
}

int BGR_SetItemBkColor(BgrGraph* handle, int series, int item, uint32_t color) {
  return setItemColor(handle, series, item, &Fill::background, color);
}

int BGR_GetItemShadeColor(BgrGraph* handle, int series, int item, uint32_t* color) {
  return getItemColor(handle, series, item, &Fill::shade, color);
}

int BGR_SetItemShadeColor(BgrGraph* handle, int series, int item, uint32_t color) {
  return setItemColor(handle, series, item, &Fill::shade, color);
}

int BGR_GetItemFill(BgrGraph* handle, int series, int item, int* pattern) {
  return readItemFill(handle, series, item, [&](const Fill& fill) { return deliver(pattern, fill.pattern); });
}

int BGR_SetItemFill(BgrGraph* handle, int position, int item, int pattern) {
  return changeStyle(handle, position, item, [&](Series& series, ItemStyle& style) { return setPattern(ownFill(series, style), pattern); });
}

int BGR_ResetItemColors(BgrGraph* handle, int series, int item) {
  return changeStyle(handle, series, item, [](Series&, ItemStyle& style) {
    style.fill.reset();
    style.lineColor.reset();
    return BGR_DONE;
  });
}

int BGR_GetItemBitmapEnum(BgrGraph* handle, int series, int item, int* marker) {
  return getOfItem<int>(handle, series, item, marker, BGR_NOTHING, itemMarker);
}

int BGR_SetItemBitmapEnum(BgrGraph* handle, int series, int item, int marker) {
  if (marker == bitmapMarker) return BGR_FAILED;
  const int result = setOfItemStyle(handle, series, item, &ItemStyle::marker, marker);
  return marker == BGR_AS_SERIES ? result : resultOfMarker(result, marker);
}

int BGR_GetItemLineType(BgrGraph* handle, int series, int item, int* style) {
  return BGR_GetItemLineTypeEx(handle, series, item, style, nullptr);
}

int BGR_GetItemLineTypeEx(BgrGraph* handle, int series, int item, int* style, int* width) {
  return splitLineType(getOfItem<int>(handle, series, item, style, BGR_NOTHING, itemLineType), style, width);
}

int BGR_SetItemLineType(BgrGraph* handle, int series, int item, int lineType) {
  return setOfItemStyle(handle, series, item, &ItemStyle::lineType, lineType);
}

int BGR_SetItemLineTypeEx(BgrGraph* handle, int series, int item, int style, int width) {
  return BGR_SetItemLineType(handle, series, item, makeLineType(style, width));
}

int BGR_GetItemLineColor(BgrGraph* handle, int series, int item, uint32_t* color) {
  const int result = getOfItem<ColorCode>(handle, series, item, color, 0, itemLineColor);
  return result == BGR_DONE ? assign(*color, resolveColor(*color)) : result;
}

int BGR_SetItemLineColor(BgrGraph* handle, int position, int item, uint32_t color) {
  return changeStyle(handle, position, item, [&](Series& series, ItemStyle& style) {
    style.lineColor = itemLineColor(series, *itemAt(series, item));
    return setColor(*style.lineColor, color);
  });
}

int BGR_GetItemPieExplodePercent(BgrGraph* handle, int seriesPosition, int position, int* percent) {
  const auto getPercent = [&](const Graph&, const Series& series) {
    const Item* item = itemAt(series, position);
    return item ? assign(*percent, styleOf(*item).explodePercent) : int{BGR_FAILED};
  };
  return percent ? readSeries(handle, seriesPosition, getPercent, int{BGR_NO_SERIES}) : int{BGR_FAILED};
}

int BGR_SetItemPieExplodePercent(BgrGraph* handle, int series, int item, int percent) {
  if (percent < 0 || percent > maxExplodePercent) return BGR_FAILED;
  return setOfItemStyle(handle, series, item, &ItemStyle::explodePercent, percent);
}
