#pragma once
// The faces of the bodies that graphs are made of: blocks, boxes, the bands of 3-D areas, and slices of pies. A body in space uses several
// drawing orders, from the one that it is given upwards.

#include <vector>

#include "vantile/graph/scene/scene.h"

namespace vn::graph {

// What all faces of a body have in common.
struct Body {
  Fill fill{};
  HitInfo hit{};
  int order = noOrder;
  bool isHidden = false;
};

// The z of the front and of the back of a body in a 3-D graph.
struct DepthRange {
  int front = 0;
  int back = 0;
};

void addRectangle(Scene& scene, const Rect& rect, const Body& body);

// Adds a rectangle with two flat shapes that make it look like a block, whose back lies `offset` pixels higher and further right.
void addBlock(Scene& scene, const Rect& front, int offset, const Body& body);

// A box takes this many orders.
constexpr int boxFaceCount = 6;
void addBox(Scene& scene, const Rect& front, DepthRange depth, const Body& body);

// Adds the band of an area. Its outline begins on the baseline, follows the values from left to right, and ends on the baseline.
void addBand(Scene& scene, std::vector<Point3D> outline, bool isBelowBaseline, DepthRange depth, const Body& body);

// Angles are radians. 0 points to the left, and they grow clockwise.
struct Slice {
  Point center{};
  double radius = 0;
  double startAngle = 0;
  double endAngle = 0;
};

Point3D pointOnCircle(Point center, double radius, double angle);

void addSlice(Scene& scene, const Slice& slice, const Body& body);
void addThickSlice(Scene& scene, const Slice& slice, DepthRange depth, const Body& body);

}  // namespace vn::graph
