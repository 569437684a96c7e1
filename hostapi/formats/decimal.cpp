#include "hostapi/formats/decimal.h"

#include <algorithm>
#include <cstddef>
#include <cstdlib>
#include <limits>

#include "hostapi/formats/digits.h"
#include "hostapi/formats/number.h"
#include "hostapi/text.h"

namespace vm {

namespace {

constexpr auto powersOfTen = [] {
  std::array<std::int64_t, Decimal::maxDigits + 1> powers{1};
  for (int i = 1; i <= Decimal::maxDigits; i++) powers[i] = powers[i - 1] * 10;
  return powers;
}();

// The 16 bytes are little-endian: 16 bits that are 1 for a negative number, 16 bits of scale, 64 bits of magnitude and four unused bytes.
constexpr std::size_t signOffset = 0;
constexpr std::size_t scaleOffset = 2;
constexpr std::size_t magnitudeOffset = 4;

std::uint64_t readLittleEndian(std::span<const std::uint8_t> bytes) {
  std::uint64_t value = 0;
  for (std::size_t i = 0; i < bytes.size(); i++) value |= std::uint64_t{bytes[i]} << (8 * i);
  return value;
}

// The digits of a literal, before its sign and exponent are applied.
struct Mantissa {
  std::int64_t units = 0;
  int significantDigits = 0;
  int scale = 0;
};

// Takes zeros at the end of a fraction from `text`. The number needs none of them, so all are dropped if it does not fit with them.
void takeLastZeros(std::string_view& text, Mantissa& mantissa) {
  Mantissa complete = mantissa;
  bool fits = true;
  for (; text.starts_with('0'); text.remove_prefix(1)) {
    fits = fits && complete.scale < Decimal::maxDigits && complete.units <= std::numeric_limits<std::int64_t>::max() / 10;
    if (fits) complete = {complete.units * 10, complete.significantDigits + 1, complete.scale + 1};
  }
  if (fits) {
    mantissa = complete;
    return;
  }
  while (mantissa.scale > 0 && mantissa.units % 10 == 0) {
    mantissa = {mantissa.units / 10, mantissa.significantDigits - 1, mantissa.scale - 1};
  }
}

// Parses digits with an optional point and removes them from `text`.
std::optional<Mantissa> takeMantissa(std::string_view& text) {
  Mantissa mantissa;
  bool hasDigit = false;
  bool isInFraction = false;
  for (; !text.empty(); text.remove_prefix(1)) {
    const char c = text.front();
    if (c == '.' && !isInFraction) {
      isInFraction = true;
      continue;
    }
    if (!isDigit(c)) break;

    if (mantissa.significantDigits == Decimal::maxDigits) {
      if (isInFraction) takeLastZeros(text, mantissa);
      if (!text.empty() && isDigit(text.front())) return std::nullopt;
      break;
    }

    hasDigit = true;
    if (mantissa.units != 0 || c != '0') mantissa.significantDigits++;
    mantissa.units = mantissa.units * 10 + (c - '0');
    if (isInFraction) mantissa.scale++;
  }
  return hasDigit ? std::optional(mantissa) : std::nullopt;
}

}  // namespace

std::optional<Decimal> Decimal::parse(std::string_view text) {
  constexpr int maxExponent = 1000;
  const bool negative = text.starts_with('-');
  if (negative || text.starts_with('+')) text.remove_prefix(1);

  const auto mantissa = takeMantissa(text);
  const std::optional<int> exponent = text.empty() ? 0 : parseExponent(text, maxExponent);
  if (!mantissa || !exponent) return std::nullopt;

  // A scale that is too large is acceptable as long as only zeros are lost.
  std::int64_t units = mantissa->units;
  int scale = mantissa->scale - *exponent;
  if (units == 0) scale = std::clamp(scale, 0, maxDigits);
  for (; scale > maxDigits && units % 10 == 0; scale--) units /= 10;
  if (scale > maxDigits || mantissa->significantDigits - scale > maxDigits) return std::nullopt;

  if (scale < 0) {
    units *= powersOfTen[-scale];
    scale = 0;
  }
  return Decimal{negative ? -units : units, static_cast<std::uint8_t>(scale)};
}

std::optional<Decimal> Decimal::rescaled(int newScale) const {
  if (newScale < 0 || newScale > maxDigits) return std::nullopt;
  Decimal result{0, static_cast<std::uint8_t>(newScale)};

  if (newScale >= scale) {
    if (__builtin_mul_overflow(units, powersOfTen[newScale - scale], &result.units)) return std::nullopt;
  } else if (scale - newScale <= maxDigits) {
    const std::int64_t divisor = powersOfTen[scale - newScale];
    const std::int64_t remainder = std::abs(units % divisor);
    result.units = units / divisor;
    if (remainder >= divisor - remainder) result.units += units < 0 ? -1 : 1;
  }
  return result;
}

std::string Decimal::toString() const {
  const Digits digits(*this);
  const int point = digits.pointPosition;

  std::string text;
  if (digits.negative) text += '-';
  for (int index = std::min(point - 1, 0); index < point + scale; index++) {
    if (index == point) text += '.';
    text += digits.digitAt(index);
  }
  return text;
}

double Decimal::toDouble() const {
  // If both operands are exact as doubles, the division gives the nearest double. Only the rare other numbers are converted through text.
  constexpr std::uint64_t largestExactUnits = std::uint64_t{1} << std::numeric_limits<double>::digits;
  if (scale <= std::numeric_limits<double>::digits10 && magnitude() < largestExactUnits) {
    return scale == 0 ? static_cast<double>(units) : static_cast<double>(units) / static_cast<double>(powersOfTen[scale]);
  }
  return Digits(*this).toDouble();
}

std::array<std::uint8_t, 16> Decimal::toBytes() const {
  std::array<std::uint8_t, 16> bytes{};
  bytes[signOffset] = units < 0;
  bytes[scaleOffset] = scale;
  for (std::size_t i = 0; i < sizeof units; i++) bytes[magnitudeOffset + i] = static_cast<std::uint8_t>(magnitude() >> (8 * i));
  return bytes;
}

std::optional<Decimal> Decimal::fromBytes(std::span<const std::uint8_t, 16> bytes) {
  const std::uint64_t sign = readLittleEndian(bytes.subspan(signOffset, sizeof(std::uint16_t)));
  const std::uint64_t scale = readLittleEndian(bytes.subspan(scaleOffset, sizeof(std::uint16_t)));
  const std::uint64_t magnitude = readLittleEndian(bytes.subspan(magnitudeOffset, sizeof(std::uint64_t)));

  // The range of negative numbers is larger by one.
  const std::uint64_t maxMagnitude = static_cast<std::uint64_t>(std::numeric_limits<std::int64_t>::max()) + sign;
  if (sign > 1 || scale > maxDigits || magnitude > maxMagnitude) return std::nullopt;
  return Decimal{static_cast<std::int64_t>(sign ? 0 - magnitude : magnitude), static_cast<std::uint8_t>(scale)};
}

std::strong_ordering operator<=>(const Decimal& a, const Decimal& b) {
  if (a.scale == b.scale) return a.units <=> b.units;

  const int commonScale = std::max(a.scale, b.scale);
  const auto inCommonScale = [commonScale](const Decimal& value) {
    return static_cast<__int128>(value.units) * powersOfTen[std::min(commonScale - value.scale, Decimal::maxDigits)];
  };
  return inCommonScale(a) <=> inCommonScale(b);
}

bool operator==(const Decimal& a, const Decimal& b) { return (a <=> b) == 0; }

}  // namespace vm
