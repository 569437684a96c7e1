#include "hostapi/formats/localesettings.h"

#include <algorithm>
#include <cstddef>
#include <iterator>
#include <optional>
#include <string_view>

#include "hostapi/formats/copiedtext.h"
#include "hostapi/text.h"
#include "mbcs/mbcs.h"
#include "platform/files/profile.h"
#include "platform/text/codepage.h"

namespace vm {

namespace {

// In these patterns "$" stands for the currency symbol and "0" for the amount.
constexpr std::string_view positiveCurrencyForms[] = {"$0", "0$", "$ 0", "0 $"};
constexpr std::string_view negativeCurrencyForms[] = {"($0)", "-$0", "$-0", "$0-", "(0$)", "-0$", "0-$", "0$-"};
constexpr int maxCurrencyDigits = 9;

constexpr const char* section = "intl";

std::string readTextSetting(const char* key, std::string_view fallback) { return platform::getProfileString(section, key, fallback); }

// A setting that is present but empty gives `ifEmpty`. A character that the code page lacks has become a question mark.
char readSeparatorSetting(const char* key, char fallback, char ifEmpty) {
  const std::string text = readTextSetting(key, {&fallback, 1});
  if (text == "?") return fallback;
  return text.empty() ? ifEmpty : text[0];
}

// A setting outside the range from 0 to `max` gives 0.
int readNumberSetting(const char* key, int fallback, int max) {
  const int value = platform::getProfileInt(section, key, fallback);
  return value >= 0 && value <= max ? value : 0;
}

void readNumberSeparators(LocaleSettings& settings) {
  const char decimalOfDefault = readSeparatorSetting("sThousand", ',', ',') == '.' ? ',' : '.';
  settings.decimalSeparator = readSeparatorSetting("sDecimal", decimalOfDefault, decimalOfDefault);
  settings.thousandsSeparator = readSeparatorSetting("sThousand", settings.decimalSeparator == ',' ? '.' : ',', '\0');
}

// Returns the order of the parts in a date format. Quoted words do not count.
DateOrder dateOrderOf(std::string_view mask) {
  char quote = '\0';
  for (const char c : mask) {
    if (quote != '\0' || c == '\'' || c == '"') {
      quote = quote == '\0' ? c : quote == c ? '\0' : quote;
      continue;
    }
    switch (asciiLower(c)) {
      case 'd':
        return DateOrder::dayMonthYear;
      case 'm':
        return DateOrder::monthDayYear;
      case 'y':
        return DateOrder::yearMonthDay;
    }
  }
  return DateOrder::monthDayYear;
}

void readDateSettings(LocaleSettings& settings) {
  constexpr std::string_view defaultMasks[] = {"m/d/yy", "d/m/yy", "yy/m/d"};
  const std::string givenMask = readTextSetting("sShortDate", "");
  const std::size_t separatorOfMask = givenMask.find_first_of("/.-");
  const char defaultSeparator = separatorOfMask == givenMask.npos ? settings.dateSeparator : givenMask[separatorOfMask];

  settings.dateSeparator = readSeparatorSetting("sDate", defaultSeparator, defaultSeparator);
  settings.dateOrder = DateOrder(readNumberSetting("iDate", int(dateOrderOf(givenMask)), int(DateOrder::yearMonthDay)));
  settings.shortDateMask = givenMask.empty() ? defaultMasks[int(settings.dateOrder)] : givenMask;
  if (givenMask.empty()) std::ranges::replace(settings.shortDateMask, '/', settings.dateSeparator);
}

LocaleSettings readLocaleSettings() {
  constexpr int measuresInInches = 1;
  LocaleSettings settings;
  readNumberSeparators(settings);
  readDateSettings(settings);
  settings.timeSeparator = readSeparatorSetting("sTime", settings.timeSeparator, settings.timeSeparator);
  settings.longDateMask = readTextSetting("sLongDate", settings.longDateMask);
  settings.currencySymbol = readTextSetting("sCurrency", settings.currencySymbol);
  settings.currencyDigits = readNumberSetting("iCurrDigits", settings.currencyDigits, maxCurrencyDigits);
  settings.currencyForm = readNumberSetting("iCurrency", settings.currencyForm, int(std::size(positiveCurrencyForms)) - 1);
  settings.negativeCurrencyForm = readNumberSetting("iNegCurr", settings.negativeCurrencyForm, int(std::size(negativeCurrencyForms)) - 1);
  settings.isMetric = platform::getProfileInt(section, "iMeasure", measuresInInches) != measuresInInches;
  return settings;
}

bool isApostrophe(char c) {
  constexpr char16_t typographicApostrophe = 0x2019;
  return c == '\'' || platform::CodePage::active().toUnicode(static_cast<unsigned char>(c)) == typographicApostrophe;
}

// Where a blank separates thousands, every kind of blank does, because the no-break blank of the settings is hard to type. The same holds
// for the two kinds of apostrophes.
bool isSameSeparator(char a, char b) { return a == b || (isAnyBlank(a) && isAnyBlank(b)) || (isApostrophe(a) && isApostrophe(b)); }

std::optional<LocaleSettings> cachedLocaleSettings;

}  // namespace

const LocaleSettings& localeSettings() {
  if (!cachedLocaleSettings) cachedLocaleSettings = readLocaleSettings();
  return *cachedLocaleSettings;
}

void reloadLocaleSettings() { cachedLocaleSettings.reset(); }

void activateUsersCodePage() {
  constexpr int defaultCodePage = 1252;
  platform::CodePage::setActive(platform::getProfileInt(section, "iCodePage", defaultCodePage));
  reloadLocaleSettings();
}

bool LocaleSettings::isThousandsSeparator(char c) const { return thousandsSeparator != '\0' && isSameSeparator(c, thousandsSeparator); }

std::string LocaleSettings::currencyMask(bool negative) const {
  std::string mask;
  for (const char c : negative ? negativeCurrencyForms[negativeCurrencyForm] : positiveCurrencyForms[currencyForm]) {
    if (c == '0') {
      mask += "#,##0";
      if (currencyDigits > 0) mask += "." + std::string(std::size_t(currencyDigits), '0');
    } else if (c == '$') {
      // The symbol is escaped because it may contain mask characters, as "kr." does.
      for (std::size_t offset = 0; offset < currencySymbol.size(); offset += mbcs::charSize(currencySymbol, offset))
        mask += '\\' + currencySymbol.substr(offset, mbcs::charSize(currencySymbol, offset));
    } else {
      mask += c;
    }
  }
  return mask;
}

}  // namespace vm
