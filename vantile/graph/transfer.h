#pragma once
// Moves the data of a graph in and out as a table of three columns: series, category and value.

#include <string_view>

#include "hostapi/tablewriter.h"
#include "include/kqvne80_graph.h"
#include "vantile/graph/model/graph.h"

namespace vn::graph {

// The result is that of BGR_Import.
int importData(Graph& graph, const BgrImport& request);

// Writes a row for each item that has a value. Returns false, and leaves an existing file as it was, if that fails.
bool saveData(const Graph& graph, std::string_view file, vm::SaveType type, vm::Headings headings);

}  // namespace vn::graph
