#pragma once
// Points in space, and the perspective in which a 3-D graph shows them. The front of the graph's box lies in the plane of the picture,
// where x and y are the pixels that a flat graph would use, and z leads away from the viewer.

#include <algorithm>
#include <cmath>
#include <concepts>

#include "vantile/graph/model/graph.h"

namespace vn::graph {

template <typename T>
concept Coordinate = std::integral<T> || std::floating_point<T>;

// Whole coordinates are the centers of pixels.
struct Point3D {
  Point3D() = default;
  Point3D(Point point) : x(point.x), y(point.y) {}

  // Integers and fractions can be mixed freely.
  template <Coordinate X, Coordinate Y, Coordinate Z = double>
  Point3D(X across, Y down, Z back = 0) : x(double(across)), y(double(down)), z(double(back)) {}

  bool operator==(const Point3D&) const = default;

  double x = 0;
  double y = 0;
  double z = 0;
};

// Coordinates are limited to this distance from the origin, so that sums of them cannot overflow.
constexpr int coordinateLimit = 8'000'000;

// Limits a coordinate and truncates it towards zero. Not-a-number gives 0.
inline int truncateToPixel(double coordinate) {
  return std::isnan(coordinate) ? 0 : int(std::clamp<double>(coordinate, -coordinateLimit, coordinateLimit));
}

// These add a half before they truncate.
inline int roundToPixel(double coordinate) { return truncateToPixel(coordinate + 0.5); }
inline Point roundToPixel(const Point3D& point) { return {roundToPixel(point.x), roundToPixel(point.y)}; }

constexpr double radiansPerDegree = 3.141592 / 180;

class View3D {
 public:
  View3D() = default;

  // Takes the angles and the perspective from the graph. The box turns about the point behind `center` at half its depth, and shrinks until
  // it roughly fits into `area`.
  View3D(const Graph& graph, Size area, int depth, Point center);

  // Returns where the point appears, without rounding. The result's z grows with the distance from the viewer.
  Point3D project(const Point3D& point) const;

  // The factor by which the box is shrunk.
  double scale() const { return scale_; }

  // Moves the projected box within the picture. It is still seen from the same side.
  void moveBy(Point shift) { offset_ = {offset_.x + shift.x, offset_.y + shift.y}; }

 private:
  struct Angle {
    double cosine = 1;
    double sine = 0;
  };

  Point3D pivot_;
  Point offset_{};
  Angle tilt_;
  Angle turn_;
  double scale_ = 1;

  // How much smaller things appear for each pixel of distance.
  double foreshortening_ = 0;
};

}  // namespace vn::graph
