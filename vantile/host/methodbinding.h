#pragma once
// Turns C++ functions into script methods. The function's signature says which arguments the script must pass:
//
//   {"VN_GetRowId", [](const ScriptCall& call, long row, std::optional<long> buffer) { return ...; }}
//
// A parameter can be a long, a bool, a std::string, an optional of one of these for an argument that may be omitted or null, or a
// HostValue* for an argument passed by reference. If a required argument is unusable, the function is not called and the result is null.

#include <cstddef>
#include <cstdint>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <tuple>
#include <utility>

#include "hostapi/hostcontext.h"
#include "include/kqvne80.h"

namespace vn {

using vm::HostType;
using vm::HostValue;

// One call of a method: the window of the Vantile on which the script calls it, and the arguments as the script has passed them.
struct ScriptCall {
  VnWindow window;
  std::span<HostValue> arguments;
};

// Converts an argument to a parameter's type. Returns nullopt for a null and for a value of another kind.
template <class T>
std::optional<T> fromHostValue(HostValue& value);
template <>
std::optional<long> fromHostValue(HostValue& value);
template <>
std::optional<bool> fromHostValue(HostValue& value);
template <>
std::optional<std::string> fromHostValue(HostValue& value);
template <>
std::optional<HostValue*> fromHostValue(HostValue& value);

inline HostValue toHostValue(long result) { return {HostType::int32, std::int64_t(result)}; }
inline HostValue toHostValue(int result) { return toHostValue(long(result)); }
inline HostValue toHostValue(bool result) { return {HostType::boolean, std::int64_t(result)}; }
inline HostValue toHostValue(std::string result) { return {HostType::text, std::move(result)}; }

// Holds the converted argument for a required parameter.
template <class T>
struct ScriptParameter {
  std::optional<T> value;

  ScriptParameter(std::span<HostValue> arguments, std::size_t index) {
    if (index < arguments.size()) value = fromHostValue<T>(arguments[index]);
  }
  bool isUsable() const { return value.has_value(); }
  T take() { return std::move(*value); }
};

// An optional parameter is usable even without an argument.
template <class T>
struct ScriptParameter<std::optional<T>> : ScriptParameter<T> {
  using ScriptParameter<T>::ScriptParameter;
  bool isUsable() const { return true; }
  std::optional<T> take() { return std::move(this->value); }
};

// Deduces the parameters from the call operator of a stateless function object, converts the arguments and makes the call.
template <class CallOperator>
struct MethodInvoker;

template <class Function, class Result, class... Parameters>
struct MethodInvoker<Result (Function::*)(const ScriptCall&, Parameters...) const> {
  static HostValue invoke(const ScriptCall& call) { return invokeWith(call, std::index_sequence_for<Parameters...>()); }

 private:
  template <std::size_t... indexes>
  static HostValue invokeWith(const ScriptCall& call, std::index_sequence<indexes...>) {
    std::tuple<ScriptParameter<Parameters>...> parameters{ScriptParameter<Parameters>(call.arguments, indexes)...};
    if (!(std::get<indexes>(parameters).isUsable() && ...)) return {};
    return toHostValue(Function{}(call, std::get<indexes>(parameters).take()...));
  }
};

// An entry of the table of methods.
struct HostMethod {
  // A method that is `unrestrictedOnly` fails while HostContext::restricted is set.
  enum Access { anyScript, unrestrictedOnly };

  std::string_view name;
  Access access;
  HostValue (*invoke)(const ScriptCall& call);

  // `Lambda` must have no captures, because only its type is used.
  template <class Lambda>
  constexpr HostMethod(std::string_view methodName, Lambda, Access allowedScripts = anyScript)
      : name(methodName), access(allowedScripts), invoke(&MethodInvoker<decltype(&Lambda::operator())>::invoke) {}
};

}  // namespace vn
