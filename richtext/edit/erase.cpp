#include "richtext/edit/erase.h"

#include <optional>
#include <string>

#include "mbcs/mbcs.h"
#include "richtext/edit/fillin.h"
#include "richtext/edit/moves.h"

namespace richtext {
namespace {

bool isAtFillInMark(const LineView& line, int column, char mark) {
  return line.runAt(column).type == tabRun && line.text()[column] == mark;
}

// Returns the first locked or hidden line that deleting the range would change. Whoever selects the whole text means its hidden lines, too.
std::optional<LineView> firstRefusingLine(const Editor& editor, Range range) {
  const LinePosition from = editor.text().locate(range.from);
  const LinePosition to = editor.text().locate(range.to);
  const int lastChanged = from.column == 0 && to.column == 0 ? to.line - 1 : to.line;
  const bool isWhole = range == editor.text().all();
  for (std::optional<LineView> line = editor.text().line(from.line); line && line->number <= lastChanged;
       line = editor.text().next(*line)) {
    if (isWhole ? isLocked(editor, *line) : refusesEdits(editor, *line)) return line;
  }
  return std::nullopt;
}

bool refusesSelectionOutright(const Editor& editor) {
  const Range range = editor.selection().range();
  const bool isOnOneLine = editor.text().locate(range.from).line == editor.text().locate(range.to).line;
  return isLocked(editor, editor.caretLine()) || (isOnOneLine && isInFixedHeading(editor));
}

// Removes the character or object between two columns of a line. In overwrite mode it leaves blanks, except at the end of the line.
Outcome removeCharacter(Editor& editor, const LineView& line, int first, int end, UndoKind kind) {
  const Range range{line.at(first), line.at(end)};
  const Run& run = line.runAt(first);
  if (!editor.options.overwrites || end == line.columns()) {
    editor.change(range, {}, run.picture() ? UndoKind::picture : kind);
    return Outcome::done;
  }

  const Range blanks = editor.change(range, textFragment(std::string(end - first, ' '), run.format), UndoKind::none);
  editor.moveCaret(blanks.from);
  return Outcome::done;
}

bool cannotBeDeleted(const Run& run) { return run.field() || run.type == embeddedRun; }

// Removes the end of `upper`, and puts `blanks` in its place. A wrap is no character, and cannot be removed while lines are being wrapped.
Outcome joinWithNextLine(Editor& editor, const LineView& upper, int blanks) {
  const Range lineEnd{upper.at(upper.columns()), editor.text().next(upper)->start};
  if (!upper.line->isWrapped()) {
    editor.change(lineEnd, textFragment(std::string(blanks, ' '), editor.selection().typing), UndoKind::joined);
  } else if (editor.options.wraps) {
    editor.moveCaret(lineEnd.from);
    editor.modified = true;
  } else {
    editor.change(lineEnd, {}, UndoKind::none);
  }
  return Outcome::done;
}

Outcome backspaceAtLineStart(Editor& editor, const LineView& line) {
  const std::optional<LineView> upper = editor.text().previous(line);
  if (!upper) return Outcome::nothing;
  if (refusesEdits(editor, *upper)) return Outcome::refused;

  if (editor.options.overwrites) {
    editor.moveCaret(upper->at(upper->columns()));
    editor.modified = true;
    return Outcome::done;
  }

  // Unlike Delete, Backspace keeps a page break and the tab stops of the upper line.
  const bool keepsPageBreak = upper->line->marks.pageBreak && !upper->line->isWrapped();
  const std::shared_ptr<const TabList> tabs = line.paragraph->format.tabs ? line.paragraph->format.tabs : upper->paragraph->format.tabs;
  const bool takesTabs = tabs != line.paragraph->format.tabs;
  joinWithNextLine(editor, *upper, 0);
  if (takesTabs) editor.amendCaretParagraph([&](ParagraphFormat& format) { format.tabs = tabs; });
  if (keepsPageBreak) editor.amendCaretLine([](Marks& marks) { marks.pageBreak = true; });
  return Outcome::done;
}

}  // namespace

bool isLocked(const Editor& editor, const LineView& line) { return line.line->marks.locked && !editor.options.editsLockedLines; }

bool refusesEdits(const Editor& editor, const LineView& line) { return isLocked(editor, line) || line.isHidden(); }

bool isInFixedHeading(const Editor& editor) {
  const int kind = editor.caretLine().line->marks.kind;
  return (kind == headingLine || kind == altHeadingLine) && editor.runTypeAtCaret() != fillInRun;
}

bool canDeleteSelection(const Editor& editor) {
  return !refusesSelectionOutright(editor) && !firstRefusingLine(editor, editor.selection().range());
}

Outcome deleteSelection(Editor& editor, UndoKind kind) {
  const Range range = editor.selection().range();
  const std::optional<LineView> locked = firstRefusingLine(editor, range);
  const LineView first = editor.text().lineOf(range.from);
  const bool isRefused = refusesSelectionOutright(editor) || (locked && locked->number == first.number);
  if (isRefused || !range.hasBytes()) {
    editor.dropSelection();
    return isRefused ? Outcome::refused : Outcome::nothing;
  }
  if (!locked) {
    // What is typed or inserted in the place of the text takes over its format.
    const Run firstRun = first.paragraph->runAt(range.from.offset);
    editor.change(range, {}, kind);
    if (!firstRun.endsLine()) editor.setTyping(firstRun.format);
    return Outcome::done;
  }

  // What remains of the first line must not run into the locked one.
  const bool keepsText = range.from.offset > first.start.offset;
  const Fragment end = keepsText ? paragraphEndFragment(editor.selection().typing, first.paragraph->format, first.line->marks) : Fragment();
  editor.moveCaret(editor.change({range.from, locked->start}, end, kind).from);
  moveCaretOffHiddenLine(editor);
  return Outcome::refused;
}

Outcome deleteForward(Editor& editor) {
  const LineView line = editor.caretLine();
  const int column = editor.caretPlace().column;
  if (refusesEdits(editor, line)) return Outcome::refused;

  const std::optional<LineView> lower = editor.text().next(line);
  const bool canJoin = lower && !editor.options.overwrites;
  if (column >= line.columns()) {
    if (!canJoin) return Outcome::nothing;
    if (refusesEdits(editor, *lower)) return Outcome::refused;
    if (lower->length > 0) return joinWithNextLine(editor, line, column - line.columns());

    // Before an empty line the gap needs no blanks, and the caret stays where it is.
    const LinePosition caret = editor.caretPlace();
    joinWithNextLine(editor, line, 0);
    editor.moveCaret(caret);
    return Outcome::done;
  }

  if (cannotBeDeleted(line.runAt(column)) || isAtFillInMark(line, column, fillInStartByte)) return Outcome::nothing;
  if (isAtFillInMark(line, column, fillInEndByte)) {
    if (!canJoin) return Outcome::nothing;
    return refusesEdits(editor, *lower) ? Outcome::refused : joinFillInStretches(editor, line.number, CaretAfterJoin::beforeMovedText);
  }
  return removeCharacter(editor, line, column, column + int(mbcs::charSize(line.text(), column)), UndoKind::deleted);
}

Outcome deleteBackward(Editor& editor) {
  const LineView line = editor.caretLine();
  const int column = editor.caretPlace().column;
  if (refusesEdits(editor, line)) return Outcome::refused;
  if (column == 0) return backspaceAtLineStart(editor, line);

  if (column > line.columns()) {
    editor.moveCaret(LinePosition{column - 1, line.number});
    editor.modified = true;
    return Outcome::done;
  }

  const Run& run = line.runAt(column - 1);
  if ((run.object && !run.picture()) || isAtFillInMark(line, column - 1, fillInEndByte)) return Outcome::nothing;
  if (isAtFillInMark(line, column - 1, fillInStartByte)) {
    const std::optional<LineView> upper = editor.text().previous(line);
    if (!upper) return Outcome::nothing;
    return refusesEdits(editor, *upper) ? Outcome::refused : joinFillInStretches(editor, upper->number, CaretAfterJoin::afterMovedText);
  }
  return removeCharacter(editor, line, int(mbcs::charStart(line.text(), column - 1)), column, UndoKind::backspaced);
}

const Picture* pictureAfterCaret(const Editor& editor) {
  const LineView line = editor.caretLine();
  const int column = editor.caretPlace().column;
  return column < line.columns() ? line.runAt(column).picture() : nullptr;
}

const Picture* pictureBeforeCaret(const Editor& editor) {
  const LineView line = editor.caretLine();
  const int column = editor.caretPlace().column;
  return column > 0 && column <= line.columns() ? line.runAt(column - 1).picture() : nullptr;
}

}  // namespace richtext
