#pragma once
// The "sourcenames" of a crosstab object: the names by which its expressions refer to the columns of the source rows.

#include <string>
#include <string_view>
#include <vector>

#include "vantile/record/instance.h"

namespace vn {

// Splits a list such as "dept, qty". Returns an empty list if a name is invalid or appears twice.
std::vector<std::string> parseSourceNames(std::string_view list);

// Returns the Vantile's crosstab, which is the first crosstab object in the foreground, or null.
const VnCrosstab* crosstabOf(const VnInstance& vantile);

}  // namespace vn
