#include "vantile/graph/plots/solids.h"

#include <algorithm>
#include <cmath>
#include <cstddef>

namespace vn::graph {
namespace {

// The rim of a slice is made of straight facets that are no longer than this many pixels, and that span no more than this angle.
constexpr double maxFacetLength = 5;
constexpr double maxFacetAngle = 3 * radiansPerDegree;

void addFaceOf(Scene& scene, Points outline, Tone tone, int orderOffset, const Body& body) {
  const int order = body.order == noOrder ? noOrder : body.order + orderOffset;
  scene.addFace(outline, {body.fill, tone}, body.hit, {.order = order, .isHidden = body.isHidden});
}

// Adds the face that leads into the depth from an edge of a front face, whose outline runs clockwise from `from` to `to`.
void addSideFace(Scene& scene, const Point3D& from, const Point3D& to, DepthRange depth, Tone tone, int orderOffset, const Body& body) {
  addFaceOf(scene, {{from.x, from.y, depth.front}, {from.x, from.y, depth.back}, {to.x, to.y, depth.back}, {to.x, to.y, depth.front}}, tone,
            orderOffset, body);
}

void addFrontFace(Scene& scene, std::vector<Point3D>& outline, DepthRange depth, const Body& body) {
  for (Point3D& point : outline) point.z = depth.front;
  addFaceOf(scene, outline, Tone::color, 0, body);
}

double rimLength(const Slice& slice) { return (slice.endAngle - slice.startAngle) * slice.radius; }

// The center is followed by the points of the rim.
std::vector<Point3D> outlineOf(const Slice& slice) {
  const double angle = slice.endAngle - slice.startAngle;
  const int facets = std::max({1, roundToPixel(rimLength(slice) / maxFacetLength), roundToPixel(angle / maxFacetAngle)});
  std::vector<Point3D> outline{slice.center};
  for (int facet = 0; facet <= facets; facet++)
    outline.push_back(pointOnCircle(slice.center, slice.radius, slice.startAngle + angle * facet / facets));
  return outline;
}

}  // namespace

void addRectangle(Scene& scene, const Rect& rect, const Body& body) {
  const auto [left, top, right, bottom] = rect;
  scene.addPolygon({{left, top}, {right, top}, {right, bottom}, {left, bottom}}, {body.fill}, body.hit, {body.order});
}

void addBlock(Scene& scene, const Rect& front, int offset, const Body& body) {
  const Rect back = front.offsetRect(offset, -offset);
  scene.addPolygon({{front.left, front.top}, {back.left, back.top}, {back.right, back.top}, {front.right, front.top}}, {body.fill},
                   body.hit, {body.order});
  scene.addPolygon({{front.right, front.top}, {back.right, back.top}, {back.right, back.bottom}, {front.right, front.bottom}},
                   {body.fill, Tone::shade}, body.hit, {body.order});
  addRectangle(scene, front, body);
}

void addBox(Scene& scene, const Rect& front, DepthRange depth, const Body& body) {
  const auto [left, top, right, bottom] = front;
  const auto [near, far] = depth;
  addFaceOf(scene, {{left, bottom, near}, {left, top, near}, {right, top, near}, {right, bottom, near}}, Tone::color, 0, body);
  addSideFace(scene, {left, top}, {right, top}, depth, Tone::color, 1, body);
  addSideFace(scene, {right, top}, {right, bottom}, depth, Tone::shade, 2, body);
  addSideFace(scene, {left, bottom}, {left, top}, depth, Tone::color, 3, body);
  addSideFace(scene, {right, bottom}, {left, bottom}, depth, Tone::background, 4, body);
  addFaceOf(scene, {{right, bottom, far}, {right, top, far}, {left, top, far}, {left, bottom, far}}, Tone::shade, 5, body);
}

void addBand(Scene& scene, std::vector<Point3D> outline, bool isBelowBaseline, DepthRange depth, const Body& body) {
  for (std::size_t index = 0; index < outline.size(); index++) {
    const Point3D& from = outline[index];
    const Point3D& to = outline[(index + 1) % outline.size()];
    if (from == to) continue;

    const bool leadsToBaseline = isBelowBaseline ? to.y < from.y : to.y > from.y;
    const Tone tone = to.x < from.x ? Tone::background : leadsToBaseline ? Tone::shade : Tone::color;
    addSideFace(scene, isBelowBaseline ? to : from, isBelowBaseline ? from : to, depth, tone, 1, body);
  }

  if (isBelowBaseline) std::ranges::reverse(outline);
  addFrontFace(scene, outline, depth, body);
}

Point3D pointOnCircle(Point center, double radius, double angle) {
  return {center.x - radius * std::cos(angle), center.y - radius * std::sin(angle)};
}

void addSlice(Scene& scene, const Slice& slice, const Body& body) {
  // The outline of a thin slice would hide its color.
  Fill fill = body.fill;
  if (rimLength(slice) < maxFacetLength / 2) fill.background = fill.color;
  scene.addPolygon(outlineOf(slice), {fill}, body.hit, {body.order});
}

void addThickSlice(Scene& scene, const Slice& slice, DepthRange depth, const Body& body) {
  std::vector<Point3D> outline = outlineOf(slice);

  // The two cut faces go behind all rims of the ring, because the neighbors of a slice hide them.
  addSideFace(scene, outline.front(), outline[1], depth, Tone::shade, 2, body);
  addSideFace(scene, outline.back(), outline.front(), depth, Tone::shade, 2, body);

  // The facets are outlined in their own color, so that the rim looks round.
  Body rim = body;
  rim.fill.background = body.fill.shade;
  for (std::size_t index = 2; index < outline.size(); index++)
    addSideFace(scene, outline[index - 1], outline[index], depth, Tone::shade, 1, rim);

  addFrontFace(scene, outline, depth, body);
}

}  // namespace vn::graph
