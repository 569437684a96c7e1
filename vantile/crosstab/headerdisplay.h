#pragma once
// Headers are texts, such as "1234.5" for a price. A heading displays them as cells display the value, which is "1,234.50" or the text that
// stands for a code. The heading's text needs an expression for that. When the headers become the rows of a crosstab, their column reads
// its settings back from this expression.

#include <optional>
#include <string>
#include <string_view>

#include "vantile/record/table.h"

namespace vn::crosstab {

// How cells display the values of a column. Both members can be empty.
struct ValueDisplay {
  // The code table.
  std::string codes{};

  // The format, unless it depends on the row.
  std::string format{};

  bool isPlain() const { return codes.empty() && format.empty(); }
};

ValueDisplay displayOf(const VnColumn& column);

// Returns an expression that displays `header`, a header or the placeholder for one, like a value of this type in a cell. The result is
// empty if cells display the value like the header. With a code table there is always an expression, and then its value is empty instead.
std::string headerExpression(const ValueDisplay& display, VnValueType type, const std::string& header);

// Returns the header of a number so that the function NUMBER reads the same value under all locale settings: "125E-1" for "12,5".
std::string numberForEveryUser(const std::string& header);

// Returns the header as the code table writes its value, so that the two texts are equal under all locale settings: "12.5" for "12,5", and
// "null!" for the header of null. Returns nullopt if the table does not list the value.
std::optional<std::string> headerInCodes(std::string_view codes, VnColumnType type, const std::string& header, bool isNull);

// Returns what `headerExpression` was given. The result is plain if the expression comes from somewhere else.
ValueDisplay displayReadFrom(std::string_view headerExpression);

}  // namespace vn::crosstab
