#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "include/kqvm80.h"

namespace vm {

enum class DateKind { dateTime = 1, date = 2, time = 3 };
std::optional<VnDateTime> dateTimeParse(std::string_view, DateKind);
std::optional<VnDateTime> dateTimeMake(int year, int month, int day, int hour = 0, int minute = 0, int second = 0,
                                       int us = 0);  // year in full, month from 1
VnDateTime dateTimeNow();
std::optional<VnDateTime> dateAddDays(VnDateTime, int days);
int dateCompare(VnDateTime a, VnDateTime b);  // days from b to a; 0 when a date part is missing
int timeCompare(VnDateTime a, VnDateTime b);  // seconds from b to a, microseconds left out
int dayOfWeek(VnDateTime);                    // 0 Sunday
std::string dayName(int day);                 // "Sunday"

}  // namespace vm
