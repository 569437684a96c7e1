// Gives expressions access to what only a window knows, such as the current row, the text being typed and the properties.
#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "vantile/record/instance.h"

namespace vn {

// Makes the window the LayoutInfo of the Vantile's expressions.
void installWindowInfo(VnInstance& vantile);

// The module that implements properties depends on this one, so it registers the function behind describe() at start-up.
using DescribeFunction = std::optional<std::string> (*)(VnInstance& vantile, std::string_view requests);
void setDescribeFunction(DescribeFunction describe);

// Calls that function. Returns nullopt if there is none.
std::optional<std::string> describeForExpression(VnInstance& vantile, std::string_view request);

}  // namespace vn
