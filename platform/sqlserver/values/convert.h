#pragma once
// Values from one type into another.

#include <optional>

#include "platform/sqlserver/values/decimal.h"
#include "platform/sqlserver/values/types.h"

namespace platform::sqlserver {

struct ConversionOptions {
  std::string_view dateOrder = "mdy";
  int style = 0;              // of a date written as text
  std::string_view column{};  // a value that is stored there must fit; else texts are cut
};

// Throws 220, 241, 242, 245, 8115, 8134 and 8152 where the value does not fit.
Datum convert(const Datum& value, const Type& from, const Type& to, const ConversionOptions& how = {});
bool convertsImplicitly(const Type& from, const Type& to);  // false: only CONVERT does it

Decimal toDecimal(const Datum& value, const Type& type);                        // of an exact type, not null
Datum storeDecimal(const Decimal& number, const Type& to, int tooLarge = 220);  // rounded; decimals and money throw 8115
double toFloat(const Datum& value, const Type& type);
std::int64_t ticksOf(const Datum& value, const Type& type);
Datum storeTicks(std::int64_t ticks, const Type& type);  // throws 242

bool isAscii(std::string_view text);
std::size_t codePageLength(std::string_view utf8);                     // in bytes
std::string cutToCodePage(std::string_view utf8, std::size_t length);  // at most so many bytes, whole characters
std::string formatFloat(double number);                                // reads back the same number

}  // namespace platform::sqlserver
