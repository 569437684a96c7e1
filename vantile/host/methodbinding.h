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
  std::span<HostValue> arguments;
};

template <class T>
struct ScriptValue;  // read(value): nothing for a null, and for a value of another kind
template <>
struct ScriptValue<long> {
  static std::optional<long> read(HostValue& value);
};
template <>
struct ScriptValue<std::string> {
  static std::optional<std::string> read(HostValue& value);
};
template <>
struct ScriptValue<bool> {
  static std::optional<bool> read(HostValue& value);
};
template <>
struct ScriptValue<HostValue*> {  // is written to
  static std::optional<HostValue*> read(HostValue& value) { return &value; }
};

inline HostValue toHostValue(long answer) { return {HostType::int32, std::int64_t(answer)}; }
inline HostValue toHostValue(int answer) { return toHostValue(long(answer)); }
inline HostValue toHostValue(bool answer) { return {HostType::boolean, std::int64_t(answer)}; }
inline HostValue toHostValue(std::string answer) { return {HostType::text, std::move(answer)}; }

template <class T>
struct ScriptParameter {  // one parameter
  std::optional<T> value;
  ScriptParameter(std::span<HostValue> arguments, std::size_t place) {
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
  static HostValue call(const ScriptCall& script) { return call(script, std::index_sequence_for<T...>()); }

 private:
  template <std::size_t... Place>
  static HostValue call(const ScriptCall& script, std::index_sequence<Place...>) {
    std::tuple<ScriptParameter<T>...> taken{ScriptParameter<T>(script.arguments, Place)...};
    if (!(std::get<Place>(taken).isUsable() && ...)) return {};
    return toHostValue(F{}(script, std::get<Place>(taken).get()...));
  }
};

struct HostMethod {
  std::string_view name;
  bool isRestricted;
  HostValue (*call)(const ScriptCall& script);
  template <class F>
  constexpr HostMethod(std::string_view called, F, bool restricted = false)
      : name(called), isRestricted(restricted), call(&MethodInvoker<decltype(&F::operator())>::call) {}
};

}  // namespace vn
