#include "hostapi/database/sqlnumber.h"

#include <algorithm>
#include <cassert>
#include <charconv>
#include <cmath>
#include <cstddef>
#include <iterator>

#include "hostapi/formats/number.h"

namespace vm {

// There is always a decimal point, and no leading zero in the exponent.
std::string scientificLiteral(double number) {
  assert(std::isfinite(number));
  char buffer[32];
  std::string text(buffer, std::to_chars(buffer, std::end(buffer), number, std::chars_format::scientific).ptr);
  if (text.find('.') == text.npos) text.insert(text.find('e'), ".0");
  if (const std::size_t exponentDigits = text.find('e') + 2; text[exponentDigits] == '0') text.erase(exponentDigits, 1);
  return text;
}

// The server reads a literal without an exponent as a decimal, and rounds it once more when it converts that. Up to this many digits and
// places the result is the same, because a double holds no greater power of ten exactly.
std::optional<std::string> numberLiteral(double number) {
  if (!std::isfinite(number)) return std::nullopt;

  constexpr std::size_t maxExactDigits = 15;
  constexpr std::size_t maxExactPlaces = 22;
  std::string text = formatNumberLiteral(number);
  const std::size_t places = text.size() - std::min(text.find('.'), text.size());
  return significantDigits(text).size() <= maxExactDigits && places <= maxExactPlaces ? text : scientificLiteral(number);
}

}  // namespace vm
