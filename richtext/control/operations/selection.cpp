#include "richtext/control/operations/selection.h"

#include <algorithm>
#include <cstddef>
#include <utility>

#include "richtext/control/panes.h"

namespace richtext::control {
namespace {

struct ScriptSearch {
  std::optional<std::string> pattern{};
  int options = 0;
};

// The user goes on with what a function selects.
void beginSelection(Control& control) {
  control.typingPlace.functionSelectsPlace();
  focusText(control);
}

bool comesBefore(LinePosition a, LinePosition b) { return a.line != b.line ? a.line < b.line : a.column < b.column; }

// A display-only text has no selection. There the match begins at the caret, and is selected only while it is measured.
int lengthOfMatch(Control& control, const std::string& pattern, int options) {
  if (!control.isDisplayOnly) return selectedLength(control);

  const RedrawPause pause(control.engine);
  send(control.engine, msg::pushView);
  send(control.engine, msg::readOnly.set, false);
  send(control.engine, msg::find, (options & ~backward) | fromCaret | newSearch, pattern.c_str());
  const int length = selectedLength(control);
  send(control.engine, msg::readOnly.set, true);
  send(control.engine, msg::popView);
  return length;
}

int searchWith(Control& control, const std::string& pattern, int options) {
  const SearchResult result = send(control.engine, msg::find, options, pattern.c_str());
  if (result != SearchResult::found) return result == SearchResult::notFound ? 0 : failed;

  control.typingPlace.functionSelectsPlace();
  return lengthOfMatch(control, pattern, options);
}

}  // namespace

LinePosition caretOf(const Control& control) {
  const LinePosition* const caret = send(control.engine, msg::caret);
  return caret ? *caret : LinePosition{};
}

std::optional<LinePosition> anchorOf(const Control& control) {
  const LinePosition* const anchor = send(control.engine, msg::anchor);
  return anchor ? std::optional(*anchor) : std::nullopt;
}

std::string selectedText(const Control& control) {
  std::string text;
  send(control.engine, msg::selectedText, &text);
  return text;
}

int selectedLength(const Control& control) { return int(selectedText(control).size()); }

// WM_GETTEXTLENGTH would count the ends of wrapped lines too.
int textLength(const Control& control) { return int(control.engine.getWindowText().size()); }

std::string lineText(const Control& control) {
  std::string text(std::size_t(lineLength(control)) + 1, '\0');
  const int size = send(control.engine, msg::lineText, int(text.size()), text.data());
  text.resize(std::size_t(std::max(size - 1, 0)));
  return text;
}

int lineLength(const Control& control) { return std::max(send(control.engine, msg::lineLength, caretOf(control).line), 0); }

LinePosition caretFromOne(const Control& control) {
  const LinePosition caret = caretOf(control);
  return {caret.column + 1, caret.line + 1};
}

SelectionEnds selectionEnds(const Control& control) {
  const std::optional<LinePosition> anchor = anchorOf(control);
  if (!anchor) return {.from = caretFromOne(control)};

  // The later end lies behind its character, so its column needs no correction.
  const LinePosition caret = caretOf(control);
  SelectionEnds ends{{anchor->column, anchor->line + 1}, {caret.column, caret.line + 1}};
  (comesBefore(caret, *anchor) ? ends.to : ends.from).column++;
  return ends;
}

int selectRange(Control& control, int columns, int lines) {
  beginSelection(control);
  send(control.engine, msg::select, columns, lines);
  return selectedLength(control);
}

int selectAll(Control& control) {
  beginSelection(control);
  return send(control.engine, msg::selectAll) ? textLength(control) : failed;
}

int selectLine(Control& control) {
  send(control.engine, msg::goTo, 0, caretOf(control).line);
  const int length = lineLength(control);
  selectRange(control, length, 0);
  return length;
}

int selectWord(Control& control) {
  beginSelection(control);
  return send(control.engine, msg::selectWord) ? selectedLength(control) : failed;
}

int selectText(Control& control, LinePosition from, LinePosition to) {
  if (from.line < 1 || from.column < 1 || to.line < 0 || to.column < 0 || (to.line == 0) != (to.column == 0)) return failed;

  const int lineCount = send(control.engine, msg::lineCount);
  from.line = std::min(from.line, lineCount);
  to.line = std::min(to.line, lineCount);
  const bool onlyMoves = to.column == 0;
  if (!onlyMoves) {
    if (comesBefore(to, from)) std::swap(from, to);

    // A selection ends with the text of its lines, however far beyond that its ends lie.
    const auto lengthOf = [&](int line) { return std::max(send(control.engine, msg::lineLength, line - 1), 0); };
    from.column = std::min(from.column, lengthOf(from.line) + 1);
    to.column = std::min(to.column, lengthOf(to.line));
  }

  control.typingPlace.functionSelectsPlace();
  if (!send(control.engine, msg::goTo, from.column - 1, from.line - 1)) return failed;
  if (onlyMoves) return succeeded;
  return selectRange(control, to.line == from.line ? to.column - from.column + 1 : to.column, to.line - from.line);
}

int findText(Control& control, const std::string& pattern, int options) {
  control.state<ScriptSearch>() = {pattern, options};
  return searchWith(control, pattern, options | newSearch);
}

int findNext(Control& control) {
  const ScriptSearch search = control.state<ScriptSearch>();
  return search.pattern ? searchWith(control, *search.pattern, search.options) : failed;
}

}  // namespace richtext::control
