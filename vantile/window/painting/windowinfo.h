#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "vantile/record/instance.h"

namespace vn {

void installWindowInfo(VnInstance& vantile);  // of what only a window knows

using DescribeFunction = std::optional<std::string> (*)(VnInstance& vantile, std::string_view requests);
void setDescribeFunction(DescribeFunction describe);  // who answers the requests in expressions

}  // namespace vn
