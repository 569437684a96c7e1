// The built-in functions on dates. A datetime argument arrives as its ticks.

#include <cstdint>
#include <span>
#include <vector>

#include "platform/sqlserver/functions/functioncall.h"
#include "platform/sqlserver/values/convert.h"
#include "platform/sqlserver/values/dates.h"

namespace platform::sqlserver {
namespace {

Type returnsDateTime(std::span<const Type>) { return typeOf(TypeKind::dateTime); }

// The translator has checked the name.
DatePart partArgument(const FunctionCall& call) { return *parseDatePart(call.text(0)); }

Datum statementTime(const FunctionCall& call) { return call.connection().statementTicks; }
Datum partAsNumber(const FunctionCall& call) { return datePartValue(call.integer(1), partArgument(call)); }
// year(date), month(date) and day(date)
template <DatePart Part>
Datum partOfDate(const FunctionCall& call) {
  return datePartValue(call.integer(0), Part);
}

Datum partAsText(const FunctionCall& call) { return datePartText(call.integer(1), partArgument(call)); }

// dateadd(part, count, date)
Datum addParts(const FunctionCall& call) {
  // SQLite adds integers in 64 bits, so the count may exceed its type.
  const std::int64_t count = call.integer(1);
  if (count < INT32_MIN || count > INT32_MAX) throw arithmeticOverflow(typeOf(TypeKind::integer));
  return storeTicks(addToDate(call.integer(2), partArgument(call), std::int32_t(count)), typeOf(TypeKind::dateTime));
}

// datediff(part, from, to)
Datum countParts(const FunctionCall& call) {
  return storeDecimal({dateDifference(call.integer(1), call.integer(2), partArgument(call)), 0}, typeOf(TypeKind::integer));
}

}  // namespace

std::vector<Function> dateFunctions() {
  using enum Parameter;
  return {
      {"getdate", {}, returnsDateTime, statementTime},
      {"current_timestamp", {}, returnsDateTime, statementTime},
      {"datepart", {datePart, dateTime}, returnsInteger, partAsNumber},
      {"year", {dateTime}, returnsInteger, partOfDate<DatePart::year>},
      {"month", {dateTime}, returnsInteger, partOfDate<DatePart::month>},
      {"day", {dateTime}, returnsInteger, partOfDate<DatePart::day>},
      {"datename", {datePart, dateTime}, returnsName, partAsText},
      {"dateadd", {datePart, integer, dateTime}, returnsDateTime, addParts},
      {"datediff", {datePart, dateTime, dateTime}, returnsInteger, countParts},
  };
}

}  // namespace platform::sqlserver
