#pragma once
// Makes two Vantiles display the same rows; see store/sharing.h.

#include "vantile/record/instance.h"

namespace vn {

// Makes `secondary` display the rows that `source` displays, in place of its own, which it loses. The result is that of vnShareData. May
// throw VantileGone.
VnResult shareRows(VnInstance& source, VnInstance& secondary);

// Ends the sharing: for a secondary its own, for a primary that of all its secondaries. A former secondary is left without rows.
// The same happens when a Vantile is destroyed.
void stopSharingRows(VnInstance& vantile);

}  // namespace vn
