#pragma once
// How expressions compare values. None of these functions may be given a null value.

#include "hostapi/formats/arithmetic.h"
#include "hostapi/text.h"
#include "mbcs/mbcs.h"
#include "vantile/expr/operations/table.h"

namespace vn {

// Compare numbers that are the same as doubles by the digits that a double cannot hold. The result is 0 if one of them is no decimal.
int compareLastDigits(const Cell& a, const Cell& b);
int compareLastDigits(const ComparedNumber& a, const ComparedNumber& b);

// Compares numbers exactly, as for a minimum. Neither may be a text or a date.
inline bool isLessNumber(const Cell& a, const Cell& b) {
  return a.number() == b.number() ? compareLastDigits(a, b) < 0 : a.number() < b.number();
}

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

// Texts are compared in dictionary order without their trailing blanks, and a date stands for its midnight. The result is negative, zero or
// positive as `a` is less than, equal to or greater than `b`.
inline int compareOperands(Text a, Text b) { return mbcs::compare(vm::trimTrailingBlanks(a), vm::trimTrailingBlanks(b)); }
inline int compareOperands(const Time& a, const Time& b) { return compareTime(a, b); }
inline int compareOperands(const Date& a, const Date& b) { return compareDateTime(withTimePart(a), withTimePart(b)); }

// BETWEEN, IN, CASE, MIN and MAX compare texts byte by byte.
inline bool isEqual(Text a, Text b) { return a == b; }
inline bool isLess(Text a, Text b) { return a < b; }
inline bool isEqual(const Date& a, const Date& b) { return compareOperands(a, b) == 0; }
inline bool isLess(const Date& a, const Date& b) { return compareOperands(a, b) < 0; }
inline bool isEqual(const Time& a, const Time& b) { return compareOperands(a, b) == 0; }
inline bool isLess(const Time& a, const Time& b) { return compareOperands(a, b) < 0; }

}  // namespace vn
