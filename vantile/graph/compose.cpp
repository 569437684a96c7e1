#include "vantile/graph/compose.h"

#include <algorithm>
#include <iterator>

#include "vantile/graph/model/axis.h"
#include "vantile/graph/model/labels.h"
#include "vantile/graph/paint/legend.h"
#include "vantile/graph/paint/titles.h"

namespace vn::graph {

namespace {

Size largestLabelOfAxis(const Graph& graph, Labels& labels, int axisCode) {
  const TextStyle style(graph.texts[labelsTextOf(axisCode)]);
  Size largest;
  const auto measure = [&](const LabelSubject& subject) {
    largest = largerOf(largest, style.extent(labels.text(labelsTextOf(axisCode), subject).text));
  };

  if (axisCode == BGR_SERIES_AXIS) {
    for (int series = 1; series <= std::ssize(graph.series); series++) measure({.series = series});
  } else if (axisCode == BGR_CATEGORY_AXIS && !graph.isScatter()) {
    for (int category = 1; category <= std::ssize(graph.categories); category++) measure({.item = category});
  } else {
    measure({.tick = minimumOf(graph.axes[axisCode])});
    measure({.tick = maximumOf(graph.axes[axisCode])});
  }
  return largest;
}

}  // namespace

Picture compose(Graph& graph, Size size, vm::HostContext* host) {
  size = {std::clamp(size.cx, 0, maxPictureSide), std::clamp(size.cy, 0, maxPictureSide)};
  setAutomaticFontHeights(graph, size);
  Labels labels(graph, host);

  AxisLabelExtents labelExtents;
  for (int axisCode = 0; axisCode < BGR_AXIS_COUNT; axisCode++) labelExtents[axisCode] = largestLabelOfAxis(graph, labels, axisCode);

  Picture picture{.fill = graph.fill, .hasBorder = graph.hasBorder != 0, .layout = layOut(graph, size, labels, labelExtents)};
  picture.scene = Scene(picture.layout.view, graph.isPie() ? Scene::DepthRule::nearestPoint : Scene::DepthRule::farthestPoint);
  outlineLegendAndAxes(picture, graph);
  addTitle(picture, graph, labels);
  addLegend(picture.scene, graph, picture.layout, labels);
  addAxisTitles(picture, graph, labels);
  picture.scene.finish();
  return picture;
}

}  // namespace vn::graph
