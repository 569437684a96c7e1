#pragma once
// Calculating with doubles as people calculate with decimals.
//
// A double holds 19.53 or 0.07 only approximately, and each operation adds to the error: 19.53 - 1.88 - 17.65 gives -3.6e-15. A decimal of
// up to 15 digits has a double of its own. So sums and differences are rounded to 15 digits, and so is every number that decides something:
// when it is compared, sorted, grouped, cut, rounded or formatted. Products, quotients and functions keep what the processor gives.

#include <algorithm>
#include <cmath>
#include <cstdint>
#include <iterator>

#include "hostapi/formats/decimal.h"

namespace vm {

namespace arithmetic {

// Rounds a number that is less than 2^51, because doubles as large as this term have no fraction.
inline double roundToWhole(double number) {
  constexpr double term = 0x1.8p52;
  return number + term - term;
}

// Returns the number rounded at the 15th digit of `magnitude`.
double roundAtMagnitude(double number, double magnitude);

// Whole numbers, halves and quarters have no error. Returning them at once saves the time that the division takes.
inline bool isWholeNumberOfQuarters(double number) { return roundToWhole(number * 4) == number * 4; }

}  // namespace arithmetic

// Returns the double that stands for the first 15 digits of the number. Numbers from 10^15 on, numbers below 10^-8, infinite numbers, NaN
// and null are returned unchanged.
inline double roundTo15Digits(double number) {
  return arithmetic::isWholeNumberOfQuarters(number) ? number : arithmetic::roundAtMagnitude(number, std::fabs(number));
}

// The error of a sum is that of its largest operand.
inline double addNumbers(double a, double b) {
  const double sum = a + b;
  if (arithmetic::isWholeNumberOfQuarters(sum)) return sum;
  return arithmetic::roundAtMagnitude(sum, std::max({std::fabs(a), std::fabs(b), std::fabs(sum)}));
}

inline double subtractNumbers(double a, double b) { return addNumbers(a, -b); }

// Two decimals are divided as whole numbers, so that equal ratios of different decimals are the same double. The remainder has the sign of
// `a`.
double divideNumbers(double a, double b);
double remainderOf(double a, double b);

// Returns whether the numbers have the same 15 digits.
inline bool areSameNumbers(double a, double b) {
  constexpr double greatestDifference = 0x1p-46;
  const bool areNear = std::fabs(a - b) <= std::max(std::fabs(a), std::fabs(b)) * greatestDifference;
  return a == b || (areNear && roundTo15Digits(a) == roundTo15Digits(b));
}

// These cut or round the number at a decimal place, which may be negative. Halves are rounded away from zero.
double truncateToPlaces(double number, double places);
double roundToPlaces(double number, double places);

// Adds any count of numbers. The sum of numbers with up to nine places is exact, whatever their signs and magnitudes. Of the others, such
// as quotients, what each addition loses is added separately, so that only the errors of the numbers themselves remain.
class NumberSum {
 public:
  void add(double number) {
    constexpr double largeNumber = 1e6;
    const double units = arithmetic::roundToWhole(number * unitsPerWhole);
    if (std::fabs(number) < largeNumber && units / unitsPerWhole == number)
      units_ += std::int64_t(units);
    else
      addLongNumber(number);
  }

  void add(const Decimal& number) {
    if (number.scale < std::size(unitsAtScale))
      units_ += __int128(number.units) * unitsAtScale[number.scale];
    else
      addInexact(number.toDouble());
  }

  double value() const;

 private:
  static constexpr double unitsPerWhole = 1e9;

  // A unit of a decimal with this many places, as a multiple of the smallest unit that the sum holds exactly.
  static constexpr std::int64_t unitsAtScale[] = {1'000'000'000, 100'000'000, 10'000'000, 1'000'000, 100'000, 10'000, 1'000, 100, 10, 1};

  void addLongNumber(double number);

  // Adds units / scale, which are both whole numbers.
  void addWholeNumber(double units, double scale);

  // Adds a number that is no multiple of the smallest unit.
  void addInexact(double number);

  __int128 units_ = 0;
  double inexactSum_ = 0;
  double lostDigits_ = 0;
  double inexactMagnitude_ = 0;
};

}  // namespace vm
