// Lines to choose from, in one column or, filled from top to bottom, in several.
#include "platform/controls/classes.h"
#include "platform/controls/control.h"
#include "platform/controls/controls.h"
#include "platform/text/codepage.h"
#include "platform/window/input.h"
#include "platform/window/queue.h"

namespace platform {
namespace {

constexpr Color quietSelection = 0xE2E2E2;  // of a list without the focus
constexpr unsigned typingPause = 1000;      // then the next letter begins a new word

class ListBox : public Control {
 public:
  ListBox(Window window, const CreateStruct& wanted) : Control(window), barWanted_(wanted.style & (WS_VSCROLL | WS_HSCROLL)) {}
  Param handle(unsigned message, Param wParam, Param lParam) override;

 private:
  struct Item {
    std::string text;
    Param data = 0;
    bool selected = false;
  };
  enum class Match { beginning, whole };

  int count() const { return int(items_.size()); }
  bool has(Param index) const { return index >= 0 && index < count(); }
  bool isMultiple() const { return style() & LBS_MULTIPLESEL; }
  bool isColumned() const { return style() & LBS_MULTICOLUMN; }

  Param insert(Param index, std::string_view text);
  Param remove(Param index);
  void clear();
  Param find(Param after, std::string_view text, Match) const;
  Param setCurrent(Param index);
  Param setSelected(bool on, Param index);
  Param selectedItems(int most, int* into) const;

  void choose(int index, bool flip);
  void key(int key);
  void typeAhead(char character);

  int itemHeight() const { return font.getTextMetrics().height + (style() & roomyStyle ? textRoom : 0); }
  int rows() const { return std::max(1, window.getClientRect().height() / itemHeight()); }
  int columnWidth() const { return columnWidth_ ? columnWidth_ : std::max(1, window.getClientRect().width() / 2); }
  int columns() const { return std::max(1, window.getClientRect().width() / columnWidth()); }
  Rect areaOf(int index) const;
  int itemAt(Point) const;  // the nearest
  void scrollTo(int top);
  void show(int index);
  void draw(Dc&);
  void changed();

  std::vector<Item> items_;
  int current_ = -1, top_ = 0, columnWidth_ = 0;
  bool barWanted_;
  std::string typed_;
  unsigned typedAt_ = 0;
};

Param ListBox::handle(unsigned message, Param wParam, Param lParam) {
  const auto text = [&] { return lParam ? std::string_view(&object<const char>(lParam)) : std::string_view(); };
  switch (message) {
    case WM_ERASEBKGND:
      return erase(object<Dc>(wParam), WM_CTLCOLORLISTBOX);
    case WM_PAINT: {
      Paint paint = window.beginPaint();
      draw(paint.dc);
      return 0;
    }
    case WM_SIZE:
    case WM_SETFONT:
      Control::handle(message, wParam, lParam);
      changed();
      return 0;
    case WM_GETDLGCODE:
      return DLGC_WANTARROWS | DLGC_WANTCHARS;
    case WM_LBUTTONDOWN:
      window.setFocus();
      window.setCapture();
      choose(itemAt(pointOf(lParam)), true);
      return 0;
    case WM_MOUSEMOVE:
      if (getCapture() == window && wParam & MK_LBUTTON && !isMultiple()) choose(itemAt(pointOf(lParam)), false);
      return 0;
    case WM_LBUTTONUP:
      if (getCapture() == window) releaseCapture();
      return 0;
    case WM_LBUTTONDBLCLK:
      if (current_ >= 0) report(LBN_DBLCLK);
      return 0;
    case WM_MOUSEWHEEL:
      scrollTo(top_ - std::int16_t(hiWord(wParam)) / 40 * (isColumned() ? rows() : 1));
      return 0;
    case WM_VSCROLL:
      scrollTo(barTarget(SB_VERT, wParam));
      return 0;
    case WM_HSCROLL:
      scrollTo(barTarget(SB_HORZ, wParam) * rows());
      return 0;
    case WM_KEYDOWN:
      key(int(wParam));
      return 0;
    case WM_CHAR:
      if (wParam > ' ') typeAhead(char(wParam));
      return 0;
    case LB_ADDSTRING:
      return insert(-1, text());
    case LB_INSERTSTRING:
      return insert(wParam < 0 ? count() : wParam, text());
    case LB_DELETESTRING:
      return remove(wParam);
    case LB_RESETCONTENT:
      clear();
      return 0;
    case LB_GETCOUNT:
      return count();
    case LB_GETTEXTLEN:
      return has(wParam) ? Param(items_[std::size_t(wParam)].text.size()) : LB_ERR;
    case LB_GETTEXT: {
      if (!has(wParam)) return LB_ERR;
      const std::string& item = items_[std::size_t(wParam)].text;
      std::memcpy(&object<char>(lParam), item.c_str(), item.size() + 1);
      return Param(item.size());
    }
    case LB_GETITEMDATA:
      return has(wParam) ? items_[std::size_t(wParam)].data : LB_ERR;
    case LB_SETITEMDATA:
      if (!has(wParam)) return LB_ERR;
      items_[std::size_t(wParam)].data = lParam;
      return 0;
    case LB_FINDSTRING:
      return find(wParam, text(), Match::beginning);
    case LB_FINDSTRINGEXACT:
      return find(wParam, text(), Match::whole);
    case LB_SELECTSTRING: {
      const Param found = find(wParam, text(), Match::beginning);
      return found < 0 ? found : setCurrent(found);
    }
    case LB_SETCURSEL:
      return setCurrent(wParam);
    case LB_GETCURSEL:
      return current_;
    case LB_SETSEL:
      return setSelected(wParam, lParam);
    case LB_GETSEL:
      return has(wParam) ? Param(items_[std::size_t(wParam)].selected) : LB_ERR;
    case LB_GETSELCOUNT:
      return selectedItems(0, nullptr);
    case LB_GETSELITEMS:
      return selectedItems(int(wParam), &object<int>(lParam));
    case LB_GETTOPINDEX:
      return top_;
    case LB_SETTOPINDEX:
      scrollTo(int(wParam));
      return 0;
    case LB_SETCOLUMNWIDTH:
      columnWidth_ = int(wParam);
      changed();
      return 0;
  }
  return Control::handle(message, wParam, lParam);
}

// ---- lines

Param ListBox::insert(Param index, std::string_view text) {
  if (index > count()) return LB_ERR;
  auto at = index < 0 ? items_.end() : items_.begin() + index;
  if (index < 0 && style() & LBS_SORT) {
    at = std::upper_bound(items_.begin(), items_.end(), text,
                          [](std::string_view text, const Item& item) { return CodePage::active().compare(text, item.text) < 0; });
  }
  const int place = int(at - items_.begin());
  items_.insert(at, {std::string(text)});
  if (current_ >= place) current_++;
  changed();
  return place;
}

Param ListBox::remove(Param index) {
  if (!has(index)) return LB_ERR;
  items_.erase(items_.begin() + index);
  if (current_ == index) current_ = -1;
  if (current_ > index) current_--;
  changed();
  return count();
}

void ListBox::clear() {
  items_.clear();
  current_ = -1;
  top_ = 0;
  changed();
}

Param ListBox::find(Param after, std::string_view text, Match match) const {
  for (int step = 1; step <= count(); step++) {
    const int index = int((std::max<Param>(after, -1) + step) % count());
    std::string_view item = items_[std::size_t(index)].text;
    if (match == Match::beginning) item = item.substr(0, text.size());
    if (!CodePage::active().compareNoCase(item, text)) return index;
  }
  return LB_ERR;
}

Param ListBox::setCurrent(Param index) {
  const bool known = has(index);
  if (!isMultiple()) {
    for (Item& item : items_) item.selected = false;
    if (known) items_[std::size_t(index)].selected = true;
  }
  current_ = known ? int(index) : -1;
  window.invalidateRect();
  if (known) show(current_);
  return current_;
}

Param ListBox::setSelected(bool on, Param index) {
  if (!isMultiple() || (index != -1 && !has(index))) return LB_ERR;
  for (int at = 0; at < count(); at++) {
    if (index == -1 || at == index) items_[std::size_t(at)].selected = on;
  }
  window.invalidateRect();
  return 0;
}

Param ListBox::selectedItems(int most, int* into) const {
  if (!isMultiple()) return LB_ERR;
  int found = 0;
  for (int at = 0; at < count() && (!into || found < most); at++) {
    if (!items_[std::size_t(at)].selected) continue;
    if (into) into[found] = at;
    found++;
  }
  return found;
}

// ---- the person

void ListBox::choose(int index, bool flip) {
  if (!has(index)) return;
  const int before = current_;
  setCurrent(index);
  if (isMultiple() && flip) items_[std::size_t(index)].selected ^= true;
  if (isMultiple() ? flip : before != index) report(LBN_SELCHANGE);
}

void ListBox::key(int key) {
  if (!count()) return;
  if (key == VK_SPACE && isMultiple()) return choose(std::max(0, current_), true);
  const int page = rows() * (isColumned() ? columns() : 1) - 1, column = isColumned() ? rows() : 1;
  const std::pair<int, int> places[] = {{VK_UP, current_ - 1},
                                        {VK_DOWN, current_ + 1},
                                        {VK_LEFT, current_ - column},
                                        {VK_RIGHT, current_ + column},
                                        {VK_PRIOR, current_ - page},
                                        {VK_NEXT, current_ + page},
                                        {VK_HOME, 0},
                                        {VK_END, count() - 1}};
  for (const auto& [of, place] : places) {
    if (key == of) return choose(std::clamp(place, 0, count() - 1), false);
  }
}

void ListBox::typeAhead(char character) {
  const unsigned now = getMessageTime();
  if (now - std::exchange(typedAt_, now) > typingPause) typed_.clear();
  typed_ += character;
  Param found = find(typed_.size() > 1 ? current_ - 1 : current_, typed_, Match::beginning);
  if (found < 0) found = find(current_, typed_ = character, Match::beginning);
  choose(int(found), false);
}

// ---- places

Rect ListBox::areaOf(int index) const {
  const int height = itemHeight(), place = index - top_;
  const Rect client = window.getClientRect();
  if (!isColumned()) return {client.left, place * height, client.right, (place + 1) * height};
  const int left = place / rows() * columnWidth(), top = place % rows() * height;
  return {left, top, left + columnWidth(), top + height};
}

int ListBox::itemAt(Point point) const {
  if (items_.empty()) return -1;
  const int row = int(std::floor(double(point.y) / itemHeight()));
  const int place = isColumned() ? std::clamp(row, 0, rows() - 1) + std::max(0, point.x) / columnWidth() * rows() : row;
  return std::clamp(top_ + place, 0, count() - 1);
}

void ListBox::scrollTo(int top) {
  const int rows = this->rows(), page = isColumned() ? columns() : rows;
  const int unit = isColumned() ? rows : 1, units = (count() + unit - 1) / unit, last = std::max(0, units - page);
  const int wanted = std::clamp(top / unit, 0, last);
  if (std::exchange(top_, wanted * unit) != wanted * unit) window.invalidateRect();
  if (barWanted_) window.setScrollInfo(isColumned() ? SB_HORZ : SB_VERT, {0, last ? units - 1 : 0, page, wanted});
}

void ListBox::show(int index) {
  const int page = isColumned() ? rows() * columns() : rows();
  if (index < top_) scrollTo(index);
  if (index >= top_ + page) scrollTo(index - page + (isColumned() ? rows() : 1));
}

void ListBox::changed() {
  window.invalidateRect();
  scrollTo(top_);
}

void ListBox::draw(Dc& dc) {
  const bool dropsDown = style() & WS_POPUP;  // the person works in it, although somebody else keeps the focus
  const bool focused = dropsDown || getFocus() == window, enabled = window.isWindowEnabled();
  const Rect client = window.getClientRect();
  askColors(dc, WM_CTLCOLORLISTBOX);
  if (!enabled) dc.setTextColor(getSysColor(COLOR_GRAYTEXT));
  dc.selectObject(font);
  dc.setBkMode(TRANSPARENT);
  const Color color = dc.getTextColor();
  for (int index = top_; index < count(); index++) {
    const Rect area = areaOf(index);
    if (area.top >= client.bottom || area.left >= client.right) break;
    const Item& item = items_[std::size_t(index)];
    if (item.selected) dc.fillRect(area, focused ? getSysColor(COLOR_HIGHLIGHT) : quietSelection);
    dc.setTextColor(item.selected && focused ? getSysColor(COLOR_HIGHLIGHTTEXT) : color);
    dc.drawText(item.text, area.inflateRect(-textRoom, 0), DT_SINGLELINE | DT_VCENTER | DT_NOPREFIX);
    if (focused && isMultiple() && index == current_) dc.drawFocusRect(area);
  }
}

}  // namespace

void registerListBox() { registerClass({.name = "listbox", .style = CS_DBLCLKS, .proc = controlProc<ListBox>}); }

std::string getListText(Window list, int index) {
  std::string text(std::size_t(std::max<Param>(0, list.sendMessage(LB_GETTEXTLEN, index))) + 1, '\0');  // the zero comes with it
  text.resize(std::size_t(std::max<Param>(0, list.sendMessage(LB_GETTEXT, index, param(text.data())))));
  return text;
}

}  // namespace platform
