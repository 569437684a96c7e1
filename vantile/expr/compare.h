#pragma once
// How values are compared inside expressions.

#include "hostapi/text.h"
#include "mbcs/mbcs.h"
#include "vantile/expr/operations/table.h"

namespace vn {

// As they are: BETWEEN, IN and CASE.
inline bool isEqual(double a, double b) { return a == b; }
inline bool isEqual(Text a, Text b) { return a == b; }
inline bool isEqual(const Date& a, const Date& b) { return compareDateTime(a, b) == 0; }
inline bool isEqual(const Time& a, const Time& b) { return compareTime(a, b) == 0; }
inline bool isLess(double a, double b) { return a < b; }
inline bool isLess(Text a, Text b) { return a < b; }
inline bool isLess(const Date& a, const Date& b) { return compareDateTime(a, b) < 0; }
inline bool isLess(const Time& a, const Time& b) { return compareTime(a, b) < 0; }

// As a person sees them: = < > and their like. Blanks that pad a text do not count, a date alone stands for its midnight.
inline int compareOperands(Text a, Text b) { return mbcs::compare(vm::trimTrailingBlanks(a), vm::trimTrailingBlanks(b)); }
inline int compareOperands(const Time& a, const Time& b) { return compareTime(a, b); }
inline int compareOperands(Date a, Date b) {
  for (Date* date : {&a, &b})
    if (!hasTime(*date)) date->hour = date->minute = date->second = 0, date->microseconds = 0;
  return compareDateTime(a, b);
}

}  // namespace vn
