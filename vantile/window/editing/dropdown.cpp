#include "vantile/window/editing/dropdown.h"

#include <algorithm>
#include <memory>
#include <optional>
#include <string>
#include <utility>

#include "platform/window/messages.h"
#include "vantile/render/appearance/dropdownrects.h"
#include "vantile/rows/notifications.h"
#include "vantile/window/currentcell.h"
#include "vantile/window/editing/editorstate.h"
#include "vantile/window/editing/popup.h"
#include "vantile/window/editing/popups.h"
#include "vantile/window/viewport/bandgeometry.h"
#include "vantile/window/viewport/panes.h"
#include "vantile/window/viewport/screentarget.h"

namespace vn {

using namespace platform;

namespace {

// A permanent list shows the cell's value, also after the application has changed either of them.
void highlightShownEntry(VnInstance& vantile, const Popup& popup) {
  if (isHighlightInUse(vantile)) return;
  if (const std::optional<long> shown = findShownEntry(vantile, popup); shown != popup.highlighted()) highlightEntry(vantile, shown);
}

// Returns the list's rectangle on the screen: below the cell, or above it if the monitor ends first.
Rect listRectFor(VnInstance& vantile, const Popup& popup, const Rect& cellRect) {
  const Point origin = windowOf(vantile).clientToScreen({0, 0});
  const Rect frame = cellRect.inflateRect(1, 1).offsetRect(origin.x, origin.y);
  const bool isRightToLeft = currentCell(vantile).object->rightToLeft;
  const Size size = popup.sizeFor(std::max(frame.width(), editorOf(vantile).characterSize.cx));

  const Rect monitor = monitorAt(frame);
  const int width = std::min(size.cx, monitor.width());
  const int height = std::min(size.cy, monitor.height());
  const int left = std::clamp(isRightToLeft ? frame.right - width : frame.left, monitor.left, monitor.right - width);
  const int top = frame.bottom + height <= monitor.bottom ? frame.bottom : std::max(frame.top - height, monitor.top);
  return {left, top, left + width, top + height};
}

// Returns the rectangle of the current cell if that can have an open list now.
std::optional<Rect> dropDownCellRect(VnInstance& vantile) {
  if (!currentDropDownOptions(vantile).isDropDown || !editorOf(vantile).hasFocus || !windowOf(vantile).isWindowVisible())
    return std::nullopt;

  const std::optional<Rect> rect = currentCellRect(vantile);
  if (!rect || rect->intersectRect(activePane(vantile).area).isRectEmpty()) return std::nullopt;
  return rect;
}

void openDropDown(VnInstance& vantile) {
  if (notify(vantile, dropDownOpening)) return;

  const std::optional<Rect> cellRect = dropDownCellRect(vantile);
  const std::shared_ptr<Popup> popup = cellRect && !isDropDownOpen(vantile) ? makePopup(vantile) : nullptr;
  if (!popup) return;

  CellList& list = editorOf(vantile).list;
  list.popup = popup;
  popup->open(listRectFor(vantile, *popup, *cellRect));
  if (const std::optional<long> shown = findShownEntry(vantile, *popup)) {
    highlightEntry(vantile, shown);
  } else {
    highlightTypedEntry(vantile, editorOf(vantile).text.isEdited ? editorOf(vantile).control.window.getWindowText() : "");
  }

  // A drop-down Vantile has notified its own owner meanwhile, who may have closed the list.
  if (list.popup == popup) callForeign(vantile, [&] { popup->window().showWindow(SW_SHOWNOACTIVATE); });

  // The edit window is highlighted only while the list is closed.
  editorOf(vantile).control.window.invalidateRect();
}

}  // namespace

DropDownOptions currentDropDownOptions(VnInstance& vantile) {
  const CellPosition cell = currentCell(vantile);
  return cell.object ? dropDownOptionsOf(cell.editStyle()) : DropDownOptions();
}

Window dropDownWindowOf(const VnInstance& vantile) {
  const CellEditor* const editor = findEditor(vantile);
  return editor && editor->list.popup ? editor->list.popup->window() : Window();
}

bool isDropDownOpen(const VnInstance& vantile) { return dropDownWindowOf(vantile).isWindow(); }

bool isHighlightInUse(VnInstance& vantile) {
  const CellEditor& editor = editorOf(vantile);
  if (!isDropDownOpen(vantile)) return false;
  return !currentDropDownOptions(vantile).showList || editor.text.isEdited || editor.list.isHighlightedByPointer;
}

void toggleDropDown(VnInstance& vantile) {
  if (isDropDownOpen(vantile)) {
    closeDropDown(vantile);
  } else {
    openDropDown(vantile);
  }
}

void closeOrdinaryDropDown(VnInstance& vantile) {
  if (!currentDropDownOptions(vantile).showList) closeDropDown(vantile);
}

void closeDropDown(VnInstance& vantile) {
  CellList& list = editorOf(vantile).list;
  list.wasRequested = false;
  const std::shared_ptr<Popup> popup = std::exchange(list.popup, nullptr);
  if (!popup) return;

  popup->close();
  editorOf(vantile).control.window.invalidateRect();
}

void placeDropDown(VnInstance& vantile) {
  CellList& list = editorOf(vantile).list;
  if (list.popup && list.popup->isOutdated()) closeDropDown(vantile);

  const std::optional<Rect> cellRect = dropDownCellRect(vantile);
  if (!cellRect) return closeDropDown(vantile);

  if (const std::shared_ptr<Popup> popup = openPopupOf(vantile)) {
    popup->moveTo(listRectFor(vantile, *popup, *cellRect));
    highlightShownEntry(vantile, *popup);
  } else if (currentDropDownOptions(vantile).showList && !list.wasRequested) {
    list.wasRequested = true;
    openDropDown(vantile);
  }
}

void highlightTypedEntry(VnInstance& vantile, const std::string& text) {
  const std::shared_ptr<Popup> popup = openPopupOf(vantile);
  if (!popup) return;

  const std::optional<long> entry = popup->findText(text);
  highlightEntry(vantile, entry || text.empty() ? entry : findEntryByPrefix(*popup, text, 0));

  // An entry that only begins with the text would look chosen, although the text is stored as it is.
  if (!entry) popup->removeHighlight();
}

void highlightPointedEntry(VnInstance& vantile, long entry) {
  highlightEntry(vantile, entry);
  editorOf(vantile).list.isHighlightedByPointer = true;
}

std::optional<std::string> findListValue(VnInstance& vantile, const std::string& text) {
  if (const std::optional<std::string>& chosen = editorOf(vantile).text.chosenValue) return chosen;

  const std::shared_ptr<Popup> popup = makeVantilePopup(vantile);
  const std::optional<long> entry = popup ? popup->findText(text) : std::nullopt;
  return entry ? std::optional(popup->value(*entry)) : std::nullopt;
}

bool clickDropDown(VnInstance& vantile, Point point) {
  const CellPosition cell = currentCell(vantile);
  const DropDownOptions options = currentDropDownOptions(vantile);
  if (!options.isDropDown || options.showList) return false;

  const std::optional<Rect> rect = currentCellRect(vantile);
  if (!rect || !rect->ptInRect(point)) {
    closeDropDown(vantile);
    return false;
  }

  // If the user can type into the cell, a click on the text places the caret, and only the arrow opens the list.
  if (options.allowEdit && dropDownRects(*cell.object, cell.editStyle(), *rect, screenTargetOf(vantile).scale).field.ptInRect(point))
    return false;

  toggleDropDown(vantile);
  return true;
}

}  // namespace vn
