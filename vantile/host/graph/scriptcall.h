#pragma once
// How a script calls a graph function. Such a function is written like a host method (hostapi/scripting/methodbinding.h), but receives the
// graph instead of just a window: that of a graph control, or the one that a Vantile has built for the object named by the first argument.

#include <span>
#include <string>
#include <vector>

#include "hostapi/scripting/methodbinding.h"
#include "include/kqvne80_graph.h"
#include "platform/window/window.h"

namespace vn::graph {

struct GraphCall {
  // This is null, or the id of a graph that is gone, if there is no graph. The exported functions then fail by themselves.
  BgrGraph* graph = nullptr;
  platform::Window window{};
  VmObjectKind objectKind = VMO_GRAPH;

  // For a Vantile, the name of the graph object.
  std::string objectName{};

  // Takes the result of an exported function that changes the graph, repaints the window if it is not negative, and returns it.
  int repaintAfter(int result) const;
};

// A row of the table of graph functions.
struct GraphFunction {
  enum Forms { onlyControls, alsoVantiles };

  const char* name;
  Forms forms;

  // One word for each parameter, without the name of the graph object.
  const char* parameterNames;
  vm::HostMethod::Access access;
  std::span<const VmParameter> parameters;
  vm::HostType resultType;
  vm::HostValue (*invoke)(const GraphCall& call, std::span<vm::HostValue> arguments);

  template <class Lambda, class Invoker = vm::MethodInvoker<decltype(&Lambda::operator())>>
  consteval GraphFunction(const char* exportedName, Forms allowedForms, const char* names, Lambda,
                          vm::HostMethod::Access allowedScripts = vm::HostMethod::anyScript)
      : name(exportedName),
        forms(allowedForms),
        parameterNames(names),
        access(allowedScripts),
        parameters(Invoker::parameters),
        resultType(Invoker::resultType),
        invoke(&Invoker::invoke) {}
};

// Does what the export of a graph function has to do, and returns its VmCallStatus.
int callGraphFunction(const GraphFunction& function, VmCall* call, int argumentCount);

// Describes a function in the form that it has on a Vantile, and owns the memory that this needs.
class GraphFunctionDescription {
 public:
  GraphFunctionDescription(const GraphFunction& function, VmFunction exported);
  GraphFunctionDescription(const GraphFunctionDescription&) = delete;

  const VmMethod& method() const { return method_; }

 private:
  std::vector<VmParameter> parameters_;
  std::string parameterNames_;
  VmMethod method_{};
};

// Returns the description of the graph function with this index, from 0, or null after the last.
const VmMethod* graphFunctionAt(int index);

}  // namespace vn::graph
