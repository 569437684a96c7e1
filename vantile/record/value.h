#pragma once
// The values that rows store and expressions compute. Null has no flag of its own in expressions: each type reserves one value for it.

#include <array>
#include <bit>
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
class Cell {
 public:
  // Constructs a null cell.
  Cell() : Cell(nullNumber) {}

  // All numeric types but decimal are stored as a double. A blob column stores the number of its blob.
  Cell(double number) : Cell(vn::isNull(number) ? Kind::null : Kind::number, std::bit_cast<std::uint64_t>(number)) {}

  // Constructs a cell that is not null even if it holds the number that expressions take for null. The items of rows come from outside,
  // where this is a number like any other.
  static Cell ofNumber(double number) { return {Kind::number, std::bit_cast<std::uint64_t>(number)}; }

  Cell(const Decimal& decimal) : Cell(Kind::decimal, std::uint64_t(decimal.units), 0, decimal.scale) {}

  Cell(const VnDateTime& value) : Cell() {
    if (!hasDate(value) && !hasTime(value)) return;
    const auto words = std::bit_cast<std::array<std::uint32_t, 3>>(value);
    *this = Cell(Kind::dateTime, words[0] | std::uint64_t(words[1]) << 32, words[2]);
  }

  // A text of up to 12 bytes is copied into the cell. A longer text is only referenced, and must outlive the cell.
  static Cell text(std::string_view text);

  bool isNull() const { return kind() == Kind::null; }

  // An item of a decimal column is a decimal, unless it has too many digits for one. Then it is a double.
  bool isDecimal() const { return kind() == Kind::decimal; }

  // If the cell is null or holds another type, these return the null of their own type; decimal() returns zero.
  double number() const {
    // A null cell stores nullNumber, so one comparison handles the first two kinds.
    if (kind() <= Kind::number) return std::bit_cast<double>(first_);
    return kind() == Kind::decimal ? decimal().toDouble() : nullNumber;
  }
  Decimal decimal() const { return kind() == Kind::decimal ? Decimal{std::int64_t(first_), sizeOrScale()} : Decimal{}; }
  VnDateTime dateTime() const {
    VnDateTime value = nullDateTime;
    if (kind() == Kind::dateTime) std::memcpy(&value, this, sizeof value);
    return value;
  }

  // The result may point into the cell, so it is valid only until the cell is moved or changed.
  std::string_view text() const {
    if (kind() == Kind::shortText) return {reinterpret_cast<const char*>(this), sizeOrScale()};
    if (kind() == Kind::longText) return {reinterpret_cast<const char*>(first_), std::uint32_t(second_)};
    return {};
  }

 private:
  enum class Kind : std::uint8_t { null, number, decimal, dateTime, shortText, longText };

  static constexpr std::size_t maxShortText = 12;
  static constexpr int kindShift = 32;
  static constexpr int sizeOrScaleShift = 40;

  Cell(Kind kind, std::uint64_t first, std::uint32_t rest = 0, std::uint8_t sizeOrScale = 0)
      : first_(first), second_(rest | std::uint64_t(kind) << kindShift | std::uint64_t(sizeOrScale) << sizeOrScaleShift) {}

  Kind kind() const { return Kind(std::uint8_t(second_ >> kindShift)); }

  // The size of a short text, or the number of places of a decimal.
  std::uint8_t sizeOrScale() const { return std::uint8_t(second_ >> sizeOrScaleShift); }

  // The value takes up to 12 bytes, and the kind and the size or scale follow it. They are not members of their own, because processors
  // are slow to copy a cell of which single bytes have just been written.
  std::uint64_t first_;
  std::uint64_t second_;
};
static_assert(std::endian::native == std::endian::little, "A short text must come before the kind in memory.");
static_assert(sizeof(Cell) == 16);

}  // namespace vn
