#pragma once
// Reads the attributes of a definition for a row. An attribute holds a constant, an expression, or both, as in "10<TAB>qty * 2". Unless
// noted otherwise, these functions return the value of the expression, and the constant if there is no expression or its value is null.

#include <span>
#include <string>
#include <string_view>

#include "hostapi/formats/digits.h"
#include "vantile/expr/evaluation.h"
#include "vantile/record/attr.h"

namespace vn {

// Whether the attribute can differ from row to row.
inline bool hasExpression(const VnAttr& attr) { return attr && attr->expression; }

// Truncates towards zero. `missing` is the result for an attribute that the definition does not give.
int evalInt(const VnAttr& attr, Evaluation& evaluation, int missing = 0);

// A number counts as true unless it is 0.
bool evalBool(const VnAttr& attr, Evaluation& evaluation, bool missing = false);

// Returns the null number if the attribute is not given.
double evalNumber(const VnAttr& attr, Evaluation& evaluation);

// If there is an expression, its value is returned even when it is null.
VnDateTime evalDateTime(const VnAttr& attr, Evaluation& evaluation);

// Returns a null text if the attribute is not given. The text is valid until the evaluation moves or the attribute changes.
std::string_view evalText(const VnAttr& attr, Evaluation& evaluation);

// Returns the parts that the value has, without losing anything: the year has four digits, and fractions of a second are included.
std::string dateTimeToText(const VnDateTime& value, Evaluation& evaluation);

// Evaluates an expression of any type and returns the text that the describe request evaluate(...) gives. Null becomes the empty text. A
// text that people only read, such as a heading, needs no more than `readableDigits`.
std::string evaluateToText(const Expression& expression, Evaluation& evaluation, vm::DigitLimit limit = vm::allDigits);

// Returns the items of a list, whose `name` is their source text. There are none if the list is not given or has not compiled.
std::span<const ExpressionPtr> listItemsOf(const ListAttr& list);

}  // namespace vn
