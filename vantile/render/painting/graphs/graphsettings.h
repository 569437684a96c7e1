#pragma once
// Turns the properties of a graph object into the settings of a graph. A property that the definition does not give leaves the setting of
// a new graph. Expressions are evaluated for the evaluation's row.

#include "vantile/expr/evaluation.h"
#include "vantile/graph/model/graph.h"
#include "vantile/record/objects.h"
#include "vantile/record/units.h"

namespace vn {

// Returns a graph without data. The sizes of its fonts still need setGraphFontSizes().
graph::Graph graphWithSettingsOf(const VnGraph& object, Evaluation& evaluation, Size size);

// Converts the sizes of the fonts that are not automatic for a device.
void setGraphFontSizes(graph::Graph& graph, const VnGraph& object, Evaluation& evaluation, const Scale& scale);

}  // namespace vn
