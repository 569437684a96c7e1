// Paints a nested report: the fragments of its child that lie in the visible part of the band, each with the object's border.
#include <algorithm>
#include <optional>
#include <string>
#include <string_view>

#include "vantile/render/appearance/border.h"
#include "vantile/render/layout/contentwidth.h"
#include "vantile/render/layout/pageinfo.h"
#include "vantile/render/layout/placedreport.h"
#include "vantile/render/painting/paintbands.h"
#include "vantile/render/painting/painters.h"

namespace vn {

namespace {

// The LayoutInfo of a child. Its page numbers and its time are those of the parent's row.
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

void paintChild(PaintContext& parent, const NestedRows& rows, const PlacedReport& placed, const Viewport& viewport) {
  Region dirtyRegion(viewport.deviceRect.intersectRect(parent.bandArea));
  dirtyRegion &= parent.dirtyRegion;
  if (dirtyRegion.getRgnBox().isRectEmpty()) return;

  const NestedInfo info(rows, placed.target(), parent.evaluation);
  Evaluation evaluation(rows.vantile, *rows.view, info);
  PaintContext context{.dc = parent.dc,
                       .vantile = rows.vantile,
                       .view = *rows.view,
                       .target = placed.target(),
                       .evaluation = evaluation,
                       .strip = parent.strip,
                       .reportRight = std::min(parent.reportRight, viewport.deviceRect.right),
                       .dirtyRegion = dirtyRegion};
  paintBands(context, placed.layout(), viewport);
}

// On paper the border stays inside the page where a fragment touches its edge. On the screen it is cut off out of sight, because a fragment
// may be taller than a device can draw.
void paintFragmentBorder(PaintContext& context, Rect rect, int border) {
  const Rect widths = borderWidths(border, context.target.scale);
  const int inset = context.target.hasSheets() ? 1 : -1;
  rect.top = std::max(rect.top, context.bandArea.top + inset * (widths.top + 1));
  rect.bottom = std::min(rect.bottom, context.bandArea.bottom - inset * (widths.bottom + 1));
  drawBorder(context.dc, context.target.scale, rect, border);
}

}  // namespace

void paintReport(PaintContext& context, const VnObject& object, const Appearance& appearance, const Rect& rect) {
  const VnReport& report = *cast<VnReport>(&object);
  const std::optional<NestedRows> rows = findNestedRows(context.view, context.evaluation.row(), report);
  if (!rows) return;

  // A function of the host that the child calls must not destroy the report object.
  const DefinitionInUse inUse(context.vantile);
  const Rect wanted{rect.left, rect.top, rect.left + reportWidth(report, context.target, rect.width()), rect.bottom};
  const PlacedReport placed(report, *rows, context.target, context.deviceOrigin, wanted);
  for (const PlacedReport::Fragment& fragment : placed.fragmentsBetween(context.bandArea.top, context.bandArea.bottom)) {
    for (const Viewport& viewport : fragment.viewports) paintChild(context, *rows, placed, viewport);
    if (appearance.border != noBorder) paintFragmentBorder(context, fragment.rect, appearance.border);
  }
}

}  // namespace vn
