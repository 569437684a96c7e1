#pragma once
// Dates of the Gregorian calendar, years 1 to 9999. A date has no time part (hour 255), a time no date part (year -32767).

#include <optional>
#include <string>
#include <string_view>

#include "include/kqvm80.h"

namespace vm {

constexpr std::int16_t noDate = -32767;
constexpr std::uint8_t noTime = 255;
inline bool hasDate(const VnDateTime& value) { return value.year != noDate; }
inline bool hasTime(const VnDateTime& value) { return value.hour != noTime; }

enum class DateKind { dateTime = 1, date = 2, time = 3 };
std::optional<VnDateTime> parseDateTime(std::string_view, DateKind);  // with the parts of this kind only
std::optional<VnDateTime> makeDateTime(int year, int month, int day, int hour = 0, int minute = 0, int second = 0,
                                       int us = 0);  // year in full, month from 1
VnDateTime currentDateTime();
std::optional<VnDateTime> addDays(VnDateTime, int days);
int differenceInDays(VnDateTime a, VnDateTime b);     // days from b to a; 0 when a date part is missing
int differenceInSeconds(VnDateTime a, VnDateTime b);  // seconds from b to a, microseconds left out; 0 when a time part is missing
int dayOfWeek(VnDateTime);                            // 0 Sunday
int dayOfYear(VnDateTime);                            // from 1
std::string dayName(int day);                         // "Sunday"
std::string_view monthName(int month);                // "January" of 0

}  // namespace vm
