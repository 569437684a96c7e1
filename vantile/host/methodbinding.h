#pragma once
// A method is a lambda: its parameters are the arguments of the script, those that may be left out are optional.

#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <tuple>

#include "hostapi/hostcontext.h"
#include "include/kqvne80.h"

namespace vn {

using vm::HostType;
using vm::HostValue;

struct ScriptCall {
  VnWindow window;
  std::span<vm::HostValue> arguments;
};

template <class T>
struct ScriptValue;  // read(value): nothing for a null, and for a value of another kind
template <>
struct ScriptValue<long> {
  static std::optional<long> read(vm::HostValue& value);
};
template <>
struct ScriptValue<std::string> {
  static std::optional<std::string> read(vm::HostValue& value);
};
template <>
struct ScriptValue<bool> {
  static std::optional<bool> read(vm::HostValue& value);
};
template <>
struct ScriptValue<vm::HostValue*> {  // is written to
  static std::optional<vm::HostValue*> read(HostValue& value) { return &value; }
};

inline vm::HostValue toHostValue(long answer) { return {vm::HostType::int32, std::int64_t(answer)}; }
inline vm::HostValue toHostValue(int answer) { return toHostValue(long(answer)); }
inline vm::HostValue toHostValue(bool answer) { return {vm::HostType::boolean, std::int64_t(answer)}; }
inline vm::HostValue toHostValue(std::string answer) { return {vm::HostType::text, std::move(answer)}; }

template <class T>
struct ScriptParameter {  // one parameter
  std::optional<T> value;
  ScriptParameter(std::span<vm::HostValue> arguments, std::size_t place) {
    if (place < arguments.size()) value = ScriptValue<T>::read(arguments[place]);
  }
  bool isUsable() const { return value.has_value(); }
  T get() { return std::move(*value); }
};
template <class T>
struct ScriptParameter<std::optional<T>> : ScriptParameter<T> {
  using ScriptParameter<T>::ScriptParameter;
  bool isUsable() const { return true; }
  std::optional<T> get() { return std::move(this->value); }
};

template <class F>
struct MethodInvoker;
template <class F, class Result, class... T>
struct MethodInvoker<Result (F::*)(const ScriptCall&, T...) const> {
  static vm::HostValue call(const ScriptCall& script) { return call(script, std::index_sequence_for<T...>()); }

 private:
  template <std::size_t... Place>
  static vm::HostValue call(const ScriptCall& script, std::index_sequence<Place...>) {
    std::tuple<ScriptParameter<T>...> taken{ScriptParameter<T>(script.arguments, Place)...};
    if (!(std::get<Place>(taken).isUsable() && ...)) return {};
    return toHostValue(F{}(script, std::get<Place>(taken).get()...));
  }
};

struct HostMethod {
  std::string_view name;
  bool isRestricted;
  vm::HostValue (*call)(const ScriptCall& script);
  template <class F>
  constexpr HostMethod(std::string_view called, F, bool restricted = false)
      : name(called), isRestricted(restricted), call(&MethodInvoker<decltype(&F::operator())>::call) {}
};

}  // namespace vn
