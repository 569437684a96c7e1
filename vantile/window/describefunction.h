#pragma once
// The function describe() of expressions, which reads the properties of a Vantile.

#include <optional>
#include <string>
#include <string_view>

#include "vantile/record/instance.h"

namespace vn {

// The module that implements properties depends on this one, so it registers the function behind describe() at start-up.
using DescribeFunction = std::optional<std::string> (*)(VnInstance& vantile, std::string_view requests);
void setDescribeFunction(DescribeFunction describe);

// Calls that function. Returns nullopt if there is none.
std::optional<std::string> describeForExpression(VnInstance& vantile, std::string_view request);

}  // namespace vn
