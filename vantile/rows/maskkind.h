#pragma once
// The kind of edit masks that suits the values of a column.

#include "hostapi/masks/editmask.h"
#include "vantile/record/table.h"

namespace vn {

vm::MaskKind maskKindOf(VnValueType type);

}  // namespace vn
