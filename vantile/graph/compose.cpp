#include "vantile/graph/compose.h"

#include <algorithm>

#include "vantile/graph/model/labels.h"
#include "vantile/graph/paint/layoutbuilder.h"
#include "vantile/graph/paint/legend.h"
#include "vantile/graph/paint/titles.h"
#include "vantile/graph/plots/plot.h"
#include "vantile/graph/scene/ruler.h"

namespace vn::graph {

namespace {

Size measureAxisLabels(const Graph& graph, const Rulers& rulers, Labels& labels, int axisCode) {
  const TextStyle style(graph.texts[labelsTextOf(axisCode)]);
  Size largest;
  forEachAxisLabel(graph, rulers, axisCode, [&](const LabelSubject& subject) {
    largest = largerOf(largest, style.extent(labels.text(labelsTextOf(axisCode), subject).text));
  });
  return largest;
}

}  // namespace

Picture compose(Graph& graph, Size size, const vm::HostReference& host) {
  size = {std::clamp(size.cx, 0, maxPictureSide), std::clamp(size.cy, 0, maxPictureSide)};
  setAutomaticFontHeights(graph, size);
  const Rulers rulers = scaleAxes(graph);
  Labels labels(graph, host);

  // The layout may turn the names of the categories in this picture. The next one can have space for them.
  const int givenAngle = graph.texts[BGR_TEXT_CATEGORY_LABELS].font.escapement;

  const auto largestLabel = [&](int axisCode) { return measureAxisLabels(graph, rulers, labels, axisCode); };
  Picture picture{.fill = graph.fill, .hasBorder = graph.hasBorder != 0, .layout = layOut(graph, size, labels, largestLabel)};
  picture.scene = Scene(picture.layout.view, graph.isPie() ? Scene::DepthRule::nearestPoint : Scene::DepthRule::farthestPoint);
  outlineLegendAndAxes(picture, graph);
  addTitle(picture, graph, labels);
  addLegend(picture.scene, graph, picture.layout, labels);

  // Shapes at the same distance are drawn in the order in which they are added, so the walls come before the titles of the axes.
  const PlotContext context{graph, picture.layout, rulers, labels, picture.scene};
  if (picture.layout.hasPlot) addPlotBackground(context);
  addAxisTitles(picture, graph, labels);
  if (picture.layout.hasPlot) addPlot(context);
  picture.scene.finish();
  graph.texts[BGR_TEXT_CATEGORY_LABELS].font.escapement = givenAngle;
  return picture;
}

}  // namespace vn::graph
