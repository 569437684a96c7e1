#include "hostapi/formats/localesettings.h"

#include <gtest/gtest.h>

#include <string>

#include "hostapi/formats/number.h"
#include "hostapi/testing/userlocale.h"
#include "platform/text/testing/scopedcodepage.h"

namespace vm {
namespace {

TEST(LocaleSettings, MissingValuesFollowFromTheGivenOnes) {
  const struct {
    const char* lines;
    std::string separators;
    DateOrder order;
    const char* shortDate;
  } cases[] = {
      {"", ".,/", DateOrder::monthDayYear, "m/d/yy"},
      {"sDecimal=,\n", ",./", DateOrder::monthDayYear, "m/d/yy"},
      {"sThousand=.\n", ",./", DateOrder::monthDayYear, "m/d/yy"},
      {"sThousand='\n", ".'/", DateOrder::monthDayYear, "m/d/yy"},
      {"sShortDate=dd.mm.yyyy\n", ".,.", DateOrder::dayMonthYear, "dd.mm.yyyy"},
      {"sShortDate=yyyy-mm-dd\n", ".,-", DateOrder::yearMonthDay, "yyyy-mm-dd"},
      {"sShortDate='am' M/D/YY\n", ".,/", DateOrder::monthDayYear, "'am' M/D/YY"},
      {"sShortDate=dd.mm.yyyy\niDate=0\n", ".,.", DateOrder::monthDayYear, "dd.mm.yyyy"},
      {"iDate=1\nsDate=.\n", ".,.", DateOrder::dayMonthYear, "d.m.yy"},
      {"iDate=2\n", ".,/", DateOrder::yearMonthDay, "yy/m/d"},
  };
  for (const auto& [lines, separators, order, shortDate] : cases) {
    const ScopedUserLocale locale(lines);
    const LocaleSettings& settings = localeSettings();
    EXPECT_EQ((std::string{settings.decimalSeparator, settings.thousandsSeparator, settings.dateSeparator}), separators) << lines;
    EXPECT_EQ(settings.dateOrder, order) << lines;
    EXPECT_EQ(settings.shortDateMask, shortDate) << lines;
  }
}

// The file is in UTF-8 and itself names the code page in which its texts are needed.
TEST(LocaleSettings, TextsAreInTheUsersCodePage) {
  const platform::ScopedCodePage restoredAtTheEnd(1252);
  const struct {
    const char* lines;
    const char* symbol;
  } cases[] = {
      {"iCodePage=1250\nsCurrency=z\u0142\nsDecimal=,\nsThousand=\u00A0\n", "z\xB3"},
      {"iCodePage=1251\nsCurrency=\u0440\u0443\u0431.\nsDecimal=,\nsThousand=\u00A0\n", "\xF0\xF3\xE1."},
      {"iCodePage=1252\nsCurrency=\u20BD\nsDecimal=,\nsThousand=\u202F\n", "?"},
  };
  for (const auto& [lines, symbol] : cases) {
    const ScopedUserLocale locale(lines);
    localeSettings();
    activateUsersCodePage();
    EXPECT_EQ(localeSettings().currencySymbol, symbol);
    EXPECT_EQ(localeSettings().thousandsSeparator, '\xA0') << symbol;
    for (const char* number : {"1 234,50",
                               "1\xA0"
                               "234,50"})
      EXPECT_EQ(parseNumber(UserText(number)), 1234.5) << symbol;
  }
}

TEST(LocaleSettings, CurrencySymbolMayBeADoubleByteCharacter) {
  const platform::ScopedCodePage japanese(platform::japaneseCodePage);
  const ScopedUserLocale locale("sCurrency=\uFFE5\n");
  EXPECT_EQ(localeSettings().currencyMask(/*negative=*/false), "\\\x81\x8F#,##0.00");
}

TEST(LocaleSettings, ThousandsCanBeTypedWithAnyApostrophe) {
  const ScopedUserLocale swiss("sThousand=\u2019\n");
  for (const char* number : {"1\x92"
                             "234.50",
                             "1'234.50"})
    EXPECT_EQ(parseNumber(UserText(number)), 1234.5) << number;
}

}  // namespace
}  // namespace vm
