#pragma once
// Divides the pages of a Vantile that is wider than the paper into strips, each for a sheet of its own. The definition alone decides, so
// that all pages are divided alike, whatever the rows hold.

#include <vector>

#include "vantile/record/instance.h"
#include "vantile/render/target.h"

namespace vn {

// Returns the left edges of the strips, of which there is at least one, in pixels from the left edge of the page. Each strip is as wide as
// the page of the target. It begins with the first field that the strip before it would cut, but a field that begins in the left quarter of
// a strip ends at its edge instead.
std::vector<int> stripLeftsOf(VnInstance& vantile, const Target& target);

}  // namespace vn
