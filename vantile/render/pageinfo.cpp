#include "vantile/render/pageinfo.h"

namespace vn {

double PageInfo::page(long row) const {
  const auto made = layout();
  return row < made->rowCount() ? made->pageOf(std::max(row, 0L)).numberInSection : 1;
}

double PageInfo::pageCount(long row) const {
  const auto made = layout();
  const std::span<const Page> pages = made->pages();
  if (vantile_.groups.empty() || !vantile_.groups.front()->resetPageCount || row >= made->rowCount()) return double(pages.size());
  auto page = pages.begin() + (made->pageOf(std::max(row, 0L)).number - 1);
  while (page + 1 != pages.end() && !page[1].startsSection) ++page;
  return page->numberInSection;
}

double PageInfo::rowHeight(long row) const {
  if (vantile_.detail.heightAutosize) return target().scale.toUnitsY(layout()->rowHeight(row));
  return viewOf(vantile_).customHeight(row).value_or(vantile_.detail.height);
}

bool PageInfo::isSelected(long row) const { return viewOf(vantile_).isSelected(row); }

}  // namespace vn
