#include "hostapi/formats/digits.h"

#include <algorithm>
#include <charconv>
#include <cmath>
#include <iterator>
#include <limits>

#include "hostapi/formats/number.h"

namespace vm {

Digits::Digits(double value) : negative(value < 0) {
  if (value == 0) return;

  // The buffer receives a text such as "1.25e-03".
  char buffer[32];
  const char* end = std::to_chars(buffer, std::end(buffer), std::fabs(value), std::chars_format::scientific).ptr;
  const char* next = buffer;
  for (; *next != 'e'; next++) {
    if (*next != '.') digits[count++] = *next;
  }
  const int exponent = parseLeadingInteger({next + 1, end});
  pointPosition = exponent + 1;
}

Digits::Digits(Decimal value) : negative(value.units < 0) {
  if (value.units == 0) return;
  count = static_cast<int>(std::to_chars(digits, std::end(digits), value.magnitude()).ptr - digits);
  pointPosition = count - value.scale;
  dropTrailingZeros();
}

void Digits::dropTrailingZeros() {
  while (count > 0 && digits[count - 1] == '0') count--;
}

void Digits::truncate(int keptDigits) {
  count = std::clamp(keptDigits, 0, count);
  dropTrailingZeros();
}

void Digits::round(int keptDigits) {
  if (digitAt(keptDigits) < '5') return truncate(keptDigits);

  // The carry turns trailing nines into zeros, which are not stored.
  count = keptDigits;
  while (count > 0 && digits[count - 1] == '9') count--;
  if (count > 0) {
    digits[count - 1]++;
  } else {
    digits[count++] = '1';
    pointPosition++;
  }
}

void Digits::limit(DigitLimit limit) {
  constexpr int maxExactDigits = 16;
  constexpr int decimalsOfMoney = 2;
  const bool isExact = std::max(count, pointPosition) <= maxExactDigits && count - pointPosition <= decimalsOfMoney;
  const int keptDigits = std::min(isExact ? count : limit.significant, pointPosition + limit.decimals);
  if (keptDigits < count) round(keptDigits);
}

double Digits::toDouble() const {
  // Only rounding up can take the digits of a double out of its range.
  const double overflow = std::copysign(std::numeric_limits<double>::infinity(), negative ? -1 : 1);
  return parseNumber(ProgramText(toGeneralText('.', Notation::scientificIfExtreme))).value_or(overflow);
}

std::string Digits::toGeneralText(char decimalSeparator, Notation notation) const {
  constexpr int maxFixedDigits = 15;
  if (isZero()) return "0";

  const bool isScientific =
      notation == Notation::scientificIfExtreme && (pointPosition > maxFixedDigits || pointPosition <= -maxFixedDigits);
  const int digitsBeforePoint = isScientific ? 1 : pointPosition;

  // A number below 1 starts at a negative index, which yields the zeros before its first digit.
  std::string text;
  if (negative) text += '-';
  for (int index = std::min(digitsBeforePoint - 1, 0); index < std::max(digitsBeforePoint, count); index++) {
    if (index == digitsBeforePoint) text += decimalSeparator;
    text += digitAt(index);
  }
  if (isScientific) text += (pointPosition > 0 ? "E+" : "E") + std::to_string(pointPosition - 1);
  return text;
}

}  // namespace vm
