#include "hostapi/formats/arithmetic.h"

namespace vm {

namespace {

// Numbers beyond this one have no digits behind the point.
constexpr double fractionLimit = 0x1p52;

// Returns number * 10^places. A positive power of ten is exact, and a negative one is not.
double movePoint(double number, double places) { return places < 0 ? number / std::pow(10, -places) : number * std::pow(10, places); }

template <class ToWholeNumber>
double changeAtPlace(double number, double places, ToWholeNumber toWholeNumber) {
  constexpr double maxPlaces = 300;
  places = std::clamp(places, -maxPlaces, maxPlaces);
  const double scaled = withoutRoundingError(movePoint(std::fabs(number), places));
  if (!(scaled < fractionLimit)) return number;
  return std::copysign(movePoint(toWholeNumber(scaled), -places), number);
}

}  // namespace

double remainderOf(double a, double b) {
  const double remainder = std::fmod(a, b);
  const double magnitude = std::fabs(a);
  const double missing = std::fabs(b) - std::fabs(remainder);
  const bool isMultiple = magnitude < arithmetic::magnitudeLimit && missing <= magnitude * arithmetic::maxRelativeError;
  return isMultiple ? 0 : withoutRoundingError(remainder, a);
}

double truncateToPlaces(double number, double places) {
  return changeAtPlace(number, places, [](double scaled) { return std::trunc(scaled); });
}

double roundToPlaces(double number, double places) {
  return changeAtPlace(number, places, [](double scaled) { return std::round(scaled); });
}

}  // namespace vm
