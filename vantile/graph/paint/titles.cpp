#include "vantile/graph/paint/titles.h"

#include <optional>
#include <utility>

namespace vn::graph {

namespace {

struct PlacedTitle {
  Label label;
  Point position;
};

PlacedTitle placeTitleIn(const Rect& box, const Graph& graph, Labels& labels, int textObject) {
  const TextStyle style(graph.texts[textObject]);
  Label label{labels.text(textObject), style.placedBy(style.alignment(), VerticalAnchor::top), box};
  const Point position = style.anchorIn(box, label.text.text);
  return {std::move(label), position};
}

// In a 3-D graph a title stays at its distance from a point on the box, which moves with the projection.
struct AxisTitleSite {
  int axisCode;
  Rect box;

  // A missing coordinate is that of the title itself.
  std::optional<int> x{};
  std::optional<int> y{};
  int z = 0;
};

void addAxisTitle(Picture& picture, const Graph& graph, Labels& labels, const AxisTitleSite& site) {
  const int type = objectTypeOfAxisTitle(site.axisCode);
  if (!graph.is3D) picture.outlines[type] = cornersOf(site.box);

  const bool isShown = picture.layout.hasPlot && !graph.isPie() && (graph.is3D || site.axisCode != BGR_SERIES_AXIS);
  if (!isShown) return;

  auto [label, position] = placeTitleIn(site.box, graph, labels, titleTextOf(site.axisCode));
  if (!graph.is3D) {
    picture.scene.addLabel(position, std::move(label), {type, type}, {frontOrder});
  } else if (!label.text.text.empty()) {
    const Point anchor{site.x.value_or(position.x), site.y.value_or(position.y)};
    label.offset = {position.x - anchor.x, position.y - anchor.y};
    const Rect bounds = picture.scene.addLabel({anchor.x, anchor.y, site.z}, std::move(label), {type, type}, {.isSpatial = true});
    picture.outlines[type] = cornersOf(bounds);
  }
}

}  // namespace

void addTitle(Picture& picture, const Graph& graph, Labels& labels) {
  auto [label, position] = placeTitleIn(picture.layout.title, graph, labels, BGR_TEXT_TITLE);
  picture.scene.addLabel(position, std::move(label), {BGR_OBJECT_TITLE, BGR_OBJECT_TITLE}, {frontOrder});
  picture.outlines[BGR_OBJECT_TITLE] = cornersOf(picture.layout.title);
}

void addAxisTitles(Picture& picture, const Graph& graph, Labels& labels) {
  const Layout& layout = picture.layout;
  const AxisTitleSite sites[] = {
      {.axisCode = horizontalAxisOf(graph),
       .box = layout.horizontalTitle,
       .y = layout.isRaised ? layout.horizontalLabels.bottom : layout.horizontalLabels.top},
      {.axisCode = verticalAxisOf(graph),
       .box = layout.verticalTitle,
       .x = layout.isTurned ? layout.verticalLabels.left : layout.verticalLabels.right},
      {.axisCode = BGR_SERIES_AXIS,
       .box = layout.seriesTitle,
       .x = layout.isTurned ? layout.seriesLabels.right + 2 * layout.labelGap() : layout.seriesLabels.left,
       .z = layout.depth},
  };
  for (const AxisTitleSite& site : sites) addAxisTitle(picture, graph, labels, site);
}

}  // namespace vn::graph
