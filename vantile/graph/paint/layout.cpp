#include "vantile/graph/paint/layout.h"

#include "vantile/graph/model/axis.h"

namespace vn::graph {

int horizontalAxisOf(const Graph& graph) { return graph.graphClass() == GraphClass::bar ? BGR_VALUE_AXIS : BGR_CATEGORY_AXIS; }
int verticalAxisOf(const Graph& graph) { return graph.graphClass() == GraphClass::bar ? BGR_CATEGORY_AXIS : BGR_VALUE_AXIS; }

bool canCutLabels(const Graph& graph, const Labels& labels, int axisCode) {
  return !hasScale(graph, axisCode) && labels.dataTypeOf(labelsTextOf(axisCode)).value_or(BGR_DATA_TEXT) == BGR_DATA_TEXT;
}

}  // namespace vn::graph
