#include "hostapi/formats/localesettings.h"

#include <cstddef>
#include <iterator>
#include <optional>
#include <string_view>

#include "platform/files/profile.h"

namespace vm {

namespace {

// In these patterns "$" stands for the currency symbol and "0" for the amount.
constexpr std::string_view positiveCurrencyForms[] = {"$0", "0$", "$ 0", "0 $"};
constexpr std::string_view negativeCurrencyForms[] = {"($0)", "-$0", "$-0", "$0-", "(0$)", "-0$", "0-$", "0$-"};
constexpr int maxCurrencyDigits = 9;

std::string readTextSetting(const char* key, std::string_view fallback) { return platform::getProfileString("intl", key, fallback); }

// A setting that is present but empty gives `ifEmpty`.
char readSeparatorSetting(const char* key, char fallback, char ifEmpty) {
  const std::string text = readTextSetting(key, {&fallback, 1});
  return text.empty() ? ifEmpty : text[0];
}

// A setting outside the range from 0 to `max` gives 0.
int readNumberSetting(const char* key, int fallback, int max) {
  const int value = platform::getProfileInt("intl", key, fallback);
  return value >= 0 && value <= max ? value : 0;
}

LocaleSettings readLocaleSettings() {
  const LocaleSettings defaults;
  return {
      .decimalSeparator = readSeparatorSetting("sDecimal", defaults.decimalSeparator, defaults.decimalSeparator),
      .thousandsSeparator = readSeparatorSetting("sThousand", defaults.thousandsSeparator, '\0'),
      .timeSeparator = readSeparatorSetting("sTime", defaults.timeSeparator, defaults.timeSeparator),
      .dateOrder = DateOrder(readNumberSetting("iDate", int(defaults.dateOrder), int(DateOrder::yearMonthDay))),
      .shortDateMask = readTextSetting("sShortDate", defaults.shortDateMask),
      .longDateMask = readTextSetting("sLongDate", defaults.longDateMask),
      .currencySymbol = readTextSetting("sCurrency", defaults.currencySymbol),
      .currencyDigits = readNumberSetting("iCurrDigits", defaults.currencyDigits, maxCurrencyDigits),
      .currencyForm = readNumberSetting("iCurrency", defaults.currencyForm, int(std::size(positiveCurrencyForms)) - 1),
      .negativeCurrencyForm = readNumberSetting("iNegCurr", defaults.negativeCurrencyForm, int(std::size(negativeCurrencyForms)) - 1),
  };
}

std::optional<LocaleSettings> cachedLocaleSettings;

}  // namespace

const LocaleSettings& localeSettings() {
  if (!cachedLocaleSettings) cachedLocaleSettings = readLocaleSettings();
  return *cachedLocaleSettings;
}

void reloadLocaleSettings() { cachedLocaleSettings.reset(); }

std::string LocaleSettings::currencyMask(bool negative) const {
  std::string mask;
  for (const char c : negative ? negativeCurrencyForms[negativeCurrencyForm] : positiveCurrencyForms[currencyForm]) {
    if (c == '0') {
      mask += "#,##0";
      if (currencyDigits > 0) mask += "." + std::string(std::size_t(currencyDigits), '0');
    } else if (c == '$') {
      // The symbol is escaped because it may contain mask characters, as "kr." does.
      for (const char symbolByte : currencySymbol) mask += {'\\', symbolByte};
    } else {
      mask += c;
    }
  }
  return mask;
}

}  // namespace vm
