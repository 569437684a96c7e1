#pragma once
// The part of LayoutInfo that a window and a print job have in common: page numbers, row heights and the selection.

#include <memory>

#include "vantile/expr/layoutinfo.h"
#include "vantile/record/instance.h"
#include "vantile/record/value.h"
#include "vantile/render/layout/layout.h"
#include "vantile/render/layout/layoutcache.h"

namespace vn {

class PageInfo : public LayoutInfo {
 public:
  explicit PageInfo(VnInstance& vantile) : vantile_(vantile) {}

  double page(long row) const override;

  // If a group resets the page count, only the pages from there to the next reset are counted.
  double pageCount(long row) const override;

  double rowHeight(long row) const override;
  bool isSelected(long row) const override;

 protected:
  // The target for which the rows are laid out.
  virtual Target target() const = 0;

  // A nested report has another view for each row of its parent.
  virtual View& view() const { return viewOf(vantile_); }

  VnInstance& vantile_;

 private:
  std::shared_ptr<const Layout> layout() const { return layoutOf(vantile_, view(), target()); }
};

}  // namespace vn
