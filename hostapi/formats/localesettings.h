#pragma once
// How the user writes numbers, dates and money: section "intl" of the settings.

#include <string>

namespace vm {

struct LocaleSettings {
  char decimalSeparator = '.', thousandsSeparator = ',', timeSeparator = ':';
  int dateOrder = 0;  // 0 month day year, 1 day month year, 2 year month day
  std::string shortDateMask = "m/d/yy", longDateMask = "mmmm d, yyyy", currencySymbol = "$";  // dates are display masks
  int currencyDigits = 2, currencyForm = 0, negativeCurrencyForm = 0;                         // forms as the settings number them
  std::string currencyMask(bool negative) const;
};
const LocaleSettings& localeSettings();  // kept until reloadIntl
void reloadLocaleSettings();

}  // namespace vm
