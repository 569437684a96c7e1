#include "vantile/window/editing/focus.h"

#include "platform/window/messages.h"
#include "vantile/rows/notifications.h"
#include "vantile/window/editing/celleditor.h"
#include "vantile/window/editing/checkbox.h"
#include "vantile/window/editing/dropdown.h"
#include "vantile/window/editing/editwindow.h"
#include "vantile/window/scrolling/hittest.h"
#include "vantile/window/scrolling/refresh.h"

namespace vn {

using namespace platform;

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
  const DataCell cell = currentDataCell(vantile);
  const auto place = cell.object ? cellRect(vantile, currentCell(vantile).row, currentCell(vantile).column) : std::nullopt;
  if (!place) return {};
  if (styleOf<VnCheckBox>(cell) || styleOf<VnRadioButtons>(cell)) return checkLabelRect(vantile);
  const auto* const edit = styleOf<VnEdit>(cell);
  const auto* const mask = styleOf<VnEditMask>(cell);
  const bool isFramed = (edit && edit->focusRectangle && vantile.processing != gridStyle && vantile.processing != crosstabStyle) ||
                        (mask && mask->focusRectangle);
  return isFramed ? std::optional(place->inflateRect(1, 1)) : std::nullopt;
}

void change(VnInstance& vantile, bool isHere, const Notification<>& notice) {
  if (std::exchange(vantile.state.get<Focus>().isHere, isHere) == isHere) return;
  refresh(vantile, {});
  notify(vantile, notice);
}

}  // namespace

bool hasFocus(const VnInstance& vantile) {
  const Focus* const focus = vantile.state.find<Focus>();
  return focus && focus->isHere;
}

void paintFocusRect(VnInstance& vantile, Dc& dc) {
  const auto frame = hasFocus(vantile) ? focusFrame(vantile) : std::nullopt;
  if (frame) dc.drawFocusRect(*frame);
}

void invalidateFocusRect(VnInstance& vantile) {
  const CurrentCell& cell = currentCell(vantile);
  if (const auto place = cellRect(vantile, cell.row, cell.column)) windowOf(vantile).invalidateRect(place->inflateRect(2, 2));
}

Param onSetFocus(VnInstance& vantile, Param, Param) {
  change(vantile, true, focusGained);
  focusCurrentCell(vantile);
  return 0;
}

Param onKillFocus(VnInstance& vantile, Param other, Param) {
  if (isOurs(vantile, Window(other))) return 0;
  closeDropDown(vantile);
  change(vantile, false, focusLost);
  return 0;
}

}  // namespace vn
