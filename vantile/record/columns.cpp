#include "vantile/record/columns.h"

#include <charconv>
#include <cmath>
#include <cstddef>
#include <iterator>

namespace vn {

VnColumn* columnAt(const VnInstance& vantile, long number) {
  if (!vantile.table || number < 1 || number > long(vantile.table->columns.size())) return nullptr;
  return &vantile.table->columns[std::size_t(number) - 1];
}

int* columnNumberField(VnObject& object) {
  if (auto* column = cast<VnColumnObject>(&object)) return &column->column.value;
  if (auto* blob = cast<VnTableBlob>(&object)) return &blob->column.value;
  return nullptr;
}

VnColumn* columnOf(const VnInstance& vantile, const VnObject& object) {
  const int* const number = columnNumberField(const_cast<VnObject&>(object));
  return number ? columnAt(vantile, *number) : nullptr;
}

VnDateTime restrictToType(VnValueType type, const VnDateTime& value) {
  VnDateTime restricted = nullDateTime;
  if (type == VnValueType::date) {
    restricted.year = value.year;
    restricted.month = value.month;
    restricted.day = value.day;
  } else if (type == VnValueType::time) {
    restricted.hour = value.hour;
    restricted.minute = value.minute;
    restricted.second = value.second;
    restricted.microseconds = value.microseconds;
  } else {
    return value;
  }
  return restricted;
}

double widenReal(float number) {
  // A statement writes a greater number with an exponent, so the server compares doubles, and finds the row only by the float's exact
  // value. Without a format, std::to_chars writes that value wherever it is no longer than the text with an exponent.
  constexpr double maxPlainNumber = 2147483647;
  const bool isPlain = std::abs(double(number)) <= maxPlainNumber;
  char digits[32];
  const char* const end = isPlain ? std::to_chars(digits, std::end(digits), number, std::chars_format::scientific).ptr
                                  : std::to_chars(digits, std::end(digits), number).ptr;
  double widened = number;
  std::from_chars(digits, end, widened);
  return widened;
}

}  // namespace vn
