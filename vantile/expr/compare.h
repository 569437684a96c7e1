#pragma once
// The two ways in which expressions compare values. None of these functions may be given a null value.

#include "hostapi/formats/arithmetic.h"
#include "hostapi/text.h"
#include "mbcs/mbcs.h"
#include "vantile/expr/operations/table.h"

namespace vn {

// Compare numbers with the same 15 digits by the digits that a double cannot hold. The result is 0 unless both are decimals with more
// digits.
int compareLastDigits(const Cell& a, const Cell& b);
int compareLastDigits(const ComparedNumber& a, const ComparedNumber& b);

// Numbers are equal if their difference is 0. NaN is neither equal to a number nor less or greater.
inline bool isEqual(const ComparedNumber& a, const ComparedNumber& b) {
  return vm::areSameNumbers(a.value, b.value) && compareLastDigits(a, b) == 0;
}
inline bool isLess(const ComparedNumber& a, const ComparedNumber& b) {
  return vm::areSameNumbers(a.value, b.value) ? compareLastDigits(a, b) < 0 : a.value < b.value;
}
inline bool isLessOrEqual(const ComparedNumber& a, const ComparedNumber& b) { return isLess(a, b) || isEqual(a, b); }

// Returns the date with a time part: its own, or midnight if it has none.
inline Date withTimePart(Date date) {
  if (hasTime(date)) return date;
  date.hour = 0;
  date.minute = 0;
  date.second = 0;
  date.microseconds = 0;
  return date;
}

// The comparison operators compare as a user would. Texts are in dictionary order without their trailing blanks, and a date stands for its
// midnight. The result is negative, zero or positive as `a` is less than, equal to or greater than `b`.
inline int compareOperands(Text a, Text b) { return mbcs::compare(vm::trimTrailingBlanks(a), vm::trimTrailingBlanks(b)); }
inline int compareOperands(const Time& a, const Time& b) { return compareTime(a, b); }
inline int compareOperands(const Date& a, const Date& b) { return compareDateTime(withTimePart(a), withTimePart(b)); }

// BETWEEN, IN, CASE, MIN and MAX compare texts byte by byte, and a date differs from its midnight.
inline bool isEqual(Text a, Text b) { return a == b; }
inline bool isLess(Text a, Text b) { return a < b; }
inline bool isEqual(const Date& a, const Date& b) { return compareDateTime(a, b) == 0; }
inline bool isLess(const Date& a, const Date& b) { return compareDateTime(a, b) < 0; }
inline bool isEqual(const Time& a, const Time& b) { return compareTime(a, b) == 0; }
inline bool isLess(const Time& a, const Time& b) { return compareTime(a, b) < 0; }

}  // namespace vn
