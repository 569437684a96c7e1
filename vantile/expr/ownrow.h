#pragma once
// Finds out which expressions depend on nothing but their own row, so that a change of another row need not evaluate them again.

#include <optional>
#include <set>

#include "vantile/expr/expression.h"

namespace vn {

// Returns the numbers of the columns whose current values in a row decide the value of the expression for that row. Computed fields are
// searched too. Returns nullopt if the value depends on anything else, such as other rows, the row's status, the clock or the host.
std::optional<std::set<int>> ownRowColumnsReadBy(const VnInstance& vantile, const Expression& expression);

}  // namespace vn
