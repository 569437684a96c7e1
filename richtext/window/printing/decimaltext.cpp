#include "richtext/window/printing/decimaltext.h"

#include <algorithm>
#include <cstdlib>
#include <limits>

namespace richtext {

std::string formatThousandths(int thousandths, char separator) {
  const long long hundredths = (std::llabs(thousandths) + 5) / 10;
  const std::string sign = thousandths < 0 ? "-" : "";
  return sign + std::to_string(hundredths / 100) + separator + std::to_string(hundredths / 10 % 10) + std::to_string(hundredths % 10);
}

int parseThousandths(std::string_view text) {
  constexpr int maxWhole = std::numeric_limits<int>::max() / 1000 - 1;

  int whole = 0;
  int fraction = 0;
  int digitValue = 100;
  bool isInFraction = false;
  for (const char character : text) {
    isInFraction |= character == ',' || character == '.';
    if (character < '0' || character > '9') continue;

    if (isInFraction) {
      fraction += (character - '0') * digitValue;
      digitValue /= 10;
    } else {
      whole = std::min(whole * 10 + (character - '0'), maxWhole);
    }
  }
  return whole * 1000 + fraction;
}

}  // namespace richtext
