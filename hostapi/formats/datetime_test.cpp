#include "hostapi/formats/datetime.h"

#include <gtest/gtest.h>

#include <cstdio>
#include <initializer_list>
#include <optional>
#include <string>
#include <utility>

#include "hostapi/formats/isodate.h"
#include "hostapi/formats/localesettings.h"
#include "hostapi/testing/userlocale.h"

using namespace vm;

static std::string dateTimeToText(const std::optional<VnDateTime>& value) {
  if (!value) return "none";
  char text[64];
  std::string result;
  if (hasDate(*value)) result = isoDateText(*value);
  if (hasTime(*value)) {
    snprintf(text, sizeof text, "%s%02d:%02d:%02d.%06u", result.empty() ? "" : " ", value->hour, value->minute, value->second,
             value->microseconds);
    result += text;
  }
  return result;
}

struct DateCase {
  const char* text;
  const char* expected;
};

static void expectParsed(DateKind kind, std::initializer_list<DateCase> cases) {
  for (const auto& [text, expected] : cases) EXPECT_EQ(dateTimeToText(parseDateTime(UserText(text), kind)), expected) << text;
}

TEST(ParseDateTime, AcceptsTheUsualNotations) {
  reloadLocaleSettings();
  expectParsed(DateKind::date, {
                                   {"2024-02-28", "2024-02-28"},
                                   {" 2024/3/5 ", "2024-03-05"},
                                   {"02/28/2024", "2024-02-28"},
                                   {"3.5.49", "2049-03-05"},
                                   {"3 5 50", "1950-03-05"},
                                   {"5-Mar-01", "2001-03-05"},
                                   {"Mar 5, 2001", "2001-03-05"},
                                   {"Monday, March 5, 2001", "2001-03-05"},
                                   {"Tuesday, March 5, 2001", "2001-03-05"},
                                   {"2000-02-29", "2000-02-29"},
                                   {"1900-02-29", "none"},
                                   {"2001-02-30", "none"},
                                   {"28/02/2024", "none"},
                                   {"0000-01-01", "none"},
                                   {"1,2,2003", "none"},
                                   {"3/5", "none"},
                                   {"3/5/201", "none"},
                                   {"5-Ma-01", "none"},
                                   {"2024-02-28 10:30", "none"},
                                   {"", "none"},
                               });
  expectParsed(DateKind::time, {
                                   {"9:05", "09:05:00.000000"},
                                   {"10:30:00.25", "10:30:00.250000"},
                                   {"10:30:00:25", "10:30:00.250000"},
                                   {"06:05:04:007000", "06:05:04.007000"},
                                   {"14:5:0.0", "14:05:00.000000"},
                                   {"1:05 pm", "13:05:00.000000"},
                                   {"12:00A", "00:00:00.000000"},
                                   {"12:30 PM", "12:30:00.000000"},
                                   {"7 pm", "19:00:00.000000"},
                                   {"19 pm", "none"},
                                   {"13:05 pm", "none"},
                                   {"24:00", "none"},
                                   {"10:60", "none"},
                                   {"10", "none"},
                                   {"10:30:00:1234567", "none"},
                                   {"2024-02-28 10:30", "none"},
                               });
  expectParsed(DateKind::dateTime, {
                                       {"2024-02-28 10:30:00:000000", "2024-02-28 10:30:00.000000"},
                                       {"2024/3/5 14:5:0.0", "2024-03-05 14:05:00.000000"},
                                       {"2024-02-28T10:30", "2024-02-28 10:30:00.000000"},
                                       {"3/5/01 13:05:00", "2001-03-05 13:05:00.000000"},
                                       {"2024-02-28 ", "2024-02-28 00:00:00.000000"},
                                       {"2024-02-28T", "none"},
                                       {"2024-02-28 x", "none"},
                                       {"10:30", "none"},
                                   });
}

// People write it so in Hungary and Croatia.
TEST(ParseDateTime, TakesAPointBehindTheDate) {
  reloadLocaleSettings();
  expectParsed(DateKind::date, {{"2024.03.05.", "2024-03-05"}, {"2024. 3. 5.", "2024-03-05"}, {"2024.03.05..", "none"}});
  expectParsed(DateKind::dateTime, {{"2024.03.05. 10:15", "2024-03-05 10:15:00.000000"}});
}

TEST(ParseDateTime, FollowsTheLocaleSettings) {
  const ScopedUserLocale locale("iDate=1\nsTime=.\n");
  expectParsed(DateKind::date, {{"28/02/2024", "2024-02-28"}, {"2024-02-28", "2024-02-28"}, {"5. Mar 2001", "2001-03-05"}});
  expectParsed(DateKind::time, {{"10.30.15", "10:30:15.000000"}});
}

TEST(DateArithmetic, FindsTheNextFractionOfASecond) {
  const VnDateTime lastSecond = *makeDateTime(2024, 12, 31, 23, 59, 59, 250000);
  EXPECT_EQ(dateTimeToText(nextMultiple(1000, lastSecond)), "2024-12-31 23:59:59.251000");
  EXPECT_EQ(dateTimeToText(nextMultiple(microsecondsPerSecond, lastSecond)), "2025-01-01 00:00:00.000000");
  EXPECT_EQ(dateTimeToText(nextMultiple(1000, *makeDateTime(2024, 2, 29, 9, 59, 59, 999100))), "2024-02-29 10:00:00.000000");
  EXPECT_EQ(dateTimeToText(nextMultiple(microsecondsPerSecond, *makeDateTime(maxYear, 12, 31, 23, 59, 59))), "none");

  VnDateTime timeOfDay = lastSecond;
  timeOfDay.year = noDate;
  EXPECT_EQ(dateTimeToText(nextMultiple(1000, timeOfDay)), "23:59:59.251000");
  EXPECT_EQ(dateTimeToText(nextMultiple(microsecondsPerSecond, timeOfDay)), "none");
}

TEST(DateArithmetic, CountsDaysAcrossMonthsAndCenturies) {
  const VnDateTime leapDay = *makeDateTime(2024, 2, 29, 6, 5, 4);
  EXPECT_EQ(dateTimeToText(addDays(leapDay, 366)), "2025-03-01 06:05:04.000000");
  EXPECT_EQ(dateTimeToText(addDays(leapDay, -60)), "2023-12-31 06:05:04.000000");
  EXPECT_EQ(dateTimeToText(addDays(leapDay, 9999999)), "none");
  EXPECT_EQ(differenceInDays(leapDay, *makeDateTime(1899, 12, 30)), 45351);
  EXPECT_EQ(differenceInDays(leapDay, *parseDateTime(UserText("10:30"), DateKind::time)), 0);
  EXPECT_EQ(differenceInSeconds(*parseDateTime(UserText("0:00:59.9"), DateKind::time), leapDay), 59 - (6 * 3600 + 5 * 60 + 4));
  EXPECT_EQ(dayName(dayOfWeek(leapDay)), "Thursday");
  EXPECT_EQ(dayOfYear(leapDay), 60);
}
