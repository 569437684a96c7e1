#pragma once
// Lets a test choose the user's locale settings, or run under those of several countries. Each test has a settings folder of its own, so
// other tests are not affected.

#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <string_view>

#include "hostapi/formats/localesettings.h"
#include "platform/text/testing/scopedcodepage.h"

namespace vm {

// Makes these lines, such as "sDecimal=,\n", the section "intl" of the settings until the object is destroyed.
class ScopedUserLocale {
 public:
  explicit ScopedUserLocale(std::string_view lines) { write(lines); }
  ~ScopedUserLocale() { write(""); }
  ScopedUserLocale(const ScopedUserLocale&) = delete;
  ScopedUserLocale& operator=(const ScopedUserLocale&) = delete;

 private:
  static void write(std::string_view lines) {
    std::ofstream(std::filesystem::path(std::getenv("VANTILE_SETTINGS")) / "win.ini") << "[intl]\n" << lines;
    reloadLocaleSettings();
  }
};

// What people in one country have set, as a code page and the lines of the section "intl" in UTF-8.
struct CountrySettings {
  const char* country;
  int codePage;
  const char* lines;
};

// The first are the defaults.
inline constexpr CountrySettings countrySettings[] = {
    {"United States", 1252, ""},
    {"Germany", 1252,
     "sDecimal=,\nsThousand=.\nsShortDate=dd.mm.yyyy\nsLongDate=dddd, d. mmmm yyyy\niDate=1\n"
     "sCurrency=€\niCurrency=3\niNegCurr=5\n"},
    {"France", 1252,
     "sDecimal=,\nsThousand=\"\u00A0\"\nsShortDate=dd/mm/yyyy\nsLongDate=dddd d mmmm yyyy\niDate=1\n"
     "sCurrency=€\niCurrency=3\niNegCurr=5\n"},
    {"Sweden", 1252,
     "sDecimal=,\nsThousand=\"\u00A0\"\nsShortDate=yyyy-mm-dd\nsLongDate='den' d mmmm yyyy\niDate=2\n"
     "sCurrency=kr\niCurrency=3\niNegCurr=5\n"},
    {"Switzerland", 1252,
     "sDecimal=.\nsThousand=\"’\"\nsShortDate=dd.mm.yy\nsLongDate=dddd, d. mmmm yyyy\niDate=1\n"
     "sCurrency=Fr.\niCurrency=2\niNegCurr=2\n"},
    {"Japan", 932, "sShortDate=yyyy/mm/dd\nsLongDate=yyyy年m月d日\niDate=2\nsCurrency=￥\niCurrency=0\niNegCurr=1\n"},
    {"Russia", 1251,
     "sDecimal=,\nsThousand=\"\u00A0\"\nsShortDate=dd.mm.yyyy\nsLongDate=d mmmm yyyy 'г.'\niDate=1\n"
     "sCurrency=руб.\niCurrency=3\niNegCurr=5\n"},
};

// Puts the settings of a country in force until the object is destroyed.
class ScopedCountry {
 public:
  explicit ScopedCountry(const CountrySettings& settings) : codePage_(settings.codePage), locale_(settings.lines) {}

 private:
  platform::ScopedCodePage codePage_;
  ScopedUserLocale locale_;
};

}  // namespace vm
