// Bars and columns: side by side, stacked, and as the boxes of a 3-D graph.
#include <algorithm>
#include <cmath>
#include <iterator>
#include <tuple>
#include <vector>

#include "vantile/graph/paint/spacing.h"
#include "vantile/graph/plots/frame.h"
#include "vantile/graph/plots/renderers.h"
#include "vantile/graph/plots/solids.h"

namespace vn::graph {
namespace {

Body bodyOfItem(const Graph& graph, int series, int item, int order) {
  return {itemFill(graph, graph.series[series - 1], item), hitOfItem(series, item), order};
}

// Turns the places of bars into rectangles.
class BarGeometry {
 public:
  explicit BarGeometry(const PlotContext& context) : frame_(context) {
    const AxisSpan& span = frame_.categories();
    thickness_ = int(barThickness(context.graph, span.length()));
    groups_ = {span.from + span.direction() * categoryGap(context.graph, span.length()),
               span.direction() * categoryStep(context.graph, span.length())};
  }

  const PlotFrame& frame() const { return frame_; }
  int thickness() const { return thickness_; }

  // The positions at which the bars of each category begin.
  const Slots& groups() const { return groups_; }

  // Returns the rectangle of a bar that begins at `start` on the category axis and reaches from one value position to another. It is never
  // too thin to be seen.
  Rect rectangle(int start, int from, int to) const {
    const int end = start + frame_.categories().direction() * std::max(thickness_, 1);
    return frame_.isSideways() ? Rect::spanning({from, start}, {to, end}) : Rect::spanning({start, from}, {end, to});
  }

 private:
  PlotFrame frame_;
  int thickness_ = 0;
  Slots groups_;
};

// Adds the bars of a flat graph. They all have the same order, so later ones cover earlier ones.
class FlatBars {
 public:
  FlatBars(const PlotContext& context, const BarGeometry& geometry) : context_(context), geometry_(geometry) {}

  void add(const Rect& front, int series, int item) {
    if (context_.graph.isSolid)
      blocks_.push_back({front, series, item});
    else
      addRectangle(context_.scene, front, bodyOfItem(context_.graph, series, item, dataOrder));
  }

  // A solid bar shows its top and its right side, so it must be drawn before the bars that stand above it and to its right.
  void finish() {
    const bool isSideways = geometry_.frame().isSideways();
    std::ranges::stable_sort(blocks_, {}, [&](const Block& block) {
      const int across = block.front.left + block.front.right;
      const int upwards = -(block.front.top + block.front.bottom);
      return isSideways ? std::tuple(upwards, across) : std::tuple(across, upwards);
    });

    const int offset = solidOffsetOfThickness(geometry_.thickness());
    for (const auto& [front, series, item] : blocks_)
      addBlock(context_.scene, front, offset, bodyOfItem(context_.graph, series, item, dataOrder));
  }

 private:
  struct Block {
    Rect front;
    int series;
    int item;
  };

  const PlotContext& context_;
  const BarGeometry& geometry_;
  std::vector<Block> blocks_;
};

// The positive or the negative values of a category.
struct Stack {
  int end = 0;
  double sum = 0;
};

}  // namespace

void addBars(const PlotContext& context) {
  const Graph& graph = context.graph;
  const BarGeometry bars(context);
  const PlotFrame& frame = bars.frame();
  const double overlap = graph.isSolid ? 0 : graph.overlapPercent / 100.0;
  const double stepInGroup = frame.categories().direction() * std::ceil((1 - overlap) * bars.thickness());
  const int overlayCount = leadingOverlayCount(graph);
  const int baseline = frame.baseline();

  // Bars that overlap show the first series in front.
  FlatBars flatBars(context, bars);
  for (int number = int(graph.series.size()); number >= 1; number--) {
    const Series& series = graph.series[number - 1];
    if (series.isOverlay) continue;

    const Slots starts{bars.groups().first + (number - overlayCount - 1) * stepInGroup, bars.groups().step};
    for (int position = 1; position <= itemCountOf(series); position++) {
      const Item* item = frame.itemWithBar(series, position);
      if (item) flatBars.add(bars.rectangle(starts.at(position), baseline, frame.positionOf(*item)), number, position);
    }
  }
  flatBars.finish();
}

void addStackedBars(const PlotContext& context) {
  const Graph& graph = context.graph;
  const BarGeometry bars(context);
  const AxisSpan& values = bars.frame().values();
  const bool isLinear = graph.axes[BGR_VALUE_AXIS].scaleType == BGR_SCALE_LINEAR;
  const int categoryCount = maxItemCount(graph);

  // On a logarithmic scale, parts that grew from 1 would cover each other where their sum is smaller.
  const int foot = isLinear ? bars.frame().baseline() : values.from;

  FlatBars flatBars(context, bars);
  for (int position = 1; position <= categoryCount; position++) {
    const int start = truncateToPixel(bars.groups().exact(position));
    Stack positive{foot};
    Stack negative{foot};
    for (int number = 1; number <= std::ssize(graph.series); number++) {
      const Series& series = graph.series[number - 1];
      const double value = weightAt(series, position);
      if (series.isOverlay || value == 0 || (value < 0 && !isLinear)) continue;

      Stack& stack = value < 0 ? negative : positive;
      stack.sum += value;
      const int end = truncateToPixel(context.rulers.values.exactPosition(stack.sum, values.from, values.to));
      flatBars.add(bars.rectangle(start, stack.end, end), number, position);
      stack.end = end;
    }
  }
  flatBars.finish();
}

void addBars3D(const PlotContext& context) {
  const Graph& graph = context.graph;
  const BarGeometry bars(context);
  const PlotFrame& frame = bars.frame();
  const DepthSlots depths = depthSlotsOf(context);
  const int baseline = frame.baseline();

  int order = dataOrder;
  int seriesBehind = 0;
  for (int number = int(graph.series.size()); number >= 1; number--) {
    const Series& series = graph.series[number - 1];
    if (series.isOverlay) continue;

    const int front = depths.front(seriesBehind++);
    for (int visited = 0; visited < itemCountOf(series); visited++) {
      const int position = frame.isLastCategoryFarthest() ? itemCountOf(series) - visited : visited + 1;
      const Item* item = frame.itemWithBar(series, position);
      if (!item) continue;
      addBox(context.scene, bars.rectangle(bars.groups().at(position), baseline, frame.positionOf(*item)),
             {front, front + depths.thickness}, bodyOfItem(graph, number, position, order));
      order -= boxFaceCount;
    }
  }
}

}  // namespace vn::graph
