#include "vantile/graph/scene/markers.h"

#include <array>
#include <cmath>
#include <cstddef>
#include <iterator>
#include <numbers>
#include <span>
#include <vector>

#include "include/kqvne80_graph.h"
#include "platform/draw/dc.h"

namespace vn::graph {

namespace {

using platform::PathKind;
using platform::PathPoint;

// The figures lie in the square from (-1, -1) to (1, 1).
constexpr PathPoint boxFigure[] = {{-1, -1}, {1, -1}, {1, 1}, {-1, 1}};
constexpr PathPoint upArrowFigure[] = {{0, -1}, {1, 1}, {-1, 1}};
constexpr PathPoint downArrowFigure[] = {{-1, -1}, {1, -1}, {0, 1}};
constexpr PathPoint diamondFigure[] = {{0, -1}, {1, 0}, {0, 1}, {-1, 0}};
constexpr PathPoint xFigure[] = {{-1, -1}, {1, 1}, {1, -1}, {-1, 1}};
constexpr PathPoint plusFigure[] = {{0, -1}, {0, 1}, {-1, 0}, {1, 0}};
constexpr PathPoint starFigure[] = {{0, -1}, {0, 1}, {-1, 0}, {1, 0}, {-0.7, -0.7}, {0.7, 0.7}, {0.7, -0.7}, {-0.7, 0.7}};

const auto circleFigure = [] {
  std::array<PathPoint, 36> points;
  for (std::size_t i = 0; i < points.size(); i++) {
    const double angle = 2 * std::numbers::pi * double(i) / points.size();
    points[i] = {std::cos(angle), std::sin(angle)};
  }
  return points;
}();

struct MarkerFigure {
  // The points of `strokes` are the ends of separate lines.
  enum { hollow, solid, strokes } style;
  std::span<const PathPoint> points;
};

// Indexed by BgrMarker, from BGR_MARKER_HOLLOW_BOX on.
const MarkerFigure markerFigures[] = {
    {MarkerFigure::hollow, boxFigure},     {MarkerFigure::strokes, xFigure},        {MarkerFigure::strokes, starFigure},
    {MarkerFigure::hollow, upArrowFigure}, {MarkerFigure::hollow, downArrowFigure}, {MarkerFigure::hollow, circleFigure},
    {MarkerFigure::hollow, diamondFigure}, {MarkerFigure::solid, boxFigure},        {MarkerFigure::solid, downArrowFigure},
    {MarkerFigure::solid, upArrowFigure},  {MarkerFigure::solid, diamondFigure},    {MarkerFigure::solid, circleFigure},
    {MarkerFigure::strokes, plusFigure},
};

}  // namespace

bool isVisibleMarker(int marker) { return marker >= BGR_MARKER_HOLLOW_BOX && marker <= BGR_MARKER_PLUS; }

void drawMarker(Dc& dc, int marker, const Rect& square, Color color) {
  if (square.isRectEmpty()) return;

  // A whole radius puts the center and the edges on pixels, where lines are sharp.
  const int radius = (square.width() - 1) / 2;
  const Point center{square.left + square.width() / 2, square.top + square.height() / 2};
  const MarkerFigure& figure = markerFigures[marker - BGR_MARKER_HOLLOW_BOX];
  std::vector<PathPoint> points;
  for (const auto [x, y] : figure.points) points.push_back({center.x + x * radius, center.y + y * radius});

  dc.selectObject(Pen{.color = color});
  dc.selectObject(figure.style == MarkerFigure::solid ? Brush(color) : platform::nullBrush);
  if (figure.style != MarkerFigure::strokes) return dc.drawPath(points, PathKind::closed);
  for (std::size_t i = 0; i < points.size(); i += 2) dc.drawPath(std::span(points).subspan(i, 2), PathKind::open);
}

platform::Bitmap makeMarkerStamp(int marker, int size, Color color) {
  platform::Bitmap stamp(size + 2 * markerStampMargin, size + 2 * markerStampMargin);
  stamp.setTransparentColor(platform::whiteColor);
  Dc dc(stamp);
  drawMarker(dc, marker, Rect{0, 0, size, size}.offsetRect(markerStampMargin, markerStampMargin), color);
  return stamp;
}

}  // namespace vn::graph
