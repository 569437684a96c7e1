#pragma once
// The values that the items of an inserted row start with.

#include "hostapi/database/dbblock.h"
#include "vantile/record/table.h"

namespace vn {

// Evaluates the column's "initial" property, which is a literal or one of the keywords "null", "spaces", "empty" and "today".
// The result is null if the property is not set or does not suit the column's type.
DbValue initialValue(const VnColumn& column);

}  // namespace vn
