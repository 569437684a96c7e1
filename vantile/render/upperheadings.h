#pragma once
// The headings that stand over several columns of a grid, such as the years of a crosstab whose columns are months. They are the texts of
// all header bands but the last.

#include <cstddef>
#include <vector>

#include "vantile/record/instance.h"
#include "vantile/render/target.h"

namespace vn {

// Columns are numbered as in the GridTable.
struct UpperHeading {
  std::size_t begin = 0;
  std::size_t end = 0;

  // Where the next heading begins. A text that is too wide for the columns of its heading can reach that far.
  std::size_t next = 0;

  int textWidth = 0;
};

// Returns the headings whose texts are constants, measured for a target. The result is valid until the definition changes.
const std::vector<UpperHeading>& upperHeadingsOf(const VnInstance& vantile, const Target& target);

}  // namespace vn
