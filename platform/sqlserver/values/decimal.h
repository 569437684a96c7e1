#pragma once
// Exact arithmetic on decimal numbers of up to 38 digits, for the integer, money and decimal types.
// Every function that returns an optional returns nullopt if its result needs more than 38 digits.

#include <optional>
#include <string>
#include <string_view>

namespace platform::sqlserver {

using Int128 = __int128;

constexpr int maxPrecision = 38;

// The number digits / 10^scale.
struct Decimal {
  Int128 digits = 0;
  int scale = 0;
};

// `nearest` rounds halves away from zero.
enum class Rounding { nearest, towardsZero };

// True if `number` has at most `digitCount` digits. `digitCount` must not exceed maxPrecision.
bool fitsDigits(Int128 number, int digitCount);

// The same number with `scale` decimal places.
std::optional<Decimal> rescale(const Decimal& number, int scale, Rounding rounding = Rounding::nearest);

inline Decimal negate(const Decimal& number) { return {-number.digits, number.scale}; }

// The sum and the remainder have the larger scale of the two operands. A divisor must not be zero.
std::optional<Decimal> add(const Decimal& a, const Decimal& b);
std::optional<Decimal> modulo(const Decimal& dividend, const Decimal& divisor);

// The product is rounded to `scale` places, and the quotient is truncated to them.
std::optional<Decimal> multiply(const Decimal& a, const Decimal& b, int scale);
std::optional<Decimal> divide(const Decimal& dividend, const Decimal& divisor, int scale);

// Parses a text like "-12.50", which blanks may surround. Also returns nullopt if the text is not a number.
std::optional<Decimal> parseDecimal(std::string_view text);

// Formats the number with all its places, like "-0.50".
std::string formatDecimal(const Decimal& number);

// Returns the nearest double.
double toDouble(const Decimal& number);

// The digits of a float are those of its shortest text. These round halves away from zero, as people do who read the number: 2.675 to 2.68,
// although its double is slightly less. `scale` and `places` may be negative, but not beyond maxPrecision.
std::optional<Decimal> fromDouble(double number, int scale);
double roundToPlaces(double number, int places);

// Decimals that do not fit 64 bits are stored as 16 bytes that sort in the same order as the numbers.
std::string encodeWideDecimal(Int128 digits);
Int128 decodeWideDecimal(std::string_view bytes);

}  // namespace platform::sqlserver
