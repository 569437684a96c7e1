// The LayoutInfo of a nested report. Its page numbers and its time are those of the parent's row.
#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "vantile/children/nestedrows.h"
#include "vantile/expr/evaluation.h"
#include "vantile/render/pageinfo.h"
#include "vantile/render/target.h"

namespace vn {

// The arguments must outlive this object.
class NestedInfo : public PageInfo {
 public:
  NestedInfo(const NestedRows& rows, const Target& target, const Evaluation& parentRow)
      : PageInfo(rows.vantile), view_(*rows.view), target_(target), parent_(parentRow.layout()), parentRow_(parentRow.row()) {}

  double page(long) const override { return parent_.page(parentRow_); }
  double pageCount(long) const override { return parent_.pageCount(parentRow_); }
  double pageAcross() const override { return parent_.pageAcross(); }
  double pageCountAcross() const override { return parent_.pageCountAcross(); }
  VnDateTime now() const override { return parent_.now(); }

  long currentRow() const override { return -1; }
  std::optional<std::string> editText() const override { return std::nullopt; }
  std::optional<std::string> describe(std::string_view request) const override { return layoutInfoOf(vantile_).describe(request); }

 private:
  Target target() const override { return target_; }
  View& view() const override { return view_; }

  View& view_;
  const Target& target_;
  const LayoutInfo& parent_;
  const long parentRow_;
};

}  // namespace vn
