#pragma once
// Exact numbers of up to 38 digits: a whole number and the place of its decimal point.

#include <optional>
#include <string>
#include <string_view>

namespace platform::sqlserver {

using Int128 = __int128;

constexpr int maxPrecision = 38;

struct Decimal {
  Int128 digits = 0;
  int scale = 0;
};

enum class Rounding { nearest, towardsZero };
std::optional<Decimal> rescaled(const Decimal& number, int scale, Rounding rounding = Rounding::nearest);  // nothing: more than 38 digits
bool fitsDigits(Int128 number, int digits);
std::optional<Decimal> product(const Decimal& a, const Decimal& b, int scale);
std::optional<Decimal> quotient(const Decimal& a, const Decimal& b, int scale);  // cut, not rounded; b is not 0

std::optional<Decimal> parseDecimal(std::string_view text);  // "-12.50"; nothing when it is no number
std::string formatDecimal(const Decimal& number);
double toDouble(const Decimal& number);
std::optional<Decimal> fromDouble(double number, int scale);

std::string encodeWideDecimal(Int128 number);  // 16 bytes that order as the numbers do
Int128 decodeWideDecimal(std::string_view bytes);

}  // namespace platform::sqlserver
