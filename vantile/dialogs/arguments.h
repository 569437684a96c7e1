#pragma once
// The dialog "Specify Retrieval Arguments", which asks for the values that a retrieve has not been given.

#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "vantile/record/instance.h"
#include "vantile/rows/sql/retrievesql.h"

namespace vn {

// Returns one value or list for each declared argument, or nullopt if the user cancels. May throw VantileGone.
std::optional<RetrieveArguments> askForArguments(VnInstance& vantile, const std::vector<VnRetrieveArgument>& declared);

// Cuts a list as the user types it, such as "1, 2 3" or "'New York', Rome", into its items. White space separates them, and so do commas
// unless the comma is the decimal separator. An item in single quotes ends at the next quote or with the text.
std::vector<std::string> splitTypedList(std::string_view text, char decimalSeparator);

}  // namespace vn
