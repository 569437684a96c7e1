#pragma once
// Numbers with all their digits, such as account numbers of 18 digits. Expressions calculate with doubles, which hold 15 of them. A column,
// an argument, a literal, and MIN, MAX, FIRST or LAST of these stay exact where they stand alone: they are not calculated, but passed on.

#include <optional>

#include "vantile/expr/evaluation.h"
#include "vantile/expr/expression.h"
#include "vantile/record/value.h"

namespace vn {

// Returns the value of an expression that passes a number on, or nullopt if the expression calculates.
std::optional<Cell> storedNumber(const Expression& number, Evaluation& evaluation);

// Returns the value of a numeric expression: the stored number, or else a double or null.
Cell exactNumber(const Expression& number, Evaluation& evaluation);

// Returns the same for a text that people read. Only a number with more digits than a double holds is a decimal.
Cell displayedNumber(const Expression& number, Evaluation& evaluation);

// Returns whether the cell holds a decimal with more digits than a double.
bool hasMoreDigitsThanDouble(const Cell& number);

}  // namespace vn
