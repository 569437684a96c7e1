#include "vantile/render/layout/pageinfo.h"

#include <algorithm>
#include <cstddef>
#include <span>

namespace vn {

double PageInfo::page(long row) const {
  const auto rowLayout = layout();
  row = std::max(row, 0L);
  return row < rowLayout->rowCount() ? rowLayout->pageOf(row).numberInSection : 1;
}

double PageInfo::pageCount(long row) const {
  const auto rowLayout = layout();
  const std::span<const Page> pages = rowLayout->pages();
  row = std::max(row, 0L);
  const bool countsBySection = std::ranges::any_of(vantile_.groups, [](const auto& group) { return group->resetPageCount; });
  if (!countsBySection || row >= rowLayout->rowCount()) return double(pages.size());

  std::size_t last = std::size_t(rowLayout->pageOf(row).number) - 1;
  while (last + 1 < pages.size() && !pages[last + 1].startsSection) last++;
  return pages[last].numberInSection;
}

double PageInfo::rowHeight(long row) const {
  if (!vantile_.detail.heightAutosize) return view().customHeight(row).value_or(vantile_.detail.height);

  // The layout has no rows yet if an expression asks while the rows are being measured.
  const auto rowLayout = layout();
  return row < rowLayout->rowCount() ? target().scale.toUnitsY(rowLayout->rowHeight(row)) : vantile_.detail.height;
}

bool PageInfo::isSelected(long row) const { return view().isSelected(row); }

}  // namespace vn
