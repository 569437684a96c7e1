#pragma once
// Reads a single row from the database again.

#include "include/kqvne80.h"
#include "vantile/record/instance.h"

namespace vn {

// Reads the updatable and timestamp columns of a row, counted from 0, from the database again, and marks the row as unmodified. A changed
// key gets its original value back; all other columns keep their values. A new row stays new. Returns VN_DONE or VNE_FAILED. The owner is
// notified, so this may throw VantileGone.
VnResult reselectRow(VnInstance& vantile, long row);

}  // namespace vn
