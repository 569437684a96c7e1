#pragma once
// The edge of the plot on which an axis lies, and the lines, ticks and labels that stand along it. Code that uses an AxisEdge works with
// positions along the axis and across it, and so serves all four edges.

#include <vector>

#include "vantile/graph/plots/frame.h"

namespace vn::graph {

struct AxisEdge {
  bool isVertical = false;
  AxisSpan span{};

  // The coordinate of the axis, and that of the opposite edge.
  int near = 0;
  int far = 0;

  // The direction that leads away from the plot: -1 or 1.
  int outward = 1;

  // How far the labels may reach away from the plot.
  int labelBand = 0;

  Point3D point(double along, double across, double z = 0) const {
    return isVertical ? Point3D(across, along, z) : Point3D(along, across, z);
  }
};

// The series axis leads into the depth. Its edge is the vertical one at which its labels stand.
AxisEdge edgeOfAxis(const PlotContext& context, int axisCode);

// Adds a line that belongs to an axis. The order is ignored in a 3-D graph, where the distance decides.
void addAxisLine(const PlotContext& context, int axisCode, const Point3D& from, const Point3D& to, int lineType, int order = backmostOrder);

// Returns the coordinates between which a tick of a BgrTickStyle crosses a line at `across`.
AxisSpan spanOfTick(const AxisEdge& edge, int across, int style, int length);

// Returns how many labels to advance from one that is drawn to the next, if they stand `distance` pixels apart and each needs `space`.
int labelStride(double space, double distance);

// Places the labels of an axis beside it, so that each points at its position whatever the angle of the text.
class AxisLabelPlacer {
 public:
  AxisLabelPlacer(const PlotContext& context, int axisCode, const AxisEdge& edge);

  bool isSlanted() const { return style_.angle() % quarterTurn != 0; }

  // A label is cut to `space` pixels along the axis.
  void add(vm::FormattedValue text, int position, int z, int space, const HitInfo& hit) const;

 private:
  // Returns how much of a label's space lies before its position, from 0 to 1.
  double shareBeforePosition() const;
  std::vector<Point> outline(int start, int space) const;

  const PlotContext& context_;
  AxisEdge edge_;
  TextStyle style_;
  VerticalAnchor verticalAnchor_ = VerticalAnchor::top;

  // The coordinate across the axis at which the labels are anchored.
  int across_;
};

}  // namespace vn::graph
