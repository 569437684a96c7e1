#include "hostapi/digits.h"

#include <charconv>

namespace vm {

Digits::Digits(double value) : negative(value < 0) {
  if (value == 0) return;
  char written[32];  // d.ddde-dd
  const char* end = std::to_chars(written, std::end(written), std::fabs(value), std::chars_format::scientific).ptr;
  const char* c = written;
  for (; *c != 'e'; c++) {
    if (*c != '.') text[count++] = *c;
  }
  c += c[1] == '+' ? 2 : 1;
  std::from_chars(c, end, point);
  point++;
}

Digits::Digits(Decimal value) : negative(value.units < 0) {
  if (value.units == 0) return;
  const auto magnitude = negative ? 0 - static_cast<std::uint64_t>(value.units) : static_cast<std::uint64_t>(value.units);
  count = static_cast<int>(std::to_chars(text, std::end(text), magnitude).ptr - text);
  point = count - value.scale;
  cutZeros();
}

void Digits::cutZeros() {
  while (count > 0 && text[count - 1] == '0') count--;
}

void Digits::round(int places) {
  if (places >= count) return;
  const bool up = places >= 0 && text[places] >= '5';
  count = std::max(places, 0);
  if (!up) return cutZeros();
  while (count > 0 && text[count - 1] == '9') count--;
  if (count > 0) {
    text[count - 1]++;
  } else {
    text[count++] = '1';
    point++;
  }
}

std::string Digits::general(char decimal, bool exponents) const {
  if (isZero()) return "0";
  std::string result;
  if (negative) result += '-';
  const bool plain = !exponents || (point > -15 && point <= 15);
  const int whole = plain ? point : 1;
  for (int i = std::min(whole - 1, 0); i < std::max(whole, count); i++) {
    if (i == whole) result += decimal;
    result += at(i);
  }
  if (!plain) result += (point > 0 ? "E+" : "E") + std::to_string(point - 1);
  return result;
}

}  // namespace vm
