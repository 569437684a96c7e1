#pragma once
// Makes two Vantiles display the same rows.

#include "include/kqvne80.h"
#include "vantile/record/instance.h"

namespace vn {

// Makes `secondary` display the rows that `source` displays. The result is that of vnShareData. May throw VantileGone.
VnResult shareRows(VnInstance& source, VnInstance& secondary);

}  // namespace vn
