#pragma once
// Which Vantiles share rows. The primary Vantile retrieves, sorts, filters and updates them; its secondaries only display and edit them.
// Use operations/sharerows.h to begin and to end that.

#include "vantile/record/instance.h"

namespace vn {

// Returns the Vantile whose rows this one displays, which is the Vantile itself unless it is a secondary.
VnInstance& primaryVantile(VnInstance& vantile);

// Returns whether the Vantile shows the rows of a crosstab. None can be added or removed.
bool showsComputedRows(VnInstance& vantile);

// Called for a former secondary, which still displays the rows of its primary.
using SharingEnd = void (*)(VnInstance& secondary);

// Makes `primary` the primary Vantile of `secondary`, which must not share rows yet. `onEnd` is called when that ends because of the
// primary, which may be about to be destroyed.
void linkToPrimary(VnInstance& primary, VnInstance& secondary, SharingEnd onEnd);

// Ends the link of a secondary to its primary, or those of all its secondaries to a primary. The same happens when a Vantile is destroyed.
void unlinkSharing(VnInstance& vantile);

}  // namespace vn
