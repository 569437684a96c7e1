#pragma once
// Finds the columns of a Vantile's table by number or through the objects that display them, and classifies their types.

#include "vantile/record/instance.h"
#include "vantile/record/objects.h"
#include "vantile/record/table.h"

namespace vn {

// Returns the column with this number, counted from 1, or null if the Vantile has no such column.
VnColumn* columnAt(const VnInstance& vantile, long number);

// Returns the column that a column object or a tableblob object displays, and null for any other object.
VnColumn* columnOf(const VnInstance& vantile, const VnObject& object);

// Returns the member in which such an object stores the number of its column, so that columns can be renumbered; otherwise null.
int* columnNumberField(VnObject& object);

constexpr bool isNumericType(VnValueType type) {
  using enum VnValueType;
  return type == number || type == decimal || type == real || type == long_ || type == ulong;
}

constexpr bool isDateTimeType(VnValueType type) {
  return type == VnValueType::dateTime || type == VnValueType::date || type == VnValueType::time;
}

// Removes the time from a date, and the date from a time. A value of any other type is returned unchanged.
VnDateTime restrictToType(VnValueType type, const VnDateTime& value);

// Returns the double that a column of type real stores for a float. It is the one with the float's shortest decimal digits, so 0.1f becomes
// 0.1 and not 0.10000000149011612. Above 2147483647 it can also be the float's exact value.
double widenReal(float number);

}  // namespace vn
