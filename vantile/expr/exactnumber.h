#pragma once
// Numbers with all their digits, such as account numbers of 18 digits. Expressions calculate with doubles, which hold 15 of them. An
// expression that only passes a stored number on does not calculate, and so keeps it exact: a column, an argument, IF, CASE, FIRST, LAST,
// MIN, MAX and the like, and a computed field of these.

#include <optional>

#include "vantile/expr/evaluation.h"
#include "vantile/expr/expression.h"
#include "vantile/record/value.h"

namespace vn {

// Returns the value of a numeric expression, which is a decimal if the expression passes one on, and otherwise a double or null.
Cell exactNumber(const Expression& number, Evaluation& evaluation);

// Returns the same for a text that people read. Only a number with more digits than a double holds is a decimal.
Cell displayedNumber(const Expression& number, Evaluation& evaluation);

// The two steps of exactNumber(). The first follows IF and CASE to the expression that they choose, which is null for a CASE without a
// result. The second reads its value, or returns nullopt if the expression calculates.
const Expression* sourceOfNumber(const Expression& number, Evaluation& evaluation);
std::optional<Cell> storedNumber(const Expression& source, Evaluation& evaluation);

// Returns whether the expression is a literal with decimals. A long one can be the text of a double, and then have an error in its last
// digits. It is therefore a double, unless it is compared with a number that has more digits than a double.
bool isFraction(const Expression& number);

// Returns whether exactNumber() may return a decimal.
bool mayPassDecimalOn(const Expression& number);

// Returns whether the cell holds a decimal with more digits than a double.
bool hasMoreDigitsThanDouble(const Cell& number);

// Returns the least or greatest cell that a crosstab function finds, or nullopt if the function calculates.
std::optional<Cell> storedCrosstabNumber(const Expression& call, Evaluation& evaluation);

// Returns the result expression that a CASE selects, or null.
const Expression* selectCaseResult(const Expression& caseExpression, Evaluation& evaluation);

}  // namespace vn
