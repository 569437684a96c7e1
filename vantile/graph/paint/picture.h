#pragma once
// The finished picture of a graph, which can be drawn on any device and asked what lies at a point. It does not refer to its graph, so it
// stays what it was when the graph changes. compose.h makes it.

#include <array>
#include <map>
#include <optional>
#include <vector>

#include "vantile/graph/paint/layout.h"
#include "vantile/graph/scene/scene.h"

namespace vn::graph {

using Quadrangle = std::array<Point, 4>;

Quadrangle cornersOf(const Rect& rect);

struct Picture {
  // The background, and the color of the border.
  Fill fill{};
  bool hasBorder = false;
  Layout layout{};
  Scene scene{};

  // The outlines of the titles, the legend and the bands of axis labels, by BgrObjectType.
  std::map<int, Quadrangle> outlines{};

  // The BgrObjectTypes of the axes whose bands are hit where no shape lies, in the order in which they are tested.
  std::vector<int> clickableAxes{};

  void draw(Dc& dc, Point origin) const;
  std::optional<HitInfo> hitTest(Point point) const;
};

// The BgrObjectType of an axis with its labels, and that of its title.
constexpr int objectTypeOfAxis(int axisCode) { return BGR_OBJECT_SERIES_AXIS + axisCode; }
constexpr int objectTypeOfAxisTitle(int axisCode) { return BGR_OBJECT_SERIES_TITLE + axisCode; }

// Stores the outlines of the legend and of the bands of axis labels.
void outlineLegendAndAxes(Picture& picture, const Graph& graph);

}  // namespace vn::graph
