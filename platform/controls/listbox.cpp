// The "listbox" control: a list of strings from which the user selects one or, with LBS_MULTIPLESEL, several.
// With LBS_MULTICOLUMN the items fill one column after another, and the list scrolls horizontally by whole columns.
#include <algorithm>
#include <cmath>
#include <cstring>
#include <string>
#include <string_view>
#include <vector>

#include "platform/controls/classes.h"
#include "platform/controls/control.h"
#include "platform/controls/controls.h"
#include "platform/text/codepage.h"
#include "platform/window/input.h"
#include "platform/window/queue.h"

namespace platform {
namespace {

constexpr Color unfocusedSelectionColor = 0xE2E2E2;
constexpr int noItem = -1;

// After a pause of this many milliseconds, a typed character starts a new search instead of extending the previous one.
constexpr unsigned typeAheadTimeout = 1000;

class ListBox : public Control {
 public:
  ListBox(Window window, const CreateStruct& create) : Control(window), allowsScrollBar_(create.style & (WS_VSCROLL | WS_HSCROLL)) {}
  Param handleMessage(unsigned message, Param wParam, Param lParam) override;

 private:
  struct Item {
    std::string text;
    Param data = 0;
    bool selected = false;
  };

  enum class Match { prefix, exact };

  int count() const { return int(items_.size()); }
  bool isValidIndex(Param index) const { return index >= 0 && index < count(); }
  bool isMultiSelect() const { return style() & LBS_MULTIPLESEL; }
  bool isMultiColumn() const { return style() & LBS_MULTICOLUMN; }
  bool isOwnerDrawn() const { return style() & LBS_OWNERDRAWFIXED; }

  // Items and selection.
  Param addItem(std::string_view text);
  Param insertItem(Param index, std::string_view text);
  Param deleteItem(Param index);
  void clear();
  int findItem(Param startAfter, std::string_view text, Match match) const;
  Param setCurrent(Param index);
  Param setSelected(Param index, bool selected);
  Param selectedCount() const;
  Param getSelectedIndexes(Param capacity, Param buffer) const;
  Param getText(Param index, Param buffer) const;

  // Keyboard and mouse.
  void moveTo(int index);
  void click(int index);
  void onKeyDown(int key);
  void typeAhead(char character);

  // Geometry, scrolling and painting.
  int textHeight() const { return font.getTextMetrics().height + (style() & dialogFieldStyle ? textPadding : 0); }
  int itemHeight() const { return measuredHeight_ ? measuredHeight_ : textHeight(); }
  void measureItems();
  int columnWidth() const { return columnWidth_ ? columnWidth_ : std::max(1, window.getClientRect().width() / 2); }
  int visibleRows() const { return std::max(1, window.getClientRect().height() / itemHeight()); }
  int visibleColumns() const { return isMultiColumn() ? std::max(1, window.getClientRect().width() / columnWidth()) : 1; }
  int itemsPerPage() const { return visibleRows() * visibleColumns(); }
  int itemsPerScrollStep() const { return isMultiColumn() ? visibleRows() : 1; }
  Rect itemRect(int index) const;
  int nearestItem(Point point) const;
  void scrollTo(int topIndex);
  void ensureVisible(int index);
  void refresh();
  void paint(Dc& dc) const;

  std::vector<Item> items_;

  // The item that the keys act on. In a single-selection list it is also the selected item.
  int current_ = noItem;

  int topIndex_ = 0;
  int columnWidth_ = 0;  // 0 means half the client width.
  const bool allowsScrollBar_;

  // The height that the parent of an owner-drawn list has chosen, or 0 before it has been asked.
  int measuredHeight_ = 0;

  std::string typedPrefix_;
  unsigned lastTypedTime_ = 0;
};

Param ListBox::handleMessage(unsigned message, Param wParam, Param lParam) {
  switch (message) {
    case WM_ERASEBKGND:
      return eraseBackground(object<Dc>(wParam), WM_CTLCOLORLISTBOX);
    case WM_PAINT: {
      Paint painting = window.beginPaint();
      paint(painting.dc);
      return 0;
    }
    case WM_SIZE:
    case WM_SETFONT:
      Control::handleMessage(message, wParam, lParam);
      refresh();
      return 0;
    case WM_GETDLGCODE:
      return DLGC_WANTARROWS | DLGC_WANTCHARS;

    case WM_LBUTTONDOWN:
      window.setFocus();
      window.setCapture();
      click(nearestItem(pointOf(lParam)));
      return 0;
    case WM_MOUSEMOVE:
      if (getCapture() == window && wParam & MK_LBUTTON && !isMultiSelect()) moveTo(nearestItem(pointOf(lParam)));
      return 0;
    case WM_LBUTTONUP:
      if (getCapture() == window) releaseCapture();
      return 0;
    case WM_LBUTTONDBLCLK:
      if (current_ != noItem) notifyParent(LBN_DBLCLK);
      return 0;
    case WM_MOUSEWHEEL:
      scrollTo(topIndex_ - wheelScrollLines(wParam) * itemsPerScrollStep());
      return 0;
    case WM_VSCROLL:
      scrollTo(requestedScrollPos(SB_VERT, wParam));
      return 0;
    case WM_HSCROLL:
      scrollTo(requestedScrollPos(SB_HORZ, wParam) * visibleRows());
      return 0;
    case WM_KEYDOWN:
      onKeyDown(int(wParam));
      return 0;
    case WM_CHAR:
      // In a list with several selected items, Space selects another one.
      if (wParam > ' ' || (wParam == ' ' && !isMultiSelect())) typeAhead(char(wParam));
      return 0;

    case LB_ADDSTRING:
      return addItem(stringParam(lParam));
    case LB_INSERTSTRING:
      return insertItem(wParam < 0 ? count() : wParam, stringParam(lParam));
    case LB_DELETESTRING:
      return deleteItem(wParam);
    case LB_RESETCONTENT:
      clear();
      return 0;
    case LB_GETCOUNT:
      return count();
    case LB_GETTEXTLEN:
      return isValidIndex(wParam) ? Param(items_[wParam].text.size()) : LB_ERR;
    case LB_GETTEXT:
      return getText(wParam, lParam);
    case LB_GETITEMDATA:
      return isValidIndex(wParam) ? items_[wParam].data : LB_ERR;
    case LB_SETITEMDATA:
      if (!isValidIndex(wParam)) return LB_ERR;
      items_[wParam].data = lParam;
      return 0;
    case LB_FINDSTRING:
      return findItem(wParam, stringParam(lParam), Match::prefix);
    case LB_FINDSTRINGEXACT:
      return findItem(wParam, stringParam(lParam), Match::exact);
    case LB_SELECTSTRING: {
      const int found = findItem(wParam, stringParam(lParam), Match::prefix);
      return found == noItem ? LB_ERR : setCurrent(found);
    }
    case LB_SETCURSEL:
      return setCurrent(wParam);
    case LB_GETCURSEL:
      return current_;
    case LB_SETSEL:
      return setSelected(lParam, wParam != 0);
    case LB_GETSEL:
      return isValidIndex(wParam) ? Param(items_[wParam].selected) : LB_ERR;
    case LB_GETSELCOUNT:
      return selectedCount();
    case LB_GETSELITEMS:
      return getSelectedIndexes(wParam, lParam);
    case LB_GETITEMHEIGHT:
      return itemHeight();
    case LB_GETTOPINDEX:
      return topIndex_;
    case LB_SETTOPINDEX:
      scrollTo(int(wParam));
      return 0;
    case LB_SETCOLUMNWIDTH:
      columnWidth_ = int(wParam);
      refresh();
      return 0;
  }
  return Control::handleMessage(message, wParam, lParam);
}

// ---- Items and selection

// Appends an item or, with LBS_SORT, inserts it in order. Returns its index.
Param ListBox::addItem(std::string_view text) {
  if (!(style() & LBS_SORT)) return insertItem(count(), text);

  const auto sortsBefore = [](std::string_view text, const Item& item) { return CodePage::active().compare(text, item.text) < 0; };
  return insertItem(std::upper_bound(items_.begin(), items_.end(), text, sortsBefore) - items_.begin(), text);
}

Param ListBox::insertItem(Param index, std::string_view text) {
  if (isOwnerDrawn() && !measuredHeight_) measureItems();
  if (index > count()) return LB_ERR;
  items_.insert(items_.begin() + index, {std::string(text)});
  if (current_ >= index) current_++;
  refresh();
  return index;
}

// Returns the number of items that remain.
Param ListBox::deleteItem(Param index) {
  if (!isValidIndex(index)) return LB_ERR;
  items_.erase(items_.begin() + index);
  if (current_ == index) current_ = noItem;
  if (current_ > index) current_--;
  refresh();
  return count();
}

void ListBox::clear() {
  items_.clear();
  current_ = noItem;
  topIndex_ = 0;
  refresh();
}

// Searches all items without regard to case, wrapping around at the end. Returns the index of the first match, or noItem.
int ListBox::findItem(Param startAfter, std::string_view text, Match match) const {
  const Param start = std::max<Param>(startAfter + 1, 0);
  for (int step = 0; step < count(); step++) {
    const int index = int((start + step) % count());
    std::string_view candidate = items_[index].text;
    if (match == Match::prefix) candidate = candidate.substr(0, text.size());
    if (CodePage::active().compareNoCase(candidate, text) == 0) return index;
  }
  return noItem;
}

// An invalid index leaves the list without a current item. Returns the new current item.
Param ListBox::setCurrent(Param index) {
  current_ = isValidIndex(index) ? int(index) : noItem;
  if (!isMultiSelect()) {
    for (int i = 0; i < count(); i++) items_[i].selected = i == current_;
  }
  window.invalidateRect();
  if (current_ != noItem) ensureVisible(current_);
  return current_;
}

// Selects or deselects an item of a multi-selection list. The index -1 stands for all items.
Param ListBox::setSelected(Param index, bool selected) {
  const bool allItems = index == -1;
  if (!isMultiSelect() || !(allItems || isValidIndex(index))) return LB_ERR;

  for (int i = 0; i < count(); i++) {
    if (allItems || i == index) items_[i].selected = selected;
  }
  window.invalidateRect();
  return 0;
}

Param ListBox::selectedCount() const { return isMultiSelect() ? std::ranges::count_if(items_, &Item::selected) : LB_ERR; }

// Fills an array of ints and returns how many it stored.
Param ListBox::getSelectedIndexes(Param capacity, Param buffer) const {
  if (!isMultiSelect()) return LB_ERR;

  Param stored = 0;
  for (int index = 0; index < count() && stored < capacity; index++) {
    if (items_[index].selected) (&object<int>(buffer))[stored++] = index;
  }
  return stored;
}

// The caller's buffer must be large enough for the text and its terminating zero.
Param ListBox::getText(Param index, Param buffer) const {
  if (!isValidIndex(index)) return LB_ERR;
  const std::string& text = items_[index].text;
  std::memcpy(&object<char>(buffer), text.c_str(), text.size() + 1);
  return Param(text.size());
}

// ---- Keyboard and mouse

// Makes an item current on the user's behalf. That changes the selection only in a single-selection list.
void ListBox::moveTo(int index) {
  if (!isValidIndex(index)) return;
  const bool changesSelection = !isMultiSelect() && index != current_;
  setCurrent(index);
  if (changesSelection) notifyParent(LBN_SELCHANGE);
}

// A click also toggles the item in a multi-selection list.
void ListBox::click(int index) {
  moveTo(index);
  if (!isMultiSelect() || !isValidIndex(index)) return;
  items_[index].selected = !items_[index].selected;
  notifyParent(LBN_SELCHANGE);
}

void ListBox::onKeyDown(int key) {
  if (items_.empty()) return;
  if (key == VK_SPACE && isMultiSelect()) return click(std::max(0, current_));

  const int pageStep = itemsPerPage() - 1;
  const struct {
    int key;
    int index;
  } targets[] = {
      {VK_UP, current_ - 1},
      {VK_DOWN, current_ + 1},
      {VK_LEFT, current_ - itemsPerScrollStep()},
      {VK_RIGHT, current_ + itemsPerScrollStep()},
      {VK_PRIOR, current_ - pageStep},
      {VK_NEXT, current_ + pageStep},
      {VK_HOME, 0},
      {VK_END, count() - 1},
  };
  for (const auto& target : targets) {
    if (target.key == key) return moveTo(std::clamp(target.index, 0, count() - 1));
  }
}

// Moves to the next item that starts with the characters typed in quick succession.
void ListBox::typeAhead(char character) {
  if (getMessageTime() - lastTypedTime_ > typeAheadTimeout) typedPrefix_.clear();
  lastTypedTime_ = getMessageTime();
  typedPrefix_ += character;

  // A longer prefix may still match the current item. If it matches nothing, the character starts a new search.
  int found = typedPrefix_.size() > 1 ? findItem(current_ - 1, typedPrefix_, Match::prefix) : noItem;
  if (found == noItem) {
    typedPrefix_ = character;
    found = findItem(current_, typedPrefix_, Match::prefix);
  }
  moveTo(found);
}

// ---- Geometry, scrolling and painting

// This waits for the first item, because a dialog procedure receives no messages while its controls are being created.
void ListBox::measureItems() {
  measuredHeight_ = textHeight();
  MeasureItem request{.controlId = controlId(), .height = measuredHeight_};
  window.getParent().sendMessage(WM_MEASUREITEM, controlId(), param(&request));
  measuredHeight_ = std::max(1, request.height);
}

Rect ListBox::itemRect(int index) const {
  const int height = itemHeight();
  const int offset = index - topIndex_;
  if (!isMultiColumn()) return {0, offset * height, window.getClientRect().right, (offset + 1) * height};

  const int left = offset / visibleRows() * columnWidth();
  const int top = offset % visibleRows() * height;
  return {left, top, left + columnWidth(), top + height};
}

// A point above or below a single-column list yields an item that is not visible, so that dragging there scrolls the list.
int ListBox::nearestItem(Point point) const {
  if (items_.empty()) return noItem;

  const int row = int(std::floor(double(point.y) / itemHeight()));
  const int column = std::max(0, point.x) / columnWidth();
  const int offset = isMultiColumn() ? column * visibleRows() + std::clamp(row, 0, visibleRows() - 1) : row;
  return std::clamp(topIndex_ + offset, 0, count() - 1);
}

// The scroll bar counts in steps: an item in a single-column list, and a column in a multi-column list.
void ListBox::scrollTo(int topIndex) {
  const int itemsPerStep = itemsPerScrollStep();
  const int stepCount = (count() + itemsPerStep - 1) / itemsPerStep;
  const int stepsPerPage = itemsPerPage() / itemsPerStep;
  const int maxPosition = std::max(0, stepCount - stepsPerPage);
  const int position = std::clamp(topIndex / itemsPerStep, 0, maxPosition);

  if (position * itemsPerStep != topIndex_) window.invalidateRect();
  topIndex_ = position * itemsPerStep;

  // An empty range hides the bar.
  const ScrollInfo bar{.max = maxPosition > 0 ? stepCount - 1 : 0, .page = stepsPerPage, .pos = position};
  if (allowsScrollBar_) window.setScrollInfo(isMultiColumn() ? SB_HORZ : SB_VERT, bar);
}

void ListBox::ensureVisible(int index) {
  if (index < topIndex_) scrollTo(index);
  if (index >= topIndex_ + itemsPerPage()) scrollTo(index - itemsPerPage() + itemsPerScrollStep());
}

// Repaints the list and updates the scroll range after a change of items, font or size.
void ListBox::refresh() {
  window.invalidateRect();
  scrollTo(topIndex_);
}

void ListBox::paint(Dc& dc) const {
  prepareText(dc, WM_CTLCOLORLISTBOX);
  const Color textColor = dc.getTextColor();
  const Rect client = window.getClientRect();

  // A drop-down list never takes the focus from its edit field, but the user is working in it.
  const bool looksFocused = hasFocus() || style() & WS_POPUP;

  const bool isRightToLeft = window.getWindowLong(GWL_EXSTYLE) & WS_EX_RTLREADING;
  const unsigned textFormat = DT_SINGLELINE | DT_VCENTER | DT_NOPREFIX | (isRightToLeft ? DT_RIGHT | DT_RTLREADING : DT_LEFT);

  for (int index = topIndex_; index < count(); index++) {
    const Rect area = itemRect(index);
    if (area.top >= client.bottom || area.left >= client.right) break;

    const Item& item = items_[index];
    if (item.selected) dc.fillRect(area, looksFocused ? getSysColor(COLOR_HIGHLIGHT) : unfocusedSelectionColor);
    dc.setTextColor(item.selected && looksFocused ? getSysColor(COLOR_HIGHLIGHTTEXT) : textColor);
    const bool isFocused = looksFocused && index == current_;
    if (isOwnerDrawn()) {
      requestItemDrawing(dc, area, index, (item.selected ? ODS_SELECTED : 0) | (isFocused ? ODS_FOCUS : 0), item.data);
    } else {
      dc.drawText(item.text, area.inflateRect(-textPadding, 0), textFormat);
    }
    if (isFocused && isMultiSelect()) dc.drawFocusRect(area);
  }
}

}  // namespace

void registerListBox() { registerClass({.name = "listbox", .style = CS_DBLCLKS, .proc = controlProc<ListBox>}); }

std::string getListText(Window list, int index) {
  const bool isComboBox = list.getClass().name == "combobox";
  const Param length = list.sendMessage(isComboBox ? CB_GETLBTEXTLEN : LB_GETTEXTLEN, index);
  if (length <= 0) return {};

  // LB_GETTEXT also writes the terminating zero, for which a std::string always has space.
  std::string text(std::size_t(length), '\0');
  list.sendMessage(isComboBox ? CB_GETLBTEXT : LB_GETTEXT, index, param(text.data()));
  return text;
}

}  // namespace platform
