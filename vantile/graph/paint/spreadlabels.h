#pragma once
// Places labels beside a circle where some would cover others. They are stacked on its left and on its right, and a line leads from each to
// its point of the circle.

#include <optional>
#include <span>
#include <vector>

#include "vantile/graph/model/graph.h"

namespace vn::graph {

struct LabelAtCircle {
  // Radians, from the top at half of pi clockwise to the top again.
  double angle = 0;

  // The point of the circle to which the label belongs.
  Point anchor;
  Size size;
};

// A circle, which may be seen at an angle.
struct LabelCircle {
  Point center;

  // No label reaches into this radius.
  double radius = 0;

  // No line to a label crosses this smaller radius.
  double innerRadius = 0;

  // How high the circle appears, as a part of its width.
  double flatness = 1;

  Point pointAt(double angle) const;
};

// The point at which the line to a label ends. `space` is half the height of a line of text.
Point lineEnd(const Rect& label, Point anchor, int space);

// Returns the rectangles of the labels, which lie in `area` at least `space` from each other's lines. Labels near the top and the bottom
// may change to the other side. Returns nullopt if there is no such place for all of them.
std::optional<std::vector<Rect>> spreadLabels(std::span<const LabelAtCircle> labels, const LabelCircle& circle, const Rect& area,
                                              int space);

}  // namespace vn::graph
