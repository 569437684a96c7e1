#pragma once
// Lets expressions such as page() and pagecount() count the web pages of a Vantile. All else is as in the window.

#include <optional>
#include <string>
#include <string_view>

#include "vantile/expr/layoutinfo.h"
#include "vantile/rows/store/view.h"

namespace vn::html {

class PageNumbers : public LayoutInfo {
 public:
  static constexpr long allRowsOnOnePage = 0;

  PageNumbers(const View& view, long rowsPerPage);

  double page(long row) const override;
  double pageCount(long row) const override;
  double pageAcross() const override { return 1; }
  double pageCountAcross() const override { return 1; }
  double rowHeight(long row) const override { return window_.rowHeight(row); }
  long currentRow() const override { return window_.currentRow(); }
  bool isSelected(long row) const override { return window_.isSelected(row); }
  VnDateTime now() const override { return window_.now(); }
  std::optional<std::string> editText() const override { return window_.editText(); }
  std::optional<std::string> describe(std::string_view request) const override { return window_.describe(request); }

 private:
  const View& view_;
  const LayoutInfo& window_;
  const long rowsPerPage_;
};

}  // namespace vn::html
