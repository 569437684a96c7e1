#pragma once

#include <memory>
#include <span>

#include "vantile/record/instance.h"
#include "vantile/record/value.h"
#include "vantile/render/target.h"
#include "vantile/rows/view.h"

namespace vn {

struct Page {
  long first, top;
  int number, inGroup;
  bool reset;
};  // its first row, where it begins, its numbers from 1
struct Start {
  long top = 0, onPage = 0;
  int number = 0;
};  // where on its parent's pages a nested report begins
class Layout {
 public:
  long height() const;
  long top(long row) const;       // of its detail band
  long blockTop(long row) const;  // of the group headers above it
  int rowHeight(long row) const;
  long rowAt(long y) const;
  std::span<const Page> pages() const;
  const Page& pageOf(long row) const;
  bool exceedsPage() const;  // message 40
};
Layout layOut(const VnInstance& vantile, const View& view, const Target& target, const Start& start = {});
std::shared_ptr<const Layout> layoutOf(VnInstance& vantile, const Target& target);  // kept with the view, the last of each mode

}  // namespace vn
