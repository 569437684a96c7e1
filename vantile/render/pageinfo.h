#pragma once

#include "vantile/expr/evaluation.h"
#include "vantile/record/instance.h"
#include "vantile/record/value.h"
#include "vantile/render/layout.h"

namespace vn {

class PageInfo : public LayoutInfo {  // what expressions learn of pages, heights and selection; `window` adds what a person does there
 public:
  explicit PageInfo(VnInstance& vantile) : vantile_(vantile) {}
  double page(long row) const override;
  double pageCount(long row) const override;  // where the first group counts anew: of the row's own section
  double rowHeight(long row) const override;  // in units of the definition
  bool isSelected(long row) const override;

 protected:
  virtual Target target() const = 0;  // where its rows are seen
  std::shared_ptr<const Layout> layout() const { return layoutOf(vantile_, target()); }
  VnInstance& vantile_;
};

}  // namespace vn
