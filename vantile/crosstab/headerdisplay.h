#pragma once
// Headers are texts, such as "1234.5" for a price. A heading displays them as cells display the value, which is "1,234.50" or the text that
// stands for a code. The heading's text needs an expression for that.

#include <string>

#include "vantile/record/table.h"

namespace vn::crosstab {

// Returns the code table with the texts that cells of the column display, or an empty text. That of a check box has no texts.
std::string displayedCodesOf(const VnColumn& column);

// Returns an expression that gives `header`, a header or the placeholder for one, the format of the column or the text in its code table.
// Its value is null for a header that is not in that table. The result is empty if cells display the value like the header.
std::string displayExpressionOf(const VnColumn& column, const std::string& header);

}  // namespace vn::crosstab
