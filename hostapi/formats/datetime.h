#pragma once
// Parsing of dates and times, and calendar arithmetic on VnDateTime. Dates are Gregorian, in the years 1 to 9999. A value may lack its date
// part or its time part; a value that lacks both is null.

#include <cstddef>
#include <cstdint>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "hostapi/formats/localesettings.h"
#include "hostapi/formats/texts.h"
#include "include/kqvm80.h"

namespace vm {

constexpr int maxYear = 9999;
constexpr int monthsPerYear = 12;
constexpr int maxDaysPerMonth = 31;
constexpr int maxDaysPerYear = 366;
constexpr int hoursPerDay = 24;
constexpr int minutesPerHour = 60;
constexpr int secondsPerMinute = 60;
constexpr int secondsPerHour = minutesPerHour * secondsPerMinute;
constexpr int secondsPerDay = hoursPerDay * secondsPerHour;
constexpr int microsecondsPerSecond = 1000000;
constexpr int microsecondDigits = 6;
constexpr std::size_t fullYearDigits = 4;

// Names of days and months are abbreviated to this many letters.
constexpr int shortNameLength = 3;

// The values of `year` and `hour` that mark a missing part.
constexpr std::int16_t noDate = VN_NO_YEAR;
constexpr std::uint8_t noTime = VN_NO_HOUR;
inline bool hasDate(const VnDateTime& value) { return value.year != noDate; }
inline bool hasTime(const VnDateTime& value) { return value.hour != noTime; }
inline bool isMidnight(const VnDateTime& value) {
  return value.hour == 0 && value.minute == 0 && value.second == 0 && value.microseconds == 0;
}

// Returns the time of day of the value on another date.
inline VnDateTime withDateOf(VnDateTime value, const VnDateTime& date) {
  value.year = date.year;
  value.month = date.month;
  value.day = date.day;
  return value;
}

enum class DateKind { dateTime = 1, date = 2, time = 3 };

// Parses what a user would type, such as "2/28/24", "28 Feb 2024" or "6:05 pm". A date that begins with a four-digit year is read as year,
// month, day; otherwise the locale settings give the order. The result has the parts of `kind`, and a dateTime without a time is midnight.
// Returns nullopt unless the whole text is a valid value. A point may follow the date. The name of a weekday in front says nothing.
std::optional<VnDateTime> parseDateTime(UserText text, DateKind kind);

// A text that is no valid value in the notation for programs, such as "31.01.2024" in a definition, is read in the user's notation.
std::optional<VnDateTime> parseDateTime(ProgramText text, DateKind kind);

// Parses texts that were written together, such as the codes of a table, in the order of day and month that makes most of them valid: next
// to "31/01/2024", "05/03/2024" is in March. Where several orders do equally well, `order` counts, except that the day comes first wherever
// dots separate the parts. A text that is invalid in this order is read on its own.
std::vector<std::optional<VnDateTime>> parseDateTimes(std::span<const std::string> texts, DateKind kind,
                                                      DateOrder order = DateOrder::monthDayYear);

// Takes the full year and the month from 1, unlike the members of VnDateTime. Returns nullopt if there is no such date or time.
std::optional<VnDateTime> makeDateTime(int year, int month, int day, int hour = 0, int minute = 0, int second = 0, int microseconds = 0);

// Returns whether each part that the value has is a real date or time of day. Values from an application must pass this check, because the
// other functions use the members as indexes.
bool isValidDateTime(const VnDateTime& value);

// Returns the local date and time.
VnDateTime currentDateTime();

// Returns the year that two digits stand for, from 1950 to 2049.
int expandTwoDigitYear(int twoDigits);

// Does the same for digits that a person has typed over those of `oldYear`. A year within ten years of the old one is a correction, so that
// 1949 becomes 1948 and not 2048, and 1999 becomes 2000. Any other is a new year.
int expandTwoDigitYear(int twoDigits, int oldYear);

// Leaves the time part as it is. Returns nullopt if the value has no date or the result is outside the calendar.
std::optional<VnDateTime> addDays(VnDateTime value, int days);

// Returns the next moment whose fraction of a second is a multiple of `microseconds`, such as the next whole millisecond for 1000. Returns
// nullopt if that is outside the calendar or, for a time without a date, on the next day.
std::optional<VnDateTime> nextMultiple(int microseconds, VnDateTime value);

// Returns a - b for the date parts, or 0 if either is missing.
int differenceInDays(VnDateTime a, VnDateTime b);

// Returns a - b for the time parts without their microseconds, or 0 if either is missing.
int differenceInSeconds(VnDateTime a, VnDateTime b);

// Sunday is 0.
int dayOfWeek(VnDateTime value);

// 1 January is 1.
int dayOfYear(VnDateTime value);

// The English names. Day 0 is "Sunday" and month 0 is "January".
std::string dayName(int day);
std::string_view monthName(int month);

// Return the month, from 0, or the day whose name begins with these letters in any case. There must be at least three of them.
std::optional<int> findMonth(std::string_view name);
std::optional<int> findDay(std::string_view name);

}  // namespace vm
