#include "vantile/host/graph/scriptcall.h"

#include <optional>
#include <utility>

#include "include/kqvne80.h"
#include "platform/window/messages.h"
#include "vantile/render/painting/graphs/graphcache.h"
#include "vantile/window/entervantile.h"

namespace vn::graph {

namespace {

constexpr std::string_view graphFunctionPrefix = "fngr";

// Takes the name of a graph object from the front of `arguments` if the call needs one. Returns nullopt if that name is unusable.
std::optional<GraphCall> prepareGraphCall(const GraphFunction& function, const vm::HostObject& object,
                                          std::span<vm::HostValue>& arguments) {
  GraphCall call{.window = Window(object.window), .objectKind = object.kind};
  if (object.kind == VMO_GRAPH || object.kind == VMO_GRAPHDATA) call.graph = static_cast<BgrGraph*>(object.held);
  if (object.kind != VMO_VANTILE || function.forms == GraphFunction::onlyControls) return call;

  std::optional<std::string> name = vm::Parameter<std::string>::read(arguments);
  if (!name || !object.window) return std::nullopt;
  arguments = arguments.subspan(1);
  call.objectName = std::move(*name);
  if (instanceOf(call.window))
    call.graph = reinterpret_cast<BgrGraph*>(call.window.sendMessage(VNM_GRAPH, 0, platform::param(call.objectName.c_str())));
  return call;
}

}  // namespace

int GraphCall::repaintAfter(int result) const {
  // A new graph is about to be drawn anyway. Invalidating it would build it again if the object appears several times, and so on forever.
  const VnInstance* const vantile = instanceOf(window);
  if (result < 0 || !window.isWindow() || (vantile && isAnnouncingGraph(*vantile))) return result;

  window.invalidateRect();
  window.updateWindow();
  return result;
}

int callGraphFunction(const GraphFunction& function, VmCall* call, int argumentCount) {
  if (!call) return VM_CALL_FAILED;

  vm::CallFrame& frame = vm::frameOf(call);
  if (!vm::beginCall(frame, function.resultType, function.access, function.name + graphFunctionPrefix.size())) return VM_CALL_FAILED;

  std::span<vm::HostValue> arguments = vm::argumentsOf(frame, argumentCount);
  const std::optional<GraphCall> graphCall = frame.object ? prepareGraphCall(function, *frame.object, arguments) : std::nullopt;
  if (!graphCall) return VM_CALL_DONE;

  const bool windowExisted = graphCall->window.isWindow();
  vm::HostValue result = function.invoke(*graphCall, arguments);
  if (windowExisted && !graphCall->window.isWindow()) return VM_CALL_FAILED;

  frame.result.value = std::move(result.value);
  return VM_CALL_DONE;
}

GraphFunctionDescription::GraphFunctionDescription(const GraphFunction& function, VmFunction exported)
    : parameters_(function.parameters.begin(), function.parameters.end()), parameterNames_(function.parameterNames) {
  if (function.forms == GraphFunction::alsoVantiles) {
    parameterNames_.insert(0, parameters_.empty() ? "graph" : "graph ");
    parameters_.insert(parameters_.begin(), vm::Parameter<std::string>::description);
  }
  method_ = {function.name, exported, int(parameters_.size()), parameters_.data(), parameterNames_.c_str()};
}

}  // namespace vn::graph
