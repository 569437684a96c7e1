#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "vantile/record/instance.h"

namespace vn {

void informExpressions(VnInstance& vantile);  // of what only a window knows

using Describe = std::optional<std::string> (*)(VnInstance& vantile, std::string_view requests);
void describeBy(Describe describe);  // who answers the requests in expressions

}  // namespace vn
