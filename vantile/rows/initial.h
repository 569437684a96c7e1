#pragma once

#include "hostapi/dbblock.h"
#include "vantile/record/table.h"

namespace vn {

DbValue initialValue(const VnColumn& column);  // of a new row: what its `initial` says

}  // namespace vn
