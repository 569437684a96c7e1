#pragma once
// Support for tests of graphs that go through the exported functions.

#include <memory>
#include <sstream>
#include <string>

#include "include/kqvne80.h"
#include "platform/support/cstring.h"
#include "vantile/window/testing/testtable.h"

namespace vn {

using OwnedGraph = std::unique_ptr<BgrGraph, decltype(&BGR_DestroyGraph)>;

inline OwnedGraph makeGraph(VnWindow window = 0) { return {BGR_CreateGraph(nullptr, 0, window, 300, 200), BGR_DestroyGraph}; }

inline int importText(BgrGraph* graph, const std::string& text) {
  const BgrImport request{text.c_str(), VNIMPORT_STRING, 1, 0, 0};
  return BGR_Import(graph, &request);
}

inline BgrGraph* graphNamed(VnWindow window, const char* name = "gr") {
  return reinterpret_cast<BgrGraph*>(vnSendMessage(window, VNM_GRAPH, 0, reinterpret_cast<VnParam>(name)));
}

// Returns the data of a graph, such as "North: Jan=7.5 Feb=null; South: Jan=4". In a scatter graph the x values stand for the categories.
inline std::string graphDataText(BgrGraph* graph) {
  if (!graph) return "no graph";

  std::ostringstream text;
  for (int series = 1; series <= BGR_GetSeriesCount(graph); series++) {
    text << (series > 1 ? "; " : "") << BGR_GetSeriesName(graph, series) << ":";
    for (int item = 1; item <= BGR_GetItemCount(graph, series); item++) {
      if (BGR_GetGraphType(graph) == BGR_SCATTER)
        text << " " << BGR_GetItemNumber(graph, series, item, BGR_X);
      else
        text << " " << platform::textOrEmpty(BGR_GetCategoryLabel(graph, item));

      if (BGR_ItemIsNull(graph, series, item))
        text << "=null";
      else
        text << "=" << BGR_GetItemNumber(graph, series, item, BGR_Y);
    }
  }
  return text.str();
}

// Five sales with a graph "gr" of 300 x 200 pixels at (200, 0). `properties` come last, so they can override its band and position.
inline TestTable salesWithGraph(const std::string& properties) {
  return {.columns = {{"region", "char(20)"}, {"period"}, {"amount", "number"}},
          .data = "'North', 1, 10, 'South', 1, 4, 'North', 2, null, 'North', 1, 5, 'South', 3, 6",
          .statements = "graph(band=foreground name=gr x='200' y='0' width='300' height='200' " + properties + ") "};
}

constexpr const char* averagesByRegion = "series='region' category='period' values='avg(amount for graph)' ";

}  // namespace vn
