#pragma once
// Turns a lambda into a function that scripts call on a rich text control. The lambda takes the Control, and then the script's arguments
// as hostapi/scripting/methodbinding.h describes:
//
//   RTC_FUNCTION(rtcScroll, integerResult, [](Control& control, int lines) { ... })

#include <optional>
#include <span>
#include <string_view>

#include "hostapi/scripting/methodbinding.h"
#include "richtext/control/control.h"

namespace richtext::control {

// The type of a function's result, and what it returns when it cannot run.
struct ResultKind {
  // A number, of which 0 stands for an empty text too, or nullopt for null.
  using Fallback = std::optional<int>;

  vm::HostType type;
  Fallback withoutWindow;

  // These apply if the object's window is not a rich text control.
  Fallback withoutControl = withoutWindow;
  vm::HostType typeWithoutControl = type;
};

struct ScriptFunction {
  std::string_view name;
  ResultKind result;
  vm::HostMethod::Access access;
  std::span<const VmParameter> parameters;
  bool (*accepts)(std::span<vm::HostValue> arguments);
  vm::HostValue (*invoke)(Control& control, std::span<vm::HostValue> arguments);
};

// `Lambda` must have no captures, because only its type is used.
template <class Lambda, class Invoker = vm::MethodInvoker<decltype(&Lambda::operator())>>
constexpr ScriptFunction makeFunction(std::string_view name, ResultKind result, Lambda,
                                      vm::HostMethod::Access access = vm::HostMethod::anyScript) {
  return {name, result, access, Invoker::parameters, &Invoker::accepts, &Invoker::invoke};
}

// Does what the export of a function has to do, and returns its VmCallStatus.
int callFunction(const ScriptFunction& function, VmCall* call, int argumentCount);

// These do the same for the two accessors of an attribute.
int callGetter(std::string_view attributeName, VmCall* call);
int callSetter(std::string_view attributeName, VmCall* call, int argumentCount);

}  // namespace richtext::control

// Defines an export from the arguments of makeFunction.
#define RTC_FUNCTION(name, ...) \
  int name(VmCall* call, int count) { return callFunction(richtext::control::makeFunction(#name, __VA_ARGS__), call, count); }
