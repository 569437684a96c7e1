#include "hostapi/formats/displayformat.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <limits>
#include <optional>
#include <span>
#include <string>
#include <utility>
#include <variant>
#include <vector>

#include "hostapi/formats/datetime.h"
#include "hostapi/formats/isodate.h"
#include "hostapi/formats/localesettings.h"
#include "hostapi/formats/number.h"
#include "hostapi/testing/userlocale.h"
#include "hostapi/text.h"
#include "platform/testing/seededruns.h"

using namespace vm;

// In the table of numbers, this value asks for formatNull().
static constexpr double null = std::numeric_limits<double>::max();

TEST(NumberFormat, FollowsTheMask) {
  reloadLocaleSettings();
  const struct {
    const char* mask;
    double value;
    const char* text;
    platform::Color color;
  } cases[] = {
      {"#,##0.00", 1234.5, "1,234.50", 0},
      {"#,##0.00", -1234.5, "-1,234.50", 0},
      {"#,##0.00", null, "", 0},
      {"#,##0", 1234567, "1,234,567", 0},
      {"0,000", 5, "0,005", 0},
      {"$#,##0.00;[RED]($#,##0.00)", 1234.5, "$1,234.50", 0},
      {"$#,##0.00;[red]($#,##0.00)", -1234.5, "($1,234.50)", 255},
      {"#,##0;(#,##0);zero;none", 0, "zero", 0},
      {"#,##0;(#,##0);zero;none", null, "none", 0},
      {"#,##0;;zero", -5, "-5", 0},
      {"0;0;''", 0, "", 0},
      {"[BLUE]0;[255]-0", 4, "4", 16711680},
      {"[BLUE]0;[255]-0", -4, "-4", 255},
      {"[RED]", 4.5, "4.5", 255},
      {"0%", 0.256, "26%", 0},
      {"0.00%", 0.5, "50.00%", 0},
      {"0%", 0, "0%", 0},
      {"0.00E+00", 12345, "1.23E+04", 0},
      {"0.00E+00", 9.999, "1.00E+01", 0},
      {"0.00E+00", 0, "0.00E+00", 0},
      {"0.0##############e+##0", 3e10, "3.0e+10", 0},
      {"0.0##############e+##0", 1.25e-7, "1.25e-7", 0},
      {"###-##-####", 123456789, "123-45-6789", 0},
      {"### ###", 123456, "123 456", 0},
      {"### ###", -1234567, "-123 4567", 0},  // no digit is lost
      {"###-0000", 1234567, "123-4567", 0},
      {"# ##0.00", 0.4, "0.40", 0},
      {"# ##0.00", 12.5, "12.50", 0},
      {"# ##0.00", 999.995, "1 000.00", 0},
      {"# ##0.00", -12345.67, "-12 345.67", 0},
      {"# ##0.00", 1234567.89, "1 234 567.89", 0},
      {"# ##0", 999, "999", 0},
      {"### ### ##0;[RED](# ##0)", -1234, "(1 234)", 255},
      {"#\\'##0.0%", 12.345, "1'234.5%", 0},
      {"0+000.00", 45.5, "0+045.50", 0},
      {"0 'km' 000.0", 12345.5, "12 km 345.5", 0},
      {"0 'km' 000.0", 1234567, "1234 km 567.0", 0},
      {"0:00.00", 5, "0:05.00", 0},
      {"## ## ##0.00", 1234567, "12 34 567.00", 0},
      {"000", 7, "007", 0},
      {"0.##", 5, "5.", 0},
      {"0.##", 1.2, "1.2", 0},
      {"0.##", 1.204, "1.2", 0},
      {"#.##", 0.5, "0.5", 0},
      {".00", 12.345, "12.35", 0},
      {"0.00", 2.675, "2.68", 0},
      {"0.00", -0.001, "0.00", 0},
      {"0.00", 0.005, "0.01", 0},
      {"0.00", 0.00499, "0.00", 0},
      {"0", 99.5, "100", 0},
      {"0.00", 1e20, "100000000000000000000.00", 0},
      {"[General]", 0.1 + 0.2, "0.30000000000000004", 0},
      {"[General]", 1234567.5, "1234567.5", 0},
      {"[General]", 1e15, "1E+15", 0},
      {"[General]%", 0.07, "7%", 0},
      {"[currency]", -1234.5, "($1,234.50)", 0},
      {"[currency]", 0.5, "$0.50", 0},
      {"0 'e%' \\0", 3, "3 e% 0", 0},
  };
  for (const auto& [mask, value, text, color] : cases) {
    const auto format = DisplayFormat::compile(DisplayFormat::Kind::number, mask);
    ASSERT_TRUE(format) << mask;
    const FormattedValue formatted = value == null ? format->formatNull() : format->formatNumber(value);
    EXPECT_EQ(formatted.text, text) << mask;
    EXPECT_EQ(formatted.color, color) << mask;
  }
  for (const char* mask : {"", "0.0.0", "0%%", "0E+0E+0", "0 'x", "[RED", "0;0;0;0;0"})
    EXPECT_FALSE(DisplayFormat::compile(DisplayFormat::Kind::number, mask)) << mask;

  const auto exact = DisplayFormat::compile(DisplayFormat::Kind::number, "#,##0.00;;;");
  EXPECT_EQ(exact->formatDecimal({123456789012345675, 3}).text, "123,456,789,012,345.68");
  EXPECT_EQ(DisplayFormat::compile(DisplayFormat::Kind::number, "[GENERAL]")->formatDecimal({-1234567890123456780, 4}).text,
            "-123456789012345.678");
}

TEST(NumberFormat, KnowsTheNumberThatItShows) {
  const struct {
    const char* mask;
    double value;
    double shown;
  } cases[] = {
      {"#,##0", 0.5, 1},          {"#,##0", 1234.25, 1234},    {"#,##0;(#,##0.0)", -0.25, -0.3}, {"0%", 0.125, 0.13},
      {"0.00E+00", 12345, 12300}, {"[GENERAL]", 0.125, 0.125}, {"0;'negative'", -0.5, -0.5},
  };
  for (const auto& [mask, value, shown] : cases)
    EXPECT_EQ(DisplayFormat::compile(DisplayFormat::Kind::number, mask)->shownNumber(value), shown) << mask;
}

TEST(DateFormat, FollowsTheMask) {
  reloadLocaleSettings();
  const VnDateTime day = *parseDateTime(ProgramText("2001-03-05"), DateKind::date);
  const VnDateTime afternoon = *makeDateTime(2001, 3, 5, 13, 5, 9);
  const VnDateTime early = *parseDateTime(ProgramText("6:05:04:123456"), DateKind::time);
  const VnDateTime midnight = *makeDateTime(2001, 3, 5);
  const struct {
    const char* mask;
    VnDateTime value;
    const char* text;
    const char* textForEditing;
  } cases[] = {
      {"dd/mm/yyyy", day, "05/03/2001", "05/03/2001"},
      {"m/d/yy", day, "3/5/01", "03/05/2001"},
      {"d-mmm-yy", day, "5-Mar-01", "05-03-2001"},
      {"dddd, mmmm d, yyyy", day, "Monday, March 5, 2001", "05, 03 05, 2001"},
      {"h:mm am/pm", afternoon, "1:05 pm", "13:05  "},
      {"h:mm AM/PM", afternoon, "1:05 PM", "13:05  "},
      {"h A/P", midnight, "12 A", "00  "},
      {"hh:mm:ss", afternoon, "13:05:09", "13:05:09"},
      {"hh:mm mm", afternoon, "13:05 03", "13:05 03"},
      {"hh:mm:ss.fff", early, "06:05:04.123", "06:05:04.123"},
      {"m:ss", early, "5:04", "05:04"},
      {"hh:mm", day, "00:00", "00:00"},
      {"[SHORTDATE] [TIME]", afternoon, "3/5/01 13:05:09", "03/05/2001 13:05:09"},
      {"[LongDate]", day, "March 5, 2001", "03 05, 2001"},
  };
  for (const auto& [mask, value, text, textForEditing] : cases) {
    const auto format = DisplayFormat::compile(DisplayFormat::Kind::dateTime, mask);
    ASSERT_TRUE(format) << mask;
    EXPECT_EQ(format->formatDateTime(value).text, text) << mask;
    EXPECT_EQ(format->forEditing().formatDateTime(value).text, textForEditing) << mask;
    EXPECT_EQ(format->formatNull().text, "");
  }
  const auto open = DisplayFormat::compile(DisplayFormat::Kind::dateTime, "mm/dd/yyyy;[RED]open");
  EXPECT_EQ(open->formatNull().text, "open");
  EXPECT_EQ(open->formatDateTime({0, noDate, 0, 0, noTime, 0, 0, 0}).color, 255U);
  for (const char* mask : {"yyy", "ddddd", "hhh", "fffffff"})
    EXPECT_FALSE(DisplayFormat::compile(DisplayFormat::Kind::dateTime, mask)) << mask;
}

TEST(TextFormat, FillsPlaceholdersFromTheLeft) {
  const struct {
    const char* mask;
    const char* value;
    const char* text;
  } cases[] = {
      {"(###) ###-####", "1234567", "(123) 456-7   "},
      {"(###) ###-####", "", ""},
      {"@@-[GENERAL]", "abcdef", "ab-cdef"},
      {"@@-@/", "12CDEF", "12-CDEF/"},
      {"@@-@@@@", "ABCDEF", "AB-CDEF"},
      {"@@@/@@@", "EURUSD", "EUR/USD"},
      {"@@@/@@@", "closed", "closed"},
      {"0 @;none", "x", "0 x"},
      {"@@@ kg", "12.5", "12.5 kg"},
      {"@@@ kg", "500 g", "500 g"},
      {"@ kg", "120 kg", "120 kg"},
      {"@@h@@", "08h30", "08h30"},
      {"0@@@/@@@@@@", "+49 89 123456", "+49 89 123456"},
      {"20@@/@@@@", "5/2026", "5/2026"},
      {"AT@@ @@@@", "DE893704", "DE893704"},
  };
  for (const auto& [mask, value, text] : cases)
    EXPECT_EQ(DisplayFormat::compile(DisplayFormat::Kind::text, mask)->formatText(value).text, text);
  EXPECT_EQ(DisplayFormat::compile(DisplayFormat::Kind::text, "@;none")->formatNull().text, "none");
}

static std::string formatValue(const DisplayFormat& format, const DbValue& value) {
  if (const auto* const text = std::get_if<std::string>(&value)) return format.textForEditing(*text);
  if (const auto* const number = std::get_if<double>(&value)) return format.formatNumber(*number).text;
  const auto* const moment = std::get_if<VnDateTime>(&value);
  return moment ? format.formatDateTime(*moment).text : format.formatNull().text;
}

static std::string describeValue(const DbValue& value) {
  if (const auto* const text = std::get_if<std::string>(&value)) return *text;
  if (const auto* const number = std::get_if<double>(&value)) return formatGeneralNumber(*number);
  if (const auto* const decimal = std::get_if<Decimal>(&value)) return decimal->toString();
  const auto* const moment = std::get_if<VnDateTime>(&value);
  return moment ? DisplayFormat::compile(DisplayFormat::Kind::dateTime, "yyyy-mm-dd hh:mm:ss.ffffff")->formatDateTime(*moment).text
                : "null";
}

// The same cases in a window are in vantile/window/editing/typedvalues_test.cpp.
TEST(DisplayFormat, ReadsTextsMadeOutOfWhatItHasWritten) {
  reloadLocaleSettings();
  using enum DisplayFormat::Kind;
  const VnDateTime birthday = *makeDateTime(1949, 5, 6, 17, 30, 15, 250000);
  const struct {
    DisplayFormat::Kind kind;
    const char* mask;
    DbValue oldValue;
    const char* text;
    const char* expected;
  } cases[] = {
      {number, "#,##0", 1234.56, "1,235", "1234.56"},
      {number, "#,##0", 1234.56, "-1,235", "-1234.56"},
      {number, "#,##0", 1234.56, "1,236", "1236"},
      {number, "#,##0", 1234.56, "1235.0", "1235.0"},
      {number, "0 'pieces'", 3.0, "7 pieces", "7"},
      {number, "0 'pieces'", 3.0, "7 PIECES", "7"},
      {number, "0 'pieces'", 3.0, "7 boxes", "none"},
      {number, "$#,##0.00", 3.0, "-$7.50", "-7.50"},
      {number, "#,##0 m2", 3.0, "2024", "2024"},
      {number, "###-##-####", 123456789.0, "987-65-4321", "987654321"},
      {number, "###-####", {}, "-5551234", "-5551234"},
      {number, "###-####", {}, "55-51234", "none"},  // the format writes no such text
      {number, "# ##0.00", 0.4, "0.41", "0.41"},
      {number, "# ##0.00", 12345.67, "12 345.68", "12345.68"},
      {number, "# ##0.00", 12345.67, "-1 345.6", "-1345.6"},
      {number, "# ##0.00", 5.0, "1\xA0\x32\x33\x34 567", "1234567"},
      {number, "# ##0.00", 5.0, "1234.5", "1234.5"},
      {number, "# ##0.00", 5.0, "1,234.5", "1234.5"},
      {number, "# ##0.00", 5.0, "12 50", "none"},
      {number, "# ##0.00", 5.0, "1 234 5", "none"},
      {number, "# ##0.00", 5.0, "0 345", "none"},
      {number, "# ##0.00", 5.0, "1 234,567", "none"},
      {number, "# ##0", 12345.0, "12 3456", "none"},
      {number, "# ##0;-# ##0", -5.0, "-1 234", "-1234"},
      {number, "#\\.##0.00", 5.0, "1.234.50", "1234.50"},
      {number, "#\\.##0.00", 5.0, "12.50", "12.50"},
      {number, "#-##0.00", 1234.0, "-234.00", "none"},
      {number, "0:00.00", 1234.0, "5:30.00", "530.00"},
      {number, "0:00.00", 1234.0, "5:3.00", "none"},
      {number, "0,000", 5.0, "0,012", "12"},
      {number, "#,##0", 5.0, "0,012", "none"},
      {number, "#,##0", 0.0, "1e400", "none"},
      {number, "0%", 0.5, "25%", "0.25"},
      {number, "0%", 0.5, "25", "0.25"},
      {number, "0 '%'", 0.5, "25", "25"},
      {number, "0;(0);'none';'unknown'", 5.0, "(7)", "-7"},
      {number, "0;(0);'none';'unknown'", 5.0, "none", "0"},
      {number, "0;(0);'none';'unknown'", 5.0, "unknown", "null"},
      {number, "0;[RED]0", -5.0, "7", "-7"},
      {number, "0;[RED]0", -5.0, "+7", "7"},
      {number, "0.00E+00", 1.0, "1.50E+03", "1500"},
      {dateTime, "m/d/yy", birthday, "5/7/49", "1949-05-07 17:30:15.250000"},
      {dateTime, "m/d/yy", birthday, "5/6/48", "1948-05-06 17:30:15.250000"},
      {dateTime, "m/d/yy", birthday, "5/6/12", "2012-05-06 17:30:15.250000"},
      {dateTime, "m/d/yy", birthday, "5/6", "1949-05-06 17:30:15.250000"},
      {dateTime, "yyyy-mm-dd", birthday, "22 Sep 44", "1944-09-22 17:30:15.250000"},
      {dateTime, "yyyy-mm-dd", birthday, "22 Sep 2044", "2044-09-22 17:30:15.250000"},
      {dateTime, "yyyy-mm-dd hh:mm", birthday, "22 Sep 44 10:15", "1944-09-22 10:15:15.250000"},
      {dateTime, "m/d/yy", birthday, "5/6/50 8:00", "1950-05-06 08:00:00.000000"},
      {dateTime, "m/d/yy", birthday, "1950-05-06", "1950-05-06 17:30:15.250000"},
      {dateTime, "dd/mm/yyyy", birthday, "06.02.2025", "2025-02-06 17:30:15.250000"},
      {dateTime, "yyyymmdd", birthday, "19500203", "1950-02-03 17:30:15.250000"},
      {dateTime, "dddd, d mmmm yyyy", birthday, "Friday, 7 March 1949", "1949-03-07 17:30:15.250000"},
      {dateTime, "dddd, d mmmm yyyy", birthday, "Monday, 6 May 1949", "none"},
      {dateTime, "dddd, d mmmm yyyy", {}, "Friday, 7 March 1949", "none"},
      {dateTime, "dddd", {}, "Friday", "none"},  // there are many
      {dateTime, "dddd", birthday, "Friday", "1949-05-06 17:30:15.250000"},
      {dateTime, "dddd", birthday, "Monday", "none"},
      {dateTime, "ddd hh:mm", {}, "17:30", "none"},
      {dateTime, "ddd hh:mm", birthday, "8:00", "1949-05-06 08:00:15.250000"},
      {dateTime, "dd", {}, "5", "none"},
      {dateTime, "mm/yyyy", {}, "03/1949", "1949-03-01 00:00:00.000000"},
      {dateTime, "mm/yyyy", birthday, "13/1949", "none"},
      {dateTime, "h:mm a/p", birthday, "12:05 a", "1949-05-06 00:05:15.250000"},
      {dateTime, "h:mm a/p", birthday, "13:05", "1949-05-06 13:05:15.250000"},
      {dateTime, "hh:mm:ss.ff", birthday, "17:30:15.26", "1949-05-06 17:30:15.260000"},
      {dateTime, "mm:ss", birthday, "12:30", "1949-05-06 17:12:30.000000"},
      {dateTime, "m/d/yy h:mm", birthday, "5/7/49 17:30", "1949-05-07 17:30:15.250000"},
      {dateTime, "hh:mm:ss", birthday, "17:30:16", "1949-05-06 17:30:16.000000"},
      {dateTime, "yy.m.d", birthday, "5/6/50", "1950-05-06 17:30:15.250000"},
      {dateTime, "yy.m.d", birthday, "05.13.50", "none"},  // in the order of the format, this is no date
      {dateTime, "m/d/yy", birthday, "3//26", "none"},
      {dateTime, "m/d/yy hh:mm:ss", birthday, "3//26 08:15:30", "none"},
      {dateTime, "m/d/yy hh:mm:ss", birthday, "3/26 08:15:30", "none"},
      {dateTime, "m/d/yy hh:mm:ss", birthday, "10:30", "none"},
      {dateTime, "dd.mm.yyyy hh:mm", birthday, "5.3. 09:15", "none"},
      {dateTime, "dd.mm.yyyy hh:mm", birthday, "5.3.", "1949-03-05 00:00:00.000000"},
      {dateTime, "d/m/yy hh:mm", birthday, "5/6/49 5:30:20 pm", "1949-06-05 17:30:20.000000"},
      {dateTime, "d/m/yy", birthday, "Thursday, 5/6/2025", "2025-06-05 17:30:15.250000"},
      {dateTime, "d-mmm-yyyy", birthday, "5Jun2025", "2025-06-05 17:30:15.250000"},
      {dateTime, "ddmmyyyy", birthday, "5.6.2025", "2025-06-05 17:30:15.250000"},
      {dateTime, "dddd, mmmm d, yyyy", birthday, "April 5, 26", "2026-04-05 17:30:15.250000"},
      {dateTime, "mmmm d, yy", birthday, "March , 26", "none"},
      {dateTime, "yyyy-mm-dd", birthday, "12-03-04", "none"},
      {dateTime, "yyyy-mm-dd", birthday, "12/03/04", "2004-12-03 17:30:15.250000"},
      {dateTime, "hh:mm", birthday, "5/6", "none"},
      {dateTime, "hh:mm", birthday, "", "none"},
      {dateTime, "hh:mm", birthday, "17", "none"},
      {dateTime, "hh:mm:ss", birthday, "08.05.30", "none"},
      {dateTime, "hh:mm:ss", birthday, "08/05/2030", "none"},
      {dateTime, "dd.mm. hh:mm", birthday, "18.08.1 17:45", "none"},
      {dateTime, "dd.mm. hh:mm", birthday, "18.08. 1 7:45", "none"},
      {dateTime, "mm/yyyy", birthday, "09/2.25", "none"},
      {dateTime, "mm/yyyy", birthday, "09/20 25", "none"},
      {dateTime, "mm/yyyy", birthday, "09/02/25", "none"},
      {dateTime, "mmm yyyy", birthday, "Sep. 2.25", "none"},
      {dateTime, "mmm yyyy", birthday, "9/20 25", "none"},
      {dateTime, "mmm yyyy", birthday, "2 Sep 2025", "2025-09-02 17:30:15.250000"},
      {dateTime, "mm/yy", birthday, "08/0530", "none"},
      {dateTime, "yyyy", birthday, "2.25", "none"},
      {dateTime, "hh:mm", birthday, "2030-05-08 17:30:15", "2030-05-08 17:30:15.000000"},
      {dateTime, "dd.mm. hh:mm", birthday, "05.03. 16:30", "1949-03-05 16:30:15.250000"},
      {dateTime, "dd.mm. hh:mm", birthday, "05.03.16", "none"},
      {dateTime, "dd.mm. hh:mm", birthday, "05.03.2016", "none"},
      {dateTime, "mm/dd", birthday, "08/1 8", "none"},
      {dateTime, "mm/dd", birthday, "08/18/2", "none"},
      {dateTime, "mm/dd", birthday, "08/18/50", "1950-08-18 17:30:15.250000"},
      {dateTime, "mmmm", birthday, "8/18/2", "none"},
      {dateTime, "m/d/yy;'never'", birthday, "never", "null"},
      {text, "(@@@@) @@@@@@", std::string("0316123456"), "(0316) 123457", "0316123457"},
      {text, "(@@@@) @@@@@@", std::string("0316123456"), "(316) 123456", "(316) 123456"},
      {text, "(@@@@) @@@@@@", {}, "(0316) 12345678", "031612345678"},
      {text, "(@@@@) @@@@@@", {}, "0316123457", "0316123457"},
      {text, "@@-[General]", std::string("AT"), "DE-12-", "DE-12-"},
      {text, "AT-@@", std::string("12345"), "AT-12346", "12346"},
      {text, "AT-@@", std::string("12345"), "AT-13", "13"},
      {text, "(@@@@) @@@@@@", std::string("031612345"), "(0316) 123456", "0316123456"},
      {text, "0", {}, "5", "5"},  // a format without a place for the text
      {text, "0", std::string("3"), "My 10", "My 10"},
      {text, "'Name'", {}, "My Name", "My Name"},
  };
  for (const auto& [kind, mask, oldValue, text, expected] : cases) {
    const DisplayFormat format = *DisplayFormat::compile(kind, mask);
    const auto parsed = format.parse(text, formatValue(format, oldValue), oldValue);
    EXPECT_EQ(parsed ? describeValue(*parsed) : "none", expected) << mask << ": " << text;
  }

  // A date without a time is read in the same way.
  for (const auto& [text, year] : {std::pair("22 Sep 44", 1944), {"22 Sep 12", 2012}}) {
    const auto parsed = DisplayFormat::compile(dateTime, "yyyy-mm-dd")->parse(text, "1949-05-06", birthday, DateKind::date);
    ASSERT_TRUE(parsed) << text;
    EXPECT_EQ(std::get<VnDateTime>(*parsed).year + VN_BASE_YEAR, year) << text;
  }
}

// A month that is written as a word does not tell whether digits begin with the day.
TEST(DisplayFormat, ReadsDigitsInTheOrderOfTheSettingsWhereTheMonthIsAWord) {
  constexpr const char* germanShortDate = "sDecimal=,\nsShortDate=dd.mm.yyyy\n";
  constexpr const char* american = "";
  constexpr const char* swedish = "sShortDate=yyyy-mm-dd\niDate=2\n";
  const struct {
    const char* settings;
    const char* mask;
    const char* text;
    const char* date;
  } cases[] = {
      {germanShortDate, "[LongDate]", "04.09.2026", "2026-09-04"},
      {germanShortDate, "[LongDate]", "31.12.2026", "2026-12-31"},
      {germanShortDate, "[LongDate]", "12/31/2026", "none"},
      {germanShortDate, "[LongDate]", "4.9.", "2025-09-04"},
      {germanShortDate, "[LongDate]", "April 9, 2026", "2026-04-09"},
      {germanShortDate, "[LongDate]", "9 April 2026", "2026-04-09"},
      {germanShortDate, "mmmm d, yyyy", "4 9 26", "2026-09-04"},
      {germanShortDate, "mmm d", "4.9", "2025-09-04"},
      {germanShortDate, "ddd, mmm d yyyy", "Fri, 04.09.2026", "2026-09-04"},
      {germanShortDate, "yyyy mmm dd", "04.09.2026", "2026-09-04"},
      {germanShortDate, "yyyy mmm dd", "2026-09-04", "2026-09-04"},
      {germanShortDate, "mm/dd/yyyy", "04.09.2026", "2026-04-09"},  // the cell shows digits
      {germanShortDate, "mmm (mm) d yyyy", "04.09.2026", "2026-04-09"},
      {american, "d mmmm yyyy", "4/9/2026", "2026-04-09"},
      {american, "d mmmm yyyy", "12/31/2026", "2026-12-31"},
      {american, "d mmmm yyyy", "31/12/2026", "none"},
      {american, "d mmmm yyyy", "9 April 2026", "2026-04-09"},
      {american, "dd.mm.yyyy", "4/9/2026", "2026-09-04"},
      {swedish, "d mmmm yyyy", "2026-04-09", "2026-04-09"},
      {swedish, "d mmmm yyyy", "4/9/2026", "none"},

      // This can be the shown text, in which the month has been replaced.
      {american, "d mmmm yyyy", "25 9 2025", "none"},
      {american, "d mmmm yyyy", "5 4 2025", "2025-05-04"},
      {germanShortDate, "[LongDate]", "4 25, 2025", "none"},
      {germanShortDate, "d mmmm yyyy", "25 9 2025", "2025-09-25"},
  };
  for (const auto& [settings, mask, text, date] : cases) {
    const ScopedUserLocale locale(settings);
    const VnDateTime old = *makeDateTime(2025, 3, 25);
    const DisplayFormat format = *DisplayFormat::compile(DisplayFormat::Kind::dateTime, mask);
    const auto parsed = format.parse(text, format.formatDateTime(old).text, old, DateKind::date);
    EXPECT_EQ(parsed ? isoDateText(std::get<VnDateTime>(*parsed)) : "none", date) << settings << mask << ": " << text;
  }
}

// Returns the letters and digits of the text, each with the marks in front of it. Blanks count for nothing.
static std::vector<std::string> markedCharacters(const std::string& text) {
  std::vector<std::string> characters(1);
  for (const char c : text) {
    if (c != ' ') characters.back() += c;
    if (isDigit(c) || isAsciiLetter(c)) characters.emplace_back();
  }
  characters.pop_back();
  return characters;
}

// A cell may add the marks of its format to what was typed, and a word that is missing. But no character is lost or shown twice, and no
// mark goes to another place.
TEST(TextFormat, ShowsWhatWasTyped) {
  const std::vector<std::pair<const char*, std::string>> formats = {
      {"(@@@@) @@@@@@", ""}, {"@@@@-@@@@@@", ""}, {"@@-@@ @@@@", ""},    {"@@/@@@@", ""}, {"@@@@ @@@@ @@@@", ""},
      {"@@@@.@@@.@@", ""},   {"@@ @@ @@ @@", ""}, {"@@-[General]", ""},  {"@@:@@", ""},   {"+43 @@@ @@@@@@", "+43"},
      {"KD-@@@@@", "KD"},    {"AT@@ @@@@", "AT"}, {"CHE-@@@.@@@", "CHE"}};
  const std::vector<std::string> parts = {"0", "1", "0316", "43", "123456", "12", "2026", "AT", "W",  "a", "Graz",
                                          "x", " ", "-",    "/",  ".",      ":",  "(",    ")",  ") ", "  "};
  platform::forEachSeed(/*defaultRuns=*/1, [&](platform::RandomSource& random) {
    for (int count = 0; count < 20000; count++) {
      const auto& [mask, word] = random.pick(formats);
      std::string typed = random.oneIn(2) ? word : "";
      for (int i = random.between(1, 6); i > 0; i--) typed += random.pick(parts);
      const DisplayFormat format = *DisplayFormat::compile(DisplayFormat::Kind::text, mask);
      const std::optional<DbValue> value = format.parse(typed, "", DbValue());
      const auto* const stored = std::get_if<std::string>(&*value);
      if (!stored) continue;  // There are only blanks.
      const std::string shown = format.formatText(*stored).text;

      // The marks behind the word can be those of the format.
      std::vector<std::string> expected = markedCharacters(typed);
      const std::vector<std::string> characters = markedCharacters(shown);
      const std::size_t wordSize = trimLeadingBlanks(typed).starts_with(word) ? markedCharacters(word).size() : 0;
      const bool isNumbered = wordSize > 0 && expected.size() > wordSize && isDigit(expected[wordSize].back());
      if (isNumbered) expected[wordSize].erase(0, expected[wordSize].size() - 1);
      const std::size_t added = characters.size() - std::min(expected.size(), characters.size());
      const bool isSame =
          std::ranges::equal(expected, std::span(characters).subspan(added), [](const auto& a, const auto& b) { return b.ends_with(a); });
      EXPECT_TRUE(isSame && (added == 0 || !isNumbered))
          << mask << ": '" << typed << "' is stored as '" << *stored << "' and shown as '" << shown << "'";
    }
  });
}
