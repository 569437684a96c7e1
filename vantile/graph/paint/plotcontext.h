#pragma once
// What the renderers and the painters of axes work with while a picture is composed. They only add shapes to the scene.

#include "vantile/graph/model/graph.h"
#include "vantile/graph/model/labels.h"
#include "vantile/graph/paint/layout.h"
#include "vantile/graph/scene/ruler.h"
#include "vantile/graph/scene/scene.h"

namespace vn::graph {

struct PlotContext {
  const Graph& graph;
  const Layout& layout;
  const Rulers& rulers;
  Labels& labels;
  Scene& scene;
};

}  // namespace vn::graph
