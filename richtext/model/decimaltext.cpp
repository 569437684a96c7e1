#include "richtext/model/decimaltext.h"

#include <algorithm>
#include <cstddef>
#include <cstdlib>
#include <limits>

#include "hostapi/formats/localesettings.h"

namespace richtext {
namespace {

constexpr int thousandthsPerUnit = 1000;
constexpr int decimalsOfThousandths = 3;

}  // namespace

std::string formatThousandths(int thousandths, int decimals) {
  int step = 1;
  for (int i = decimals; i < decimalsOfThousandths; i++) step *= 10;

  const long long rounded = (std::llabs(thousandths) + step / 2) / step * step;
  const std::string fraction = std::to_string(thousandthsPerUnit + rounded % thousandthsPerUnit).substr(1, std::size_t(decimals));
  const std::string sign = thousandths < 0 ? "-" : "";
  return sign + std::to_string(rounded / thousandthsPerUnit) + vm::localeSettings().decimalSeparator + fraction;
}

int parseThousandths(std::string_view text) {
  constexpr int maxWhole = std::numeric_limits<int>::max() / thousandthsPerUnit - 1;

  std::size_t separator = text.find(vm::localeSettings().decimalSeparator);
  if (separator == text.npos) separator = text.find_first_of(".,");

  int whole = 0;
  int fraction = 0;
  int digitValue = thousandthsPerUnit / 10;
  for (std::size_t i = 0; i < text.size(); i++) {
    if (text[i] < '0' || text[i] > '9') continue;

    const int digit = text[i] - '0';
    if (i < separator) {
      whole = std::min(whole * 10 + digit, maxWhole);
    } else {
      fraction += digit * digitValue;
      digitValue /= 10;
    }
  }
  const int magnitude = whole * thousandthsPerUnit + fraction;
  return text.find('-') == text.npos ? magnitude : -magnitude;
}

}  // namespace richtext
