#include "vantile/graph/scene/view.h"

#include <algorithm>
#include <cmath>

namespace vn::graph {

namespace {

constexpr double largestScale = 0.8;
constexpr double perspectiveUnit = 0.04;

// Returns the scale at which one side of the box still fits after it has been turned by an angle.
double scaleThatFits(double side, double depth, double cosine, double sine) {
  constexpr double toleratedExcess = 1.3;
  const double turnedSide = std::abs(cosine * side) + std::abs(sine * 2 * depth);
  return turnedSide <= side || side <= 0 ? 1 : toleratedExcess * side / turnedSide;
}

}  // namespace

View3D::View3D(const Graph& graph, Size area, int depth, Point center)
    : pivot_(center.x, center.y, depth / 2.0),
      tilt_{std::cos(-graph.elevation * radiansPerDegree), std::sin(-graph.elevation * radiansPerDegree)},
      turn_{std::cos(graph.rotation * radiansPerDegree), std::sin(graph.rotation * radiansPerDegree)},
      scale_(largestScale) {
  if (!graph.isPie()) {
    scale_ = std::min(
        {scale_, scaleThatFits(area.cy, depth, tilt_.cosine, tilt_.sine), scaleThatFits(area.cx, depth, turn_.cosine, turn_.sine)});
  }
  if (depth > 0) foreshortening_ = (graph.perspective == 0 ? 1 : graph.perspective * perspectiveUnit) / depth;
}

Point3D View3D::project(const Point3D& point) const {
  const double right = (point.x - pivot_.x) * scale_;
  const double up = (pivot_.y - point.y) * scale_;
  const double back = (point.z - pivot_.z) * scale_;

  const double tiltedUp = up * tilt_.cosine - back * tilt_.sine;
  const double tiltedBack = up * tilt_.sine + back * tilt_.cosine;
  const double turnedRight = right * turn_.cosine - tiltedBack * turn_.sine;
  const double turnedBack = right * turn_.sine + tiltedBack * turn_.cosine;

  const double shrinkage = std::max(1.0, 1 + foreshortening_ * (turnedBack + pivot_.z));
  return {pivot_.x + offset_.x + turnedRight / shrinkage, pivot_.y + offset_.y - tiltedUp / shrinkage, turnedBack};
}

}  // namespace vn::graph
