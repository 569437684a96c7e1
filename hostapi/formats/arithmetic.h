#pragma once
// Calculating with doubles as people calculate with decimals.
//
// A double holds 19.53 or 0.07 only approximately, and each operation adds to the error: 36.5 * 1.19 gives 43.434999999999995 and
// 19.53 - 1.88 - 17.65 gives -3.6e-15. Here the double that is nearest to a decimal of up to 15 digits stands for this decimal. If the sum,
// difference, product or quotient of two decimals is such a decimal, too, then it is exact. Otherwise it keeps all its digits, as 1 / 3
// does.
//
// Doubles that stand for no decimal are results that had to be rounded. If one of them is calculated with, and the result agrees with a
// short number up to the error that it can have, then it is this number: 1 / 3 * 3 is 1.

#include <algorithm>
#include <cmath>
#include <cstdint>

namespace vm {

namespace arithmetic {

// Rounds a number that is less than 2^51, because doubles as large as this term have no fraction.
inline double roundToWhole(double number) {
  constexpr double term = 0x1.8p52;
  return number + term - term;
}

// Whole numbers, halves and quarters have no error. Returning them at once saves the time that the divisions take.
inline bool isWholeNumberOfQuarters(double number) { return roundToWhole(number * 4) == number * 4; }

// These remove the error from the result of an operation with doubles.
double correctSum(double sum, double a, double b);
double correctProduct(double product, double a, double b);
double correctNumber(double number);

}  // namespace arithmetic

inline double addNumbers(double a, double b) {
  const double sum = a + b;
  return arithmetic::isWholeNumberOfQuarters(sum) ? sum : arithmetic::correctSum(sum, a, b);
}

inline double subtractNumbers(double a, double b) { return addNumbers(a, -b); }

inline double multiplyNumbers(double a, double b) {
  const double product = a * b;
  return arithmetic::isWholeNumberOfQuarters(product) ? product : arithmetic::correctProduct(product, a, b);
}

double divideNumbers(double a, double b);

double squareRootOf(double number);

// Removes the error from the result of a mathematical function if it agrees with a short number: 64 ^ (1 / 3) is 4.
double toShortNumber(double result);

// Removes the error from a number that was calculated elsewhere, such as in a database, if it agrees with a decimal. By chance many results
// do so, which would then lose their last digits, so the number is only for rounding, comparing and formatting. Infinite numbers, NaN and
// null are returned unchanged.
inline double withoutRoundingError(double number) {
  return arithmetic::isWholeNumberOfQuarters(number) ? number : arithmetic::correctNumber(number);
}

// Returns the number by which rows are sorted and grouped, and values compared. It has 15 digits, so that results that look the same are
// the same, and is free of the errors that the same ratio of other operands can have.
double comparableNumber(double number);

// Whether the numbers have the same comparable number. Of two numbers that are not the same, the lesser one is sorted before the greater
// one.
inline bool areSameNumbers(double a, double b) {
  constexpr double greatestDifference = 0x1p-46;
  const bool areNear = std::fabs(a - b) <= std::max(std::fabs(a), std::fabs(b)) * greatestDifference;
  return a == b || (areNear && comparableNumber(a) == comparableNumber(b));
}

// Returns the remainder of a division, with the sign of `a`. It is 0 for 0.3 and 0.1.
double remainderOf(double a, double b);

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

  double value() const;

 private:
  static constexpr double unitsPerWhole = 1e9;

  void addLongNumber(double number);
  void addInexact(double number);

  __int128 units_ = 0;
  double inexactSum_ = 0;
  double lostDigits_ = 0;
  double inexactMagnitude_ = 0;
};

}  // namespace vm
