#pragma once
// Lets expressions such as page() and pagecount() count the web pages of a Vantile. All else is as in the window.

#include "vantile/expr/forwardinginfo.h"
#include "vantile/rows/store/view.h"

namespace vn::html {

class PageNumbers : public ForwardingInfo {
 public:
  static constexpr long allRowsOnOnePage = 0;

  PageNumbers(const View& view, long rowsPerPage);

  double page(long row) const override;
  double pageCount(long row) const override;
  double pageAcross() const override { return 1; }
  double pageCountAcross() const override { return 1; }

 private:
  const View& view_;
  const long rowsPerPage_;
};

}  // namespace vn::html
