#include "richtext/control/script/binding.h"

#include <cstddef>
#include <memory>
#include <string>
#include <utility>
#include <variant>

#include "richtext/control/fieldedit.h"
#include "richtext/control/operations/attributes.h"

namespace richtext::control {
namespace {

using vm::CallFrame;
using vm::HostType;
using vm::HostValue;

constexpr std::string_view functionPrefix = "rtc";

// A host may use a frame for several calls, so this starts with a null result and without an error.
CallFrame& beginCall(VmCall* call, HostType resultType) {
  CallFrame& frame = vm::frameOf(call);
  frame.error = {};
  frame.result = {resultType};
  return frame;
}

HostValue fallbackValue(HostType type, ResultKind::Fallback fallback) {
  if (!fallback) return {type};
  return type == HostType::text ? HostValue{type, std::string()} : HostValue{type, std::int64_t(*fallback)};
}

// A number that is too large for a 16-bit result is returned as a long rather than cut off.
HostValue withType(HostValue value, HostType type) {
  const auto* const number = std::get_if<std::int64_t>(&value.value);
  value.type = type == HostType::int16 && number && !std::in_range<std::int16_t>(*number) ? HostType::int32 : type;
  return value;
}

void clearReferences(std::span<const VmParameter> parameters, std::span<HostValue> arguments) {
  for (std::size_t index = 0; index < arguments.size(); index++) {
    if (parameters[index].flags & VMP_BYREFERENCE) vm::Reference<int>{arguments[index]}.store(0);
  }
}

int finishCall(CallFrame& frame, const Control& control, HostValue result) {
  if (!control.exists()) return VM_CALL_FAILED;

  frame.result = std::move(result);
  return VM_CALL_DONE;
}

// Returns nullopt for a null and for a value of another kind.
std::optional<HostValue> convertedFor(const Attribute& attribute, const HostValue& value) {
  const auto convert = [&]<class T>(std::optional<T> read) {
    return read ? std::optional(vm::Conversion<T>::write(std::move(*read))) : std::nullopt;
  };
  if (attribute.type == HostType::text) return convert(vm::Conversion<std::string>::read(value));
  return attribute.type == HostType::boolean ? convert(vm::Conversion<bool>::read(value)) : convert(vm::Conversion<int>::read(value));
}

}  // namespace

int callFunction(const ScriptFunction& function, VmCall* call, int argumentCount) {
  if (!call) return VM_CALL_FAILED;

  const ResultKind& kind = function.result;
  CallFrame& frame = beginCall(call, kind.type);
  if (function.access == vm::HostMethod::unrestrictedOnly && frame.host && frame.host->restricted) {
    frame.error = {VM_ERROR_RESTRICTED, std::string(function.name.substr(functionPrefix.size()))};
    return VM_CALL_FAILED;
  }

  const std::span<HostValue> arguments = argumentsOf(frame, argumentCount);
  if (!frame.object || !function.accepts(arguments)) return VM_CALL_DONE;

  const Window window(frame.object->window);
  if (const std::shared_ptr<Control> control = controlOf(window)) {
    const FieldEditPause pause(*control);
    return finishCall(frame, *control, withType(function.invoke(*control, arguments), kind.type));
  }

  clearReferences(function.parameters, arguments);
  frame.result =
      window.isWindow() ? fallbackValue(kind.typeWithoutControl, kind.withoutControl) : fallbackValue(kind.type, kind.withoutWindow);
  return VM_CALL_DONE;
}

int callGetter(std::string_view attributeName, VmCall* call) {
  if (!call) return VM_CALL_FAILED;

  const Attribute& attribute = attributeNamed(attributeName);
  CallFrame& frame = beginCall(call, attribute.type);
  if (!frame.object) return VM_CALL_DONE;
  if (const std::shared_ptr<Control> control = controlOf(Window(frame.object->window)))
    return finishCall(frame, *control, attribute.get(*control));

  if (attribute.type != HostType::text) frame.result.value = std::int64_t(0);
  return VM_CALL_DONE;
}

int callSetter(std::string_view attributeName, VmCall* call, int argumentCount) {
  if (!call) return VM_CALL_FAILED;

  const Attribute& attribute = attributeNamed(attributeName);
  CallFrame& frame = beginCall(call, HostType::int16);
  const std::span<HostValue> arguments = argumentsOf(frame, argumentCount);
  const std::optional<HostValue> value = arguments.size() == 1 ? convertedFor(attribute, arguments[0]) : std::nullopt;
  if (!frame.object || !value) return VM_CALL_DONE;

  const Window window(frame.object->window);
  if (const std::shared_ptr<Control> control = controlOf(window)) {
    const bool isSet = attribute.set(*control, value->value);
    return finishCall(frame, *control, {HostType::int16, std::int64_t(isSet ? 0 : failed)});
  }

  if (window.isWindow() || !attribute.slot) {
    frame.result.value = std::int64_t(failed);
  } else {
    frame.object->slots[attribute.slot] = *value;
  }
  return VM_CALL_DONE;
}

}  // namespace richtext::control
