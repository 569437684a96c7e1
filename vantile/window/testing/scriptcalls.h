#pragma once
// Calls methods in tests as a script's runtime does, through the exported functions only.

#include <memory>
#include <sstream>
#include <string>
#include <vector>

#include "include/kqvne80.h"

namespace vn {

inline VmValue numberValue(double number, int type = VMT_INT32) {
  VmValue value{};
  value.type = type;
  value.number = number;
  return value;
}

inline VmValue nullValue(int type = VMT_INT32) {
  VmValue value = numberValue(0, type);
  value.isNull = 1;
  return value;
}

// These values point to what they are given.
inline VmValue textValue(const char* text, int type = VMT_TEXT) {
  VmValue value = numberValue(0, type);
  value.bytes = text;
  return value;
}

inline VmValue objectValue(VmObject* object) {
  VmValue value{};
  value.object = object;
  return value;
}

inline VmValue listValue(const std::vector<VmValue>& elements) {
  VmValue value{};
  value.list = elements.data();
  value.size = elements.size();
  return value;
}

inline VmValue momentValue(VnDateTime moment, int type) {
  VmValue value = numberValue(0, type);
  value.moment = moment;
  return value;
}

inline std::string valueText(const VmValue& value) {
  if (value.isNull) return "null";
  if (value.type == VMT_BOOLEAN) return value.number != 0 ? "true" : "false";
  if (value.bytes) return value.bytes;
  return (std::ostringstream() << value.number).str();
}

using ScriptObject = std::unique_ptr<VmObject, decltype(&vmObjectFree)>;
using ScriptHost = std::unique_ptr<VmHost, decltype(&vmHostFree)>;

inline ScriptObject makeScriptObject(VmObjectKind kind, VnWindow window, void* held = nullptr) {
  return {vmObjectNew(kind, window, held), vmObjectFree};
}

// Constructing a MethodCall makes the call.
struct MethodCall {
  MethodCall(VmFunction method, VnWindow window, const std::vector<VmValue>& arguments = {}, VmHost* host = nullptr)
      : object(makeScriptObject(VMO_VANTILE, window)),
        call(vmCallNew(host, object.get(), arguments.data(), int(arguments.size())), vmCallFree),
        status(method(call.get(), int(arguments.size()))) {}

  const VmValue& value(int place) const { return *vmCallValue(call.get(), place); }

  // Returns the result as a text, "failed", or a run-time error such as "error 20569 Update".
  std::string outcome() const {
    const char* function = nullptr;
    if (status == VM_CALL_DONE) return valueText(value(VM_RESULT));
    const int error = vmCallError(call.get(), &function);
    return error ? "error " + std::to_string(error) + " " + function : "failed";
  }

  ScriptObject object;
  std::unique_ptr<VmCall, decltype(&vmCallFree)> call;
  int status;
};

}  // namespace vn
