#pragma once
// Exact numbers of up to 38 digits: a whole number and the place of its decimal point.

#include <optional>
#include <string>
#include <string_view>

namespace platform::sqlserver {

using Int128 = __int128;

constexpr int mostDigits = 38;

struct Exact {
  Int128 digits = 0;
  int scale = 0;
};

enum class Rounding { nearest, towardsZero };
std::optional<Exact> rescaled(const Exact& number, int scale, Rounding rounding = Rounding::nearest);  // nothing: more than 38 digits
bool fitsDigits(Int128 number, int digits);
std::optional<Exact> product(const Exact& a, const Exact& b, int scale);
std::optional<Exact> quotient(const Exact& a, const Exact& b, int scale);  // cut, not rounded; b is not 0

std::optional<Exact> readExact(std::string_view text);  // "-12.50"; nothing when it is no number
std::string writeExact(const Exact& number);
double toDouble(const Exact& number);
std::optional<Exact> fromDouble(double number, int scale);

std::string wideBytes(Int128 number);  // 16 bytes that order as the numbers do
Int128 fromWideBytes(std::string_view bytes);

}  // namespace platform::sqlserver
