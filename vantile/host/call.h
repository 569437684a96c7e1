#pragma once
// A method is a lambda: its parameters are the arguments of the script, those that may be left out are optional.

#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <tuple>

#include "hostapi/call.h"
#include "include/kqvne80.h"

namespace vn {

using vm::HostType;
using vm::HostValue;

struct Script {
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

inline HostValue resultOf(long answer) { return {HostType::int32, std::int64_t(answer)}; }
inline HostValue resultOf(int answer) { return resultOf(long(answer)); }
inline HostValue resultOf(bool answer) { return {HostType::boolean, std::int64_t(answer)}; }
inline HostValue resultOf(std::string answer) { return {HostType::text, std::move(answer)}; }

template <class T>
struct Taken {  // one parameter
  std::optional<T> value;
  Taken(std::span<HostValue> arguments, std::size_t place) {
    if (place < arguments.size()) value = ScriptValue<T>::read(arguments[place]);
  }
  bool isUsable() const { return value.has_value(); }
  T get() { return std::move(*value); }
};
template <class T>
struct Taken<std::optional<T>> : Taken<T> {
  using Taken<T>::Taken;
  bool isUsable() const { return true; }
  std::optional<T> get() { return std::move(this->value); }
};

template <class F>
struct Caller;
template <class F, class Result, class... T>
struct Caller<Result (F::*)(const Script&, T...) const> {
  static HostValue call(const Script& script) { return call(script, std::index_sequence_for<T...>()); }

 private:
  template <std::size_t... Place>
  static HostValue call(const Script& script, std::index_sequence<Place...>) {
    std::tuple<Taken<T>...> taken{Taken<T>(script.arguments, Place)...};
    if (!(std::get<Place>(taken).isUsable() && ...)) return {};
    return resultOf(F{}(script, std::get<Place>(taken).get()...));
  }
};

struct HostMethod {
  std::string_view name;
  bool isRestricted;
  HostValue (*call)(const Script& script);
  template <class F>
  constexpr HostMethod(std::string_view called, F, bool restricted = false)
      : name(called), isRestricted(restricted), call(&Caller<decltype(&F::operator())>::call) {}
};

}  // namespace vn
