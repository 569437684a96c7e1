#pragma once
// Values from one type into another.

#include <optional>

#include "platform/sqlserver/exact.h"
#include "platform/sqlserver/types.h"

namespace platform::sqlserver {

struct Conversion {
  std::string_view dateOrder = "mdy";
  int style = 0;              // of a date written as text
  std::string_view column{};  // a value that is stored there must fit; else texts are cut
};

// Throws 220, 241, 242, 245, 8115, 8134 and 8152 where the value does not fit.
Datum convert(const Datum& value, const Type& from, const Type& to, const Conversion& how = {});
bool convertsBySilence(const Type& from, const Type& to);  // false: only CONVERT does it

Exact exactOf(const Datum& value, const Type& type);                         // of an exact type, not null
Datum storedExact(const Exact& number, const Type& to, int tooLarge = 220);  // rounded; decimals and money throw 8115
double realOf(const Datum& value, const Type& type);
std::int64_t ticksOf(const Datum& value, const Type& type);
Datum storedTicks(std::int64_t ticks, const Type& type);  // throws 242

bool isAscii(std::string_view text);
std::size_t codePageLength(std::string_view utf8);                     // in bytes
std::string cutToCodePage(std::string_view utf8, std::size_t length);  // at most so many bytes, whole characters
std::string realText(double number);                                   // reads back the same number

}  // namespace platform::sqlserver
