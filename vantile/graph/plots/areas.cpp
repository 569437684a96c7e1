// Areas: the bands between the values of each series and the baseline, flat or reaching into the depth.
#include <algorithm>
#include <cstddef>
#include <span>
#include <utility>
#include <vector>

#include "vantile/graph/plots/frame.h"
#include "vantile/graph/plots/renderers.h"
#include "vantile/graph/plots/solids.h"

namespace vn::graph {
namespace {

constexpr int ordersPerBand = 4;

// In a 3-D graph, a click means an item within this part of the distance to the next one.
constexpr double hitBoxShare = 0.2;

constexpr HitInfo hitOfArea(int series) { return {BGR_OBJECT_SERIES, BGR_OBJECT_SERIES, series, 0}; }

// Where the items lie. Areas keep a pixel away from the lines around the plot.
class AreaGeometry {
 public:
  explicit AreaGeometry(const PlotContext& context) : ruler_(context.rulers.values) {
    const Rect& plot = context.layout.plot;
    const int inset = context.graph.is3D ? 0 : 1;
    const int categoryCount = maxItemCount(context.graph);
    hasOneCategory = categoryCount == 1;
    columns = {double(plot.left), double(plot.width() - inset) / std::max(categoryCount - 1, 1)};
    values_ = {plot.bottom - inset, plot.top + 1};
    baseline = ruler_.baseline(values_.from, values_.to);
  }

  Point pointOf(const Item& item, int position) const {
    return {columns.at(position), ruler_.position(item.value, values_.from, values_.to)};
  }

  // The only item of such a graph fills the width of the plot.
  bool hasOneCategory = false;
  Slots columns;
  int baseline = 0;

 private:
  const Ruler& ruler_;
  AxisSpan values_;
};

// Appends a point. Of the points that share an x, only the first, the highest, the lowest and the last shape the outline.
void appendThinned(std::vector<Point3D>& outline, const Point3D& point) {
  constexpr std::size_t maxPerColumn = 4;
  if (outline.size() > maxPerColumn && outline[outline.size() - maxPerColumn].x == point.x) {
    const auto inner = std::span(outline).last(maxPerColumn - 1);
    std::ranges::sort(inner, {}, &Point3D::y);
    inner[1] = inner[2];
    outline.pop_back();
  }
  outline.push_back(point);
}

// Builds the flat band of one series. Neighboring pieces of the same fill become one polygon, so that there are no seams.
class FlatBand {
 public:
  FlatBand(const PlotContext& context, int baseline, int series, int order)
      : context_(context), baseline_(baseline), series_(series), order_(order) {}

  void addPiece(Point from, Point to, Fill fill) {
    fill.background = fill.color;
    if (fill != fill_ || outline_.empty() || outline_.back() != Point3D(from)) {
      flush();
      fill_ = fill;
      const int left = std::max(from.x, context_.layout.plot.left + 1);
      outline_ = {{left, baseline_}, {left, from.y}};
    }
    appendThinned(outline_, to);
  }

  void flush() {
    if (outline_.empty()) return;
    outline_.push_back({outline_.back().x, baseline_});
    context_.scene.addPolygon(outline_, {fill_}, hitOfArea(series_), {order_});
    outline_.clear();
  }

 private:
  const PlotContext& context_;
  int baseline_;
  int series_;
  int order_;
  Fill fill_;
  std::vector<Point3D> outline_;
};

// Returns the narrow strip that shows an item without neighbors.
AxisSpan stripOfIsolatedItem(const AreaGeometry& geometry, int x, int position, int count) {
  if (geometry.hasOneCategory) return {x, geometry.columns.at(2)};
  const int left = position == 1 ? x + 1 : position == count ? x - 2 : x - 1;
  return {left, left + 2};
}

// Adds the drop lines of an item, and the hidden line on which a click means the item.
void addLinesOfFlatItem(const PlotContext& context, const HitInfo& hit, Point point, int baseline) {
  const Graph& graph = context.graph;
  const Point3D foot(point.x, baseline);
  context.scene.addLine({foot, point}, {}, hit, {.order = frontOrder, .isHidden = true});
  if (hit.item == 1) return;

  if (hit.item < itemCountOf(graph.series[hit.series - 1])) addDropLine(context, BGR_CATEGORY_AXIS, point, foot, hit, frontOrder);
  addDropLine(context, BGR_VALUE_AXIS, {context.layout.plot.left, point.y}, point, hit, frontOrder);
}

void addFlatArea(const PlotContext& context, const AreaGeometry& geometry, int number, int order) {
  const Series& series = context.graph.series[number - 1];
  FlatBand band(context, geometry.baseline, number, order);
  Point previous;
  for (int position = 1; position <= itemCountOf(series); position++) {
    const Item* item = visibleItem(series, position);
    if (!item) continue;

    const Point point = geometry.pointOf(*item, position);
    const Fill fill = itemFill(context.graph, series, position);
    if (visibleItem(series, position - 1)) {
      band.addPiece(previous, point, fill);
    } else if (isIsolated(series, position)) {
      const AxisSpan strip = stripOfIsolatedItem(geometry, point.x, position, itemCountOf(series));
      band.addPiece({strip.from, point.y}, {strip.to, point.y}, fill);
    }
    addLinesOfFlatItem(context, hitOfItem(number, position), point, geometry.baseline);
    previous = point;
  }
  band.flush();
}

// Cuts each series into solid bands, which end at null items and where the values cross the baseline.
class SolidAreaRenderer {
 public:
  explicit SolidAreaRenderer(const PlotContext& context) : context_(context), geometry_(context) {}

  void addSeries(int number, DepthRange depth) {
    number_ = number;
    depth_ = depth;
    const Series& series = context_.graph.series[number - 1];
    for (int position = 1; position <= itemCountOf(series); position++) {
      const Item* item = visibleItem(series, position);
      if (!item) continue;

      const Point point = geometry_.pointOf(*item, position);
      fill_ = itemFill(context_.graph, series, position);
      if (isIsolated(series, position)) {
        extendTo({position == 1 ? point.x : point.x - 1, point.y});
        extendTo({itemCountOf(series) == 1 ? geometry_.columns.at(2) : point.x + 1, point.y});
      } else {
        extendTo(point);
      }
      if (!visibleItem(series, position + 1)) closeBand(outline_.back().x);
      addHitBox(position, point);
      addDropLines(position, point, /*isLast=*/position == itemCountOf(series));
    }
  }

 private:
  void extendTo(Point point) {
    const bool isBelow = point.y > geometry_.baseline;
    if (outline_.empty()) {
      outline_ = {{point.x, geometry_.baseline}};
    } else if (isBelow != isBelow_) {
      const Point3D previous = outline_.back();
      const int crossing = roundToPixel(previous.x + (previous.y - geometry_.baseline) / (previous.y - point.y) * (point.x - previous.x));
      closeBand(crossing);
      outline_ = {{crossing, geometry_.baseline}};
    }
    isBelow_ = isBelow;
    appendThinned(outline_, point);
  }

  void closeBand(double x) {
    outline_.push_back({x, geometry_.baseline});
    addBand(context_.scene, std::exchange(outline_, {}), isBelow_, depth_, {fill_, hitOfArea(number_), order_});
    order_ -= ordersPerBand;
  }

  void addHitBox(int position, Point point) {
    const int reach = truncateToPixel(geometry_.columns.step * hitBoxShare);
    const int left = point.x - reach;
    const int right = point.x + reach;
    const int baseline = geometry_.baseline;
    addBand(context_.scene, {{left, baseline}, {left, point.y}, {right, point.y}, {right, baseline}}, point.y > baseline,
            {depth_.front - 1, depth_.back - 1}, {.hit = hitOfItem(number_, position), .order = order_ - 1, .isHidden = true});
  }

  void addDropLines(int position, Point point, bool isLast) {
    if (position == 1) return;

    const int z = depth_.front - 1;
    const Point3D top(point.x, point.y, z);
    if (!isLast) addDropLine3D(context_, BGR_CATEGORY_AXIS, number_, position, top, {point.x, geometry_.baseline, z});
    addDropLine3D(context_, BGR_VALUE_AXIS, number_, position, {context_.layout.plot.left, point.y, z}, top);
  }

  const PlotContext& context_;
  AreaGeometry geometry_;
  int order_ = dataOrder;

  // The series that is being added, and its band that is still open.
  int number_ = 0;
  DepthRange depth_;
  std::vector<Point3D> outline_;
  bool isBelow_ = false;
  Fill fill_;
};

}  // namespace

void addAreas(const PlotContext& context) {
  const AreaGeometry geometry(context);
  int order = dataOrder;
  for (int number = int(context.graph.series.size()); number >= 1; number--)
    if (!context.graph.series[number - 1].isOverlay) addFlatArea(context, geometry, number, order--);
}

void addAreas3D(const PlotContext& context) {
  const DepthSlots depths = depthSlotsOf(context);
  SolidAreaRenderer renderer(context);
  int seriesBehind = 0;
  for (int number = int(context.graph.series.size()); number >= 1; number--) {
    if (context.graph.series[number - 1].isOverlay) continue;
    const int front = depths.front(seriesBehind++);
    renderer.addSeries(number, {front, front + depths.thickness});
  }
}

}  // namespace vn::graph
