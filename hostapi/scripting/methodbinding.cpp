#include "hostapi/scripting/methodbinding.h"

#include <string>

#include "platform/window/window.h"

namespace vm {

bool beginCall(CallFrame& frame, HostType resultType, HostMethod::Access access, std::string_view nameInErrors) {
  frame.error.code = 0;
  if (!frame.result.isNull()) frame.result = {};
  frame.result.type = resultType;

  const bool isForbidden = access == HostMethod::unrestrictedOnly && frame.host && frame.host->restricted;
  if (isForbidden) frame.error = {VM_ERROR_RESTRICTED, std::string(nameInErrors)};
  return !isForbidden;
}

std::span<HostValue> argumentsOf(CallFrame& frame, int count) {
  return std::span(frame.arguments).first(std::min(std::size_t(std::max(count, 0)), frame.arguments.size()));
}

int callMethod(const HostMethod& method, std::string_view prefix, VmCall* call, int argumentCount) {
  if (!call) return VM_CALL_FAILED;

  CallFrame& frame = frameOf(call);
  if (!beginCall(frame, method.resultType, method.access, method.name + prefix.size())) return VM_CALL_FAILED;
  if (!frame.object || !frame.object->window) return VM_CALL_DONE;

  const platform::Window window(frame.object->window);
  const bool existed = window.isWindow();
  const bool isRestricted = frame.host && frame.host->restricted;
  HostValue result = method.invoke({window.id(), isRestricted}, argumentsOf(frame, argumentCount));
  if (existed && !window.isWindow()) return VM_CALL_FAILED;

  frame.result.value = std::move(result.value);
  return VM_CALL_DONE;
}

}  // namespace vm
