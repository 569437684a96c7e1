#include "platform/sqlserver/values/decimal.h"

#include <algorithm>
#include <array>
#include <charconv>
#include <cmath>
#include <cstdint>
#include <cstdlib>
#include <limits>

#include "platform/sqlserver/values/strings.h"

namespace platform::sqlserver {
namespace {

using Unsigned128 = unsigned __int128;

constexpr int wideDecimalSize = 16;

// Flipping this bit makes negative numbers sort before positive ones when they are compared as bytes.
constexpr Unsigned128 signBit = Unsigned128(1) << 127;

constexpr auto powersOfTen = [] {
  std::array<Int128, maxPrecision + 1> powers{1};
  for (int i = 1; i <= maxPrecision; i++) powers[i] = powers[i - 1] * 10;
  return powers;
}();

Unsigned128 magnitude(Int128 number) { return number < 0 ? -Unsigned128(number) : Unsigned128(number); }

std::optional<Decimal> fromMagnitude(Unsigned128 digits, bool isNegative, int scale) {
  if (digits >= Unsigned128(powersOfTen[maxPrecision])) return std::nullopt;
  return Decimal{isNegative ? -Int128(digits) : Int128(digits), scale};
}

Int128 roundedQuotient(Int128 dividend, Int128 divisor, Rounding rounding) {
  const Int128 quotient = dividend / divisor;
  const Int128 remainder = Int128(magnitude(dividend % divisor));
  if (rounding == Rounding::towardsZero || remainder < divisor - remainder) return quotient;
  return dividend < 0 ? quotient - 1 : quotient + 1;
}

// Multiplies numbers whose full product exceeds 128 bits. The result may fit all the same once its surplus places are dropped.
std::optional<Decimal> multiplyLong(const Decimal& a, const Decimal& b, int scale) {
  const int surplusPlaces = a.scale + b.scale - scale;
  if (surplusPlaces <= 0) return std::nullopt;

  // The product is built in four 64-bit limbs, the least significant first.
  const Unsigned128 x = magnitude(a.digits);
  const Unsigned128 y = magnitude(b.digits);
  std::array<std::uint64_t, 4> limbs{};
  for (int i = 0; i < 2; i++) {
    Unsigned128 carry = 0;
    for (int j = 0; j < 2; j++) {
      carry += Unsigned128(std::uint64_t(x >> (64 * i))) * std::uint64_t(y >> (64 * j)) + limbs[i + j];
      limbs[i + j] = std::uint64_t(carry);
      carry >>= 64;
    }
    limbs[i + 2] = std::uint64_t(carry);
  }

  Unsigned128 droppedDigit = 0;
  for (int place = 0; place < surplusPlaces; place++) {
    droppedDigit = 0;
    for (int i = 3; i >= 0; i--) {
      const Unsigned128 part = droppedDigit << 64 | limbs[i];
      limbs[i] = std::uint64_t(part / 10);
      droppedDigit = part % 10;
    }
  }

  const Unsigned128 digits = Unsigned128(limbs[1]) << 64 | limbs[0];
  if (limbs[3] != 0 || limbs[2] != 0 || digits >= signBit) return std::nullopt;
  return fromMagnitude(droppedDigit >= 5 ? digits + 1 : digits, (a.digits < 0) != (b.digits < 0), scale);
}

// One step of a long division: returns remainder * 10 / divisor and updates the remainder. It adds ten times instead of multiplying,
// because remainder * 10 may exceed 128 bits.
int nextQuotientDigit(Unsigned128& remainder, Unsigned128 divisor) {
  int digit = 0;
  Unsigned128 sum = 0;
  for (int i = 0; i < 10; i++) {
    if (sum >= divisor - remainder) {
      sum -= divisor - remainder;
      digit++;
    } else {
      sum += remainder;
    }
  }
  remainder = sum;
  return digit;
}

// Returns the digits of the shortest text that parses to this number, which has at most 17. Returns nullopt if the number is not finite.
std::optional<Decimal> shortestDecimal(double number) {
  if (!std::isfinite(number)) return std::nullopt;

  // The text is like "-1.25e+03".
  std::array<char, 32> text{};
  char* const end = std::to_chars(text.begin(), text.end(), number, std::chars_format::scientific).ptr;
  char* const exponent = std::find(text.begin(), end, 'e');
  Decimal decimal = *parseDecimal({text.begin(), exponent});
  decimal.scale -= std::atoi(exponent + 1);
  return decimal;
}

// Returns number * 10^places as a whole number. A half may be a little less than one, by the error of a few calculations.
long double roundedUnits(double number, int places) {
  constexpr long double maxRelativeError = 0x1p-50L;
  constexpr long double maxError = 0.01L;
  const auto power = static_cast<long double>(powersOfTen[std::abs(places)]);
  const long double magnitude = std::abs(places < 0 ? number / power : number * power);
  return std::copysign(std::round(magnitude + std::min(magnitude * maxRelativeError, maxError)), static_cast<long double>(number));
}

}  // namespace

bool fitsDigits(Int128 number, int digitCount) { return number < powersOfTen[digitCount] && number > -powersOfTen[digitCount]; }

std::optional<Decimal> rescale(const Decimal& number, int scale, Rounding rounding) {
  if (scale == number.scale) return number;
  if (number.digits == 0) return Decimal{0, scale};

  if (scale < number.scale) {
    const int droppedPlaces = number.scale - scale;
    return Decimal{droppedPlaces > maxPrecision ? 0 : roundedQuotient(number.digits, powersOfTen[droppedPlaces], rounding), scale};
  }

  const int addedPlaces = scale - number.scale;
  if (addedPlaces > maxPrecision || !fitsDigits(number.digits, maxPrecision - addedPlaces)) return std::nullopt;
  return Decimal{number.digits * powersOfTen[addedPlaces], scale};
}

std::optional<Decimal> add(const Decimal& a, const Decimal& b) {
  const int scale = std::max(a.scale, b.scale);
  const auto x = rescale(a, scale);
  const auto y = rescale(b, scale);

  Int128 sum = 0;
  if (!x || !y || __builtin_add_overflow(x->digits, y->digits, &sum) || !fitsDigits(sum, maxPrecision)) return std::nullopt;
  return Decimal{sum, scale};
}

std::optional<Decimal> modulo(const Decimal& dividend, const Decimal& divisor) {
  const int scale = std::max(dividend.scale, divisor.scale);
  const auto x = rescale(dividend, scale);
  const auto y = rescale(divisor, scale);
  if (!x || !y) return std::nullopt;
  return Decimal{x->digits % y->digits, scale};
}

std::optional<Decimal> multiply(const Decimal& a, const Decimal& b, int scale) {
  Int128 digits = 0;
  if (__builtin_mul_overflow(a.digits, b.digits, &digits)) return multiplyLong(a, b, scale);

  const auto product = rescale({digits, a.scale + b.scale}, scale);
  return product && fitsDigits(product->digits, maxPrecision) ? product : std::nullopt;
}

// This is a long division, because the dividend need not fit 128 bits once it is scaled up.
std::optional<Decimal> divide(const Decimal& dividend, const Decimal& divisor, int scale) {
  const Unsigned128 divisorDigits = magnitude(divisor.digits);
  Unsigned128 quotient = magnitude(dividend.digits) / divisorDigits;
  Unsigned128 remainder = magnitude(dividend.digits) % divisorDigits;

  int missingPlaces = scale + divisor.scale - dividend.scale;
  for (; missingPlaces > 0; missingPlaces--) {
    if (quotient >= Unsigned128(powersOfTen[maxPrecision - 1])) return std::nullopt;
    quotient = quotient * 10 + nextQuotientDigit(remainder, divisorDigits);
  }
  if (missingPlaces < 0) quotient = -missingPlaces > maxPrecision ? 0 : quotient / Unsigned128(powersOfTen[-missingPlaces]);

  return fromMagnitude(quotient, (dividend.digits < 0) != (divisor.digits < 0), scale);
}

std::optional<Decimal> parseDecimal(std::string_view text) {
  text = trimBlanks(text);
  const bool isNegative = text.starts_with('-');
  if (isNegative || text.starts_with('+')) text.remove_prefix(1);

  Decimal number;
  bool hasDigit = false;
  bool afterPoint = false;
  for (const char c : text) {
    if (c == '.' && !afterPoint) {
      afterPoint = true;
      continue;
    }
    if (c < '0' || c > '9' || !fitsDigits(number.digits, maxPrecision - 1)) return std::nullopt;
    hasDigit = true;
    number.digits = number.digits * 10 + (c - '0');
    if (afterPoint) number.scale++;
  }

  if (!hasDigit) return std::nullopt;
  return isNegative ? negate(number) : number;
}

std::string formatDecimal(const Decimal& number) {
  // The digits are written from the right. There is space for a leading zero, the point and the sign.
  std::array<char, maxPrecision + 4> buffer;
  auto start = buffer.end();

  Unsigned128 rest = magnitude(number.digits);
  for (int place = 0; rest != 0 || place <= number.scale; place++) {
    if (place == number.scale && number.scale > 0) *--start = '.';

    // Dividing 64 bits is much faster than dividing 128.
    if (rest >> 64 == 0) {
      *--start = char('0' + std::uint64_t(rest) % 10);
      rest = std::uint64_t(rest) / 10;
    } else {
      *--start = char('0' + int(rest % 10));
      rest /= 10;
    }
  }

  if (number.digits < 0) *--start = '-';
  return {start, buffer.end()};
}

double toDouble(const Decimal& number) {
  // The quotient of two exact doubles is the nearest one to the number.
  constexpr Unsigned128 exactIntegerLimit = Unsigned128(1) << std::numeric_limits<double>::digits;
  constexpr int largestExactPower = 22;
  if (magnitude(number.digits) <= exactIntegerLimit && number.scale >= 0 && number.scale <= largestExactPower) {
    return double(number.digits) / double(powersOfTen[number.scale]);
  }

  const std::string text = formatDecimal({number.digits, 0}) + "e" + std::to_string(-number.scale);
  double nearest = 0;
  std::from_chars(text.data(), text.data() + text.size(), nearest);
  return nearest;
}

std::optional<Decimal> fromDouble(double number, int scale) {
  const std::optional<Decimal> exact = shortestDecimal(number);
  if (!exact) return std::nullopt;
  if (exact->scale <= scale) return rescale(*exact, scale);
  return Decimal{Int128(roundedUnits(number, scale)), scale};
}

double roundToPlaces(double number, int places) {
  const std::optional<Decimal> rounded = fromDouble(number, places);
  return rounded ? toDouble(*rounded) : number;
}

std::string encodeWideDecimal(Int128 digits) {
  Unsigned128 bits = Unsigned128(digits) ^ signBit;
  std::string bytes(wideDecimalSize, '\0');
  for (int i = wideDecimalSize - 1; i >= 0; i--) {
    bytes[i] = char(std::uint8_t(bits));
    bits >>= 8;
  }
  return bytes;
}

Int128 decodeWideDecimal(std::string_view bytes) {
  Unsigned128 bits = 0;
  for (const char byte : bytes) bits = bits << 8 | std::uint8_t(byte);
  return Int128(bits ^ signBit);
}

}  // namespace platform::sqlserver
