#pragma once
// The coordinates in which renderers work. Bars are columns that lie on their side, so one renderer serves both: it computes positions
// along the category axis and along the value axis, and a PlotFrame turns them into points.

#include <cstdlib>

#include "vantile/graph/model/data.h"
#include "vantile/graph/paint/plotcontext.h"

namespace vn::graph {

// The coordinates between which an axis runs: from left to right, or from the bottom to the top.
struct AxisSpan {
  int from = 0;
  int to = 0;

  int length() const { return std::abs(to - from); }
  int direction() const { return to < from ? -1 : 1; }
};

inline AxisSpan horizontalSpan(const Rect& plot) { return {plot.left, plot.right}; }
inline AxisSpan verticalSpan(const Rect& plot) { return {plot.bottom, plot.top}; }

// Evenly spaced positions along an axis.
struct Slots {
  double first = 0;
  double step = 0;

  // `position` counts from 1.
  double exact(int position) const { return first + (position - 1) * step; }
  int at(int position) const { return roundToPixel(exact(position)); }
};

class PlotFrame {
 public:
  explicit PlotFrame(const PlotContext& context);

  // In a bar graph the categories run upwards and the values to the right.
  bool isSideways() const { return isSideways_; }
  const AxisSpan& categories() const { return categories_; }
  const AxisSpan& values() const { return values_; }

  Point3D point(double category, double value, double z = 0) const {
    return isSideways_ ? Point3D(value, category, z) : Point3D(category, value, z);
  }

  int positionOf(const Item& item) const { return context_.rulers.values.position(item.value, values_.from, values_.to); }

  // Returns null for an item without a bar, because it is not drawn at all or the scale cannot show its number.
  const Item* itemWithBar(const Series& series, int position) const;
  int baseline() const { return context_.rulers.values.baseline(values_.from, values_.to); }

  // The items of a 3-D graph are drawn from the farthest to the nearest.
  bool isLastCategoryFarthest() const { return isSideways_ ? context_.graph.elevation < 0 : context_.graph.rotation > 0; }

  // Bars and columns stand in groups with gaps around them. The points of lines and areas reach from edge to edge, and a single one stands
  // in the middle.
  Slots categoryCenters() const;

 private:
  const PlotContext& context_;
  bool isSideways_;
  AxisSpan categories_;
  AxisSpan values_;
};

// Where the series of a 3-D graph lie in the depth. Renderers go through the series from the last, which is the rearmost, to the first.
struct DepthSlots {
  int rearmostFront = 0;
  int thickness = 0;
  int pitch = 0;

  // Returns the z of the front of a series that has this many others behind it.
  int front(int seriesBehind) const { return truncateToPixel(rearmostFront - double(seriesBehind) * pitch); }
};

DepthSlots depthSlotsOf(const PlotContext& context);

// Returns null for an item that is not drawn, because it is missing or its value is null.
inline const Item* visibleItem(const Series& series, int position) {
  const Item* item = itemAt(series, position);
  return item && !item->value.isNull() ? item : nullptr;
}

// Returns whether a visible item has no visible neighbor to which it could be joined.
inline bool isIsolated(const Series& series, int position) {
  return !visibleItem(series, position - 1) && !visibleItem(series, position + 1);
}

inline int itemCountOf(const Series& series) { return int(series.items.size()); }

constexpr HitInfo hitOfItem(int series, int item) { return {BGR_OBJECT_ITEM, BGR_OBJECT_ITEM, series, item}; }
constexpr HitInfo hitOfLine(int series) { return {BGR_OBJECT_SERIES, BGR_OBJECT_SERIES, series, wholeSeries}; }

// These add a line between an item and an axis, if that axis has drop lines. It has the color of the graph, and in a 3-D graph that of the
// item's outline.
void addDropLine(const PlotContext& context, int axisCode, const Point3D& from, const Point3D& to, const HitInfo& hit, int order);
void addDropLine3D(const PlotContext& context, int axisCode, int series, int item, const Point3D& from, const Point3D& to);

// The order of flat bars. Those of boxes, areas and ribbons count down from here.
constexpr int dataOrder = 75000;

}  // namespace vn::graph
