#include "platform/sqlserver/values/decimal.h"

namespace platform::sqlserver {
namespace {

using Unsigned128 = unsigned __int128;

constexpr auto powers = [] {
  std::array<Int128, maxPrecision + 1> all{1};
  for (int i = 1; i <= maxPrecision; i++) all[i] = all[i - 1] * 10;
  return all;
}();

Int128 roundedQuotient(Int128 number, Int128 divisor, Rounding rounding) {
  const Int128 whole = number / divisor, rest = number % divisor;
  if (rounding == Rounding::towardsZero) return whole;
  const Int128 size = rest < 0 ? -rest : rest;
  return size >= divisor - size ? whole + (number < 0 ? -1 : 1) : whole;
}

}  // namespace

bool fitsDigits(Int128 number, int digits) { return number < powers[digits] && number > -powers[digits]; }

std::optional<Decimal> rescaled(const Decimal& number, int scale, Rounding rounding) {
  if (scale == number.scale) return number;
  if (scale < number.scale) {
    const int drop = number.scale - scale;
    return Decimal{drop > maxPrecision ? 0 : roundedQuotient(number.digits, powers[drop], rounding), scale};
  }
  Int128 digits = 0;
  const int add = scale - number.scale;
  if (number.digits == 0) return Decimal{0, scale};
  if (add > maxPrecision || __builtin_mul_overflow(number.digits, powers[add], &digits) || !fitsDigits(digits, maxPrecision)) return {};
  return Decimal{digits, scale};
}

std::optional<Decimal> product(const Decimal& a, const Decimal& b, int scale) {
  Int128 digits = 0;
  if (__builtin_mul_overflow(a.digits, b.digits, &digits)) return {};
  return rescaled({digits, a.scale + b.scale}, scale);
}

std::optional<Decimal> quotient(const Decimal& a, const Decimal& b, int scale) {
  // Digit by digit, as on paper: the widened dividend need not fit.
  const bool negative = (a.digits < 0) != (b.digits < 0);
  const Unsigned128 divisor = b.digits < 0 ? -Unsigned128(b.digits) : Unsigned128(b.digits);
  Unsigned128 rest = a.digits < 0 ? -Unsigned128(a.digits) : Unsigned128(a.digits);
  Unsigned128 result = rest / divisor;
  rest %= divisor;
  int places = scale + b.scale - a.scale;
  for (; places > 0; places--) {
    if (result >= Unsigned128(powers[maxPrecision - 1])) return {};
    int digit = 0;
    Unsigned128 sum = 0;
    for (int i = 0; i < 10; i++) {  // rest * 10 / divisor without ever leaving 128 bits
      if (sum >= divisor - rest) {
        sum -= divisor - rest;
        digit++;
      } else {
        sum += rest;
      }
    }
    rest = sum;
    result = result * 10 + digit;
  }
  if (places < 0) result = -places > maxPrecision ? 0 : result / Unsigned128(powers[-places]);
  if (result >= Unsigned128(powers[maxPrecision])) return {};
  return Decimal{negative ? -Int128(result) : Int128(result), scale};
}

std::optional<Decimal> parseDecimal(std::string_view text) {
  while (text.starts_with(' ')) text.remove_prefix(1);
  while (text.ends_with(' ')) text.remove_suffix(1);
  const bool negative = text.starts_with('-');
  if (negative || text.starts_with('+')) text.remove_prefix(1);
  Decimal number;
  bool any = false, point = false;
  for (const char c : text) {
    if (c == '.' && !point) {
      point = true;
      continue;
    }
    if (c < '0' || c > '9') return {};
    any = true;
    if (!fitsDigits(number.digits, maxPrecision - 1)) return {};
    number.digits = number.digits * 10 + (c - '0');
    number.scale += point;
  }
  if (!any) return {};
  if (negative) number.digits = -number.digits;
  return number;
}

std::string formatDecimal(const Decimal& number) {
  Unsigned128 rest = number.digits < 0 ? -Unsigned128(number.digits) : Unsigned128(number.digits);
  char buffer[48];
  char* const end = buffer + sizeof buffer;
  char* at = end;
  for (int place = 0; rest != 0 || place <= number.scale; place++) {
    if (place == number.scale && number.scale > 0) *--at = '.';
    if (rest >> 64 == 0) {
      const std::uint64_t small = std::uint64_t(rest);  // much faster than dividing 128 bits
      *--at = char('0' + small % 10);
      rest = small / 10;
    } else {
      *--at = char('0' + int(rest % 10));
      rest /= 10;
    }
  }
  if (number.digits < 0) *--at = '-';
  return {at, end};
}

double toDouble(const Decimal& number) { return double(number.digits) / double(powers[std::min(number.scale, maxPrecision)]); }

std::optional<Decimal> fromDouble(double number, int scale) {
  const long double digits = std::round((long double)number * (long double)powers[scale]);
  if (!(digits < 1e38L && digits > -1e38L)) return {};
  return Decimal{Int128(digits), scale};
}

std::string encodeWideDecimal(Int128 number) {
  const Unsigned128 turned = Unsigned128(number) ^ (Unsigned128(1) << 127);
  std::string bytes(16, '\0');
  for (int i = 0; i < 16; i++) bytes[i] = char(std::uint8_t(turned >> (120 - 8 * i)));
  return bytes;
}

Int128 decodeWideDecimal(std::string_view bytes) {
  Unsigned128 turned = 0;
  for (const char c : bytes) turned = turned << 8 | std::uint8_t(c);
  return Int128(turned ^ (Unsigned128(1) << 127));
}

}  // namespace platform::sqlserver
