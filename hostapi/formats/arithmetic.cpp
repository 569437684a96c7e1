#include "hostapi/formats/arithmetic.h"

#include <array>
#include <bit>
#include <cstddef>
#include <cstdint>

namespace vm {

using namespace arithmetic;

namespace {

constexpr double decimalLimit = 1e15;

// The greatest powers of ten up to 2^0, 2^1, 2^2 and so on. A double holds none above 10^22 exactly.
constexpr auto scales = [] {
  std::array<double, 75> scales;
  double limit = 1;
  double scale = 1;
  for (double& next : scales) {
    if (scale * 10 <= limit) scale *= 10;
    next = scale;
    limit *= 2;
  }
  return scales;
}();

// Returns the greatest power of ten from the table whose product with the magnitude is below 10^15, or 1 for greater magnitudes.
double scaleOf(double magnitude) {
  constexpr int mantissaBits = 52;
  constexpr int exponentBias = 1023;
  constexpr int greatestExponent = 50;
  const int exponent = int(std::bit_cast<std::uint64_t>(magnitude) >> mantissaBits) - exponentBias;
  const double scale = scales[std::min(std::size_t(std::max(greatestExponent - exponent, 0)), scales.size() - 1)];
  return magnitude * scale < decimalLimit ? scale : std::max(scale / 10, 1.0);
}

struct WholeNumbers {
  double a;
  double b;
  double scale;

  // Whether the operands are these whole numbers, divided by the scale.
  bool areExact;
};

WholeNumbers toWholeNumbers(double a, double b) {
  const double scale = scaleOf(std::max(std::fabs(a), std::fabs(b)));
  const double wholeA = roundToWhole(a * scale);
  const double wholeB = roundToWhole(b * scale);
  return {wholeA, wholeB, scale, wholeA / scale == a && wholeB / scale == b};
}

// Returns number * 10^places. A positive power of ten is exact, and a negative one is not.
double movePoint(double number, double places) { return places < 0 ? number / std::pow(10, -places) : number * std::pow(10, places); }

}  // namespace

double arithmetic::roundAtMagnitude(double number, double magnitude) {
  constexpr double leastMagnitude = 1e-8;
  if (!(leastMagnitude <= magnitude && magnitude < decimalLimit)) return number;

  // The operands of the division are exact, so it gives the double that a literal with these digits has.
  const double scale = scaleOf(magnitude);
  return roundToWhole(number * scale) / scale;
}

double divideNumbers(double a, double b) {
  const WholeNumbers whole = toWholeNumbers(a, b);
  return whole.areExact ? whole.a / whole.b : a / b;
}

double remainderOf(double a, double b) {
  const WholeNumbers whole = toWholeNumbers(a, b);
  return whole.areExact ? std::fmod(whole.a, whole.b) / whole.scale : std::fmod(a, b);
}

double truncateToPlaces(double number, double places) { return movePoint(std::trunc(roundTo15Digits(movePoint(number, places))), -places); }

double roundToPlaces(double number, double places) { return movePoint(std::round(roundTo15Digits(movePoint(number, places))), -places); }

// ---- Sums of many numbers ----

void NumberSum::addLongNumber(double number) {
  const double magnitude = std::fabs(number);
  const double scale = std::min(scaleOf(magnitude), unitsPerWhole);
  const double units = roundToWhole(number * scale);
  if (magnitude < decimalLimit && units / scale == number) return addWholeNumber(units, scale);

  // Below 2^53 units, a double has a 16th digit, such as the last one of the cents in a total of trillions.
  constexpr double wholeNumberLimit = 0x1p53;
  const double finerScale = scale * 10;
  const auto finerUnits = double(std::round(static_cast<long double>(number) * finerScale));
  const bool isExact = finerScale <= unitsPerWhole && std::fabs(finerUnits) < wholeNumberLimit && finerUnits / finerScale == number;
  if (isExact) return addWholeNumber(finerUnits, finerScale);
  addInexact(number);
}

void NumberSum::addWholeNumber(double units, double scale) { units_ += __int128(units) * std::int64_t(unitsPerWhole / scale); }

void NumberSum::addInexact(double number) {
  const double sum = inexactSum_ + number;
  lostDigits_ += std::fabs(inexactSum_) >= std::fabs(number) ? inexactSum_ - sum + number : number - sum + inexactSum_;
  inexactSum_ = sum;
  inexactMagnitude_ += std::fabs(number);
}

double NumberSum::value() const {
  constexpr auto wholeUnits = std::int64_t(unitsPerWhole);
  const bool isExact = inexactMagnitude_ == 0;
  NumberSum total = *this;
  total.addInexact(double(units_ / wholeUnits));
  total.addInexact(double(units_ % wholeUnits) / unitsPerWhole);
  if (!std::isfinite(total.inexactSum_)) return total.inexactSum_;

  const double sum = total.inexactSum_ + total.lostDigits_;
  return isExact ? sum : roundAtMagnitude(sum, std::max(std::fabs(sum), inexactMagnitude_));
}

}  // namespace vm
