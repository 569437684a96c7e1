#include "vantile/window/focus.h"

#include "platform/window/messages.h"
#include "vantile/rows/notices.h"
#include "vantile/window/cell.h"
#include "vantile/window/checkbox.h"
#include "vantile/window/dropdown.h"
#include "vantile/window/edit.h"
#include "vantile/window/hit.h"
#include "vantile/window/refresh.h"

namespace vn {

namespace {

struct Focus {
  bool isHere = false;
};

bool isOurs(const VnInstance& vantile, Window other) {  // a message box is not, whoever owns it
  while (other && other != windowOf(vantile)) other = other.getWindowLong(GWL_STYLE) & WS_CHILD ? other.getParent() : Window();
  return bool(other);
}

template <class Style>
const Style* styleOf(const DataCell& cell) {
  return std::get_if<Style>(&cell.object->style);
}

std::optional<Rect> focusFrame(VnInstance& vantile) {
  const DataCell cell = dataCellOf(vantile);
  const auto place = cell.object ? cellRect(vantile, currentCell(vantile).row, currentCell(vantile).column) : std::nullopt;
  if (!place) return {};
  if (styleOf<VnCheckBox>(cell) || styleOf<VnRadioButtons>(cell)) return labelOfMark(vantile);
  const auto* const edit = styleOf<VnEdit>(cell);
  const auto* const mask = styleOf<VnEditMask>(cell);
  const bool isFramed = (edit && edit->focusRectangle && vantile.processing != gridStyle && vantile.processing != crosstabStyle) ||
                        (mask && mask->focusRectangle);
  return isFramed ? std::optional(place->inflateRect(1, 1)) : std::nullopt;
}

void change(VnInstance& vantile, bool isHere, const Notice<>& notice) {
  if (std::exchange(vantile.state.get<Focus>().isHere, isHere) == isHere) return;
  refresh(vantile, {});
  notify(vantile, notice);
}

}  // namespace

bool hasFocus(const VnInstance& vantile) {
  const Focus* const focus = vantile.state.find<Focus>();
  return focus && focus->isHere;
}

void paintFocus(VnInstance& vantile, Dc& dc) {
  const auto frame = hasFocus(vantile) ? focusFrame(vantile) : std::nullopt;
  if (frame) dc.drawFocusRect(*frame);
}

void repaintFocus(VnInstance& vantile) {
  const CurrentCell& cell = currentCell(vantile);
  if (const auto place = cellRect(vantile, cell.row, cell.column)) windowOf(vantile).invalidateRect(place->inflateRect(2, 2));
}

Param onSetFocus(VnInstance& vantile, Param, Param) {
  change(vantile, true, focusGot);
  focusCell(vantile);
  return 0;
}

Param onKillFocus(VnInstance& vantile, Param other, Param) {
  if (isOurs(vantile, Window(other))) return 0;
  closeDropDown(vantile);
  change(vantile, false, focusLost);
  return 0;
}

}  // namespace vn
