#pragma once
// Dates and times as 1/300 seconds since 1 January 1900, and their texts.

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

namespace platform::sqlserver {

constexpr std::int64_t ticksPerSecond = 300, ticksPerMinute = 60 * 300, ticksPerDay = 86400 * 300;

struct CivilTime {
  int year = 1900, month = 1, day = 1, hour = 0, minute = 0, second = 0, millisecond = 0;
};
CivilTime toCivilTime(std::int64_t ticks);
std::int64_t ticksOf(const CivilTime& moment);  // months and days out of range carry over
std::int64_t now();                             // local time
std::int64_t dayOf(std::int64_t ticks);         // days since 1 January 1900, also before it

struct ParsedDate {
  enum Result { good, unreadable, outOfRange } result = unreadable;
  std::int64_t ticks = 0;
};
ParsedDate parseDate(std::string_view text, std::string_view order);       // order: "mdy", "dmy" …
std::optional<std::string> formatDate(std::int64_t ticks, int style = 0);  // nothing: no such style
std::int64_t addToDate(std::int64_t ticks, std::string_view part, std::int64_t count);

// Names and abbreviations of datepart, dateadd …: "month", "mm", "m". Empty: no such part.
std::string_view datePart(std::string_view name);
int partOfDate(std::int64_t ticks, std::string_view part);
std::string partName(std::int64_t ticks, std::string_view part);                         // "February", "Tuesday", else the number
std::int64_t dateDifference(std::int64_t from, std::int64_t to, std::string_view part);  // how often the part changes between the two

}  // namespace platform::sqlserver
