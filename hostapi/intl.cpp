#include "hostapi/intl.h"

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

Intl readIntl() {
  const Intl missing;
  Intl intl;
  intl.decimal = readSign("sDecimal", missing.decimal);
  if (!intl.decimal) intl.decimal = missing.decimal;
  intl.thousands = readSign("sThousand", missing.thousands);
  intl.time = readSign("sTime", missing.time);
  if (!intl.time) intl.time = missing.time;
  intl.dateOrder = readNumber("iDate", missing.dateOrder, 2);
  intl.shortDate = read("sShortDate", missing.shortDate);
  intl.longDate = read("sLongDate", missing.longDate);
  intl.currency = read("sCurrency", missing.currency);
  intl.currencyDigits = readNumber("iCurrDigits", missing.currencyDigits, 9);
  intl.currencyForm = readNumber("iCurrency", missing.currencyForm, 3);
  intl.negativeCurrencyForm = readNumber("iNegCurr", missing.negativeCurrencyForm, 7);
  return intl;
}

std::optional<Intl> kept;

}  // namespace

const Intl& intl() {
  if (!kept) kept = readIntl();
  return *kept;
}

void reloadIntl() { kept.reset(); }

std::string Intl::currencyMask(bool negative) const {
  // "$" stands for the symbol, "0" for the number
  static const char* const positiveForms[] = {"$0", "0$", "$ 0", "0 $"};
  static const char* const negativeForms[] = {"($0)", "-$0", "$-0", "$0-", "(0$)", "-0$", "0-$", "0$-"};
  std::string mask;
  for (const char* c = negative ? negativeForms[negativeCurrencyForm] : positiveForms[currencyForm]; *c; c++) {
    if (*c == '0') {
      mask += "#,##0" + (currencyDigits ? "." + std::string(currencyDigits, '0') : "");
    } else if (*c == '$') {
      for (const char sign : currency) (mask += '\\') += sign;
    } else {
      mask += *c;
    }
  }
  return mask;
}

}  // namespace vm
