#pragma once
// The dialog "Specify Sort Columns", in which the user drags columns and computed fields into a list of sort keys.

#include <optional>
#include <string>

#include "vantile/record/instance.h"

namespace vn {

// Lets the user edit the Vantile's sort order, without changing it. Returns a text for setSort, which is empty if no key is left, or
// nullopt if the user cancels. May throw VantileGone.
std::optional<std::string> editSortOrder(VnInstance& vantile);

}  // namespace vn
