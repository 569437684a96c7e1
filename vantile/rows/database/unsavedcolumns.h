#pragma once
// Finds changes that would be lost, because the definition does not let an update write them.

#include <string>
#include <vector>

#include "vantile/record/instance.h"

namespace vn {

// Returns the names of the columns that hold such changes. What the database computes by itself in a new row is none. A lent connection is
// asked for that, so this may throw VantileGone.
std::vector<std::string> unsavedColumns(VnInstance& vantile);

}  // namespace vn
