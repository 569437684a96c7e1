#pragma once

#include <string>
#include <vector>

#include "vantile/record/instance.h"

namespace vn {

// The names that a crosstab gives to the columns it is made from; none when one of them is wrong or stands twice.
std::vector<std::string> crosstabSourceNames(const VnInstance& vantile);
const VnCrosstab* crosstabOf(const VnInstance& vantile);  // the first one in the foreground; null: none

}  // namespace vn
