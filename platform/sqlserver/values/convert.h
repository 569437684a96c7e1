#pragma once
// Conversion of values between the types of T-SQL, and between their stored form and the forms in which the server calculates.
// A value that is malformed or does not fit makes these functions throw a ServerError.

#include <cstdint>
#include <string>
#include <string_view>

#include "platform/sqlserver/errorcode.h"
#include "platform/sqlserver/values/decimal.h"
#include "platform/sqlserver/values/types.h"

namespace platform::sqlserver {

struct ConversionOptions {
  // The session's order of day, month and year in texts.
  std::string_view dateOrder = "mdy";

  // The third argument of CONVERT. It applies between dates and texts, and from money and floats to texts.
  int style = 0;

  // The name of the column in which the value will be stored, if any. A text that is too long is then an error instead of being cut.
  std::string_view targetColumn{};
};

// Null stays null.
Datum convert(const Datum& value, const Type& from, const Type& to, const ConversionOptions& options = {});

// False if the conversion needs an explicit CONVERT or CAST, or does not exist.
bool convertsImplicitly(const Type& from, const Type& to);

// These three read a stored value that is not null. Its type must be an exact number, any number and a date, respectively.
Decimal toDecimal(const Datum& value, const Type& type);
double toFloat(const Datum& value, const Type& type);
std::int64_t toTicks(const Datum& value, const Type& type);

// Rounds `number` to the scale of an exact type and returns its stored form. `integerError` is thrown if it exceeds an integer type.
Datum storeDecimal(const Decimal& number, const Type& type, ErrorCode integerError = ErrorCode::valueOutOfRange);

// The stored form of a point in time in a date type.
Datum storeTicks(std::int64_t ticks, const Type& type);

// The stored form of a timestamp with this counter value.
Bytes storeTimestamp(std::int64_t counter);

// Converts a number of days to ticks. `dateType` is named in the error if the number exceeds the range of all dates.
std::int64_t daysToTicks(double days, const Type& dateType);

// The shortest text that parses to the same number.
std::string formatFloat(double number);

}  // namespace platform::sqlserver
