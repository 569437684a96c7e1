#include "vantile/window/editing/dropdown.h"

#include <algorithm>
#include <cstdint>
#include <memory>
#include <optional>
#include <string>
#include <utility>

#include "platform/controls/controls.h"
#include "platform/controls/prefixsearch.h"
#include "platform/window/input.h"
#include "platform/window/messages.h"
#include "vantile/children/child.h"
#include "vantile/children/lookup.h"
#include "vantile/render/painters/dropdown.h"
#include "vantile/rows/notifications.h"
#include "vantile/rows/query/query.h"
#include "vantile/rows/store/view.h"
#include "vantile/window/editing/celleditor.h"
#include "vantile/window/editing/editorstate.h"
#include "vantile/window/editing/editwindow.h"
#include "vantile/window/editing/popup.h"
#include "vantile/window/scrolling/bandgeometry.h"
#include "vantile/window/scrolling/screentarget.h"

namespace vn {

using namespace platform;

namespace {

// ---- The entries ----

// Returns the entries of the current cell, or null if it has no list.
std::shared_ptr<Popup> makePopup(VnInstance& vantile) {
  return currentCell(vantile).style<VnDropDownList>() ? makeListBoxPopup(vantile) : makeVantilePopup(vantile);
}

// Returns null while the list is closed.
std::shared_ptr<Popup> openPopupOf(VnInstance& vantile) { return isDropDownOpen(vantile) ? editorOf(vantile).list.popup : nullptr; }

// The popup must outlive the result.
ListTexts textsOf(const Popup& popup) {
  return {.count = popup.count(),
          .textOf = [&popup](long entry) { return popup.listedText(entry); },
          .shortTextOf = [&popup](long entry) { return popup.text(entry); }};
}

void highlightEntry(VnInstance& vantile, std::optional<long> entry) {
  editorOf(vantile).list.isHighlightedByPointer = false;
  if (const std::shared_ptr<Popup> popup = openPopupOf(vantile)) popup->highlight(entry);
}

// A permanent list shows the cell's value, also after the application has changed either of them.
void highlightShownEntry(VnInstance& vantile, const Popup& popup) {
  if (isHighlightInUse(vantile)) return;
  if (const std::optional<long> shown = findShownEntry(vantile, popup); shown != popup.highlighted()) highlightEntry(vantile, shown);
}

void chooseEntry(VnInstance& vantile, const Popup& popup, long entry) {
  constexpr Param endOfText = -1;
  rememberItemBeforeChoice(vantile);
  const std::string value = popup.value(entry);
  const Window edit = editWindowOf(vantile);
  edit.setWindowText(popup.text(entry));
  edit.sendMessage(EM_SETSEL, 0, endOfText);

  CellEditor& editor = editorOf(vantile);
  editor.text.isEdited = true;
  editor.text.chosenValue = value;
  editor.list.chosenEntry = entry;
  rememberTypedItem(vantile);
  highlightEntry(vantile, entry);

  // In an open list, Escape can take the choice back.
  const bool isFinal = !isDropDownOpen(vantile) || currentDropDownOptions(vantile).showList;
  isFinal ? void(acceptText(vantile)) : placeEditWindow(vantile);
}

// ---- The list window ----

// Returns the list's rectangle on the screen: below the cell, or above it if the screen ends first.
Rect listRectFor(VnInstance& vantile, const Popup& popup, const Rect& cellRect) {
  const Point origin = windowOf(vantile).clientToScreen({0, 0});
  const Rect frame = cellRect.inflateRect(1, 1).offsetRect(origin.x, origin.y);
  const bool isRightToLeft = currentCell(vantile).object->rightToLeft;
  const Size size = popup.sizeFor(std::max(frame.width(), editorOf(vantile).characterSize.cx));

  const int screenWidth = getSystemMetrics(SM_CXSCREEN);
  const int screenHeight = getSystemMetrics(SM_CYSCREEN);
  const int width = std::min(size.cx, screenWidth);
  const int height = std::min(size.cy, screenHeight);
  const int left = std::clamp(isRightToLeft ? frame.right - width : frame.left, 0, screenWidth - width);
  const int top = frame.bottom + height <= screenHeight ? frame.bottom : std::max(frame.top - height, 0);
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
    highlightTypedEntry(vantile, editorOf(vantile).text.isEdited ? editWindowOf(vantile).getWindowText() : "");
  }

  // A drop-down Vantile has notified its own owner meanwhile, who may have closed the list.
  if (list.popup == popup) callForeign(vantile, [&] { popup->window().showWindow(SW_SHOWNOACTIVATE); });

  // The edit window is highlighted only while the list is closed.
  editWindowOf(vantile).invalidateRect();
}

}  // namespace

std::optional<long> findShownEntry(VnInstance& vantile, const Popup& popup) {
  const CellEditor& editor = editorOf(vantile);
  const std::optional<long> found = editor.text.isEdited ? popup.findText(editWindowOf(vantile).getWindowText()) : popup.findCurrentItem();
  const std::optional<long> chosen = editor.list.chosenEntry;
  if (!found || !chosen || *chosen >= popup.count()) return found;

  const std::string shownValue = editor.text.chosenValue ? *editor.text.chosenValue : popup.value(*found);
  return popup.value(*chosen) == shownValue ? chosen : found;
}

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
    finishDropDown(vantile);
  } else {
    openDropDown(vantile);
    if (isDropDownOpen(vantile)) rememberTypedItem(vantile);
  }
}

void closeOrdinaryDropDown(VnInstance& vantile) {
  if (!currentDropDownOptions(vantile).showList) closeDropDown(vantile);
}

bool finishDropDown(VnInstance& vantile) {
  const bool wasOpen = isDropDownOpen(vantile);
  closeOrdinaryDropDown(vantile);
  const CellText& text = editorOf(vantile).text;
  return !wasOpen || !text.isEdited || !text.chosenValue || acceptText(vantile);
}

void closeDropDown(VnInstance& vantile) {
  CellList& list = editorOf(vantile).list;
  list.wasRequested = false;
  const std::shared_ptr<Popup> popup = std::exchange(list.popup, nullptr);
  if (!popup) return;

  editorOf(vantile).typedItem.isListOpen = false;
  popup->close();
  editWindowOf(vantile).invalidateRect();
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

void stepDropDownValue(VnInstance& vantile, ListStep step) {
  const std::shared_ptr<Popup> popup = makePopup(vantile);
  if (!popup || popup->count() == 0) return;

  const std::optional<long> current = isEntryUnderPointer(vantile) ? openPopupOf(vantile)->highlighted() : findShownEntry(vantile, *popup);
  if (!current)
    return chooseEntry(vantile, *popup, findEntryByPrefix(textsOf(*popup), editWindowOf(vantile).getWindowText(), 0).value_or(0));

  const long entry = *current + (step == ListStep::next ? 1 : -1);
  if (entry >= 0 && entry < popup->count()) chooseEntry(vantile, *popup, entry);
}

void selectTypedEntry(VnInstance& vantile, char character) {
  // Backspace corrects the word. Other control characters are commands.
  const bool isCommand = std::uint8_t(character) < ' ' && character != VK_BACK;
  const std::shared_ptr<Popup> popup = isCommand ? nullptr : makePopup(vantile);
  if (!popup) return;

  CellList& list = editorOf(vantile).list;
  const std::optional<long> found = list.search.typeCharacter({&character, 1}, textsOf(*popup), findShownEntry(vantile, *popup));
  if (found) return chooseEntry(vantile, *popup, *found);

  const bool isCriterion = isInQueryMode(vantile) && !isSortRow(vantile, currentCell(vantile).row);
  if (isCriterion && (character == '<' || character == '>')) list.hasRefusedComparison = true;

  // What is typed behind a comparison chooses an entry nevertheless, so that a message refuses it, and not only a beep.
  if (list.hasRefusedComparison) list.search = {};
  messageBeep();
}

void pressListKey(VnInstance& vantile, int key) { editorOf(vantile).list.search.pressKey(key); }

void highlightTypedEntry(VnInstance& vantile, const std::string& text) {
  const std::shared_ptr<Popup> popup = openPopupOf(vantile);
  if (!popup) return;

  std::optional<long> entry = popup->findText(text);
  if (!entry && !text.empty()) entry = findEntryByPrefix(textsOf(*popup), text, 0);
  highlightEntry(vantile, entry);
}

void highlightPointedEntry(VnInstance& vantile, long entry) {
  highlightEntry(vantile, entry);
  editorOf(vantile).list.isHighlightedByPointer = true;
}

void chooseHighlightedEntry(VnInstance& vantile) {
  const std::shared_ptr<Popup> popup = openPopupOf(vantile);
  const std::optional<long> entry = popup && !popup->isOutdated() ? popup->highlighted() : std::nullopt;
  if (!entry) return;

  closeOrdinaryDropDown(vantile);
  chooseEntry(vantile, *popup, *entry);
}

bool isEntryUnderPointer(VnInstance& vantile) {
  const std::shared_ptr<Popup> popup = openPopupOf(vantile);
  const std::optional<long> entry = popup && editorOf(vantile).list.isHighlightedByPointer ? popup->highlighted() : std::nullopt;
  return entry && popup->isInView(*entry);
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

  const std::optional<Rect> rect = objectRect(vantile, *cell.object, cell.firstRowOfLine());
  if (!rect || !rect->ptInRect(point)) {
    closeDropDown(vantile);
    return false;
  }

  // If the user can type into the cell, a click on the text places the caret, and only the arrow opens the list.
  if (options.allowEdit && dropDownRects(*cell.object, cell.editStyle(), *rect, screenTargetOf(vantile).scale).field.ptInRect(point))
    return false;

  editorOf(vantile).list.search.endWord();
  toggleDropDown(vantile);
  return true;
}

}  // namespace vn
