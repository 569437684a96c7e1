#include "hostapi/formats/digits.h"

#include <charconv>

namespace vm {

Digits::Digits(double value) : negative(value < 0) {
  if (value == 0) return;
  char written[32];  // d.ddde-dd
  const char* end = std::to_chars(written, std::end(written), std::fabs(value), std::chars_format::scientific).ptr;
  const char* c = written;
  for (; *c != 'e'; c++) {
    if (*c != '.') digits[count++] = *c;
  }
  c += c[1] == '+' ? 2 : 1;
  std::from_chars(c, end, pointPosition);
  pointPosition++;
}

Digits::Digits(Decimal value) : negative(value.units < 0) {
  if (value.units == 0) return;
  const auto magnitude = negative ? 0 - static_cast<std::uint64_t>(value.units) : static_cast<std::uint64_t>(value.units);
  count = static_cast<int>(std::to_chars(digits, std::end(digits), magnitude).ptr - digits);
  pointPosition = count - value.scale;
  dropTrailingZeros();
}

void Digits::dropTrailingZeros() {
  while (count > 0 && digits[count - 1] == '0') count--;
}

void Digits::round(int places) {
  if (places >= count) return;
  const bool up = places >= 0 && digits[places] >= '5';
  count = std::max(places, 0);
  if (!up) return dropTrailingZeros();
  while (count > 0 && digits[count - 1] == '9') count--;
  if (count > 0) {
    digits[count - 1]++;
  } else {
    digits[count++] = '1';
    pointPosition++;
  }
}

std::string Digits::toGeneralText(char decimal, bool exponents) const {
  if (isZero()) return "0";
  std::string result;
  if (negative) result += '-';
  const bool plain = !exponents || (pointPosition > -15 && pointPosition <= 15);
  const int whole = plain ? pointPosition : 1;
  for (int i = std::min(whole - 1, 0); i < std::max(whole, count); i++) {
    if (i == whole) result += decimal;
    result += digitAt(i);
  }
  if (!plain) result += (pointPosition > 0 ? "E+" : "E") + std::to_string(pointPosition - 1);
  return result;
}

}  // namespace vm
