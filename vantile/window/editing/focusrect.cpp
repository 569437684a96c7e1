#include "vantile/window/editing/focusrect.h"

#include <algorithm>
#include <optional>

#include "vantile/rows/owner.h"
#include "vantile/window/currentcell.h"
#include "vantile/window/editing/checkcell.h"
#include "vantile/window/editing/editorstate.h"
#include "vantile/window/scrolling/invalidate.h"
#include "vantile/window/scrolling/refresh.h"
#include "vantile/window/viewport/bandgeometry.h"

namespace vn {

namespace {

bool hasRectAroundCell(const VnInstance& vantile, const CellPosition& cell) {
  if (const auto* const mask = cell.style<VnEditMask>()) return mask->focusRectangle;

  const auto* const edit = cell.style<VnEdit>();
  return edit && edit->focusRectangle && vantile.processing != gridStyle && vantile.processing != crosstabStyle;
}

std::optional<Rect> unclippedFocusRect(VnInstance& vantile) {
  const std::optional<Rect> cellRect = currentCellRect(vantile);
  if (!cellRect) return std::nullopt;

  const CellPosition cell = currentCell(vantile);
  if (cell.style<VnCheckBox>() || cell.style<VnRadioButtons>()) return checkLabelRect(vantile);
  if (hasRectAroundCell(vantile, cell)) return cellRect->inflateRect(1, 1);
  return std::nullopt;
}

// A cell that is taller than its row is cut off, and so is its focus rectangle, which would otherwise not be repainted with the row.
std::optional<Rect> focusRectOf(VnInstance& vantile) {
  std::optional<Rect> rect = unclippedFocusRect(vantile);
  const std::optional<Rect> row = rect ? rowRect(vantile, currentRow(vantile)) : std::nullopt;
  if (!row) return std::nullopt;

  rect->top = std::max(rect->top, row->top - 1);
  rect->bottom = std::min(rect->bottom, row->bottom + 1);
  return rect->isRectEmpty() ? std::nullopt : rect;
}

}  // namespace

bool hasFocus(const VnInstance& vantile) {
  const CellEditor* const editor = findEditor(vantile);
  return editor && editor->hasFocus;
}

void paintFocusRect(VnInstance& vantile, Dc& dc) {
  if (!hasFocus(vantile)) return;
  const std::optional<Rect> rect = focusRectOf(vantile);
  if (!rect) return;

  // Like the edit window, the rectangle leaves the header and the footer free.
  const auto savedDc = dc.saveDC();
  dc.intersectClipRect(activePane(vantile).area);
  dc.intersectClipRect(detailArea(vantile).inflateRect(0, 1));
  dc.drawFocusRect(*rect);
}

void invalidateFocusRect(VnInstance& vantile) {
  if (!isRedrawOn(vantile)) return refresh(vantile, Effects::paint);

  const CellPosition cell = currentCell(vantile);
  if (!cell.object || !rowRect(vantile, cell.row)) return;

  // The whole object is repainted, including any part under a foreground object, because a drop-down cell looks different with the focus.
  constexpr int focusRectMargin = 2;
  const std::optional<Rect> objectArea = objectRect(vantile, *cell.object, cell.firstRowOfLine());
  for (const std::optional<Rect>& rect : {objectArea, currentCellRect(vantile), focusRectOf(vantile)}) {
    if (rect) windowOf(vantile).invalidateRect(rect->inflateRect(focusRectMargin, focusRectMargin));
  }
}

}  // namespace vn
