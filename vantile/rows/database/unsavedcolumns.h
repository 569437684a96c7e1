#pragma once
// Finds changes that would be lost, because the definition does not let an update write them.

#include <string>
#include <vector>

#include "vantile/record/instance.h"

namespace vn {

// Returns the names of the columns that hold such changes. Values of a new row that the database computes by itself do not count. A query
// on a lent connection finds these, so this may throw VantileGone.
std::vector<std::string> unsavedColumns(VnInstance& vantile);

}  // namespace vn
