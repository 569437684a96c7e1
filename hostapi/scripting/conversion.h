#pragma once
// Converts between the values of a script and the C++ types that a method can take and return. Conversion<T> exists for each such type:
//
//   kind   is the VmParameterKind under which hosts see it.
//   read   converts an argument. It returns nullopt for a null, a value of another kind, and a number that does not fit.
//   write  converts a result, and `type` is the type of that result. Types that cannot be results have neither.

#include <cstdint>
#include <optional>
#include <string>
#include <utility>

#include "hostapi/scripting/callframe.h"

namespace vm {

struct Blob {
  std::string bytes;
};

// A value of the enumeration whose type has this code.
template <std::uint16_t typeCode = VMT_ENUMERATION>
struct Enumerated {
  int value;
};

// A script passes a window as its handle, or as an object that has one.
struct WindowHandle {
  std::intptr_t id;
};

// Returns whether values of this type are numbers. Enumerations are, and booleans are not.
bool isNumberType(HostType type);

// Returns whether a variable of the type `variable` can hold values of the type `value`.
bool isAssignable(HostType variable, HostType value);

// Stores a value in a variable without changing the variable's type, which must be assignable. A number that does not fit gives null.
void assignToVariable(HostValue& variable, HostValue value);

template <class T>
struct Conversion;

// A fraction is cut off.
template <>
struct Conversion<int> {
  static constexpr VmParameterKind kind = VMP_LONG;
  static constexpr HostType type = HostType::int32;
  static std::optional<int> read(const HostValue& value);
  static HostValue write(int result) { return {type, std::int64_t(result)}; }
};

template <>
struct Conversion<double> {
  static constexpr VmParameterKind kind = VMP_DOUBLE;
  static constexpr HostType type = HostType::number;
  static std::optional<double> read(const HostValue& value);
  static HostValue write(double result) { return {type, result}; }
};

// A number other than 0 counts as true.
template <>
struct Conversion<bool> {
  static constexpr VmParameterKind kind = VMP_BOOLEAN;
  static constexpr HostType type = HostType::boolean;
  static std::optional<bool> read(const HostValue& value);
  static HostValue write(bool result) { return {type, std::int64_t(result)}; }
};

template <>
struct Conversion<std::string> {
  static constexpr VmParameterKind kind = VMP_TEXT;
  static constexpr HostType type = HostType::text;
  static std::optional<std::string> read(const HostValue& value);
  static HostValue write(std::string result) { return {type, std::move(result)}; }
};

template <>
struct Conversion<Blob> {
  static constexpr VmParameterKind kind = VMP_BLOB;
  static constexpr HostType type = HostType::blob;
  static std::optional<Blob> read(const HostValue& value);
  static HostValue write(Blob result) { return {type, std::move(result.bytes)}; }
};

// A date or time that does not exist counts as null.
template <>
struct Conversion<VnDateTime> {
  static constexpr VmParameterKind kind = VMP_DATETIME;
  static constexpr HostType type = HostType::dateTime;
  static std::optional<VnDateTime> read(const HostValue& value);
  static HostValue write(VnDateTime result) { return {type, result}; }
};

template <std::uint16_t typeCode>
struct Conversion<Enumerated<typeCode>> {
  static constexpr VmParameterKind kind = VMP_ENUMERATION;
  static constexpr HostType type = HostType(typeCode);
  static std::optional<Enumerated<typeCode>> read(const HostValue& value) {
    const std::optional<int> number = Conversion<int>::read(value);
    return number ? std::optional(Enumerated<typeCode>{*number}) : std::nullopt;
  }
  static HostValue write(Enumerated<typeCode> result) { return {type, std::int64_t(result.value)}; }
};

template <>
struct Conversion<WindowHandle> {
  static constexpr VmParameterKind kind = VMP_WINDOW;
  static constexpr HostType type = HostType::uint32;
  static std::optional<WindowHandle> read(const HostValue& value);
  static HostValue write(WindowHandle result) { return {type, std::int64_t(result.id)}; }
};

template <>
struct Conversion<HostObject*> {
  static constexpr VmParameterKind kind = VMP_OBJECT;
  static std::optional<HostObject*> read(const HostValue& value) { return value.object ? std::optional(value.object) : std::nullopt; }
};

template <>
struct Conversion<VmTransaction*> {
  static constexpr VmParameterKind kind = VMP_TRANSACTION;
  static std::optional<VmTransaction*> read(const HostValue& value);
};

template <>
struct Conversion<HostValue> {
  static constexpr VmParameterKind kind = VMP_ANY;
  static std::optional<HostValue> read(const HostValue& value) { return value.isNull() ? std::nullopt : std::optional(value); }
};

}  // namespace vm
