#pragma once
// Base class for a LayoutInfo that differs from that of the window in a few functions only. It passes on all questions.

#include <optional>
#include <string>
#include <string_view>

#include "vantile/expr/layoutinfo.h"

namespace vn {

class ForwardingInfo : public LayoutInfo {
 public:
  // `window` must outlive this object.
  explicit ForwardingInfo(const LayoutInfo& window) : window_(window) {}

  double page(long row) const override { return window_.page(row); }
  double pageCount(long row) const override { return window_.pageCount(row); }
  double pageAcross() const override { return window_.pageAcross(); }
  double pageCountAcross() const override { return window_.pageCountAcross(); }
  double rowHeight(long row) const override { return window_.rowHeight(row); }
  long currentRow() const override { return window_.currentRow(); }
  bool isSelected(long row) const override { return window_.isSelected(row); }
  VnDateTime now() const override { return window_.now(); }
  std::optional<std::string> editText() const override { return window_.editText(); }
  std::optional<std::string> describe(std::string_view request) const override { return window_.describe(request); }

 private:
  const LayoutInfo& window_;
};

}  // namespace vn
