#include "vantile/html/pagenumbers.h"

#include <algorithm>

namespace vn::html {

PageNumbers::PageNumbers(const View& view, long rowsPerPage)
    : ForwardingInfo(layoutInfoOf(view.vantile())), view_(view), rowsPerPage_(rowsPerPage) {}

double PageNumbers::page(long row) const {
  const bool isOnSomePage = rowsPerPage_ > 0 && row >= 0 && row < view_.rowCount();
  return isOnSomePage ? double(row / rowsPerPage_ + 1) : 1;
}

double PageNumbers::pageCount(long) const {
  if (rowsPerPage_ <= 0) return 1;
  return double(std::max((view_.rowCount() + rowsPerPage_ - 1) / rowsPerPage_, 1L));
}

}  // namespace vn::html
