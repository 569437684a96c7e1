#include "vantile/window/editing/dropdown.h"

#include <algorithm>
#include <cstddef>
#include <optional>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "mbcs/mbcs.h"
#include "platform/controls/controls.h"
#include "platform/window/input.h"
#include "platform/window/messages.h"
#include "platform/window/queue.h"
#include "vantile/render/painters/dropdown.h"
#include "vantile/rows/notifications.h"
#include "vantile/rows/query/querystyle.h"
#include "vantile/rows/store/view.h"
#include "vantile/window/editing/celleditor.h"
#include "vantile/window/editing/editorstate.h"
#include "vantile/window/editing/editwindow.h"
#include "vantile/window/entervantile.h"
#include "vantile/window/scrolling/bandgeometry.h"
#include "vantile/window/scrolling/screentarget.h"

namespace vn {

using namespace platform;

namespace {

using ListEntries = std::vector<std::string>;

constexpr int maxVisibleEntries = 8;

// After a pause of this many milliseconds a typed character begins a new prefix.
constexpr unsigned searchPause = 1000;

// While the mouse button is held above or below the list, this timer scrolls it.
constexpr int listScrollTimerId = 1;
constexpr unsigned listScrollInterval = 100;

// ---- The entries ----

// Of several entries with the same display text or the same value, only the first is listed.
ListEntries listEntriesOf(VnInstance& vantile) {
  const CodeTable* const codes = codeTableAt(vantile, currentCell(vantile).column(), currentRow(vantile));
  ListEntries entries;
  for (int index = 0; codes && index < codes->count(); index++) {
    const std::string display = displayTextOf(codes->entry(index));
    const std::string value = storedValueOf(codes->entry(index));
    const std::string* const firstDisplay = codes->displayFor(value);
    const bool repeatsValue = firstDisplay && *firstDisplay != display && mbcs::compareNoCase(value, nullValueText) != 0;
    const bool repeatsDisplay = std::ranges::find(entries, display) != entries.end();
    if (!repeatsValue && !repeatsDisplay) entries.push_back(display);
  }

  if (currentDropDownStyle(vantile)->sorted) {
    std::ranges::stable_sort(entries, [](const std::string& a, const std::string& b) { return mbcs::compare(a, b) < 0; });
  }
  return entries;
}

std::optional<std::size_t> findEntry(const ListEntries& entries, const std::string& text) {
  const auto found = std::ranges::find(entries, text);
  if (found == entries.end()) return std::nullopt;
  return std::size_t(found - entries.begin());
}

// The search begins at `start`, wraps around, and ignores case.
std::optional<std::size_t> findEntryByPrefix(const ListEntries& entries, std::string_view prefix, std::size_t start) {
  for (std::size_t distance = 0; distance < entries.size(); distance++) {
    const std::size_t index = (start + distance) % entries.size();
    if (mbcs::compareNoCase(std::string_view(entries[index]).substr(0, prefix.size()), prefix) == 0) return index;
  }
  return std::nullopt;
}

void chooseEntry(VnInstance& vantile, const std::string& entry) {
  constexpr Param endOfText = -1;
  const Window edit = editWindowOf(vantile);
  edit.setWindowText(entry);
  edit.sendMessage(EM_SETSEL, 0, endOfText);
  highlightTypedEntry(vantile, entry);

  editorOf(vantile).text.isEdited = true;
  acceptText(vantile);
}

// ---- The list window ----

// A point above or below the list highlights the nearest hidden entry, which scrolls the list.
void highlightEntryAt(Window list, Point point) {
  const int lineHeight = Font::fromHandle(list.sendMessage(WM_GETFONT)).getTextMetrics().height;
  const int line = point.y < 0 ? -1 : point.y / std::max(lineHeight, 1);
  const Param count = list.sendMessage(LB_GETCOUNT);
  if (count > 0) list.sendMessage(LB_SETCURSEL, std::clamp<Param>(list.sendMessage(LB_GETTOPINDEX) + line, 0, count - 1));
}

// The highlight of a permanent list shows the cell's value, so it does not follow a pointer that merely passes by.
void onPointerOverList(VnInstance& vantile, Window list, Point point) {
  const VnDropDownList* const style = currentDropDownStyle(vantile);
  if (!style || style->showList || !list.getClientRect().ptInRect(point)) return;

  highlightEntryAt(list, point);
  editorOf(vantile).list.isHighlightedByPointer = true;
}

// This replaces the list box's own mouse handling, which would take the focus from the edit window and report a choice before the button
// is released.
Param listWindowProc(Window list, unsigned message, Param wParam, Param lParam) {
  switch (message) {
    case WM_MOUSEACTIVATE:
      return MA_NOACTIVATE;

    case WM_LBUTTONDOWN:
    case WM_LBUTTONDBLCLK:
      list.setCapture();
      list.setTimer(listScrollTimerId, listScrollInterval);
      highlightEntryAt(list, pointOf(lParam));
      return 0;

    case WM_MOUSEMOVE:
      if (getCapture() == list) {
        highlightEntryAt(list, pointOf(lParam));
      } else {
        enterVantile(list.getParent(), [&](VnInstance& vantile) { onPointerOverList(vantile, list, pointOf(lParam)); });
      }
      return 0;

    case WM_TIMER:
      highlightEntryAt(list, list.screenToClient(getCursorPos()));
      return 0;

    case WM_LBUTTONUP:
      if (getCapture() != list) return 0;
      list.killTimer(listScrollTimerId);
      releaseCapture();
      list.getParent().sendMessage(WM_COMMAND, makeParam(cellControlId, LBN_SELCHANGE), list.id());
      return 0;

    default:
      return list.getClass().proc(list, message, wParam, lParam);
  }
}

Font currentCellFont(VnInstance& vantile) {
  const CellPosition cell = currentCell(vantile);
  return appearanceOf(vantile, *cell.object, cell.row).font;
}

// Returns the list's rectangle on the screen: below the cell, or above it if the screen ends first.
Rect listRectFor(VnInstance& vantile, const Rect& cellRect) {
  const CellEditor& editor = editorOf(vantile);
  const int screenWidth = getSystemMetrics(SM_CXSCREEN);
  const int lines = std::clamp(int(editor.list.entries.size()), 1, maxVisibleEntries);
  const int textHeight = std::max(lines * currentCellFont(vantile).getTextMetrics().height, editor.characterSize.cy);
  const int height = textHeight + 2 * getSystemMetrics(SM_CYBORDER);

  const Point origin = windowOf(vantile).clientToScreen({0, 0});
  const Rect frame = cellRect.inflateRect(1, 1).offsetRect(origin.x, origin.y);
  const int width = std::min(std::max(frame.width(), editor.characterSize.cx), screenWidth);
  const int left = std::clamp(frame.left, 0, screenWidth - width);
  const bool fitsBelow = frame.bottom + height <= getSystemMetrics(SM_CYSCREEN);
  const int top = fitsBelow ? frame.bottom : std::max(frame.top - height, 0);
  return {left, top, left + width, top + height};
}

Window createListWindow(VnInstance& vantile, const Rect& rect) {
  const ListEntries& entries = editorOf(vantile).list.entries;
  const bool hasScrollBar = currentDropDownStyle(vantile)->vScrollBar || int(entries.size()) > maxVisibleEntries;
  const Window list = createWindow({.className = "listbox",
                                    .style = WS_POPUP | WS_BORDER | (hasScrollBar ? WS_VSCROLL : 0),
                                    .exStyle = currentCell(vantile).object->rightToLeft ? WS_EX_RTLREADING | WS_EX_LEFTSCROLLBAR : 0,
                                    .x = rect.left,
                                    .y = rect.top,
                                    .width = rect.width(),
                                    .height = rect.height(),
                                    .parent = windowOf(vantile),
                                    .id = cellControlId});
  list.setWindowProc(listWindowProc);
  list.sendMessage(WM_SETFONT, currentCellFont(vantile).handle());
  for (const std::string& entry : entries) list.sendMessage(LB_ADDSTRING, 0, param(entry.c_str()));
  return list;
}

// Returns the rectangle of the current cell if that can have an open list now.
std::optional<Rect> dropDownCellRect(VnInstance& vantile) {
  if (!currentDropDownStyle(vantile) || !editorOf(vantile).hasFocus || !windowOf(vantile).isWindowVisible()) return std::nullopt;

  const std::optional<Rect> rect = currentCellRect(vantile);
  if (!rect || rect->intersectRect(activePane(vantile).area).isRectEmpty()) return std::nullopt;
  return rect;
}

void openDropDown(VnInstance& vantile) {
  if (notify(vantile, dropDownOpening)) return;

  const std::optional<Rect> cellRect = dropDownCellRect(vantile);
  if (!cellRect || isDropDownOpen(vantile)) return;

  CellList& list = editorOf(vantile).list;
  list.entries = listEntriesOf(vantile);
  list.definitionVersion = definitionVersion(vantile);
  list.window = createListWindow(vantile, listRectFor(vantile, *cellRect));
  highlightTypedEntry(vantile, editWindowOf(vantile).getWindowText());
  list.window.showWindow(SW_SHOWNOACTIVATE);

  // The edit window is highlighted only while the list is closed.
  editWindowOf(vantile).invalidateRect();
}

bool haveEntriesChanged(VnInstance& vantile) {
  CellList& list = editorOf(vantile).list;
  if (list.definitionVersion == definitionVersion(vantile)) return false;

  list.definitionVersion = definitionVersion(vantile);
  return list.entries != listEntriesOf(vantile);
}

}  // namespace

const VnDropDownList* currentDropDownStyle(VnInstance& vantile) { return currentCell(vantile).style<VnDropDownList>(); }

Window dropDownWindowOf(const VnInstance& vantile) {
  const CellEditor* const editor = findEditor(vantile);
  return editor ? editor->list.window : Window();
}

bool isDropDownOpen(const VnInstance& vantile) { return dropDownWindowOf(vantile).isWindow(); }

void toggleDropDown(VnInstance& vantile) {
  if (isDropDownOpen(vantile)) {
    closeDropDown(vantile);
  } else {
    openDropDown(vantile);
  }
}

void closeOrdinaryDropDown(VnInstance& vantile) {
  const VnDropDownList* const style = currentDropDownStyle(vantile);
  if (!style || !style->showList) closeDropDown(vantile);
}

void closeDropDown(VnInstance& vantile) {
  CellList& list = editorOf(vantile).list;
  list.wasRequested = false;
  const Window window = std::exchange(list.window, {});
  if (!window) return;

  callForeign(vantile, [&] { window.destroyWindow(); });
  editWindowOf(vantile).invalidateRect();
}

void placeDropDown(VnInstance& vantile) {
  const std::optional<Rect> cellRect = dropDownCellRect(vantile);
  if (!cellRect) return closeDropDown(vantile);
  if (isDropDownOpen(vantile) && haveEntriesChanged(vantile)) closeDropDown(vantile);

  CellList& list = editorOf(vantile).list;
  if (isDropDownOpen(vantile)) {
    const Font font = currentCellFont(vantile);
    if (list.window.sendMessage(WM_GETFONT) != font.handle()) list.window.sendMessage(WM_SETFONT, font.handle());

    const Rect rect = listRectFor(vantile, *cellRect);
    list.window.moveWindow(rect.left, rect.top, rect.width(), rect.height());
  } else if (currentDropDownStyle(vantile)->showList && !list.wasRequested) {
    list.wasRequested = true;
    openDropDown(vantile);
  }
}

void stepDropDownValue(VnInstance& vantile, ListStep step) {
  const ListEntries entries = listEntriesOf(vantile);
  if (entries.empty()) return;

  const std::string text = editWindowOf(vantile).getWindowText();
  const std::optional<std::size_t> current =
      isEntryUnderPointer(vantile) ? std::size_t(dropDownWindowOf(vantile).sendMessage(LB_GETCURSEL)) : findEntry(entries, text);
  if (!current) return chooseEntry(vantile, entries[findEntryByPrefix(entries, text, 0).value_or(0)]);

  const long index = long(*current) + (step == ListStep::next ? 1 : -1);
  if (index >= 0 && index < long(entries.size())) chooseEntry(vantile, entries[std::size_t(index)]);
}

void selectEntryByInitial(VnInstance& vantile, char character) {
  CellList& list = editorOf(vantile).list;
  if (getMessageTime() - list.searchTime >= searchPause) list.searchText.clear();
  list.searchTime = getMessageTime();

  const ListEntries entries = listEntriesOf(vantile);
  const std::optional<std::size_t> current = findEntry(entries, editWindowOf(vantile).getWindowText());

  // A longer prefix may still match the current entry. A new prefix moves on to the next entry with that initial.
  std::optional<std::size_t> found;
  if (!list.searchText.empty()) {
    list.searchText += character;
    found = findEntryByPrefix(entries, list.searchText, current.value_or(0));
  }
  if (!found) {
    list.searchText = character;
    found = findEntryByPrefix(entries, list.searchText, current ? *current + 1 : 0);
  }

  if (found) {
    chooseEntry(vantile, entries[*found]);
  } else {
    list.searchText.clear();
  }
}

void highlightTypedEntry(VnInstance& vantile, const std::string& text) {
  if (!isDropDownOpen(vantile)) return;

  CellList& list = editorOf(vantile).list;
  std::optional<std::size_t> index = findEntry(list.entries, text);
  if (!index && !text.empty()) index = findEntryByPrefix(list.entries, text, 0);
  list.window.sendMessage(LB_SETCURSEL, index ? Param(*index) : LB_ERR);
  list.isHighlightedByPointer = false;
}

void chooseHighlightedEntry(VnInstance& vantile) {
  if (!isDropDownOpen(vantile) || !currentDropDownStyle(vantile)) return;

  const Window list = dropDownWindowOf(vantile);
  const Param index = list.sendMessage(LB_GETCURSEL);
  if (index == LB_ERR) return;

  const std::string entry = getListText(list, int(index));
  closeOrdinaryDropDown(vantile);
  chooseEntry(vantile, entry);
}

bool isEntryUnderPointer(VnInstance& vantile) { return isDropDownOpen(vantile) && editorOf(vantile).list.isHighlightedByPointer; }

bool clickDropDown(VnInstance& vantile, Point point) {
  const CellPosition cell = currentCell(vantile);
  const auto* const style = cell.style<VnDropDownList>();
  if (!style || style->showList) return false;

  const std::optional<Rect> rect = objectRect(vantile, *cell.object, cell.firstRowOfLine());
  if (!rect || !rect->ptInRect(point)) {
    closeDropDown(vantile);
    return false;
  }

  // If the user can type into the cell, a click on the text places the caret, and only the arrow opens the list.
  if (style->allowEdit && dropDownRects(*cell.object, cell.editStyle(), *rect, screenTargetOf(vantile).scale).field.ptInRect(point))
    return false;

  toggleDropDown(vantile);
  return true;
}

std::string displayTextOf(const CodeTable::Entry& entry) { return entry.display.value_or(entry.value.value_or("")); }

std::string storedValueOf(const CodeTable::Entry& entry) { return entry.value.value_or(entry.display.value_or("")); }

}  // namespace vn
