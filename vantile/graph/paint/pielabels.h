#pragma once
// The places of the labels around a pie. Each reaches away from the pie, and none covers another.

#include <array>
#include <cstddef>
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

// Returns where the label of a ring stands. Those of all rings are spread over the right half of the pie.
PieSlice sliceOfRingLabel(int number, int ringCount);

// Returns the radius of the outermost ring, which leaves room for the slices that are pulled out.
double pieRadius(const Graph& graph, const Layout& layout);

// Returns the center of a slice in a ring of this radius. It differs from that of the pie if the slice is pulled out.
Point centerOfSlice(const Series& ring, const PieSlice& slice, double radius, Point pieCenter);

// A label and the slice that it names. That of a ring has position 0 and begins and ends at the same angle.
struct PieLabel {
  std::string text;
  PieSlice slice;
};

struct PlacedPieLabel {
  // The text with its line breaks. Its first line is drawn at `position`.
  std::string text;
  TextStyle style;
  Point position;

  // The point of the bounds that is nearest to the pie, where the line from the slice ends.
  Point anchor;
  Rect bounds;

  // A line to a label that does not stand beside its slice bends here.
  std::optional<Point> bend{};
};

// Up to this many labels get a place wherever there is room, and not only beside their slices.
constexpr std::size_t mostSpreadLabels = 20;

// Measures the labels in the font that the graph has now.
class PieLabelPlacer {
 public:
  // Begin with the most important labels: where they do not all have a place, the first ones are shown.
  PieLabelPlacer(const Graph& graph, const Layout& layout, std::vector<PieLabel> labels);

  // Returns the places of the labels in a layout whose area is that of the first one. An empty text has none.
  std::vector<std::optional<PlacedPieLabel>> place(const Layout& layout) const;

  bool fitBesideSlices(const Layout& layout) const;

  // Returns how many labels have a place there.
  int placedCount(const Layout& layout) const;
  int wantedCount() const;

 private:
  using Places = std::vector<std::optional<PlacedPieLabel>>;

  // On which side of its anchor a label stands.
  struct Side {
    bool isLeft;
    bool isAbove;
  };

  struct MeasuredLabel {
    std::string lines;

    // The bounds on each side of the point (0, 0).
    std::array<Rect, 4> bounds{};
  };

  static std::size_t indexOf(Side side) { return std::size_t(side.isLeft) * 2 + std::size_t(side.isAbove); }
  TextStyle styleFor(Side side) const;
  Point anchorOf(const PieLabel& label, const Layout& layout) const;
  PlacedPieLabel moveTo(std::size_t index, Side side, const Rect& bounds) const;
  bool coversLabel(const Rect& bounds, const Places& places) const;
  Places placeBesideSlices(const Layout& layout) const;
  std::optional<Places> spread(const Layout& layout) const;

  const Graph& graph_;
  const std::vector<PieLabel> labels_;
  const std::array<TextStyle, 4> styles_;
  const int lineHeight_;
  std::vector<MeasuredLabel> measured_;
};

}  // namespace vn::graph
