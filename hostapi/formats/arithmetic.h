#pragma once
// Calculating with doubles as people calculate with decimals.
//
// A double holds 19.53 or 0.07 only approximately, and each operation adds to the error: 36.5 * 1.19 gives 43.434999999999995 and
// 19.53 - 1.88 - 17.65 gives -3.6e-15. Here a result that agrees with a number of 15 digits up to such an error is that number, so that it
// is formatted, rounded, compared and grouped as people expect. All other results keep their digits: 1 / 3 * 3 is 1. So do calculations
// with numbers from 10^13 on, because 15 digits would not reach their cents.

#include <algorithm>
#include <array>
#include <bit>
#include <cmath>
#include <cstdint>

namespace vm {

namespace arithmetic {

// The greatest error of an operation whose operands were rounded to doubles, relative to the largest of the operands and the result.
constexpr double maxRelativeError = 0x1p-51;

constexpr int significantDigits = 15;
constexpr double magnitudeLimit = 1e13;

// The powers of ten from 10^leastPower on. Those from 10^0 to 10^22 are exact.
constexpr int leastPower = -9;
constexpr std::array powersOfTen = {1e-9, 1e-8, 1e-7, 1e-6, 1e-5, 1e-4, 1e-3, 1e-2, 1e-1, 1e0,  1e1,  1e2,  1e3,  1e4,  1e5,  1e6,
                                    1e7,  1e8,  1e9,  1e10, 1e11, 1e12, 1e13, 1e14, 1e15, 1e16, 1e17, 1e18, 1e19, 1e20, 1e21, 1e22};
constexpr double powerOfTen(int exponent) { return powersOfTen[std::size_t(exponent - leastPower)]; }

// Returns how many decimal places the 15 digits of a number below the limit reach, or more than 22 for a very small number.
inline int decimalPlacesOf(double magnitude) {
  constexpr int mantissaBits = 52;
  constexpr int exponentBias = 1023;
  const int binaryExponent = int(std::bit_cast<std::uint64_t>(magnitude) >> mantissaBits) - exponentBias;

  // This is the product with the decimal logarithm of 2, rounded down. The decimal exponent is either this one or the next.
  const int decimalExponent = (binaryExponent * 1233) >> 12;
  if (decimalExponent < leastPower) return significantDigits - leastPower;
  const bool isNext = magnitude >= powerOfTen(decimalExponent + 1);
  return significantDigits - 1 - decimalExponent - (isNext ? 1 : 0);
}

}  // namespace arithmetic

// Removes the error from the result of a calculation. A sum or a difference can be much smaller than its operands, and then has the error
// of the largest of them. Whole numbers, infinite ones, NaN and null are returned unchanged.
inline double withoutRoundingError(double result, double largestOperand = 0) {
  const double magnitude = std::max(std::fabs(result), std::fabs(largestOperand));
  const bool canHaveError = magnitude < arithmetic::magnitudeLimit && double(std::int64_t(result)) != result;
  if (!canHaveError) return result;

  constexpr int lastExactPower = 22;
  const int places = arithmetic::decimalPlacesOf(magnitude);
  if (places > lastExactPower) return result;

  // Both operands of the division are exact, so it gives the double that a literal with these digits has.
  const double scale = arithmetic::powerOfTen(places);
  const double scaled = result * scale;
  const double rounded = double(std::int64_t(scaled + std::copysign(0.5, scaled))) / scale;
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

// Adds any count of numbers. The errors of the additions are added separately, so they do not grow with the count.
class NumberSum {
 public:
  void add(double number) {
    const double sum = sum_ + number;
    error_ += std::fabs(sum_) >= std::fabs(number) ? sum_ - sum + number : number - sum + sum_;
    sum_ = sum;
    largest_ = std::max(largest_, std::fabs(sum));
  }

  double value() const { return std::isfinite(sum_) ? withoutRoundingError(sum_ + error_, largest_) : sum_; }

 private:
  double sum_ = 0;
  double error_ = 0;
  double largest_ = 0;
};

}  // namespace vm
