#pragma once
// The places of the labels around a pie. Each reaches away from the pie, and none covers another.

#include <optional>
#include <string>
#include <vector>

#include "vantile/graph/model/graph.h"
#include "vantile/graph/paint/layout.h"
#include "vantile/graph/scene/text.h"
#include "vantile/graph/scene/view.h"

namespace vn::graph {

// An item of a ring, between two angles in radians. The first slice begins at the top.
struct PieSlice {
  int position = 0;
  double startAngle = 0;
  double endAngle = 0;

  double angle() const { return endAngle - startAngle; }
  double middle() const { return (startAngle + endAngle) / 2; }
};

std::vector<PieSlice> slicesOf(const Series& ring);

// Returns the radius of the outermost ring, which leaves room for the slices that are pulled out.
double pieRadius(const Graph& graph, const Layout& layout);

// Returns the center of a slice in a ring of this radius. It differs from that of the pie if the slice is pulled out.
Point centerOfSlice(const Series& ring, const PieSlice& slice, double radius, Point pieCenter);

// The labels of rings and of flat slices stand on a circle around the pie, and those of thick slices on their rims. `radius` is that of the
// pie.
Point ringLabelAnchor(const Graph& graph, const Layout& layout, double angle);
Point sliceLabelAnchor(const Graph& graph, const Layout& layout, const PieSlice& slice, double radius);

struct PlacedPieLabel {
  // The text with its line breaks. Its first line is drawn at `position`.
  std::string text;
  TextStyle style;
  Point position;

  // The corner of the bounds that is nearest to the pie.
  Point anchor;
  Rect bounds;

  // The names of rings are cut to their bounds.
  bool isCut;
};

class PieLabelPlacer {
 public:
  PieLabelPlacer(const Graph& graph, const Layout& layout) : graph_(graph), layout_(layout) {}

  // Returns nullopt for an empty text and for a label that would cover an earlier one, so place the most important labels first.
  std::optional<PlacedPieLabel> place(const std::string& text, Point anchor);

 private:
  TextStyle styleOfLabelAt(Point anchor, bool isAbove) const;
  Point moveIntoArea(Point anchor, const Rect& label) const;
  bool coversLabel(const Rect& bounds, int lineHeight) const;

  const Graph& graph_;
  const Layout& layout_;
  std::vector<Rect> placed_;
};

}  // namespace vn::graph
