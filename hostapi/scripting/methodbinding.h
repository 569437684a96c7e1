#pragma once
// Turns C++ functions into the methods that a library exports to scripts. The function's signature says what the script must pass:
//
//   {"VN_GetRowId", "row buffer", [](const ScriptCall& call, int row, std::optional<int> buffer) { return ...; }}
//
// A parameter has one of the types of conversion.h, or is a std::optional, Nullable or Reference of one, or is RemainingArguments. If an
// argument is unusable, missing or surplus, the function is not called and the result is null. VM_EXPORT_METHODS makes the exports.

#include <algorithm>
#include <array>
#include <cstddef>
#include <cstdint>
#include <iterator>
#include <optional>
#include <span>
#include <stdexcept>
#include <string_view>
#include <tuple>
#include <utility>

#include "hostapi/scripting/callframe.h"
#include "hostapi/scripting/conversion.h"

namespace vm {

// The object on which a script calls a method.
struct ScriptCall {
  // This is never 0, but the window may have been destroyed or be of any class.
  std::intptr_t window;

  // HostContext::restricted, for a method that does only a part of its work for restricted scripts.
  bool isRestricted = false;
};

// A parameter that must be passed but may be null. A std::optional, in contrast, may be omitted but must not be null.
template <class T>
struct Nullable {
  std::optional<T> value;
};

// A variable of the script that receives a value. It may be null before the call.
template <class T>
struct Reference {
  HostValue& variable;

  void store(T value) const { assignToVariable(variable, Conversion<T>::write(std::move(value))); }
};

// A variable of any type.
struct AnyReference {
  HostValue& variable;

  // Returns nullopt if the variable cannot hold a T.
  template <class T>
  std::optional<Reference<T>> as() const {
    if (!isAssignable(variable.type, Conversion<T>::type)) return std::nullopt;
    return Reference<T>{variable};
  }
};

// As the last parameter, this takes any number of arguments of any kind, nulls included.
using RemainingArguments = std::span<const HostValue>;

// Describes a parameter to hosts, and reads it from the arguments that begin at its position. `read` returns nullopt if they are unusable.
template <class T>
struct Parameter {
  static constexpr VmParameter description{Conversion<T>::kind, 0};
  static std::optional<T> read(std::span<HostValue> rest) { return rest.empty() ? std::nullopt : Conversion<T>::read(rest[0]); }
};

template <class T>
struct Parameter<std::optional<T>> {
  static constexpr VmParameter description{Parameter<T>::description.kind, Parameter<T>::description.flags | VMP_OPTIONAL};
  static std::optional<std::optional<T>> read(std::span<HostValue> rest) {
    std::optional<T> value = Parameter<T>::read(rest);
    if (!value && !rest.empty()) return std::nullopt;
    return std::make_optional(std::move(value));
  }
};

template <class T>
struct Parameter<Nullable<T>> {
  static constexpr VmParameter description{Conversion<T>::kind, VMP_NULLABLE};
  static std::optional<Nullable<T>> read(std::span<HostValue> rest) {
    std::optional<T> value = Parameter<T>::read(rest);
    if (!value && (rest.empty() || !rest[0].isNull())) return std::nullopt;
    return Nullable<T>{std::move(value)};
  }
};

template <class T>
struct Parameter<Reference<T>> {
  static constexpr VmParameter description{Conversion<T>::kind, VMP_BYREFERENCE};
  static std::optional<Reference<T>> read(std::span<HostValue> rest) { return rest.empty() ? std::nullopt : AnyReference{rest[0]}.as<T>(); }
};

template <>
struct Parameter<AnyReference> {
  static constexpr VmParameter description{VMP_ANY, VMP_BYREFERENCE};
  static std::optional<AnyReference> read(std::span<HostValue> rest) {
    return rest.empty() ? std::nullopt : std::optional(AnyReference{rest[0]});
  }
};

template <>
struct Parameter<RemainingArguments> {
  static constexpr VmParameter description{VMP_REMAINING, VMP_OPTIONAL | VMP_NULLABLE};
  static std::optional<RemainingArguments> read(std::span<HostValue> rest) { return rest; }
};

// Deduces the parameters from the call operator of a stateless function object, converts the arguments and makes the call. The first
// parameter is what the call is made on, such as a ScriptCall.
template <class CallOperator>
struct MethodInvoker;

template <class Function, class Result, class Target, class... Parameters>
struct MethodInvoker<Result (Function::*)(Target&, Parameters...) const> {
  static constexpr std::array<VmParameter, sizeof...(Parameters)> parameters{Parameter<Parameters>::description...};
  static constexpr HostType resultType = Conversion<Result>::type;

  // Returns whether `invoke` would call the function.
  static bool accepts(std::span<HostValue> arguments) { return areUsable(read(arguments, Indexes()), arguments.size()); }

  static HostValue invoke(Target& target, std::span<HostValue> arguments) {
    Values values = read(arguments, Indexes());
    if (!areUsable(values, arguments.size())) return {resultType};
    return Conversion<Result>::write(std::apply([&](auto&... value) { return Function{}(target, std::move(*value)...); }, values));
  }

 private:
  using Indexes = std::index_sequence_for<Parameters...>;
  using Values = std::tuple<std::optional<Parameters>...>;

  template <std::size_t... indexes>
  static Values read([[maybe_unused]] std::span<HostValue> arguments, std::index_sequence<indexes...>) {
    return Values{Parameter<Parameters>::read(arguments.subspan(std::min(indexes, arguments.size())))...};
  }

  static bool areUsable(const Values& values, std::size_t argumentCount) {
    constexpr bool takesAnyNumber = ((Parameter<Parameters>::description.kind == VMP_REMAINING) || ...);
    const bool areAllRead = std::apply([](const auto&... value) { return (value.has_value() && ...); }, values);
    return areAllRead && (takesAnyNumber || argumentCount <= parameters.size());
  }
};

// A row of a library's table of methods.
struct HostMethod {
  // A method that is `unrestrictedOnly` raises a run-time error while HostContext::restricted is set.
  enum Access { anyScript, unrestrictedOnly };

  const char* name;

  // One word for each parameter, separated by blanks.
  const char* parameterNames;

  Access access;
  std::span<const VmParameter> parameters;
  HostType resultType;
  HostValue (*invoke)(const ScriptCall& call, std::span<HostValue> arguments);

  // `Lambda` must have no captures, because only its type is used.
  template <class Lambda, class Invoker = MethodInvoker<decltype(&Lambda::operator())>>
  consteval HostMethod(const char* exportedName, const char* names, Lambda, Access allowedScripts = anyScript)
      : name(exportedName),
        parameterNames(names),
        access(allowedScripts),
        parameters(Invoker::parameters),
        resultType(Invoker::resultType),
        invoke(&Invoker::invoke) {
    const std::string_view words = names;
    const auto wordCount = std::size_t(words.empty() ? 0 : std::ranges::count(words, ' ') + 1);
    if (wordCount != parameters.size()) throw std::logic_error("Each parameter needs a name.");
  }

  constexpr VmMethod describe(VmFunction exported) const {
    return {name, exported, int(parameters.size()), parameters.data(), parameterNames};
  }
};

consteval const HostMethod& methodNamed(std::span<const HostMethod> table, std::string_view name) {
  for (const HostMethod& method : table) {
    if (method.name == name) return method;
  }
  throw std::logic_error("The table has no method of this name.");
}

// Clears the outcome of the frame's previous call. If `access` forbids this call, it raises the run-time error and returns false.
bool beginCall(CallFrame& frame, HostType resultType, HostMethod::Access access, std::string_view nameInErrors);

// Returns the first `count` arguments, or as many as there are.
std::span<HostValue> argumentsOf(CallFrame& frame, int count);

// Does what the export of a method has to do, and returns its VmCallStatus. A run-time error names the method without `prefix`.
int callMethod(const HostMethod& method, std::string_view prefix, VmCall* call, int argumentCount);

}  // namespace vm

// Defines the export of each method of `table`, and `descriptions`, an array of their VmMethod records. NAMES is a macro that applies its
// first argument to each name and passes the others on. It does not compile unless the table, NAMES and the exported header agree.
#define VM_EXPORT_METHODS(NAMES, table, prefix, descriptions)                                                \
  constexpr VmMethod descriptions[] = {NAMES(VM_DESCRIBE_METHOD, table)};                                    \
  static_assert(std::size(descriptions) == std::size(table), "Each method must be in the list of exports."); \
  NAMES(VM_DEFINE_METHOD, table, prefix)

#define VM_DESCRIBE_METHOD(name, table) vm::methodNamed(table, #name).describe(name),
#define VM_DEFINE_METHOD(name, table, prefix) \
  int name(VmCall* call, int count) { return vm::callMethod(vm::methodNamed(table, #name), prefix, call, count); }
