#include "hostapi/formats/arithmetic.h"

#include <array>
#include <bit>
#include <cstddef>
#include <cstdint>

namespace vm {

using namespace arithmetic;

namespace {

// ---- Decimals ----

// The greatest powers of ten up to 2^0, 2^1, 2^2 and so on.
constexpr auto scales = [] {
  std::array<double, 71> scales;
  double limit = 1;
  double scale = 1;
  for (double& next : scales) {
    if (scale * 10 <= limit) scale *= 10;
    next = scale;
    limit *= 2;
  }
  return scales;
}();

// Returns the greatest power of ten whose product with the number is below 2^51, so that it can be rounded to a whole number. From 2^51 on
// it is 0, and very small numbers have the last power of the table.
double greatestScaleOf(double number) {
  constexpr int mantissaBits = 52;
  constexpr int exponentBias = 1023;
  constexpr int greatestExponent = 50;
  const int exponent = int(std::bit_cast<std::uint64_t>(std::fabs(number)) >> mantissaBits) - exponentBias;
  return exponent > greatestExponent ? 0 : scales[std::min(std::size_t(greatestExponent - exponent), scales.size() - 1)];
}

// Returns the power of ten that makes a decimal with 15 digits whole.
double scaleOf(double number) {
  constexpr double decimalLimit = 1e15;
  const double scale = greatestScaleOf(number);
  return std::fabs(number) * scale < decimalLimit ? scale : std::max(scale / 10, 1.0);
}

// The operands of the division are exact, so it gives the double that a literal with these digits has. A scale of 0 gives NaN.
double roundToScale(double number, double scale) { return roundToWhole(number * scale) / scale; }

bool isWholeAtScale(double number, double scale) { return roundToScale(number, scale) == number; }

bool isDecimal(double number) { return isWholeAtScale(number, scaleOf(number)); }

// ---- Errors of rounded numbers ----

// The greatest error of a few operations, relative to the largest of the operands and the result.
constexpr double maxRelativeError = 0x1p-51;

// The fourth place of a large amount of money is no error.
double greatestErrorOf(double magnitude) {
  constexpr double limit = 0.00004;
  return std::min(magnitude * maxRelativeError, limit);
}

// Rounds to 12 digits, or to two places if these are more. With 15 digits, many results would agree with a short number by chance.
double toShortNumber(double number, double magnitude) {
  if (isWholeNumberOfQuarters(number)) return number;

  const double scale = scaleOf(magnitude);
  const double shortNumber = roundToScale(number, std::max(scale / 1000, 100.0));
  return std::fabs(shortNumber - number) <= greatestErrorOf(magnitude) ? shortNumber : number;
}

// Returns the fraction with the smallest numbers between two positive ones. It has the additional digits of its type in each step.
long double simplestBetween(long double low, long double high) {
  const long double whole = std::floor(low);
  if (whole == low) return whole;
  if (whole + 1 <= high) return whole + 1;
  return whole + 1 / simplestBetween(1 / (high - whole), 1 / (low - whole));
}

// Results of the same calculation with other operands, such as 22 / 12 / 4.1 and 1584 / 12 / 295.2, can differ in their last digits. They
// are all near the same fraction.
double simplestNumberNear(double number) {
  const long double magnitude = std::fabs(number);
  const long double error = magnitude * maxRelativeError;
  return std::copysign(double(simplestBetween(magnitude - error, magnitude + error)), number);
}

// Returns the double that is nearest to the quotient of the decimals for which the operands stand. Multiplied by the same power of ten,
// both become whole numbers, which have no error.
double quotientOf(double a, double b) {
  const double scale = greatestScaleOf(std::max(std::fabs(a), std::fabs(b)));
  const double unitsOfA = roundToWhole(a * scale);
  const double unitsOfB = roundToWhole(b * scale);
  const bool areExact = unitsOfA / scale == a && unitsOfB / scale == b;
  return areExact ? unitsOfA / unitsOfB : a / b;
}

// ---- Places ----

// Returns number * 10^places. A positive power of ten is exact, and a negative one is not.
double movePoint(double number, double places) { return places < 0 ? number / std::pow(10, -places) : number * std::pow(10, places); }

template <class ToWholeNumber>
double changeAtPlace(double number, double places, ToWholeNumber toWholeNumber) {
  constexpr double maxPlaces = 300;
  places = std::clamp(places, -maxPlaces, maxPlaces);
  const double magnitude = withoutRoundingError(std::fabs(number));

  // Numbers beyond the limit have no digits behind the point.
  constexpr double fractionLimit = 0x1p52;
  double scaled = movePoint(magnitude, places);
  const bool hasOnlyThesePlaces = !(scaled < fractionLimit) || movePoint(std::round(scaled), -places) == magnitude;
  if (hasOnlyThesePlaces) return std::copysign(magnitude, number);

  if (const double scale = scaleOf(magnitude); isWholeAtScale(magnitude, scale))
    scaled = roundToWhole(magnitude * scale) / movePoint(scale, -places);
  return std::copysign(movePoint(toWholeNumber(scaled), -places), number);
}

}  // namespace

double toShortNumber(double result) { return toShortNumber(result, std::fabs(result)); }

double arithmetic::correctNumber(double number) {
  const double decimal = roundToScale(number, std::max(scaleOf(number), 100.0));
  return std::fabs(decimal - number) <= greatestErrorOf(std::fabs(number)) ? decimal : number;
}

double arithmetic::correctSum(double sum, double a, double b) {
  const double magnitude = std::max({std::fabs(a), std::fabs(b), std::fabs(sum)});
  const double scale = greatestScaleOf(magnitude);
  if (isWholeAtScale(a, scale) && isWholeAtScale(b, scale)) return roundToScale(sum, scale);

  const bool isUnchanged = sum == a || sum == b;
  return isUnchanged || (isDecimal(a) && isDecimal(b)) ? sum : toShortNumber(sum, magnitude);
}

double arithmetic::correctProduct(double product, double a, double b) {
  // Most numbers have up to four places, and are multiplied faster as whole numbers.
  constexpr double unitsPerWhole = 1e4;
  constexpr double exactLimit = 0x1p53;
  const double unitsOfA = roundToWhole(a * unitsPerWhole);
  const double unitsOfB = roundToWhole(b * unitsPerWhole);
  const double units = unitsOfA * unitsOfB;
  const bool isExact = std::fabs(units) < exactLimit && unitsOfA / unitsPerWhole == a && unitsOfB / unitsPerWhole == b;
  if (isExact) return units / (unitsPerWhole * unitsPerWhole);

  // A decimal near the product is right if dividing it by one of the operands gives the other. So x / y * y is x. The square of a root is
  // right if it has this root.
  const double magnitude = std::fabs(product);
  const double decimal = roundToScale(product, scaleOf(product));
  if (!(std::fabs(decimal - product) <= magnitude * maxRelativeError)) return product;
  if (quotientOf(decimal, b) == a || quotientOf(decimal, a) == b || (a == b && std::sqrt(decimal) == a)) return decimal;
  return isDecimal(a) && isDecimal(b) ? product : toShortNumber(product, magnitude);
}

double divideNumbers(double a, double b) {
  const double quotient = quotientOf(a, b);
  if (isWholeNumberOfQuarters(quotient)) return quotient;

  const double shortNumber = toShortNumber(quotient);
  if (shortNumber == quotient) return quotient;

  // The dividend may be a product that had to be rounded. The short number is right if multiplying it gives the dividend.
  const bool areDecimals = isDecimal(a) && isDecimal(b);
  return areDecimals && multiplyNumbers(shortNumber, b) != a ? quotient : shortNumber;
}

// A short number near the root is right only if its square is the number. So sqrt(x) * sqrt(x) is x.
double squareRootOf(double number) {
  const double root = std::sqrt(number);
  const double shortNumber = toShortNumber(root);
  return multiplyNumbers(shortNumber, shortNumber) == number ? shortNumber : root;
}

double comparableNumber(double number) {
  // From 10^11 on, 15 digits do not include the four places that a double can hold.
  const double magnitude = std::fabs(number);
  const bool hasScale = 1e-8 <= magnitude && magnitude < 1e11;
  if (isWholeNumberOfQuarters(number)) return number;
  if (!hasScale) return correctNumber(number);

  // Near the middle between two numbers with 15 digits, an error could decide to which of them the number is rounded.
  const double scale = scaleOf(number);
  const double units = number * scale;
  const double roundedUnits = roundToWhole(units);
  const bool isNearMiddle = std::fabs(units - roundedUnits) + std::fabs(units) * maxRelativeError >= 0.5;
  return isNearMiddle ? roundToScale(simplestNumberNear(number), scale) : roundedUnits / scale;
}

double remainderOf(double a, double b) {
  const double scale = greatestScaleOf(std::max(std::fabs(a), std::fabs(b)));
  if (isWholeAtScale(a, scale) && isWholeAtScale(b, scale)) return std::fmod(roundToWhole(a * scale), roundToWhole(b * scale)) / scale;

  const double remainder = std::fmod(a, b);
  const bool isMultiple = std::fabs(b) - std::fabs(remainder) <= greatestErrorOf(std::fabs(a));
  return isMultiple ? 0 : toShortNumber(remainder, std::fabs(a));
}

double truncateToPlaces(double number, double places) {
  return changeAtPlace(number, places, [](double scaled) { return std::trunc(scaled); });
}

double roundToPlaces(double number, double places) {
  return changeAtPlace(number, places, [](double scaled) { return std::round(scaled); });
}

// ---- Sums of many numbers ----

void NumberSum::addLongNumber(double number) {
  const double scale = std::min(greatestScaleOf(number), unitsPerWhole);
  const double units = roundToWhole(number * scale);
  if (units / scale == number)
    units_ += __int128(units) * std::int64_t(unitsPerWhole / scale);
  else
    addInexact(number);
}

void NumberSum::addInexact(double number) {
  const double sum = inexactSum_ + number;
  lostDigits_ += std::fabs(inexactSum_) >= std::fabs(number) ? inexactSum_ - sum + number : number - sum + inexactSum_;
  inexactSum_ = sum;
  inexactMagnitude_ += std::fabs(number);
}

double NumberSum::value() const {
  constexpr auto wholeUnits = std::int64_t(unitsPerWhole);
  NumberSum total = *this;
  total.addInexact(double(units_ / wholeUnits));
  total.addInexact(double(units_ % wholeUnits) / unitsPerWhole);
  if (!std::isfinite(total.inexactSum_)) return total.inexactSum_;

  const double sum = total.inexactSum_ + total.lostDigits_;
  return toShortNumber(sum, std::max(std::fabs(sum), inexactMagnitude_));
}

}  // namespace vm
