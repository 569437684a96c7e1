#pragma once
// The shapes that make up the picture of a graph. Renderers add shapes in any order, each with its paint, its place in the drawing order
// and what a click on it means. After finish(), drawing walks the shapes from back to front and a hit test from front to back. A scene does
// not refer to its graph.

#include <cstdint>
#include <deque>
#include <initializer_list>
#include <optional>
#include <span>
#include <vector>

#include "hostapi/formats/displayformat.h"
#include "vantile/graph/scene/paint.h"
#include "vantile/graph/scene/text.h"
#include "vantile/graph/scene/view.h"

namespace vn::graph {

// What a click on a shape means.
struct HitInfo {
  // These are BgrObjectTypes: what the shape stands for, and the part of the picture that it belongs to.
  int clickedType = BGR_OBJECT_GRAPH;
  int painterType = BGR_OBJECT_GRAPH;

  // Positions from 1, or 0 for none. The item can also be wholeSeries.
  int series = 0;
  int item = 0;

  bool operator==(const HitInfo&) const = default;
};

// The item of a line that runs through a series, and of the lines and walls of axes.
constexpr int wholeSeries = -1;

// Values of Placement::order.
constexpr int noOrder = -99999;
constexpr int frontOrder = -1;
constexpr int backmostOrder = 99999;

// Spatial shapes are drawn before flat ones. Within each group, shapes with a larger order are drawn first. Flat shapes of equal order are
// drawn as they were added, and those without an order last. Among spatial shapes the distance decides where the order is equal or missing.
struct Placement {
  int order = noOrder;

  // The points of a spatial shape are projected. A flat shape ignores their z.
  bool isSpatial = false;

  // A hidden shape is not drawn, but can be clicked.
  bool isHidden = false;
};

struct Label {
  vm::FormattedValue text;
  TextStyle style;

  // The label is cut to this box unless that has no width, and a click anywhere in it hits. Without a box, the text itself is hit. The box
  // of a spatial label moves with its projected corner, and only cuts.
  std::optional<Rect> box{};

  // If this outline is given, it replaces the box: the text is clipped to it and is hit within it. That of a spatial label moves with the
  // projected anchor.
  std::vector<Point> clip{};

  // This is added to the position of a spatial label after the projection.
  Point offset{};
};

// The points of a shape, given as a container or in braces.
class Points : public std::span<const Point3D> {
 public:
  using span::span;
  Points(const std::initializer_list<Point3D>& points) : span(points.begin(), points.size()) {}
};

// Returns whether the outline winds around the center of the pixel.
bool encloses(std::span<const Point> outline, Point point);

class Scene {
 public:
  // A pie breaks ties between spatial shapes by their nearest points, and other graphs by their farthest.
  enum class DepthRule { farthestPoint, nearestPoint };

  Scene() = default;
  Scene(const View3D& view, DepthRule depthRule) : view_(view), depthRule_(depthRule) {}

  // The outline is closed automatically.
  void addPolygon(Points outline, const Paint& paint, const HitInfo& hit, const Placement& placement);

  // Adds a face of a solid, which is left out if it looks away: if its projected outline runs counterclockwise on the screen.
  void addFace(Points outline, const Paint& paint, const HitInfo& hit, const Placement& placement);

  // A line of two points is hit within two pixels. A longer one is hit only inside the area that its points enclose.
  void addLine(Points points, const Paint& paint, const HitInfo& hit, const Placement& placement);

  // Adds a flat line from a point of the picture to a point in space.
  void addLeader(Point from, const Point3D& to, const Paint& paint, const HitInfo& hit, const Placement& placement);

  // Markers are always flat. One that is no visible BgrMarker can still be clicked.
  void addMarker(Point center, int size, int marker, const Paint& paint, const HitInfo& hit, const Placement& placement);

  // Returns the rectangle in which the label can be hit; as for all hits, its right and bottom edge count.
  Rect addLabel(const Point3D& anchor, Label label, const HitInfo& hit, const Placement& placement);

  // Sorts the shapes. Call this after the last shape has been added.
  void finish();

  // Draws the shapes with their (0, 0) at `origin`. Where there are very many, those that add nothing to the picture are skipped.
  void draw(Dc& dc, Point origin) const;

  std::optional<HitInfo> hitTest(Point point) const;

 private:
  class Drawer;
  enum class Kind : std::uint8_t { polygon, line, marker, label };

  // A scene can have millions of shapes and vertices, so they are small, and their containers grow without spare capacity.
  struct Vertex {
    float x;
    float y;

    Point rounded() const { return {roundToPixel(x), roundToPixel(y)}; }
  };

  struct Shape {
    Kind kind;
    bool isHidden;
    std::uint8_t clickedType;
    std::uint8_t painterType;
    int series;
    int item;
    int order;

    // An index into labels_ for a label, and otherwise into styles_.
    std::uint32_t style;
    std::uint32_t firstVertex;
    std::uint32_t vertexCount;
  };

  struct SpatialShape {
    Shape shape;
    int nearestDepth;
    int farthestDepth;
  };

  struct Style {
    Paint paint{};
    int marker = BGR_MARKER_NONE;
    int markerSize = 0;

    bool operator==(const Style&) const = default;
  };

  // The box and the clip of `label` are pixels of the picture.
  struct PlacedLabel {
    Label label;
    Point position;
    Rect bounds;
  };

  void add(Kind kind, Points points, std::uint32_t style, const HitInfo& hit, const Placement& placement);
  std::uint32_t indexOf(const Style& style);
  void sortSpatialShapes();
  Rect squareOfMarker(const Shape& shape) const;
  bool isHit(const Shape& shape, bool isSpatial, Point point) const;

  View3D view_;
  DepthRule depthRule_ = DepthRule::farthestPoint;
  std::deque<SpatialShape> spatialShapes_;
  std::deque<Shape> flatShapes_;
  std::deque<Vertex> vertices_;
  std::deque<PlacedLabel> labels_;
  std::vector<Style> styles_;
};

}  // namespace vn::graph
