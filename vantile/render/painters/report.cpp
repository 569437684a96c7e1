// Paints a nested report: the fragments of its child that lie in the visible part of the band, each with the object's border.
#include <algorithm>
#include <optional>

#include "vantile/record/gridtable.h"
#include "vantile/render/border.h"
#include "vantile/render/nestedinfo.h"
#include "vantile/render/nestedlayout.h"
#include "vantile/render/paintbands.h"
#include "vantile/render/painters/common.h"

namespace vn {

namespace {

void paintChild(PaintContext& parent, const NestedRows& rows, const PlacedReport& placed, const Viewport& viewport) {
  const Rect visible = withSpaceForBorders(viewport.deviceRect.intersectRect(parent.bandArea), placed.target());
  Region dirtyRegion(visible);
  dirtyRegion &= parent.dirtyRegion;
  if (dirtyRegion.getRgnBox().isRectEmpty()) return;

  const NestedInfo info(rows, placed.target(), parent.evaluation);
  Evaluation evaluation(rows.vantile, *rows.view, info);
  PaintContext context{.dc = parent.dc,
                       .vantile = rows.vantile,
                       .view = *rows.view,
                       .target = placed.target(),
                       .evaluation = evaluation,
                       .dirtyRegion = dirtyRegion,
                       .hasContent = parent.hasContent,
                       .foundAreas = parent.foundAreas,
                       .sides = parent.sides.intersect({visible.left, visible.right}),
                       .paintedAreas = parent.paintedAreas};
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
  const PlacedReport placed(report, *rows, context.target, context.deviceOrigin, rect);
  for (PlacedReport::Fragment& fragment : placed.fragmentsBetween(context.bandArea.top, context.bandArea.bottom)) {
    for (Viewport& viewport : fragment.viewports) {
      if (!isGrid(rows->vantile)) viewport.strip = context.strip;
      paintChild(context, *rows, placed, viewport);
    }
    if (appearance.border != noBorder && context.isPainting()) paintFragmentBorder(context, fragment.rect, appearance.border);
  }
}

}  // namespace vn
