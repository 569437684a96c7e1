#pragma once
// The text in which a cell of query mode displays its criterion, so that the user can correct it. A criterion is stored with the values
// for which it searches, but whatever the user types is read as in a cell with data.

#include <string>
#include <string_view>

#include "vantile/expr/evaluation.h"
#include "vantile/record/objects.h"
#include "vantile/rows/query/query.h"

namespace vn {

class CodeTable;

// Returns the code table whose texts the cells display in place of the values, or null.
const CodeTable* shownCodesOf(const VnInstance& vantile, const VnColumnObject& column);

// Returns a number as the user would type it into this column: "5%" for "0.05" where the cells show percentages. A number that the column
// reads as it is stays so.
std::string numberAsTyped(const VnColumnObject& column, const std::string& number, Evaluation& evaluation);

// Returns the value for which a criterion without a comparison searches, as lists and code tables know it. A date has the year first then,
// because the format of the column may read it in another order than they do.
std::string valueOfCriterion(const VnInstance& vantile, std::string_view criterion, CriteriaCell cell);

// Returns the criterion with each value as the user would type it into this column: where the cells show percentages, "> 0.1" becomes
// "> 10%". A value that the column reads as it is stays so. The evaluation must be on a row of criteria.
std::string criterionAsTyped(const VnColumnObject& column, std::string_view criterion, Evaluation& evaluation);

}  // namespace vn
