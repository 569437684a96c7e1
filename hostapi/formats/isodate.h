#pragma once
// Dates and times in the notation for programs, which is read alike under all locale settings.

#include <string>

#include "include/kqvm80.h"

namespace vm {

// Returns a text such as "2024-02-05". Takes the full year and the month from 1, and does not check that there is such a date.
std::string isoDateText(int year, int month, int day);

// The value must have a date.
std::string isoDateText(const VnDateTime& value);

// Returns a text such as "09:05:00:123456".
std::string preciseTimeText(int hour, int minute, int second, long microseconds);

// Returns the milliseconds for the literal of a time in SQL. A "datetime" counts in steps of 3.33 ms, so that a server rounds 999 up to the
// next second, which can belong to the next day or year. The last step of a second is written as 997.
int sqlMilliseconds(const VnDateTime& value);

}  // namespace vm
