#pragma once
// How the user writes numbers, dates and money: section "intl" of the settings.

#include <string>

namespace vm {

struct Intl {
  char decimal = '.', thousands = ',', time = ':';
  int dateOrder = 0;                                                            // 0 month day year, 1 day month year, 2 year month day
  std::string shortDate = "m/d/yy", longDate = "mmmm d, yyyy", currency = "$";  // dates are display masks
  int currencyDigits = 2, currencyForm = 0, negativeCurrencyForm = 0;           // forms as the settings number them
  std::string currencyMask(bool negative) const;
};
const Intl& intl();  // kept until reloadIntl
void reloadIntl();

}  // namespace vm
