#pragma once
// Calculating with doubles as people calculate with decimals.
//
// A double holds 19.53 or 0.07 only approximately, and each operation adds to the error: 36.5 * 1.19 gives 43.434999999999995 and
// 19.53 - 1.88 - 17.65 gives -3.6e-15. Here a result that agrees with a short number up to such an error is that number, so that it is
// formatted, rounded, compared and grouped as people expect. All other results keep their digits: 1 / 3 * 3 is 1. So do calculations with
// numbers from 10^13 on, whose cents a double can hardly hold.
//
// A short number has 13 digits, or four places if these are more, but never more than 15 digits. Numbers of 15 digits are so dense that a
// third of all quotients agrees with one by chance. Such a quotient would lose its last digits, and 0.01 / 1.19 * 1.19 would not be 0.01.

#include <algorithm>
#include <array>
#include <bit>
#include <cmath>
#include <cstddef>
#include <cstdint>

namespace vm {

namespace arithmetic {

// The greatest error of an operation whose operands were rounded to doubles, relative to the largest of the operands and the result.
constexpr double maxRelativeError = 0x1p-51;

constexpr double magnitudeLimit = 1e13;

// The numbers from a power of two to the next, among which there is at most one power of ten. Multiplied by the power of ten in `scale`,
// the short ones are whole; from `powerOfTen` on, that is `scaleFromPower`. A scale of 0 marks numbers beyond the limit.
struct BinaryRange {
  double powerOfTen = 0;
  double scale = 0;
  double scaleFromPower = 0;
};

// `scale` gives the numbers 15 digits before the point.
constexpr double scaleOfShortNumbers(double scale) { return std::min(scale, std::max(scale / 100, 1e4)); }

// A double holds no greater power of ten than 10^22 exactly, which gives the numbers from 2^-26 on 15 digits before the point.
constexpr int leastExponent = -26;
constexpr int greatestExponent = 43;
constexpr auto binaryRanges = [] {
  std::array<BinaryRange, greatestExponent - leastExponent + 1> ranges;
  double end = 0x1p-25;
  double scale = 1e22;
  for (BinaryRange& range : ranges) {
    const double powerOfTen = 1e15 / scale;
    range = {powerOfTen, scaleOfShortNumbers(scale), powerOfTen < magnitudeLimit ? scaleOfShortNumbers(scale / 10) : 0};
    if (end >= range.powerOfTen) scale /= 10;
    end *= 2;
  }
  return ranges;
}();

// Rounds a number that is less than 2^51, because doubles as large as this term have no fraction.
inline double roundToWhole(double number) {
  constexpr double term = 0x1.8p52;
  return number + term - term;
}

}  // namespace arithmetic

// Removes the error from the result of a calculation. A sum or a difference can be much smaller than its operands, and then has the error
// of the largest of them. Whole numbers, infinite ones, NaN and null are returned unchanged.
inline double withoutRoundingError(double result, double largestOperand = 0) {
  // Whole numbers, halves and quarters are exact. Leaving early saves the time that a division takes.
  const double quarters = result * 4;
  if (arithmetic::roundToWhole(quarters) == quarters) return result;

  constexpr int mantissaBits = 52;
  constexpr int exponentBias = 1023;
  const double magnitude = std::max(std::fabs(result), std::fabs(largestOperand));
  const auto exponent = int(std::bit_cast<std::uint64_t>(magnitude) >> mantissaBits) - exponentBias;
  const auto index = std::size_t(exponent - arithmetic::leastExponent);
  if (index >= arithmetic::binaryRanges.size()) return result;

  // The operands of the division are exact, so it gives the double that a literal with these digits has. A scale of 0 gives NaN.
  const arithmetic::BinaryRange& range = arithmetic::binaryRanges[index];
  const double scale = magnitude < range.powerOfTen ? range.scale : range.scaleFromPower;
  const double rounded = arithmetic::roundToWhole(result * scale) / scale;
  return std::fabs(rounded - result) <= magnitude * arithmetic::maxRelativeError ? rounded : result;
}

inline double addNumbers(double a, double b) { return withoutRoundingError(a + b, std::max(std::fabs(a), std::fabs(b))); }
inline double subtractNumbers(double a, double b) { return addNumbers(a, -b); }
inline double multiplyNumbers(double a, double b) { return withoutRoundingError(a * b); }
inline double divideNumbers(double a, double b) { return withoutRoundingError(a / b); }

// Whether a difference between the numbers is only an error of calculating, so that subtractNumbers gives 0.
inline bool areSameNumbers(double a, double b) {
  const double magnitude = std::max(std::fabs(a), std::fabs(b));
  return a == b || (magnitude < arithmetic::magnitudeLimit && std::fabs(a - b) <= magnitude * arithmetic::maxRelativeError);
}

// Returns the remainder of a division, with the sign of `a`. It is 0 for 0.3 and 0.1.
double remainderOf(double a, double b);

// These cut or round the number at a decimal place, which may be negative. Halves are rounded away from zero.
double truncateToPlaces(double number, double places);
double roundToPlaces(double number, double places);

// Adds any count of numbers. What each addition loses is added separately, so that only the errors of the numbers themselves remain. These
// can add up in proportion to the sum of the magnitudes, as in a million accounts that are all settled.
class NumberSum {
 public:
  void add(double number) {
    const double sum = sum_ + number;
    error_ += std::fabs(sum_) >= std::fabs(number) ? sum_ - sum + number : number - sum + sum_;
    sum_ = sum;
    sumOfMagnitudes_ += std::fabs(number);
  }

  double value() const { return std::isfinite(sum_) ? withoutRoundingError(sum_ + error_, sumOfMagnitudes_) : sum_; }

 private:
  double sum_ = 0;
  double error_ = 0;
  double sumOfMagnitudes_ = 0;
};

}  // namespace vm
