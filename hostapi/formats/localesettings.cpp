#include "hostapi/formats/localesettings.h"

#include "platform/files/profile.h"

namespace vm {

namespace {

std::string read(const char* key, std::string_view missing) { return platform::getProfileString("intl", key, missing); }
char readSign(const char* key, char missing) {
  const std::string text = read(key, {&missing, 1});
  return text.empty() ? '\0' : text[0];
}
int readNumber(const char* key, int missing, int most) {
  const int value = platform::getProfileInt("intl", key, missing);
  return value >= 0 && value <= most ? value : 0;
}

LocaleSettings readIntl() {
  const LocaleSettings missing;
  LocaleSettings intl;
  intl.decimalSeparator = readSign("sDecimal", missing.decimalSeparator);
  if (!intl.decimalSeparator) intl.decimalSeparator = missing.decimalSeparator;
  intl.thousandsSeparator = readSign("sThousand", missing.thousandsSeparator);
  intl.timeSeparator = readSign("sTime", missing.timeSeparator);
  if (!intl.timeSeparator) intl.timeSeparator = missing.timeSeparator;
  intl.dateOrder = readNumber("iDate", missing.dateOrder, 2);
  intl.shortDateMask = read("sShortDate", missing.shortDateMask);
  intl.longDateMask = read("sLongDate", missing.longDateMask);
  intl.currencySymbol = read("sCurrency", missing.currencySymbol);
  intl.currencyDigits = readNumber("iCurrDigits", missing.currencyDigits, 9);
  intl.currencyForm = readNumber("iCurrency", missing.currencyForm, 3);
  intl.negativeCurrencyForm = readNumber("iNegCurr", missing.negativeCurrencyForm, 7);
  return intl;
}

std::optional<LocaleSettings> kept;

}  // namespace

const LocaleSettings& localeSettings() {
  if (!kept) kept = readIntl();
  return *kept;
}

void reloadLocaleSettings() { kept.reset(); }

std::string LocaleSettings::currencyMask(bool negative) const {
  // "$" stands for the symbol, "0" for the number
  static const char* const positiveForms[] = {"$0", "0$", "$ 0", "0 $"};
  static const char* const negativeForms[] = {"($0)", "-$0", "$-0", "$0-", "(0$)", "-0$", "0-$", "0$-"};
  std::string mask;
  for (const char* c = negative ? negativeForms[negativeCurrencyForm] : positiveForms[currencyForm]; *c; c++) {
    if (*c == '0') {
      mask += "#,##0" + (currencyDigits ? "." + std::string(currencyDigits, '0') : "");
    } else if (*c == '$') {
      for (const char sign : currencySymbol) (mask += '\\') += sign;
    } else {
      mask += *c;
    }
  }
  return mask;
}

}  // namespace vm
