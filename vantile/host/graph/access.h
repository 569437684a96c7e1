#pragma once
// The common start of the exported graph functions. Each helper finds a graph or a part of one, calls `function` with it, and returns
// the function's result. If there is no such thing, it returns BGR_FAILED, or zero for a result that is no int.

#include <memory>
#include <type_traits>
#include <utility>

#include "include/kqvne80_graph.h"
#include "vantile/graph/live.h"
#include "vantile/graph/model/data.h"

namespace vn::graph {

inline std::shared_ptr<LiveGraph> findGraph(const BgrGraph* handle) { return LiveGraph::find(reinterpret_cast<Param>(handle)); }
inline BgrGraph* handleOf(const LiveGraph& live) { return reinterpret_cast<BgrGraph*>(live.id()); }

constexpr bool isAxisCode(int axis) { return axis >= 0 && axis < BGR_AXIS_COUNT; }

template <class Result>
inline const Result missingResult = Result{};

template <>
inline constexpr int missingResult<int> = BGR_FAILED;

template <class Function, class Result = std::invoke_result_t<Function, LiveGraph&>>
Result withLiveGraph(const BgrGraph* handle, Function function) {
  const std::shared_ptr<LiveGraph> live = findGraph(handle);
  return live ? function(*live) : missingResult<Result>;
}

template <class Function>
auto readGraph(const BgrGraph* handle, Function function) {
  return withLiveGraph(handle, [&](LiveGraph& live) { return function(live.graph()); });
}

// The helpers for changes make the graph's picture out of date.
template <class Function>
int changeGraph(const BgrGraph* handle, Function function) {
  return withLiveGraph(handle, [&](LiveGraph& live) -> int { return function(live.change()); });
}

template <class Function, class Result = std::invoke_result_t<Function, const Axis&>>
Result readAxis(const BgrGraph* handle, int axis, Function function) {
  return readGraph(handle, [&](const Graph& graph) { return isAxisCode(axis) ? function(graph.axes[axis]) : missingResult<Result>; });
}

template <class Function>
int changeAxis(const BgrGraph* handle, int axis, Function function) {
  return isAxisCode(axis) ? changeGraph(handle, [&](Graph& graph) { return function(graph.axes[axis]); }) : BGR_FAILED;
}

// These call `function` with the graph and the series.
template <class Function, class Result = std::invoke_result_t<Function, const Graph&, const Series&>>
Result readSeries(const BgrGraph* handle, int position, Function function, Result withoutSeries = missingResult<Result>) {
  return readGraph(handle, [&](const Graph& graph) {
    const Series* series = seriesAt(graph, position);
    return series ? function(graph, *series) : withoutSeries;
  });
}

template <class Function>
int changeSeries(const BgrGraph* handle, int position, Function function) {
  return changeGraph(handle, [&](Graph& graph) -> int {
    Series* series = seriesAt(graph, position);
    return series ? int(function(graph, *series)) : int{BGR_FAILED};
  });
}

// Assigns a setting, and returns BGR_DONE.
template <class T, class From>
int assign(T& setting, From&& value) {
  setting = std::forward<From>(value);
  return BGR_DONE;
}

// Stores the result of a getter where the caller wants it. Returns BGR_DONE, or fails if that pointer is null.
template <class T>
int deliver(T* place, const std::type_identity_t<T>& value) {
  return place ? assign(*place, value) : int{BGR_FAILED};
}

inline int setPattern(Fill& fill, int pattern) { return std::exchange(fill.pattern, pattern) == pattern ? BGR_UNCHANGED : BGR_DONE; }

}  // namespace vn::graph
