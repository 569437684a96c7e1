#pragma once

#include <utility>

#include "vantile/record/instance.h"
#include "vantile/record/value.h"

namespace vn {

struct ScrollState {
  long down = 0;
  int across = 0, acrossRight = 0, split = 0, inRow = 0;
};                                                             // pixels
std::pair<long, long> visibleRows(VnInstance& vantile);        // the first, and the one behind the last
void scrollTo(VnInstance& vantile, ScrollState wanted);        // kept inside the ranges; moves pixels, paints the rest, tells the owner
bool act(VnInstance& vantile, int action, long argument = 0);  // 1 to 18; true: at an edge

}  // namespace vn
