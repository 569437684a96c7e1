// Divides the pages of a Vantile that is wider than the paper into strips, each for a sheet of its own. A column continues on the next
// strip rather than being cut, together with its heading.
#pragma once

#include <limits>
#include <vector>

#include "platform/draw/geometry.h"
#include "vantile/record/instance.h"
#include "vantile/render/target.h"

namespace vn {

// Positions are pixels of the target from the left edge of the page.
struct Strip {
  int left = 0;
  int right = 0;

  // An object that begins further left and ends here has been shown on the previous strip, and one that begins at `nextLeft` or beyond
  // follows on the next.
  int previousRight = std::numeric_limits<int>::min();
  int nextLeft = std::numeric_limits<int>::max();

  bool shows(const platform::Rect& object) const {
    const bool wasShownBefore = object.left < left && object.right <= previousRight;
    return !wasShownBefore && object.left < nextLeft;
  }
};

// Returns at least one strip. Each of them has something to show if there is anything at all.
std::vector<Strip> stripsOf(VnInstance& vantile, const Target& target);

}  // namespace vn
