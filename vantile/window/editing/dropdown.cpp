#include "vantile/window/editing/dropdown.h"

#include "mbcs/mbcs.h"
#include "platform/controls/controls.h"
#include "platform/window/input.h"
#include "platform/window/messages.h"
#include "platform/window/queue.h"
#include "vantile/render/painters/dropdown.h"
#include "vantile/rows/codetable.h"
#include "vantile/rows/notifications.h"
#include "vantile/window/editing/celleditor.h"
#include "vantile/window/editing/editwindow.h"
#include "vantile/window/editing/focus.h"
#include "vantile/window/scrolling/bandgeometry.h"
#include "vantile/window/scrolling/hittest.h"
#include "vantile/window/scrolling/screentarget.h"

namespace vn {

using namespace platform;

namespace {

struct DropDown {
  Window list{};  // as long as it is open
  std::string typed{};
  unsigned typedAt = 0;
};

// Of entries that show or mean the same the first one counts.
std::vector<std::string> entriesOf(VnInstance& vantile) {
  const DataCell cell = currentDataCell(vantile);
  const CodeTable* const codes = codeTableOf(vantile, cell.column);
  std::vector<std::string> entries;
  for (int i = 0; codes && i < codes->count(); i++) {
    const CodeTable::Entry& entry = codes->entry(i);
    const std::string display = entry.display.value_or(entry.value.value_or("")), value = entry.value.value_or(display);
    const std::string* const first = codes->displayFor(value);
    const bool isKnown = std::find(entries.begin(), entries.end(), display) != entries.end();
    if (!isKnown && (!first || *first == display || mbcs::compareNoCase(value, "null!") == 0)) entries.push_back(display);
  }
  const auto isBefore = [](const std::string& a, const std::string& b) { return mbcs::compare(a, b) < 0; };
  if (currentDropDownStyle(vantile)->sorted) std::stable_sort(entries.begin(), entries.end(), isBefore);
  return entries;
}

// It never takes the focus: who types goes on typing.
Param receiveInList(Window list, unsigned message, Param wParam, Param lParam) {
  constexpr int timer = 1;
  const auto follow = [&](Point point) {
    const int height = Font::fromHandle(list.sendMessage(WM_GETFONT)).getTextMetrics().height;
    const int line = point.y < 0 ? -1 : point.y / std::max(height, 1);
    const Param last = list.sendMessage(LB_GETCOUNT) - 1;
    list.sendMessage(LB_SETCURSEL, std::clamp<Param>(list.sendMessage(LB_GETTOPINDEX) + line, 0, last));
  };
  switch (message) {
    case WM_MOUSEACTIVATE:
      return MA_NOACTIVATE;
    case WM_LBUTTONDOWN:
    case WM_LBUTTONDBLCLK:
      list.setCapture();
      list.setTimer(timer, 100);
      follow(pointOf(lParam));
      return 0;
    case WM_MOUSEMOVE:
      if (getCapture() == list) follow(pointOf(lParam));
      return 0;
    case WM_TIMER:
      follow(list.screenToClient(getCursorPos()));
      return 0;
    case WM_LBUTTONUP:
      if (getCapture() != list) return 0;
      list.killTimer(timer);
      releaseCapture();
      list.getParent().sendMessage(WM_COMMAND, makeParam(int(list.getWindowLong(GWL_ID)), LBN_SELCHANGE), list.id());
      return 0;
  }
  return list.getClass().proc(list, message, wParam, lParam);
}

// Below the cell, or above it where the screen ends.
Rect placeOf(const Rect& cell, int height) {
  const int width = std::min(cell.width(), getSystemMetrics(SM_CXSCREEN));
  const int left = std::max(std::min(cell.left, getSystemMetrics(SM_CXSCREEN) - width), 0);
  const int top = cell.bottom + height <= getSystemMetrics(SM_CYSCREEN) ? cell.bottom : std::max(cell.top - height, 0);
  return {left, top, left + width, top + height};
}

void open(VnInstance& vantile) {
  constexpr int mostLines = 8;
  if (notify(vantile, dropDownOpening)) return;
  const VnDropDownList* const style = currentDropDownStyle(vantile);
  const CurrentCell& current = currentCell(vantile);
  const auto cell = style ? cellRect(vantile, current.row, current.column) : std::nullopt;
  if (!cell || isDropDownOpen(vantile)) return;

  const std::vector<std::string> entries = entriesOf(vantile);
  const Font font = appearanceOf(vantile, *currentDataCell(vantile).object, currentDataCell(vantile).row).font;
  const int lines = std::clamp(int(entries.size()), 1, mostLines), border = 2 * getSystemMetrics(SM_CYBORDER);
  const Window window = windowOf(vantile);
  const Point corner = window.clientToScreen({cell->left - 1, cell->top - 1});
  const Rect around{corner.x, corner.y, corner.x + cell->width() + 2, corner.y + cell->height() + 2};
  const Rect place = placeOf(around, lines * font.getTextMetrics().height + border);
  const bool hasBar = style->vScrollBar || int(entries.size()) > mostLines;
  const Window list = createWindow({.className = "listbox",
                                    .style = WS_POPUP | WS_BORDER | (hasBar ? WS_VSCROLL : 0),
                                    .exStyle = currentDataCell(vantile).object->rightToLeft ? WS_EX_RTLREADING | WS_EX_LEFTSCROLLBAR : 0,
                                    .x = place.left,
                                    .y = place.top,
                                    .width = place.width(),
                                    .height = place.height(),
                                    .parent = window,
                                    .id = 10});
  list.setWindowProc(receiveInList);
  list.sendMessage(WM_SETFONT, font.handle());
  for (const std::string& entry : entries) list.sendMessage(LB_ADDSTRING, 0, param(entry.c_str()));
  vantile.state.get<DropDown>().list = list;
  highlightTypedEntry(vantile, editWindowOf(vantile).getWindowText());
  list.showWindow(SW_SHOWNOACTIVATE);
  editWindowOf(vantile).invalidateRect();  // it is no longer the chosen one
}

void choose(VnInstance& vantile, const std::string& entry) {
  const Window edit = editWindowOf(vantile);
  edit.setWindowText(entry);
  edit.sendMessage(EM_SETSEL, 0, -1);
  highlightTypedEntry(vantile, entry);
  currentCell(vantile).edited = true;
  acceptText(vantile);
}

}  // namespace

const VnDropDownList* currentDropDownStyle(VnInstance& vantile) {
  const DataCell cell = currentDataCell(vantile);
  return cell.object ? std::get_if<VnDropDownList>(&cell.object->style) : nullptr;
}

bool isDropDownOpen(const VnInstance& vantile) {
  const auto* const state = vantile.state.find<DropDown>();
  return state && state->list.isWindow();
}

void toggleDropDown(VnInstance& vantile) {
  if (isDropDownOpen(vantile))
    closeDropDown(vantile);
  else
    open(vantile);
}

void closeDropDown(VnInstance& vantile) {
  const Window list = std::exchange(vantile.state.get<DropDown>().list, {});
  if (!list) return;
  callForeign(vantile, [&] { list.destroyWindow(); });
  editWindowOf(vantile).invalidateRect();
}

void showPermanentList(VnInstance& vantile) {
  const VnDropDownList* const style = currentDropDownStyle(vantile);
  if (style && style->showList && hasFocus(vantile) && !isDropDownOpen(vantile)) open(vantile);
}

void stepDropDownValue(VnInstance& vantile, int by) {
  const std::vector<std::string> entries = entriesOf(vantile);
  const std::string text = editWindowOf(vantile).getWindowText();
  const auto found = std::find(entries.begin(), entries.end(), text);
  const long next = found == entries.end() ? 0 : found - entries.begin() + by;
  if (next >= 0 && next < long(entries.size())) choose(vantile, entries[std::size_t(next)]);
}

void selectEntryByInitial(VnInstance& vantile, char character) {
  constexpr unsigned pause = 1000;  // then the next letter begins a new word
  const std::vector<std::string> entries = entriesOf(vantile);
  const std::string text = editWindowOf(vantile).getWindowText();
  const std::size_t count = entries.size(), now = std::size_t(std::find(entries.begin(), entries.end(), text) - entries.begin());
  DropDown& state = vantile.state.get<DropDown>();
  if (getMessageTime() - std::exchange(state.typedAt, getMessageTime()) >= pause) state.typed.clear();
  state.typed += character;
  for (const bool isWord : {true, false}) {
    if (!isWord) state.typed = character;
    const std::size_t from = state.typed.size() > 1 ? 0 : 1;  // more of the same word may lead to where we are
    for (std::size_t step = from; step < count + from; step++) {
      const std::string& entry = entries[((now == count ? count - 1 : now) + step) % count];
      if (mbcs::compareNoCase(std::string_view(entry).substr(0, state.typed.size()), state.typed) == 0) return choose(vantile, entry);
    }
  }
  state.typed.clear();
}

void highlightTypedEntry(VnInstance& vantile, std::string_view text) {
  if (!isDropDownOpen(vantile)) return;
  const Window list = vantile.state.get<DropDown>().list;
  const std::string typed(text);
  list.sendMessage(LB_SETCURSEL, typed.empty() ? -1 : list.sendMessage(LB_FINDSTRING, -1, param(typed.c_str())));
}

bool scrollDropDownByWheel(VnInstance& vantile, Param turn, Param where) {
  if (isDropDownOpen(vantile)) vantile.state.get<DropDown>().list.sendMessage(WM_MOUSEWHEEL, turn, where);
  return isDropDownOpen(vantile);
}

void onListSelection(VnInstance& vantile, Window list) {
  if (list != vantile.state.get<DropDown>().list) return;
  const int chosen = int(list.sendMessage(LB_GETCURSEL));
  const VnDropDownList* const style = currentDropDownStyle(vantile);
  if (!style || chosen < 0) return;
  const std::string entry = getListText(list, chosen);
  if (!style->showList) closeDropDown(vantile);
  choose(vantile, entry);
}

bool clickDropDown(VnInstance& vantile, Point point) {
  const VnDropDownList* const style = currentDropDownStyle(vantile);
  const DataCell cell = currentDataCell(vantile);
  const auto place = style && !style->showList ? objectRect(vantile, *cell.object, currentCell(vantile).row) : std::nullopt;
  if (!place) return false;
  const bool isInside = place->ptInRect(point);
  const Rect text = dropDownRects(*cell.object, *place, screenTargetOf(vantile).scale).field;
  if (!isInside) closeDropDown(vantile);
  if (!isInside || (style->allowEdit && text.ptInRect(point))) return false;
  toggleDropDown(vantile);
  return true;
}

}  // namespace vn
