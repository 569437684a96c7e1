// The order and the heights of the bands that are displayed together with a line of rows: the group headers above its detail band, the
// group trailers and the summary below it. Positions are pixels of the target.
#pragma once

#include <cstddef>

#include "vantile/record/instance.h"
#include "vantile/render/target.h"

namespace vn {

// Calls visit(band, top, bottom) for the headers of the groups from `firstLevel` inwards, the last of which ends at `end`.
template <class Position, class Visitor>
void visitGroupHeaders(const VnInstance& vantile, std::size_t firstLevel, const Scale& scale, Position end, Visitor&& visit) {
  const auto topOf = [&](std::size_t level) { return end - groupBandsHeight(vantile, &VnGroup::header, level, scale); };
  for (std::size_t level = firstLevel; level < vantile.groups.size(); level++) {
    visit(vantile.groups[level]->header, topOf(level), topOf(level + 1));
  }
}

// Calls visit(band, top, bottom) for the trailers of the groups from the innermost out to `endingLevel`, the first of which begins at
// `top`, and for the summary if this is the last line. Instance is VnInstance, const or not.
template <class Instance, class Position, class Visitor>
void visitBandsBelow(Instance& vantile, std::size_t endingLevel, bool isLastLine, const Scale& scale, Position top, Visitor&& visit) {
  const Position detailBottom = top;
  for (std::size_t level = vantile.groups.size(); level-- > endingLevel;) {
    const Position bottom = detailBottom + groupBandsHeight(vantile, &VnGroup::trailer, level, scale);
    visit(vantile.groups[level]->trailer, top, bottom);
    top = bottom;
  }
  if (isLastLine && !vantile.summary.objects.empty()) visit(vantile.summary, top, top + summaryHeight(vantile, scale));
}

}  // namespace vn
