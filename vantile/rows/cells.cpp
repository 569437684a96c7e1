#include "vantile/rows/cells.h"

#include <algorithm>
#include <cstddef>
#include <cstdint>
#include <cstring>
#include <string>
#include <string_view>
#include <variant>

namespace vn {

namespace {

// Unlike std::memcmp, which loads whole vectors, this never waits for memory behind the texts that a scan has not prefetched.
bool textsEqual(std::string_view a, std::string_view b) {
  using Word = std::uint64_t;
  const auto wordsEqual = [&](std::size_t offset) { return std::memcmp(a.data() + offset, b.data() + offset, sizeof(Word)) == 0; };
  if (a.size() != b.size()) return false;
  if (a.size() < sizeof(Word)) return std::equal(a.begin(), a.end(), b.begin());

  // The last word overlaps the one before it.
  const std::size_t last = a.size() - sizeof(Word);
  for (std::size_t offset = 0; offset < last; offset += sizeof(Word))
    if (!wordsEqual(offset)) return false;
  return wordsEqual(last);
}

}  // namespace

Cell cellOf(const DbValue& value) {
  if (const auto* integer = std::get_if<std::int64_t>(&value)) return double(*integer);
  if (const auto* number = std::get_if<double>(&value)) return Cell::ofNumber(*number);
  if (const auto* decimal = std::get_if<Decimal>(&value)) return *decimal;
  if (const auto* dateTime = std::get_if<VnDateTime>(&value)) return *dateTime;
  if (const auto* text = std::get_if<std::string>(&value)) return Cell::text(*text);
  return {};
}

std::vector<Cell> cellsOf(std::span<const DbValue> values, int columnCount) {
  std::vector<Cell> cells;
  cells.reserve(values.size());
  for (const DbValue& value : values) cells.push_back(cellOf(value));
  cells.resize(std::size_t(columnCount));
  return cells;
}

bool cellsEqual(const Cell& a, const Cell& b, VnValueType type) {
  if (a.isNull() || b.isNull()) return a.isNull() == b.isNull();
  switch (type) {
    case VnValueType::character:
    case VnValueType::timestamp:
      return textsEqual(a.text(), b.text());
    case VnValueType::date:
      return compareDate(a.dateTime(), b.dateTime()) == 0;
    case VnValueType::time:
      return compareTime(a.dateTime(), b.dateTime()) == 0;
    case VnValueType::dateTime:
      return compareDateTime(a.dateTime(), b.dateTime()) == 0;
    default:
      // A number that has too many digits for a Decimal is held as a double.
      return a.isDecimal() && b.isDecimal() ? a.decimal() == b.decimal() : a.number() == b.number();
  }
}

}  // namespace vn
