#include "hostapi/scripting/methodbinding.h"

#include <string>

#include "platform/window/window.h"

namespace vm {

int callMethod(const HostMethod& method, std::string_view prefix, VmCall* call, int argumentCount) {
  if (!call) return VM_CALL_FAILED;

  // A host may use a frame for several calls.
  CallFrame& frame = frameOf(call);
  frame.error.code = 0;
  if (!frame.result.isNull()) frame.result = {};
  frame.result.type = method.resultType;

  if (method.access == HostMethod::unrestrictedOnly && frame.host && frame.host->restricted) {
    frame.error = {VM_ERROR_RESTRICTED, std::string(method.name + prefix.size())};
    return VM_CALL_FAILED;
  }
  if (!frame.object || !frame.object->window) return VM_CALL_DONE;

  const platform::Window window(frame.object->window);
  const bool existed = window.isWindow();
  const std::size_t count = std::min(std::size_t(std::max(argumentCount, 0)), frame.arguments.size());
  HostValue result = method.invoke({window.id()}, std::span(frame.arguments).first(count));
  if (existed && !window.isWindow()) return VM_CALL_FAILED;

  frame.result.value = std::move(result.value);
  return VM_CALL_DONE;
}

}  // namespace vm
