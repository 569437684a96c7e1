#include "hostapi/formats/displayformat.h"

#include <gtest/gtest.h>

#include <limits>

#include "hostapi/formats/datetime.h"
#include "hostapi/formats/localesettings.h"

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
      {"@@-[GENERAL]", "abcdef", "ab-cdef"},
      {"0 @;none", "x", "0 x"},
  };
  for (const auto& [mask, value, text] : cases)
    EXPECT_EQ(DisplayFormat::compile(DisplayFormat::Kind::text, mask)->formatText(value).text, text);
  EXPECT_EQ(DisplayFormat::compile(DisplayFormat::Kind::text, "@;none")->formatNull().text, "none");
}
