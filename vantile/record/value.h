#pragma once

#include <cstdint>
#include <cstring>
#include <limits>
#include <string_view>

#include "hostapi/formats/decimal.h"
#include "include/kqvm80.h"
#include "vantile/record/basetypes.h"

namespace vn {

constexpr double nullNumber = std::numeric_limits<double>::max();
constexpr VnDateTime nullDateTime{0, -32767, 0, 0, 255, 0, 0, 0};
constexpr bool isNull(double number) { return number == nullNumber; }
constexpr bool isNull(std::string_view text) { return !text.data(); }  // an empty text is a value
constexpr bool hasDate(const VnDateTime& value) { return value.year != -32767; }
constexpr bool hasTime(const VnDateTime& value) { return value.hour != 255; }
using DateTimeRef = const VnDateTime&;
int compareDate(DateTimeRef a, DateTimeRef b), compareTime(DateTimeRef a, DateTimeRef b),
    compareDateTime(DateTimeRef a, DateTimeRef b);  // -1, 0, 1

class alignas(8) Cell {  // a value of a row: 16 bytes; its column knows the type
 public:
  Cell() : Cell(nullNumber) {}  // null
  Cell(double number) : kind_(vn::isNull(number) ? null : real) {
    store(number);
  }  // all numbers but decimals; of a blob column the number of its item
  Cell(const vm::Decimal& exact) : kind_(decimalNumber), size_(exact.scale) { store(exact.units); }
  Cell(const VnDateTime& value) : kind_(hasDate(value) || hasTime(value) ? moment : null) {
    if (kind_ == null)
      store(nullNumber);
    else
      store(value);
  }
  static Cell text(std::string_view text);  // up to 12 bytes stand inside; a longer text must outlive the cell
  bool isNull() const { return kind_ == null; }
  double number() const {
    return kind_ <= real ? load<double>() : kind_ == decimalNumber ? decimal().toDouble() : nullNumber;
  }  // null as the null of the type asked for
  vm::Decimal decimal() const { return kind_ == decimalNumber ? vm::Decimal{load<std::int64_t>(), size_} : vm::Decimal{}; }
  VnDateTime dateTime() const { return kind_ == moment ? load<VnDateTime>() : nullDateTime; }
  std::string_view text() const {  // valid while the cell stays where it is
    if (kind_ == shortText) return {bytes_, size_};
    return kind_ == longText ? std::string_view(load<const char*>(), load<std::uint32_t>(8)) : std::string_view();
  }

 private:
  enum Kind : std::uint8_t { null, real, decimalNumber, moment, shortText, longText };
  template <class T>
  void store(const T& value, int at = 0) {
    std::memcpy(bytes_ + at, &value, sizeof value);
  }
  template <class T>
  T load(int at = 0) const {
    T value;
    std::memcpy(&value, bytes_ + at, sizeof value);
    return value;
  }
  char bytes_[12]{};
  Kind kind_;
  std::uint8_t size_ = 0;  // of a short text; the places of a decimal
};
static_assert(sizeof(Cell) == 16);

}  // namespace vn
