// The "edit" control: a field for one or several lines of plain text, with a selection, the clipboard and one level of undo.
#include <algorithm>
#include <cstdint>
#include <cstring>
#include <optional>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "platform/controls/classes.h"
#include "platform/controls/control.h"
#include "platform/controls/controls.h"
#include "platform/controls/editlines.h"
#include "platform/draw/textlines.h"
#include "platform/text/codepage.h"
#include "platform/window/clipboard.h"
#include "platform/window/input.h"

namespace platform {
namespace {

// Returns the character that WM_CHAR carries when a letter is typed with Ctrl.
constexpr int ctrl(char letter) { return letter - 'A' + 1; }

// Positions are byte offsets into the text.
class Edit : public Control {
 public:
  Edit(Window window, const CreateStruct& create);
  Param handleMessage(unsigned message, Param wParam, Param lParam) override;

 private:
  // The anchor is the end of the selection that stays in place while the user extends it.
  struct Selection {
    std::size_t anchor = 0;
    std::size_t caret = 0;

    std::size_t begin() const { return std::min(anchor, caret); }
    std::size_t end() const { return std::max(anchor, caret); }
    std::size_t length() const { return end() - begin(); }
    bool empty() const { return anchor == caret; }
  };

  struct Snapshot {
    std::string text;
    Selection selection;
  };

  // Consecutive typed characters are undone together; any other change is an undo step of its own.
  enum class Change { typing, command };

  // Says whether a caret movement extends the selection or removes it.
  enum class Anchor { keep, follow };

  bool isMultiline() const { return style() & ES_MULTILINE; }
  bool wrapsLines() const { return isMultiline() && !(style() & ES_AUTOHSCROLL); }
  bool isReadOnly() const { return style() & ES_READONLY; }
  unsigned colorMessage() const { return isReadOnly() || !window.isWindowEnabled() ? WM_CTLCOLORSTATIC : WM_CTLCOLOREDIT; }

  // Changing the text.
  std::string applyCaseStyle(std::string_view text) const;
  std::string_view lineBreak() const;
  void setText(std::string_view text);
  void replaceSelection(std::string_view replacement, Change change);
  void insertWithinLimit(std::string_view text, Change change);
  void deleteSelection();
  void deleteSelectionOrUpTo(std::size_t position);
  void copy() const;
  void paste();
  void undo();
  void finishChange();
  void repaintAndNotify();

  // Keyboard, mouse and selection.
  void onChar(unsigned char character);
  void onKeyDown(int key);
  std::optional<std::size_t> caretTarget(int key, bool shift, bool control) const;
  void moveCaret(std::size_t position, Anchor anchor);
  void selectWordAt(std::size_t position);
  void setSelection(Param anchor, Param caret);

  // Lines and coordinates.
  void layOut();
  std::string_view displayedText() const { return style() & ES_PASSWORD ? asterisks_ : text_; }
  int textWidth(std::size_t begin, std::size_t end) const { return font.getTextExtent(displayedText().substr(begin, end - begin)).cx; }
  int lineHeight() const { return std::max(1, font.getTextMetrics().height); }
  int lineCount() const { return int(lines_.size()); }
  int visibleLineCount() const { return std::max(1, textArea().height() / lineHeight()); }
  int linesPerPage() const;
  Rect textArea() const;
  int lineNumberAt(std::size_t position) const;
  int lineLeft(const EditLine& line) const;
  std::size_t lastCaretPosition(const EditLine& line) const;
  Point pointAt(std::size_t position) const;
  std::size_t positionAt(Point point) const;
  std::size_t positionLinesAway(int lines, Anchor anchor) const;

  // Scrolling and painting.
  void scrollToLine(int topLine);
  void scrollToOffset(int pixels);
  void scrollToCaret();
  void updateCaret() const;
  void paint(Dc& dc) const;
  void paintLine(Dc& dc, const EditLine& line, int top) const;

  // Messages that fill the caller's memory.
  Param getText(Param bufferSize, Param buffer) const;
  Param getLine(Param lineNumber, Param buffer) const;
  Param getSelection(Param beginAddress, Param endAddress) const;

  std::string text_;
  std::string_view initialLineBreak_;
  Selection selection_;
  bool modified_ = false;

  // A password field displays this instead of the text. It has an asterisk for each byte, so that positions apply to both.
  std::string asterisks_;

  // The state that undo restores, and whether the next typed character belongs to the same undo step.
  std::optional<Snapshot> undo_;
  bool isTyping_ = false;

  // The most bytes that typing and pasting may produce; 0 means no limit.
  std::size_t limit_ = 0;

  // A double-byte character arrives as two WM_CHAR messages. This holds the first byte in between, and is 0 otherwise.
  char pendingLeadByte_ = 0;

  int leftMargin_;
  int rightMargin_;

  // The WS_HSCROLL and WS_VSCROLL bits given at creation. The window's own style has them only while the bars are visible.
  const unsigned allowedScrollBars_;

  std::vector<EditLine> lines_{{0, 0}};
  int topLine_ = 0;
  int scrollOffset_ = 0;  // Horizontal, in pixels.
  int contentWidth_ = 0;  // The width of the widest line, or 0 if lines wrap.
};

Edit::Edit(Window window, const CreateStruct& create)
    : Control(window),
      leftMargin_(create.style & dialogFieldStyle ? textPadding : 0),
      rightMargin_(leftMargin_),
      allowedScrollBars_(create.style & (WS_HSCROLL | WS_VSCROLL)) {
  text_ = applyCaseStyle(create.text);
  initialLineBreak_ = lineBreakOf(text_);
}

Param Edit::handleMessage(unsigned message, Param wParam, Param lParam) {
  constexpr int charactersPerScrollStep = 4;
  const auto requestedLineNumber = [&] { return lineNumberAt(wParam < 0 ? selection_.caret : std::size_t(wParam)); };

  switch (message) {
    case WM_SETTEXT:
      setText(stringParam(lParam));
      return 1;
    case WM_GETTEXTLENGTH:
      return Param(text_.size());
    case WM_GETTEXT:
      return getText(wParam, lParam);
    case WM_SETFONT:
    case WM_SIZE:
      Control::handleMessage(message, wParam, lParam);
      layOut();
      window.invalidateRect();
      return 0;
    case WM_GETDLGCODE: {
      const bool startsNewLine = wParam == VK_RETURN && isMultiline() && !isReadOnly();
      return DLGC_WANTCHARS | DLGC_HASSETSEL | DLGC_WANTARROWS | (startsNewLine ? DLGC_WANTALLKEYS : 0);
    }
    case WM_ERASEBKGND:
      return eraseBackground(object<Dc>(wParam), colorMessage());
    case WM_PAINT: {
      Paint painting = window.beginPaint();
      paint(painting.dc);
      return 0;
    }
    case WM_SETFOCUS:
      Control::handleMessage(message, wParam, lParam);
      updateCaret();
      notifyParent(EN_SETFOCUS);
      return 0;
    case WM_KILLFOCUS:
      Control::handleMessage(message, wParam, lParam);
      destroyCaret();
      notifyParent(EN_KILLFOCUS);
      return 0;

    case WM_LBUTTONDOWN:
      window.setCapture();
      window.setFocus();
      moveCaret(positionAt(pointOf(lParam)), wParam & MK_SHIFT ? Anchor::keep : Anchor::follow);
      return 0;
    case WM_LBUTTONDBLCLK:
      selectWordAt(positionAt(pointOf(lParam)));
      return 0;
    case WM_MOUSEMOVE:
      if (getCapture() == window && wParam & MK_LBUTTON) moveCaret(positionAt(pointOf(lParam)), Anchor::keep);
      return 0;
    case WM_LBUTTONUP:
      if (getCapture() == window) releaseCapture();
      return 0;
    case WM_MOUSEWHEEL: {
      // If there is nothing to scroll, the default handling passes the message to the parent.
      if (lineCount() <= visibleLineCount()) break;
      const int previousTopLine = topLine_;
      scrollToLine(topLine_ - wheelScrollLines(wParam));

      // Where the text area is higher than the window, only the parent can bring the rest of it into sight.
      if (topLine_ == previousTopLine && textFrame().height() > window.getClientRect().height()) break;
      return 0;
    }
    case WM_VSCROLL:
      scrollToLine(requestedScrollPos(SB_VERT, wParam));
      return 0;
    case WM_HSCROLL:
      scrollToOffset(requestedScrollPos(SB_HORZ, wParam, charactersPerScrollStep * font.getTextMetrics().aveCharWidth));
      return 0;
    case WM_KEYDOWN:
      onKeyDown(int(wParam));
      return 0;
    case WM_CHAR:
      onChar(std::uint8_t(wParam));
      return 0;

    case WM_CUT:
      // A password cannot be copied, so cutting would lose it.
      if (style() & ES_PASSWORD) {
        messageBeep();
        return 0;
      }
      copy();
      deleteSelection();
      return 0;
    case WM_COPY:
      copy();
      return 0;
    case WM_PASTE:
      paste();
      return 0;
    case WM_CLEAR:
      deleteSelection();
      return 0;
    case WM_UNDO:
    case EM_UNDO:
      undo();
      return 1;

    case EM_CANUNDO:
      return undo_.has_value();
    case EM_GETSEL:
      return getSelection(wParam, lParam);
    case EM_SETSEL:
      setSelection(wParam, lParam);
      return 0;
    case EM_SCROLLCARET:
      scrollToCaret();
      return 0;
    case EM_GETMODIFY:
      return modified_;
    case EM_SETMODIFY:
      modified_ = wParam != 0;
      return 0;
    case EM_REPLACESEL:
      replaceSelection(stringParam(lParam), Change::command);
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
      layOut();
      window.invalidateRect();
      return 0;
    case EM_GETLINECOUNT:
      return lineCount();
    case EM_SETTEXTAREA:
      Control::handleMessage(message, wParam, lParam);
      if (isMultiline()) scrollToLine(topLine_);
      updateCaret();
      return 0;
    case EM_GETLINETOP:
      return Param(requestedLineNumber() - topLine_) * lineHeight();
    case EM_GETLINEBREAK:
      object<std::string_view>(lParam) = lineBreak();
      return 0;
    case EM_CHARFROMPOS:
      return Param(positionAt(pointOf(lParam)));
    case EM_LINEFROMCHAR:
      return requestedLineNumber();
    case EM_LINELENGTH:
      return Param(lines_[requestedLineNumber()].length());
    case EM_GETLINE:
      return getLine(wParam, lParam);
  }
  return Control::handleMessage(message, wParam, lParam);
}

// ---- Changing the text

// Converts the text as ES_UPPERCASE or ES_LOWERCASE demands. Double-byte characters stay as they are.
std::string Edit::applyCaseStyle(std::string_view text) const {
  std::string result(text);
  const unsigned caseStyle = style() & (ES_UPPERCASE | ES_LOWERCASE);
  if (!caseStyle) return result;

  const CodePage& codePage = CodePage::active();
  for (std::size_t position = 0; position < result.size(); position = nextCharacter(result, position)) {
    const auto byte = std::uint8_t(result[position]);
    if (codePage.isLeadByte(byte)) continue;
    result[position] = char(caseStyle & ES_UPPERCASE ? codePage.charUpper(byte) : codePage.charLower(byte));
  }
  return result;
}

// Lines that are cut and pasted back end as before, also if no other line is left meanwhile.
std::string_view Edit::lineBreak() const { return text_.find_first_of("\r\n") == text_.npos ? initialLineBreak_ : lineBreakOf(text_); }

void Edit::setText(std::string_view text) {
  text_ = applyCaseStyle(text);
  initialLineBreak_ = lineBreakOf(text_);
  selection_ = {};
  modified_ = false;
  undo_.reset();
  isTyping_ = false;
  pendingLeadByte_ = 0;
  topLine_ = 0;
  scrollOffset_ = 0;
  layOut();

  // Callers rely on this difference: only a single-line edit notifies its parent of WM_SETTEXT.
  if (isMultiline()) {
    window.invalidateRect();
  } else {
    repaintAndNotify();
  }
}

void Edit::replaceSelection(std::string_view replacement, Change change) {
  const bool continuesTyping = isTyping_ && change == Change::typing;
  if (!continuesTyping) undo_ = Snapshot{text_, selection_};
  isTyping_ = change == Change::typing;

  const std::size_t caret = selection_.begin() + replacement.size();
  text_.replace(selection_.begin(), selection_.length(), applyCaseStyle(replacement));
  selection_ = {caret, caret};
  finishChange();
}

// Replaces the selection by as many whole characters of `text` as the limit allows, and beeps if some do not fit.
void Edit::insertWithinLimit(std::string_view text, Change change) {
  const std::size_t unselectedLength = text_.size() - selection_.length();
  if (limit_ && unselectedLength + text.size() > limit_) {
    std::size_t length = 0;
    while (length < text.size() && unselectedLength + nextCharacter(text, length) <= limit_) length = nextCharacter(text, length);
    text = text.substr(0, length);
    messageBeep();
  }
  if (!text.empty()) replaceSelection(text, change);
}

void Edit::deleteSelection() {
  if (!isReadOnly() && !selection_.empty()) replaceSelection({}, Change::command);
}

// Deletes the selection or, if there is none, the text between the caret and `position`.
void Edit::deleteSelectionOrUpTo(std::size_t position) {
  if (selection_.empty()) selection_.anchor = position;
  deleteSelection();
}

void Edit::copy() const {
  if (selection_.empty() || style() & ES_PASSWORD) return;
  setClipboardData({{CF_TEXT, text_.substr(selection_.begin(), selection_.length())}});
}

void Edit::paste() {
  if (isReadOnly()) return;
  const std::optional<std::string> text = textToPaste();
  if (!text) return messageBeep();
  const std::string lines = isMultiline() ? withLineBreaks(*text, lineBreak()) : text->substr(0, text->find_first_of("\r\n"));
  insertWithinLimit(lines, Change::command);
}

// Undo swaps the current state with the snapshot, so a second undo redoes the change.
void Edit::undo() {
  if (!undo_) return;
  std::swap(undo_->text, text_);
  std::swap(undo_->selection, selection_);
  isTyping_ = false;
  finishChange();
}

void Edit::finishChange() {
  modified_ = true;
  layOut();
  scrollToCaret();
  repaintAndNotify();
}

void Edit::repaintAndNotify() {
  notifyParent(EN_UPDATE);
  window.invalidateRect();
  window.updateWindow();
  notifyParent(EN_CHANGE);
}

// ---- Keyboard, mouse and selection

// The clipboard keys send messages instead of calling copy and paste, so that a subclassing window procedure can intercept them.
void Edit::onChar(unsigned char character) {
  if (pendingLeadByte_) {
    const std::string doubleByte{std::exchange(pendingLeadByte_, 0), char(character)};
    return insertWithinLimit(doubleByte, Change::typing);
  }
  if (character == ctrl('A')) return setSelection(0, -1);
  if (character == ctrl('C')) {
    window.sendMessage(WM_COPY);
    return;
  }
  if (isReadOnly()) return;

  switch (character) {
    case ctrl('V'):
      window.sendMessage(WM_PASTE);
      return;
    case ctrl('X'):
      window.sendMessage(WM_CUT);
      return;
    case ctrl('Z'):
      return undo();
    case '\b':
      return deleteSelectionOrUpTo(previousCharacter(text_, selection_.caret));
    case '\r':
      if (isMultiline()) insertWithinLimit(lineBreak(), Change::typing);
      return;
  }

  if (CodePage::active().isLeadByte(character)) {
    pendingLeadByte_ = char(character);
  } else if (character >= ' ') {
    insertWithinLimit(std::string(1, char(character)), Change::typing);
  }
}

void Edit::onKeyDown(int key) {
  const bool shift = getKeyState(VK_SHIFT) < 0;
  const bool control = getKeyState(VK_CONTROL) < 0;
  if (const std::optional<std::size_t> target = caretTarget(key, shift, control)) {
    return moveCaret(*target, shift ? Anchor::keep : Anchor::follow);
  }

  if (key == VK_INSERT && control) window.sendMessage(WM_COPY);
  if (isReadOnly()) return;
  if (key == VK_INSERT && shift) window.sendMessage(WM_PASTE);
  if (key == VK_DELETE && shift) window.sendMessage(WM_CUT);
  if (key == VK_DELETE && !shift) deleteSelectionOrUpTo(nextCharacter(text_, selection_.caret));
}

// Returns where a navigation key moves the caret, or nullopt for other keys.
std::optional<std::size_t> Edit::caretTarget(int key, bool shift, bool control) const {
  const std::size_t caret = selection_.caret;
  const EditLine& line = lines_[lineNumberAt(caret)];
  const bool collapsesSelection = !shift && !selection_.empty();
  const Anchor anchor = shift ? Anchor::keep : Anchor::follow;

  switch (key) {
    case VK_LEFT:
      if (control) return previousWord(text_, caret);
      return collapsesSelection ? selection_.begin() : previousCharacter(text_, caret);
    case VK_RIGHT:
      if (control) return nextWord(text_, caret);
      return collapsesSelection ? selection_.end() : nextCharacter(text_, caret);
    case VK_UP:
      return positionLinesAway(-1, anchor);
    case VK_DOWN:
      return positionLinesAway(1, anchor);
    case VK_PRIOR:
      return positionLinesAway(-linesPerPage(), anchor);
    case VK_NEXT:
      return positionLinesAway(linesPerPage(), anchor);
    case VK_HOME:
      return control ? 0 : line.begin;
    case VK_END:
      return control ? text_.size() : lastCaretPosition(line);
    default:
      return std::nullopt;
  }
}

void Edit::moveCaret(std::size_t position, Anchor anchor) {
  isTyping_ = false;
  selection_.caret = position;
  if (anchor == Anchor::follow) selection_.anchor = position;
  window.invalidateRect();
  scrollToCaret();
}

// The selection includes the spaces after the word, but not the end of its line.
void Edit::selectWordAt(std::size_t position) {
  moveCaret(previousWord(text_, nextCharacter(text_, position)), Anchor::follow);
  moveCaret(std::min(nextWord(text_, position), text_.find_first_of("\r\n", position)), Anchor::keep);
}

// Handles EM_SETSEL. A negative anchor removes the selection, and a negative caret means the end of the text.
void Edit::setSelection(Param anchor, Param caret) {
  const auto clampToText = [&](Param position) { return position < 0 ? text_.size() : std::min(std::size_t(position), text_.size()); };
  isTyping_ = false;
  selection_ = anchor < 0 ? Selection{selection_.caret, selection_.caret} : Selection{clampToText(anchor), clampToText(caret)};
  window.invalidateRect();
  updateCaret();
}

// ---- Lines and coordinates

// Recomputes the lines after a change of text, font or size, and brings the scroll positions back into range.
void Edit::layOut() {
  asterisks_.assign(text_.size(), '*');
  if (isMultiline()) {
    lines_ = breakLines(displayedText(), font, wrapsLines() ? std::max(1, textArea().width()) : 0);
  } else {
    lines_ = {{0, text_.size()}};
  }

  contentWidth_ = 0;
  if (!wrapsLines()) {
    for (const EditLine& line : lines_) contentWidth_ = std::max(contentWidth_, textWidth(line.begin, line.end));
  }

  if (isMultiline()) scrollToLine(topLine_);
  scrollToOffset(scrollOffset_);
}

// Returns the frame of the text without the margins. In a dialog, a single line is centred vertically.
Rect Edit::textArea() const {
  const Rect frame = textFrame();
  Rect area{frame.left + leftMargin_, frame.top, frame.right - rightMargin_, frame.bottom};
  if (style() & dialogFieldStyle) area.top += isMultiline() ? textPadding : std::max(0, (frame.height() - lineHeight()) / 2);
  return area;
}

// Returns how far the caret goes in a page. The last line of the previous page stays in sight.
int Edit::linesPerPage() const {
  const int linesInSight = std::min(visibleLineCount(), window.getClientRect().height() / lineHeight());
  return std::max(1, linesInSight - 1);
}

int Edit::lineNumberAt(std::size_t position) const {
  const auto nextLine = std::ranges::upper_bound(lines_, position, {}, &EditLine::begin);
  return int(nextLine - lines_.begin()) - 1;
}

// Returns the x coordinate at which a line starts, after alignment and scrolling.
int Edit::lineLeft(const EditLine& line) const {
  const Rect area = textArea();
  const bool alignsRight = style() & ES_RIGHT || window.getWindowLong(GWL_EXSTYLE) & (WS_EX_RIGHT | WS_EX_RTLREADING);
  if (!alignsRight && !(style() & ES_CENTER)) return area.left - scrollOffset_;

  const int freeWidth = std::max(0, area.width() - textWidth(line.begin, line.end));
  return area.left + (alignsRight ? freeWidth : freeWidth / 2) - scrollOffset_;
}

// The end of a wrapped line is also the start of the next line, and a caret there is displayed on that next line.
// To stay on a wrapped line, the caret has to stop one character earlier.
std::size_t Edit::lastCaretPosition(const EditLine& line) const {
  const bool isWrapped = line.end < text_.size() && endOfLineBreak(text_, line.end) == line.end;
  return isWrapped ? previousCharacter(text_, line.end) : line.end;
}

// Returns the top left corner of the character at `position`, in client pixels.
Point Edit::pointAt(std::size_t position) const {
  const int lineNumber = lineNumberAt(position);
  const EditLine& line = lines_[lineNumber];
  return {lineLeft(line) + textWidth(line.begin, position), textArea().top + (lineNumber - topLine_) * lineHeight()};
}

// Returns the caret position that is nearest to a point in client pixels.
std::size_t Edit::positionAt(Point point) const {
  const int lineNumber = topLine_ + (point.y - textArea().top) / lineHeight();
  const EditLine& line = lines_[std::clamp(lineNumber, 0, lineCount() - 1)];
  const std::size_t last = lastCaretPosition(line);

  int x = lineLeft(line);
  for (std::size_t position = line.begin; position < last;) {
    const std::size_t next = nextCharacter(text_, position);
    const int width = textWidth(position, next);
    if (point.x < x + (width + 1) / 2) return position;
    x += width;
    position = next;
  }
  return last;
}

// Returns the position straight below the caret, or above it if `lines` is negative. It stops at the first and the last line, but a
// selection that is extended from there reaches the beginning or the end of the text.
std::size_t Edit::positionLinesAway(int lines, Anchor anchor) const {
  const int currentLine = lineNumberAt(selection_.caret);
  const int targetLine = std::clamp(currentLine + lines, 0, lineCount() - 1);
  if (targetLine == currentLine && anchor == Anchor::keep) return lines < 0 ? 0 : text_.size();
  if (targetLine == currentLine) return selection_.caret;

  const Point caret = pointAt(selection_.caret);
  return positionAt({caret.x, caret.y + (targetLine - currentLine) * lineHeight()});
}

// ---- Scrolling and painting

void Edit::scrollToLine(int topLine) {
  const int page = visibleLineCount();
  const int maxTopLine = std::max(0, lineCount() - page);
  topLine = std::clamp(topLine, 0, maxTopLine);
  if (topLine != topLine_) window.invalidateRect();
  topLine_ = topLine;

  // An empty range hides the bar.
  const ScrollInfo bar{.max = maxTopLine > 0 ? lineCount() - 1 : 0, .page = page, .pos = topLine_};
  if (allowedScrollBars_ & WS_VSCROLL) window.setScrollInfo(SB_VERT, bar);
  updateCaret();
}

void Edit::scrollToOffset(int pixels) {
  // The extra pixel is for the caret after the last character.
  const int page = textArea().width();
  const int maxOffset = std::max(0, contentWidth_ + 1 - page);
  pixels = std::clamp(pixels, 0, maxOffset);
  if (pixels != scrollOffset_) window.invalidateRect();
  scrollOffset_ = pixels;

  const ScrollInfo bar{.max = maxOffset > 0 ? contentWidth_ : 0, .page = page, .pos = scrollOffset_};
  if (allowedScrollBars_ & WS_HSCROLL) window.setScrollInfo(SB_HORZ, bar);
  updateCaret();
}

void Edit::scrollToCaret() {
  const int caretLine = lineNumberAt(selection_.caret);
  const int page = visibleLineCount();
  if (caretLine < topLine_) scrollToLine(caretLine);
  if (caretLine >= topLine_ + page) scrollToLine(caretLine - page + 1);

  // Scrolling to the left goes a quarter of the width further, so that the user sees the text before the caret.
  const Rect area = textArea();
  const int x = pointAt(selection_.caret).x;
  int distance = 0;
  if (x >= area.right) {
    distance = x - area.right + 1;
  } else if (x < area.left) {
    distance = x - area.left - area.width() / 4;
  }
  scrollToOffset(scrollOffset_ + distance);
}

// The caret is made anew, because the font may have changed. It would cross out a part of the selected text, so it is shown only if there
// is none. An input method has to know its place all the same.
void Edit::updateCaret() const {
  if (!hasFocus()) return;

  // The caret stays visible when the text fills the line exactly, or when spaces hang over the edge.
  const Point corner = pointAt(selection_.caret);
  const Point shownCorner{std::min(corner.x, textArea().right - 1), corner.y};
  window.createCaret(1, lineHeight());
  setCaretPos(shownCorner);
  selection_.empty() ? window.showCaret() : setCompositionWindow(window, shownCorner, font);
}

void Edit::paint(Dc& dc) const {
  prepareText(dc, colorMessage());
  const Rect area = textArea();
  const Rect client = window.getClientRect();
  dc.intersectClipRect({area.left, client.top, area.right + 1, client.bottom});

  const int linesAboveWindow = std::max(0, (client.top - area.top) / lineHeight());
  int top = area.top + linesAboveWindow * lineHeight();
  for (int lineNumber = topLine_ + linesAboveWindow; lineNumber < lineCount() && top < std::min(area.bottom, client.bottom); lineNumber++) {
    paintLine(dc, lines_[lineNumber], top);
    top += lineHeight();
  }
}

// Paints the text before, inside and after the selection. The selection is highlighted only while the edit has the focus.
void Edit::paintLine(Dc& dc, const EditLine& line, int top) const {
  const std::size_t selectionBegin = hasFocus() ? std::clamp(selection_.begin(), line.begin, line.end) : line.end;
  const std::size_t selectionEnd = hasFocus() ? std::clamp(selection_.end(), line.begin, line.end) : line.end;
  const struct {
    std::size_t begin;
    std::size_t end;
    bool selected;
  } runs[] = {
      {.begin = line.begin, .end = selectionBegin, .selected = false},
      {.begin = selectionBegin, .end = selectionEnd, .selected = true},
      {.begin = selectionEnd, .end = line.end, .selected = false},
  };

  const Color textColor = dc.getTextColor();
  int left = lineLeft(line);
  for (const auto& run : runs) {
    if (run.begin == run.end) continue;
    const std::string_view text = displayedText().substr(run.begin, run.end - run.begin);
    const Size size = font.getTextExtent(text);
    if (run.selected) dc.fillRect({left, top, left + size.cx, top + size.cy}, getSysColor(COLOR_HIGHLIGHT));
    dc.setTextColor(run.selected ? getSysColor(COLOR_HIGHLIGHTTEXT) : textColor);
    dc.textOut({left, top}, text);
    left += size.cx;
  }
  dc.setTextColor(textColor);
}

// ---- Messages that fill the caller's memory

Param Edit::getText(Param bufferSize, Param buffer) const {
  if (bufferSize <= 0) return 0;
  char* const bytes = &object<char>(buffer);
  const std::size_t length = text_.copy(bytes, std::size_t(bufferSize) - 1);
  bytes[length] = '\0';
  return Param(length);
}

// For EM_GETLINE the caller stores the buffer's size in its first two bytes. The copy has no terminating zero.
Param Edit::getLine(Param lineNumber, Param buffer) const {
  if (lineNumber < 0 || lineNumber >= lineCount()) return 0;
  char* const bytes = &object<char>(buffer);
  std::uint16_t bufferSize = 0;
  std::memcpy(&bufferSize, bytes, sizeof bufferSize);

  const EditLine& line = lines_[lineNumber];
  return Param(text_.copy(bytes, std::min<std::size_t>(bufferSize, line.length()), line.begin));
}

// The result has only 16 bits for each position, so EM_GETSEL also stores them in the ints that its parameters may point to.
Param Edit::getSelection(Param beginAddress, Param endAddress) const {
  if (beginAddress) object<int>(beginAddress) = int(selection_.begin());
  if (endAddress) object<int>(endAddress) = int(selection_.end());
  return makeParam(int(selection_.begin()), int(selection_.end()));
}

}  // namespace

void registerEdit() { registerClass({.name = "edit", .style = CS_DBLCLKS, .proc = controlProc<Edit>, .cursor = IDC_IBEAM}); }

}  // namespace platform
