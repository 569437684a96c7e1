// Fields to type into, of one line or many.
#include "platform/controls/classes.h"
#include "platform/controls/control.h"
#include "platform/controls/controls.h"
#include "platform/controls/editlines.h"
#include "platform/text/codepage.h"
#include "platform/window/clipboard.h"
#include "platform/window/input.h"

namespace platform {
namespace {

class Edit : public Control {
 public:
  Edit(Window, const CreateStruct&);
  Param handle(unsigned message, Param wParam, Param lParam) override;

 private:
  struct Selection {
    std::size_t anchor = 0, caret = 0;
    std::size_t begin() const { return std::min(anchor, caret); }
    std::size_t end() const { return std::max(anchor, caret); }
  };
  struct Former {
    std::string text;
    Selection selection;
  };

  bool isMultiline() const { return style() & ES_MULTILINE; }
  bool isWrapped() const { return isMultiline() && !(style() & ES_AUTOHSCROLL); }
  bool isReadOnly() const { return style() & ES_READONLY; }

  // changes
  Param setText(std::string_view text);
  std::string cased(std::string_view text) const;
  void replace(std::string_view with, bool typed = false);
  void insert(std::string_view text, bool typed);  // as much as there is room for
  void undo();
  void changed();
  void tellChange();

  // the person
  void character(unsigned char character);
  void key(int key);
  void eraseTo(std::size_t other);
  void moveCaret(std::size_t to, bool extend);
  void select(Param from, Param to);
  void copy() const;
  void paste();

  // lines and places
  void arrange();
  std::string_view shown() const { return style() & ES_PASSWORD ? stars_ : text_; }
  Rect textArea() const;
  std::size_t lineOf(std::size_t at) const;
  int widthOf(const EditLine&) const;
  int left(const EditLine&) const;
  Point placeOf(std::size_t at) const;
  std::size_t characterAt(Point) const;
  std::size_t lineAbove(int lines) const;
  std::size_t visibleLines() const;
  void scrollTo(std::size_t topLine);
  void scrollAside(int pixels);
  void scrollToCaret();
  void placeCaret() const;
  void draw(Dc&);
  void drawLine(Dc&, const EditLine&, Point);
  Param copyLine(std::size_t line, char* into) const;
  Param answerSelection(Param begin, Param end) const;

  std::string text_, stars_;  // as many
  Selection selection_;
  Former former_;
  bool canUndo_ = false, typing_ = false, modified_ = false;
  std::size_t limit_ = 0;  // none
  char lead_ = 0;          // the first byte of a character whose second is still to come
  int leftMargin_ = 0, rightMargin_ = 0;
  unsigned bars_;  // WS_HSCROLL, WS_VSCROLL
  std::vector<EditLine> lines_{{0, 0}};
  std::size_t topLine_ = 0;
  int scrolled_ = 0;  // pixels to the right
  int widest_ = 0;    // of the lines that do not wrap
};

Edit::Edit(Window window, const CreateStruct& wanted)
    : Control(window),
      leftMargin_(wanted.style & roomyStyle ? textRoom : 0),
      rightMargin_(leftMargin_),
      bars_(wanted.style & (WS_HSCROLL | WS_VSCROLL)) {
  text_ = cased(wanted.text);
}

Param Edit::handle(unsigned message, Param wParam, Param lParam) {
  switch (message) {
    case WM_SETTEXT:
      return setText(lParam ? &object<const char>(lParam) : "");
    case WM_GETTEXTLENGTH:
      return Param(text_.size());
    case WM_GETTEXT: {
      if (wParam <= 0) return 0;
      char* into = &object<char>(lParam);
      const std::size_t count = text_.copy(into, std::size_t(wParam) - 1);
      into[count] = '\0';
      return Param(count);
    }
    case WM_SETFONT:
      Control::handle(message, wParam, lParam);
      arrange();
      return 0;
    case WM_SIZE:
      Control::handle(message, wParam, lParam);
      arrange();
      return 0;
    case WM_GETDLGCODE:  // Enter begins a line where there are several
      return DLGC_WANTCHARS | DLGC_HASSETSEL | DLGC_WANTARROWS |
             (wParam == VK_RETURN && isMultiline() && !isReadOnly() ? DLGC_WANTALLKEYS : 0);
    case WM_ERASEBKGND:
      return erase(object<Dc>(wParam), isReadOnly() || !window.isWindowEnabled() ? WM_CTLCOLORSTATIC : WM_CTLCOLOREDIT);
    case WM_PAINT: {
      Paint paint = window.beginPaint();
      draw(paint.dc);
      return 0;
    }
    case WM_SETFOCUS:
      Control::handle(message, wParam, lParam);
      window.createCaret(1, font.getTextMetrics().height);
      placeCaret();
      window.showCaret();
      report(EN_SETFOCUS);
      return 0;
    case WM_KILLFOCUS:
      Control::handle(message, wParam, lParam);
      destroyCaret();
      report(EN_KILLFOCUS);
      return 0;
    case WM_LBUTTONDOWN:
      window.setCapture();
      window.setFocus();
      moveCaret(characterAt(pointOf(lParam)), wParam & MK_SHIFT);
      return 0;
    case WM_LBUTTONDBLCLK: {
      const std::size_t at = characterAt(pointOf(lParam));
      moveCaret(previousWord(text_, nextCharacter(text_, at)), false);
      moveCaret(nextWord(text_, at), true);
      return 0;
    }
    case WM_MOUSEMOVE:
      if (getCapture() == window && wParam & MK_LBUTTON) moveCaret(characterAt(pointOf(lParam)), true);
      return 0;
    case WM_LBUTTONUP:
      if (getCapture() == window) releaseCapture();
      return 0;
    case WM_MOUSEWHEEL:
      if (lines_.size() <= visibleLines()) break;
      scrollTo(std::size_t(std::max<Param>(0, Param(topLine_) - std::int16_t(hiWord(wParam)) / 40)));
      return 0;
    case WM_VSCROLL:
      scrollTo(std::size_t(barTarget(SB_VERT, wParam)));
      return 0;
    case WM_HSCROLL:
      scrollAside(barTarget(SB_HORZ, wParam, 4 * font.getTextMetrics().aveCharWidth));
      return 0;
    case WM_KEYDOWN:
      key(int(wParam));
      return 0;
    case WM_CHAR:
      character(std::uint8_t(wParam));
      return 0;
    case WM_CUT:
      copy();
      if (!isReadOnly()) replace({});
      return 0;
    case WM_COPY:
      copy();
      return 0;
    case WM_PASTE:
      paste();
      return 0;
    case WM_CLEAR:
      replace({});
      return 0;
    case WM_UNDO:
    case EM_UNDO:
      undo();
      return 1;
    case EM_CANUNDO:
      return canUndo_;
    case EM_GETSEL:
      return answerSelection(wParam, lParam);
    case EM_SETSEL:
      select(wParam, lParam);
      return 0;
    case EM_SCROLLCARET:
      scrollToCaret();
      return 0;
    case EM_GETMODIFY:
      return modified_;
    case EM_SETMODIFY:
      modified_ = wParam;
      return 0;
    case EM_REPLACESEL:
      replace(lParam ? &object<const char>(lParam) : "");
      return 0;
    case EM_LIMITTEXT:
      limit_ = std::size_t(std::max<Param>(0, wParam));
      return 0;
    case EM_SETREADONLY:
      window.setWindowLong(GWL_STYLE, wParam ? style() | ES_READONLY : style() & ~ES_READONLY);
      window.invalidateRect();
      return 1;
    case EM_SETMARGINS:
      if (wParam & EC_LEFTMARGIN) leftMargin_ = loWord(lParam);
      if (wParam & EC_RIGHTMARGIN) rightMargin_ = hiWord(lParam);
      arrange();
      window.invalidateRect();
      return 0;
    case EM_GETLINECOUNT:
      return Param(lines_.size());
    case EM_LINEFROMCHAR:
      return Param(lineOf(wParam < 0 ? selection_.caret : std::size_t(wParam)));
    case EM_LINELENGTH: {
      const EditLine& line = lines_[lineOf(wParam < 0 ? selection_.caret : std::size_t(wParam))];
      return Param(line.end - line.begin);
    }
    case EM_GETLINE:
      return copyLine(std::size_t(wParam), &object<char>(lParam));
  }
  return Control::handle(message, wParam, lParam);
}

// ---- changes

std::string Edit::cased(std::string_view text) const {
  std::string result(text);
  const unsigned cases = style() & (ES_UPPERCASE | ES_LOWERCASE);
  const CodePage& page = CodePage::active();
  for (std::size_t at = 0; cases && at < result.size(); at = nextCharacter(result, at)) {
    const auto character = std::uint8_t(result[at]);
    if (!page.isLeadByte(character)) result[at] = char(cases & ES_UPPERCASE ? page.charUpper(character) : page.charLower(character));
  }
  return result;
}

Param Edit::setText(std::string_view text) {
  text_ = cased(text);
  selection_ = {};
  former_ = {};
  canUndo_ = typing_ = modified_ = false;
  lead_ = 0;
  topLine_ = 0;
  scrolled_ = 0;
  arrange();
  if (isMultiline()) {
    window.invalidateRect();
  } else {
    tellChange();
  }
  return 1;
}

void Edit::replace(std::string_view with, bool typed) {
  const std::string text = cased(with);
  if (!(typed && typing_)) former_ = {text_, selection_};
  typing_ = typed;
  canUndo_ = true;
  const std::size_t begin = selection_.begin();
  text_.replace(begin, selection_.end() - begin, text);
  selection_.anchor = selection_.caret = begin + text.size();
  changed();
}

void Edit::insert(std::string_view text, bool typed) {
  const std::size_t kept = text_.size() - (selection_.end() - selection_.begin());
  std::size_t count = text.size();
  if (limit_ && kept + count > limit_) {
    count = 0;
    for (std::size_t next = 0; next < text.size() && kept + (next = nextCharacter(text, count)) <= limit_;) count = next;
    messageBeep();
    if (!count) return;
  }
  replace(text.substr(0, count), typed);
}

void Edit::undo() {
  if (!canUndo_) return;
  std::swap(former_.text, text_);
  std::swap(former_.selection, selection_);
  typing_ = false;
  changed();
}

void Edit::changed() {
  modified_ = true;
  arrange();
  scrollToCaret();
  tellChange();
}

void Edit::tellChange() {
  report(EN_UPDATE);
  window.invalidateRect();
  window.updateWindow();
  report(EN_CHANGE);
}

// ---- the person

void Edit::character(unsigned char character) {
  constexpr int selectAll = 1, copyKey = 3, pasteKey = 22, cutKey = 24, undoKey = 26;
  if (lead_) return insert(std::string{std::exchange(lead_, 0), char(character)}, true);
  switch (character) {
    case selectAll:
      return select(0, -1);
    case copyKey:
      window.sendMessage(WM_COPY);
      return;
    case VK_TAB:
    case VK_ESCAPE:
      return;
  }
  if (isReadOnly()) return;
  switch (character) {
    case pasteKey:
      window.sendMessage(WM_PASTE);
      return;
    case cutKey:
      window.sendMessage(WM_CUT);
      return;
    case undoKey:
      return undo();
    case VK_BACK:
      return eraseTo(previousCharacter(text_, selection_.caret));
    case VK_RETURN:
      if (isMultiline()) insert("\r\n", true);
      return;
  }
  if (character < ' ') return;
  if (CodePage::active().isLeadByte(character)) {
    lead_ = char(character);
  } else {
    insert(std::string(1, char(character)), true);
  }
}

void Edit::key(int key) {
  const bool shift = getKeyState(VK_SHIFT) < 0, control = getKeyState(VK_CONTROL) < 0;
  const std::size_t caret = selection_.caret;
  const EditLine line = lines_[lineOf(caret)];
  const bool wrapped = line.end < text_.size() && text_[line.end] != '\r';  // its end is the beginning of the next one
  const int page = int(std::max<std::size_t>(1, visibleLines() - 1));
  switch (key) {
    case VK_LEFT:
      if (!shift && !control && selection_.anchor != caret) return moveCaret(selection_.begin(), false);
      return moveCaret(control ? previousWord(text_, caret) : previousCharacter(text_, caret), shift);
    case VK_RIGHT:
      if (!shift && !control && selection_.anchor != caret) return moveCaret(selection_.end(), false);
      return moveCaret(control ? nextWord(text_, caret) : nextCharacter(text_, caret), shift);
    case VK_UP:
      return moveCaret(lineAbove(1), shift);
    case VK_DOWN:
      return moveCaret(lineAbove(-1), shift);
    case VK_PRIOR:
      return moveCaret(lineAbove(page), shift);
    case VK_NEXT:
      return moveCaret(lineAbove(-page), shift);
    case VK_HOME:
      return moveCaret(control ? 0 : line.begin, shift);
    case VK_END:
      return moveCaret(control ? text_.size() : wrapped ? previousCharacter(text_, line.end) : line.end, shift);
    case VK_INSERT:
      if (control) window.sendMessage(WM_COPY);
      if (shift && !isReadOnly()) window.sendMessage(WM_PASTE);
      return;
    case VK_DELETE:
      if (isReadOnly()) return;
      if (!shift) return eraseTo(nextCharacter(text_, caret));
      window.sendMessage(WM_CUT);
  }
}

// Takes away the selection; without one, what lies between the caret and another place.
void Edit::eraseTo(std::size_t other) {
  if (selection_.anchor == selection_.caret) selection_.anchor = other;
  if (selection_.anchor != selection_.caret) replace({});
}

void Edit::moveCaret(std::size_t to, bool extend) {
  typing_ = false;
  selection_.caret = to;
  if (!extend) selection_.anchor = to;
  window.invalidateRect();
  scrollToCaret();
}

void Edit::select(Param from, Param to) {
  const auto within = [&](Param at) { return at < 0 ? text_.size() : std::min(std::size_t(at), text_.size()); };
  typing_ = false;
  selection_ = from < 0 ? Selection{selection_.caret, selection_.caret} : Selection{within(from), within(to)};
  window.invalidateRect();
  placeCaret();
}

void Edit::copy() const {
  const std::size_t begin = selection_.begin(), count = selection_.end() - begin;
  if (count && !(style() & ES_PASSWORD)) setClipboardData({{CF_TEXT, text_.substr(begin, count)}});
}

void Edit::paste() {
  const std::optional<std::string> text = getClipboardData(CF_TEXT);
  if (!text) return;
  insert(isMultiline() ? *text : text->substr(0, text->find_first_of("\r\n")), false);
}

// ---- lines and places

Rect Edit::textArea() const {
  const Rect client = window.getClientRect();
  Rect area{client.left + leftMargin_, client.top, client.right - rightMargin_, client.bottom};
  if (style() & roomyStyle) area.top += isMultiline() ? textRoom : std::max(0, (client.height() - font.getTextMetrics().height) / 2);
  return area;
}

void Edit::arrange() {
  stars_.assign(text_.size(), '*');
  lines_ = {{0, text_.size()}};
  if (isMultiline()) lines_ = breakLines(shown(), font, isWrapped() ? std::max(1, textArea().width()) : 0);
  widest_ = 0;
  for (const EditLine& line : lines_) {
    if (!isWrapped()) widest_ = std::max(widest_, widthOf(line));
  }
  if (isMultiline()) scrollTo(topLine_);
  scrollAside(scrolled_);
}

int Edit::widthOf(const EditLine& line) const { return font.getTextExtent(shown().substr(line.begin, line.end - line.begin)).cx; }

std::size_t Edit::lineOf(std::size_t at) const {
  const auto after =
      std::upper_bound(lines_.begin(), lines_.end(), at, [](std::size_t at, const EditLine& line) { return at < line.begin; });
  return std::size_t(after - lines_.begin()) - 1;
}

int Edit::left(const EditLine& line) const {
  const Rect area = textArea();
  const bool right = style() & ES_RIGHT || window.getWindowLong(GWL_EXSTYLE) & (WS_EX_RIGHT | WS_EX_RTLREADING);
  if (!right && !(style() & ES_CENTER)) return area.left - scrolled_;
  const int rest = area.width() - widthOf(line);
  return area.left + std::max(0, right ? rest : rest / 2) - scrolled_;
}

Point Edit::placeOf(std::size_t at) const {
  const std::size_t number = lineOf(at);
  const EditLine& line = lines_[number];
  const int height = font.getTextMetrics().height;
  return {left(line) + font.getTextExtent(shown().substr(line.begin, at - line.begin)).cx,
          textArea().top + (int(number) - int(topLine_)) * height};
}

std::size_t Edit::characterAt(Point point) const {
  const int row = (point.y - textArea().top) / std::max(1, font.getTextMetrics().height);
  const std::size_t number = isMultiline() ? std::size_t(std::clamp(int(topLine_) + row, 0, int(lines_.size()) - 1)) : 0;
  const EditLine& line = lines_[number];
  const std::string_view text = shown();
  int x = left(line);
  for (std::size_t at = line.begin; at < line.end;) {
    const std::size_t next = nextCharacter(text_, at);
    const int width = font.getTextExtent(text.substr(at, next - at)).cx;
    if (point.x < x + (width + 1) / 2) return at;
    x += width;
    at = next;
  }
  return line.end;
}

// Where the caret goes when it moves up so many lines; below 0: down.
std::size_t Edit::lineAbove(int lines) const {
  const int from = int(lineOf(selection_.caret)), to = std::clamp(from - lines, 0, int(lines_.size()) - 1);
  if (to == from) return selection_.caret;
  const Point place = placeOf(selection_.caret);
  return characterAt({place.x, place.y + (to - from) * font.getTextMetrics().height});
}

std::size_t Edit::visibleLines() const {
  const Rect area = textArea();
  return std::size_t(std::max(1, area.height() / std::max(1, font.getTextMetrics().height)));
}

void Edit::scrollTo(std::size_t topLine) {
  const std::size_t page = visibleLines(), last = lines_.size() > page ? lines_.size() - page : 0;
  if (std::exchange(topLine_, std::min(topLine, last)) != topLine_) window.invalidateRect();
  if (bars_ & WS_VSCROLL) window.setScrollInfo(SB_VERT, {0, last ? int(lines_.size()) - 1 : 0, int(page), int(topLine_)});
  placeCaret();
}

void Edit::scrollAside(int pixels) {
  const int width = textArea().width(), last = std::max(0, widest_ - width + 1), to = std::clamp(pixels, 0, last);
  if (std::exchange(scrolled_, to) != to) window.invalidateRect();
  if (bars_ & WS_HSCROLL) window.setScrollInfo(SB_HORZ, {0, last ? widest_ : 0, width, to});
  placeCaret();
}

void Edit::scrollToCaret() {
  const std::size_t line = lineOf(selection_.caret), page = visibleLines();
  if (isMultiline() && line < topLine_) scrollTo(line);
  if (isMultiline() && line >= topLine_ + page) scrollTo(line - page + 1);

  const Rect area = textArea();
  const int x = placeOf(selection_.caret).x;
  const int step = x >= area.right ? x - area.right + 1 : x < area.left ? x - area.left - area.width() / 4 : 0;
  scrollAside(scrolled_ + step);
}

void Edit::placeCaret() const {
  if (getFocus() != window) return;
  const Point place = placeOf(selection_.caret);
  setCaretPos({std::min(place.x, textArea().right - 1), place.y});  // behind what fills the line, or blanks that hang over
}

void Edit::draw(Dc& dc) {
  const bool enabled = window.isWindowEnabled();
  askColors(dc, isReadOnly() || !enabled ? WM_CTLCOLORSTATIC : WM_CTLCOLOREDIT);
  if (!enabled) dc.setTextColor(getSysColor(COLOR_GRAYTEXT));
  dc.selectObject(font);
  dc.setBkMode(TRANSPARENT);
  const Rect area = textArea(), client = window.getClientRect();
  dc.intersectClipRect({area.left, client.top, area.right + 1, client.bottom});
  const int height = font.getTextMetrics().height;
  int y = area.top;
  for (std::size_t line = topLine_; line < lines_.size() && y < area.bottom; line++, y += height) {
    drawLine(dc, lines_[line], {left(lines_[line]), y});
  }
}

void Edit::drawLine(Dc& dc, const EditLine& line, Point at) {
  const std::string_view text = shown();
  const bool seen = getFocus() == window;
  const std::size_t begin = seen ? std::clamp(selection_.begin(), line.begin, line.end) : line.end;
  const std::size_t end = seen ? std::clamp(selection_.end(), line.begin, line.end) : line.end;
  const auto part = [&](std::size_t from, std::size_t to, bool selected) {
    if (from == to) return;
    const std::string_view piece = text.substr(from, to - from);
    const Size size = font.getTextExtent(piece);
    if (selected) dc.fillRect({at.x, at.y, at.x + size.cx, at.y + size.cy}, getSysColor(COLOR_HIGHLIGHT));
    const Color before = dc.getTextColor();
    if (selected) dc.setTextColor(getSysColor(COLOR_HIGHLIGHTTEXT));
    dc.textOut(at, piece);
    dc.setTextColor(before);
    at.x += size.cx;
  };
  part(line.begin, begin, false);
  part(begin, end, true);
  part(end, line.end, false);
}

// The first two bytes tell how many there is room for; no zero follows.
Param Edit::copyLine(std::size_t line, char* into) const {
  if (line >= lines_.size()) return 0;
  std::uint16_t size;
  std::memcpy(&size, into, sizeof size);
  return Param(text_.copy(into, std::min<std::size_t>(size, lines_[line].end - lines_[line].begin), lines_[line].begin));
}

Param Edit::answerSelection(Param begin, Param end) const {
  if (begin) object<int>(begin) = int(selection_.begin());
  if (end) object<int>(end) = int(selection_.end());
  return makeParam(int(selection_.begin()), int(selection_.end()));
}

}  // namespace

void registerEdit() { registerClass({.name = "edit", .style = CS_DBLCLKS, .proc = controlProc<Edit>, .cursor = IDC_IBEAM}); }

}  // namespace platform
