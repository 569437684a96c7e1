#pragma once
// Finds the mistakes that a definition may contain and still compile. See compileSyntax().

#include <string>
#include <vector>

#include "vantile/record/instance.h"

namespace vn {

// Returns a line for each value that is ignored because its constant is invalid, an expression in it does not compile, or a computed field
// is nested too deeply in others, such as
// `compute total: expression="sum(totl)": Expecting NUMBER expression. Unknown name: totl`
std::vector<std::string> ignoredValues(VnInstance& vantile);

}  // namespace vn
