#pragma once
// Converts between a graph and the records in which C programs read and write many of its settings at once. The texts in a returned
// record point into the graph.

#include <span>
#include <string_view>

#include "include/kqvne80_graph.h"
#include "vantile/graph/model/graph.h"

namespace vn::graph {

// Copies as many whole characters as fit, and a zero. The buffer must not be empty.
void copyToBuffer(std::string_view text, std::span<char> buffer);

BgrDisplayAttributes displayAttributesOf(const TextFormat& text);

// An expression that has become empty needs fillEmptyExpressions() afterwards.
void applyDisplayAttributes(TextFormat& text, const BgrDisplayAttributes& attributes);

BgrAxisValues axisValuesOf(const Graph& graph, int axisCode);
void applyAxisValues(Graph& graph, int axisCode, const BgrAxisValues& values);

Graph graphFromDefinition(const BgrGraphDefinition& definition);

}  // namespace vn::graph
