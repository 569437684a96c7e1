#pragma once
// Parsing and formatting of dates and times, which are given in the ticks of dates.h. A "style" is the third argument of CONVERT.

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

namespace platform::sqlserver {

struct ParsedDate {
  enum class Status { valid, malformed, outOfRange };

  Status status = Status::malformed;
  std::int64_t ticks = 0;
};

// Parses texts like "2-29-2000 6:5:4.007", "20000229", "2000-02-29" and "Feb 29 2000 6:05AM". A time alone is on 1 January 1900.
// `dateOrder` is a permutation of "mdy" and says which number is which where the text leaves that open.
ParsedDate parseDate(std::string_view text, std::string_view dateOrder);

// Returns nullopt if there is no such style.
std::optional<std::string> formatDate(std::int64_t ticks, int style);

// The order in which `style` writes day, month and year, like "dmy". Returns nullopt if there is no such style.
std::optional<std::string> dateOrderOfStyle(int style);

}  // namespace platform::sqlserver
