#include "hostapi/formats/displayformat.h"

#include <gtest/gtest.h>

#include <limits>
#include <string>
#include <variant>

#include "hostapi/formats/datetime.h"
#include "hostapi/formats/localesettings.h"
#include "hostapi/formats/number.h"
#include "hostapi/testing/userlocale.h"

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
      {"# ##0", 12345, "1 2345", 0},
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
      {"0.00", 43.434999999999995, "43.44", 0},  // 36.5 * 1.19
      {"0.00;[General]", 43.434999999999995, "43.44", 0},
      {"#,##0.00", 40454320988651.52, "40,454,320,988,651.52", 0},  // a total of trillions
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
  for (const char* mask : {"", "0.0.0", "0%%", "0E+0E+0", "0 'x", "[RED", "0;0;0;0;0", "# ##0.00"})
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
      {"[SHORTDATE] [TIME]", early, "06:05:04", "06:05:04"},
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
      {"(###) ###-####", "ABCDEF", "(ABC) DEF-    "},
      {"@@@-@@@", "abcdef", "abc-def"},
      {"@.", "Moser", "M."},
      {"AT-@@@@@", "AT-12", "AT-AT-12"},
      {"@@@@", "", "    "},
      {"@@-[GENERAL]", "abcdef", "ab-cdef"},
      {"0 @;none", "x", "0 x"},
  };
  for (const auto& [mask, value, text] : cases)
    EXPECT_EQ(DisplayFormat::compile(DisplayFormat::Kind::text, mask)->formatText(value).text, text);
  EXPECT_EQ(DisplayFormat::compile(DisplayFormat::Kind::text, "@;none")->formatNull().text, "none");
}

static std::string describeValue(const DbValue& value) {
  if (const auto* const text = std::get_if<std::string>(&value)) return *text;
  if (const auto* const number = std::get_if<double>(&value)) return formatGeneralNumber(*number);
  if (const auto* const decimal = std::get_if<Decimal>(&value)) return decimal->toString();
  const auto* const moment = std::get_if<VnDateTime>(&value);
  return moment ? DisplayFormat::compile(DisplayFormat::Kind::dateTime, "yyyy-mm-dd hh:mm:ss.ffffff")->formatDateTime(*moment).text
                : "null";
}

// The text stands in place of what the cell shows while it is edited.
TEST(DisplayFormat, ReadsTypedTexts) {
  const struct {
    const char* mask;
    const char* oldValue;  // null for an empty cell
    const char* text;
    const char* expected;
  } cases[] = {
      {"@@@/@@@", "EURUSD", "EUR/US", "EURUS"},
      {"@@-@@@", nullptr, "ki-abc", "kiabc"},
      {"(@@@@) @@@@@@", nullptr, "089/1234567", "089/1234567"},
      {"(@@@@) @@@@@@", nullptr, "(0316) 12345678", "(0316) 12345678"},
      {"(@@@@) @@@@@@", "031612345", "(0316) 123456", "0316123456"},
      {"(@@@@) @@@@@@", "0316", "(0316)", "0316"},
      {"@@@@ @@@@", nullptr, "am Ort", "am Ort"},
      {"@@-@@@@", nullptr, "1-3", "1-3"},
      {"@@-[General]", "AT", "DE-12-", "DE12-"},
      {"[General] 'kg'", "12", "13 kg", "13"},
      {"[General] 'kg'", "12", "13", "13"},

      // These end before the first place.
      {"AT-@@@@@", nullptr, "AT", "AT"},
      {"AT-@@@@@", nullptr, "AT-", "AT-"},
      {"(###) ###", "123456", "(", "("},
  };
  for (const auto& [mask, oldText, text, expected] : cases) {
    const DisplayFormat format = *DisplayFormat::compile(DisplayFormat::Kind::text, mask);
    const DbValue oldValue = oldText ? DbValue(std::string(oldText)) : DbValue();
    const std::string shown = oldText ? format.textForEditing(oldText) : "";
    EXPECT_EQ(describeValue(*format.parse(text, shown, oldValue)), expected) << mask << ": " << text;
  }

  const DisplayFormat telephone = *DisplayFormat::compile(DisplayFormat::Kind::text, "(@@@@) @@@@@@");
  EXPECT_EQ(telephone.textForEditing("031612345"), "(0316) 12345");
  EXPECT_TRUE(telephone.hasPlacesFor("0316123456  "));
  EXPECT_FALSE(telephone.hasPlacesFor("03161234567"));
}

TEST(DisplayFormat, ReadsTypedNumbers) {
  reloadLocaleSettings();
  const struct {
    const char* mask;
    DbValue oldValue;
    const char* text;
    const char* expected;
  } cases[] = {
      {"#,##0", 1234.56, "1,235", "1234.56"},
      {"#,##0", 1234.56, "-1,235", "-1234.56"},
      {"#,##0", 1234.56, "1,236", "1236"},
      {"#,##0", 1234.56, "1235.0", "1235.0"},
      {"#,##0", 5.0, "0,012", "none"},
      {"#,##0", 0.0, "1e400", "none"},
      {"0 'pieces'", 3.0, "7", "7"},
      {"0 'pieces'", 3.0, "7 pieces", "7"},
      {"0 'pieces'", 3.0, "7 boxes", "none"},
      {"$#,##0.00", 3.0, "-$7.50", "-7.50"},
      {"0%", 0.5, "25%", "0.25"},
      {"0%", 0.5, "25", "0.25"},
      {"0 '%'", 0.5, "25", "25"},
      {"0;(0);'none';'unknown'", 5.0, "(7)", "-7"},
      {"0;(0);'none';'unknown'", 5.0, "none", "0"},
      {"0;(0);'none';'unknown'", 5.0, "unknown", "null"},
      {"0;[RED]0", -5.0, "7", "-7"},
      {"0;[RED]0", -5.0, "+7", "7"},
      {"0.00E+00", 1.0, "1.50E+03", "1500"},

      // The marks of a code are left out only where the format writes them.
      {"###-##-####", 123456789.0, "987-65-4321", "987654321"},
      {"(000) 000", 123456.0, "(123)", "123"},
      {"000-0000", {}, "-1234", "-1234"},
      {"000-0000", 5551234.0, "55-51234", "none"},
      {"# ##0", 12345.0, "1 2346", "12346"},

      // Its sign stands in front. The format has written the hyphen of "123-".
      {"000-00", 123.0, "4123-", "none"},
      {"(00)-000", {}, "(41)", "none"},
      {"000-00", 123.0, "-4123", "-4123"},
  };
  for (const auto& [mask, oldValue, text, expected] : cases) {
    const DisplayFormat format = *DisplayFormat::compile(DisplayFormat::Kind::number, mask);
    const auto* const old = std::get_if<double>(&oldValue);
    const auto value = format.parse(text, old ? format.formatNumber(*old).text : "", oldValue);
    EXPECT_EQ(value ? describeValue(*value) : "none", expected) << mask << ": " << text;
  }
}

TEST(DisplayFormat, ReadsTypedDates) {
  constexpr const char* american = "";
  constexpr const char* german = "sDecimal=,\nsShortDate=dd.mm.yyyy\niDate=1\n";
  const VnDateTime birthday = *makeDateTime(1949, 5, 6, 17, 30, 15, 250000);
  const struct {
    const char* settings;
    const char* mask;
    const char* text;
    const char* expected;  // typed over the birthday
  } cases[] = {
      // The order is that of the cell, whatever the settings are.
      {american, "dddd, d mmmm yyyy", "6.3.2025", "2025-03-06 17:30:15.250000"},
      {american, "dd.mm.yyyy", "12/25/2024", "none"},
      {german, "m/d/yy", "3/4/25", "2025-03-04 17:30:15.250000"},
      {american, "yyyymmdd", "20250607", "2025-06-07 17:30:15.250000"},
      {american, "yyyymmdd", "2025607", "none"},
      {american, "ddmmyyyy", "7.6.2025", "2025-06-07 17:30:15.250000"},

      // Names can stand anywhere, and that of a weekday says nothing.
      {american, "dddd, mmmm d, yyyy", "Friday, March 5, 2001", "2001-03-05 17:30:15.250000"},
      {american, "dddd, mmmm d, yyyy", "5 March 2001", "2001-03-05 17:30:15.250000"},
      {american, "d-mmm-yyyy", "5Jun2025", "2025-06-05 17:30:15.250000"},
      {american, "d.m.yyyy (ddd)", "7.5.1949 (Fri)", "1949-05-07 17:30:15.250000"},
      {american, "d.mmm.", "7.Jun.", "1949-06-07 17:30:15.250000"},
      {american, "(mmm) d yyyy", "(Jun) 7 1950", "1950-06-07 17:30:15.250000"},
      {american, "d 'de' mmmm 'de' yyyy", "7 de June de 1950", "1950-06-07 17:30:15.250000"},

      // Years have two digits or four.
      {american, "m/d/yy", "5/7/49", "1949-05-07 17:30:15.250000"},
      {american, "m/d/yy", "5/6/12", "2012-05-06 17:30:15.250000"},
      {american, "m/d/yy", "5/6/5", "none"},
      {american, "m/d/yy", "5/7", "1949-05-07 17:30:15.250000"},
      {american, "yyyy-mm-dd", "49-05-07", "none"},
      {american, "yyyy-mm-dd", "5/7/1950", "1950-05-07 17:30:15.250000"},
      {german, "yyyy-mm-dd", "5.7.1950", "1950-07-05 17:30:15.250000"},
      {american, "yyyy-mm-dd", "5/7/50", "none"},
      {american, "yy.m.d", "50.5.6", "1950-05-06 17:30:15.250000"},
      {american, "m/d/yy", "2025-03-05", "2025-03-05 17:30:15.250000"},

      // One separator stands between two parts.
      {american, "m/d/yy", "5//49", "none"},
      {american, "m/d/yy hh:mm:ss", "5//49 08:15:30", "none"},
      {american, "d-mmm-yy", "-May-49", "none"},
      {american, "mmmm d, yy", "May , 26", "none"},
      {american, "mmmm d, yy", "March , 26", "none"},
      {american, "m/d/yy", "10:30", "none"},
      {american, "hh:mm", "5/6", "none"},
      {american, "hh:mm", "17", "none"},
      {american, "hh:mm", "", "none"},

      // A time that the cell shows is midnight if it is left out. Of a hidden one, nothing changes.
      {american, "dd.mm.yyyy hh:mm", "5.3.", "1949-03-05 00:00:00.000000"},
      {american, "m/d/yy h:mm", "5/7/49 17:30", "1949-05-07 17:30:15.250000"},
      {american, "hh:mm:ss", "17:30:16", "1949-05-06 17:30:16.000000"},
      {american, "hh:mm:ss", "10:30:00:25", "1949-05-06 10:30:00.250000"},
      {american, "hh:mm", "10:30:05", "1949-05-06 10:30:05.000000"},
      {american, "h:mm a/p", "12:05 a", "1949-05-06 00:05:15.250000"},
      {american, "hh:mm", "7:30 pm", "1949-05-06 19:30:15.250000"},
      {american, "m/d/yy", "5/7/49 pm", "none"},
      {american, "mm:ss", "12:30", "1949-05-06 17:12:30.000000"},
      {american, "mm/yyyy", "02/1949", "1949-02-06 17:30:15.250000"},
      {american, "m/d/yy;'never'", "never", "null"},
  };
  for (const auto& [settings, mask, text, expected] : cases) {
    const ScopedUserLocale locale(settings);
    const DisplayFormat format = *DisplayFormat::compile(DisplayFormat::Kind::dateTime, mask);
    const auto value = format.parse(text, format.formatDateTime(birthday).text, birthday);
    EXPECT_EQ(value ? describeValue(*value) : "none", expected) << settings << mask << ": " << text;
  }

  const DisplayFormat month = *DisplayFormat::compile(DisplayFormat::Kind::dateTime, "mm/yyyy");
  EXPECT_EQ(describeValue(*month.parse("03/1949", "", DbValue())), "1949-03-01 00:00:00.000000");
}
