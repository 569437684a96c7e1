#pragma once
// The values that rows store and expressions compute. Null has no flag of its own in expressions: each type reserves one value for it.

#include <cstddef>
#include <cstdint>
#include <cstring>
#include <limits>
#include <string_view>

#include "hostapi/formats/decimal.h"
#include "include/kqvm80.h"
#include "vantile/record/basetypes.h"

namespace vn {

constexpr double nullNumber = std::numeric_limits<double>::max();

// This year marks a missing date, and this hour a missing time. A value with neither a date nor a time is null.
constexpr VnDateTime nullDateTime{0, VN_NO_YEAR, 0, 0, VN_NO_HOUR, 0, 0, 0};

constexpr bool isNull(double number) { return number == nullNumber; }

// A null text has no address; an empty text with an address is an ordinary value.
constexpr bool isNull(std::string_view text) { return !text.data(); }

constexpr bool hasDate(const VnDateTime& value) { return value.year != nullDateTime.year; }
constexpr bool hasTime(const VnDateTime& value) { return value.hour != nullDateTime.hour; }

// Each of these returns -1, 0 or 1 if `a` is earlier than, equal to or later than `b`.
int compareDate(const VnDateTime& a, const VnDateTime& b);
int compareTime(const VnDateTime& a, const VnDateTime& b);
int compareDateTime(const VnDateTime& a, const VnDateTime& b);

// One item of a row, in 16 bytes. The caller knows the type from the column and uses the matching getter.
class alignas(8) Cell {
 public:
  // Constructs a null cell.
  Cell() : Cell(nullNumber) {}

  // All numeric types but decimal are stored as a double. A blob column stores the number of its blob.
  Cell(double number) : kind_(vn::isNull(number) ? Kind::null : Kind::number) { store(number); }

  Cell(const Decimal& decimal) : kind_(Kind::decimal), sizeOrScale_(decimal.scale) { store(decimal.units); }

  Cell(const VnDateTime& value) : kind_(hasDate(value) || hasTime(value) ? Kind::dateTime : Kind::null) {
    if (kind_ == Kind::null)
      store(nullNumber);
    else
      store(value);
  }

  // A text of up to 12 bytes is copied into the cell. A longer text is only referenced, and must outlive the cell.
  static Cell text(std::string_view text);

  bool isNull() const { return kind_ == Kind::null; }
  bool isDecimal() const { return kind_ == Kind::decimal; }

  // If the cell is null or holds another type, these return the null of their own type; decimal() returns zero.
  double number() const {
    if (kind_ <= Kind::number) return load<double>();
    return kind_ == Kind::decimal ? decimal().toDouble() : nullNumber;
  }
  Decimal decimal() const { return kind_ == Kind::decimal ? Decimal{load<std::int64_t>(), sizeOrScale_} : Decimal{}; }
  VnDateTime dateTime() const { return kind_ == Kind::dateTime ? load<VnDateTime>() : nullDateTime; }

  // The result may point into the cell, so it is valid only until the cell is moved or changed.
  std::string_view text() const {
    if (kind_ == Kind::shortText) return {bytes_, sizeOrScale_};
    if (kind_ == Kind::longText) return {load<const char*>(), load<std::uint32_t>(longTextSizeOffset)};
    return {};
  }

 private:
  // A null cell stores nullNumber, so that number() handles the first two kinds with one comparison.
  enum class Kind : std::uint8_t { null, number, decimal, dateTime, shortText, longText };

  // A long text is stored as its address followed by its size.
  static constexpr std::size_t longTextSizeOffset = sizeof(const char*);

  template <class T>
  void store(const T& value, std::size_t offset = 0) {
    std::memcpy(bytes_ + offset, &value, sizeof value);
  }

  template <class T>
  T load(std::size_t offset = 0) const {
    T value;
    std::memcpy(&value, bytes_ + offset, sizeof value);
    return value;
  }

  char bytes_[12]{};
  Kind kind_;

  // The size of a short text, or the number of places of a decimal.
  std::uint8_t sizeOrScale_ = 0;

  // Without these bytes, compilers copy a cell in two parts that overlap, which is much slower if the cell has just been written.
  std::uint16_t unused_ = 0;
};
static_assert(sizeof(Cell) == 16);

}  // namespace vn
