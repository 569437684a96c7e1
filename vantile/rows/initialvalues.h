#pragma once
// The values that the items of an inserted row start with.

#include "hostapi/database/dbblock.h"
#include "vantile/expr/evaluation.h"
#include "vantile/record/table.h"

namespace vn {

// Evaluates the column's "initial" property, which is a literal or one of the keywords "null", "spaces", "empty" and "today".
// The result is null if the property is not set or does not suit the column's type.
//
// What the format of the column hides of the time of day is 0, as in a value that is typed. Otherwise nobody would find today's rows by the
// date that their cells show. The evaluation computes a format that is an expression.
DbValue initialValue(const VnColumn& column, Evaluation& evaluation);

// Returns false if the column's type does not suit its "initial" property, such as "abc" for a number, so that new rows begin without it.
bool suitsInitialValue(const VnColumn& column, Evaluation& evaluation);

}  // namespace vn
