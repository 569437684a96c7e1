// Flat lines with their markers and drop lines: line graphs, overlays and scatter graphs.
#include <vector>

#include "vantile/graph/plots/frame.h"
#include "vantile/graph/plots/renderers.h"

namespace vn::graph {
namespace {

// The orders of the lines of a line graph count down from frontOrder. These are the distances from there to their other shapes.
constexpr int markersBeforeLine = 100;
constexpr int dropLinesBeforeLine = 50;

// These lie in front of bars, but behind ticks.
constexpr int categoryDropLineOrder = 25000;
constexpr int segmentOrder = 50000;

// Returns the paint of the line that leads to an item.
Paint paintOfSegment(const Series& series, const Item& item) { return linePaint(itemLineColor(series, item), itemLineType(series, item)); }

// Joins consecutive segments of the same paint into one line, so that its dashes and its corners continue.
class LineRuns {
 public:
  LineRuns(Scene& scene, int series, int order) : scene_(scene), series_(series), order_(order) {}

  // An invisible segment leaves the point out: the next segment starts at the point before it.
  void lineTo(const Point3D& point, const Paint& paint) {
    if (points_.empty()) return points_.push_back(point);
    if (!isVisibleLine(paint.lineType)) return;

    if (paint != paint_) flush();
    paint_ = paint;
    points_.push_back(point);
  }

  // Adds the current run to the scene. The next one starts at its end.
  void flush() {
    if (points_.size() < 2) return;
    scene_.addLine(points_, paint_, hitOfLine(series_), {order_});
    points_.erase(points_.begin(), points_.end() - 1);
  }

 private:
  Scene& scene_;
  int series_;
  int order_;
  Paint paint_;
  std::vector<Point3D> points_;
};

void addItemMarker(const PlotContext& context, int number, int position, const Point3D& point, int order) {
  const Series& series = context.graph.series[number - 1];
  const int marker = itemMarker(series, *itemAt(series, position));
  if (marker == BGR_MARKER_NONE) return;

  const int size = (context.layout.size.cx + context.layout.size.cy) / 100;
  const Paint paint = linePaint(itemFill(context.graph, series, position).color);
  context.scene.addMarker(roundToPixel(point), size, marker, paint, hitOfItem(number, position), {order});
}

// Drop lines that would lie on the value axis or on the line opposite to it are left out.
void addDropLinesOfLine(const PlotContext& context, int number, int position, const Point3D& point, int order) {
  if (position == 1) return;

  const Rect& plot = context.layout.plot;
  const HitInfo hit = hitOfItem(number, position);
  const bool isLast = position == itemCountOf(context.graph.series[number - 1]);
  if (!isLast || !isVisibleLine(context.graph.axes[BGR_CATEGORY_AXIS].secondaryLine))
    addDropLine(context, BGR_CATEGORY_AXIS, point, {point.x, plot.bottom}, hit, categoryDropLineOrder);
  addDropLine(context, BGR_VALUE_AXIS, {plot.left, point.y}, point, hit, order - dropLinesBeforeLine);
}

// The lines continue across null items.
void addBridgingLines(const PlotContext& context, bool isOverlay) {
  const PlotFrame frame(context);
  const Slots centers = frame.categoryCenters();

  int order = frontOrder;
  for (int number = int(context.graph.series.size()); number >= 1; number--) {
    const Series& series = context.graph.series[number - 1];
    if (series.isOverlay != isOverlay) continue;

    LineRuns line(context.scene, number, order);
    for (int position = 1; position <= itemCountOf(series); position++) {
      const Item* item = visibleItem(series, position);
      if (!item) continue;

      const Point3D point = frame.point(centers.at(position), frame.positionOf(*item));
      line.lineTo(point, paintOfSegment(series, *item));
      addItemMarker(context, number, position, point, order - markersBeforeLine);
      if (!isOverlay) addDropLinesOfLine(context, number, position, point, order);
    }
    line.flush();
    order--;
  }
}

// Adds the segment that leads to an item, unless the item before it is not drawn.
void addSegment(const PlotContext& context, int number, int position, const Point3D& from, const Point3D& to, int order) {
  const Series& series = context.graph.series[number - 1];
  const Paint paint = paintOfSegment(series, *itemAt(series, position));
  if (visibleItem(series, position - 1) && isVisibleLine(paint.lineType) && paint.lineType != BGR_AS_SERIES)
    context.scene.addLine({from, to}, paint, hitOfLine(number), {order});
}

// Unlike other lines, those over bars are broken by null items.
void addLinesOverBars(const PlotContext& context) {
  const PlotFrame frame(context);
  const Slots centers = frame.categoryCenters();

  int order = segmentOrder;
  for (int number = int(context.graph.series.size()); number >= 1; number--) {
    const Series& series = context.graph.series[number - 1];
    if (!series.isOverlay) continue;

    Point3D previous;
    for (int position = 1; position <= itemCountOf(series); position++) {
      const Item* item = visibleItem(series, position);
      if (!item) continue;

      const Point3D point = frame.point(centers.at(position), frame.positionOf(*item));
      addSegment(context, number, position, previous, point, order);
      addItemMarker(context, number, position, point, order);
      previous = point;
    }
    order--;
  }
}

}  // namespace

void addLines(const PlotContext& context) { addBridgingLines(context, /*isOverlay=*/false); }

void addOverlayLines(const PlotContext& context) {
  if (context.graph.graphClass() == GraphClass::bar)
    addLinesOverBars(context);
  else
    addBridgingLines(context, /*isOverlay=*/true);
}

void addScatterPoints(const PlotContext& context) {
  const Rect& plot = context.layout.plot;
  const int bottom = plot.bottom - 1;

  for (int number = int(context.graph.series.size()); number >= 1; number--) {
    const Series& series = context.graph.series[number - 1];
    Point3D previous;
    for (int position = 1; position <= itemCountOf(series); position++) {
      const Item* item = visibleItem(series, position);
      if (!item) continue;

      const Point3D point(context.rulers.categories->position(item->x, plot.left, plot.right),
                          context.rulers.values.position(item->value, bottom, plot.top));
      const HitInfo hit = hitOfItem(number, position);
      addItemMarker(context, number, position, point, frontOrder);
      addSegment(context, number, position, previous, point, segmentOrder);
      addDropLine(context, BGR_CATEGORY_AXIS, point, {point.x, bottom}, hit, segmentOrder);
      addDropLine(context, BGR_VALUE_AXIS, {plot.left, point.y}, point, hit, segmentOrder);
      previous = point;
    }
  }
}

}  // namespace vn::graph
