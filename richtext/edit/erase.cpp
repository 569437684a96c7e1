#include "richtext/edit/erase.h"

#include <optional>
#include <string>
#include <utility>

#include "richtext/edit/fillin.h"
#include "richtext/edit/hiddenlines.h"

namespace richtext {
namespace {

const Run& runAtColumn(const LineView& line, int column) { return line.paragraph->runAt(line.start.offset + column); }

bool isAtFillInMark(const LineView& line, int column, char mark) {
  return runAtColumn(line, column).type == tabRun && line.text()[column] == mark;
}

// A place beside the character, or at the line end, that a key would remove.
struct KeyPlace {
  LineView line;
  int column = 0;
};

// Returns whether nothing stands between the text of this line and that of the next, which wrapping has separated. In overwrite mode the
// keys stay within a line, however it ends.
bool runsIntoNextLine(const Editor& editor, const LineView& line) {
  return line.line->isWrapped() && editor.options.wrapsLines() && !editor.options.overwrites;
}

KeyPlace placeForDelete(const Editor& editor) {
  const LineView line = editor.caretLine();
  const int column = editor.caretPlace().column;
  if (column >= line.columns() && runsIntoNextLine(editor, line)) return {*editor.text().next(line), 0};
  return {line, column};
}

KeyPlace placeForBackspace(const Editor& editor) {
  const LineView line = editor.caretLine();
  const int column = editor.caretPlace().column;
  const std::optional<LineView> upper = column == 0 ? editor.text().previous(line) : std::nullopt;
  if (upper && runsIntoNextLine(editor, *upper)) return {*upper, upper->columns()};
  return {line, column};
}

// Returns the first locked line that deleting the range would change.
std::optional<LineView> firstLockedLine(const Editor& editor, Range range) {
  const LinePosition from = editor.text().locate(range.from);
  const LinePosition to = editor.text().locate(range.to);
  const int lastChanged = from.column == 0 && to.column == 0 ? to.line - 1 : to.line;
  for (std::optional<LineView> line = editor.text().line(from.line); line && line->number <= lastChanged;
       line = editor.text().next(*line)) {
    if (isLocked(editor, *line)) return line;
  }
  return std::nullopt;
}

// Returns the start of a line, or if that continues a wrapped one, of the first line that was wrapped.
Position startOfUnwrappedLine(const Text& text, LineView line) {
  for (std::optional<LineView> upper = text.previous(line); upper && upper->line->isWrapped(); upper = text.previous(line)) line = *upper;
  return line.start;
}

bool refusesSelectionOutright(const Editor& editor) {
  const Range range = editor.selection().range();
  const bool isOnOneLine = editor.text().locate(range.from).line == editor.text().locate(range.to).line;
  return isLocked(editor, editor.caretLine()) || (isOnOneLine && isInFixedHeading(editor));
}

// Removes the character or object between two columns of a line. In overwrite mode it leaves blanks, except at the end of the line.
Outcome removeCharacter(Editor& editor, const LineView& line, int first, int end, UndoKind kind) {
  const Range range{line.at(first), line.at(end)};
  const Run& run = runAtColumn(line, first);
  if (!editor.options.overwrites || end == line.columns()) {
    editor.change(range, {}, run.picture() ? UndoKind::picture : kind);
    return Outcome::done;
  }

  const Range blanks = editor.change(range, textFragment(std::string(end - first, ' '), run.format), UndoKind::none);
  editor.moveCaret(blanks.from);
  return Outcome::done;
}

bool cannotBeDeleted(const Run& run) { return run.field() || run.type == embeddedRun; }

// Removes the end of `upper`, and puts `blanks` in its place. If wrapping has been turned off since the line was wrapped, there is no
// character to remove, and no step to undo.
Outcome joinWithNextLine(Editor& editor, const LineView& upper, int blanks) {
  const Range lineEnd{upper.at(upper.columns()), editor.text().next(upper)->start};
  if (!upper.line->isWrapped()) {
    editor.change(lineEnd, textFragment(std::string(blanks, ' '), editor.selection().typing), UndoKind::joined);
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

bool isAtHiddenText(const Editor& editor) {
  const Range selected = editor.selection().range();
  return selected.hasBytes() ? !betweenShownPlaces(editor.text(), selected).hasBytes() : editor.caretLine().isHidden();
}

bool isInFixedHeading(const Editor& editor) {
  const int kind = editor.caretLine().line->marks.kind;
  return (kind == headingLine || kind == altHeadingLine) && editor.runTypeAtCaret() != fillInRun;
}

bool canDeleteSelection(const Editor& editor) {
  return !refusesSelectionOutright(editor) && !firstLockedLine(editor, editor.selection().range());
}

Outcome deleteSelection(Editor& editor, UndoKind kind) {
  const Text& text = editor.text();
  const Range range = betweenShownPlaces(text, editor.selection().range());
  const std::optional<LineView> locked = firstLockedLine(editor, range);
  const LineView first = text.lineOf(range.from);
  const bool isRefused = refusesSelectionOutright(editor) || (locked && locked->number == first.number) || isAtHiddenText(editor);
  if (isRefused || !range.hasBytes()) {
    editor.dropSelection();
    return isRefused ? Outcome::refused : Outcome::nothing;
  }

  const Run firstRun = first.paragraph->runAt(range.from.offset);
  Range replaced{range.from, locked ? locked->start : range.to};
  Fragment remaining;
  for (const Range& hidden : hiddenLinesIn(text, replaced)) append(remaining, text.copy(hidden));

  // Hidden lines stay. They go above what remains of the first line, which would be hidden if it ran into them.
  const Position lineStart = startOfUnwrappedLine(text, first);
  if (!remaining.empty()) {
    append(remaining, text.copy({lineStart, range.from}));
    replaced.from = lineStart;
  }

  // What remains of the first line must not run into a locked one either.
  const bool needsEnd = locked && range.from.offset > lineStart.offset;
  if (needsEnd) append(remaining, paragraphEndFragment(editor.selection().typing, first.paragraph->format, first.line->marks));
  const Range inserted = editor.change(replaced, std::move(remaining), kind);
  if (needsEnd) {
    const LineView kept = *text.previous(text.lineOf(inserted.to));
    editor.moveCaret(kept.at(kept.columns()));
  }

  // What is typed or inserted in the place of the text takes over its format.
  if (!locked && !firstRun.endsLine()) editor.takeOverTyping(firstRun.format);
  return locked ? Outcome::refused : Outcome::done;
}

Outcome deleteForward(Editor& editor) {
  const auto [line, column] = placeForDelete(editor);
  if (refusesEdits(editor, editor.caretLine()) || refusesEdits(editor, line)) return Outcome::refused;

  const std::optional<LineView> lower = editor.text().next(line);
  const bool canJoin = lower && !editor.options.overwrites;
  if (column >= line.columns()) {
    if (!canJoin) return Outcome::nothing;
    return refusesEdits(editor, *lower) ? Outcome::refused
                                        : joinWithNextLine(editor, line, lower->length > 0 ? column - line.columns() : 0);
  }

  if (cannotBeDeleted(runAtColumn(line, column)) || isAtFillInMark(line, column, fillInStartByte)) return Outcome::nothing;
  if (isAtFillInMark(line, column, fillInEndByte)) {
    if (!canJoin) return Outcome::nothing;
    return refusesEdits(editor, *lower) ? Outcome::refused : joinFillInStretches(editor, line.number, CaretAfterJoin::beforeMovedText);
  }
  return removeCharacter(editor, line, column, nextColumn(editor.document.tables, line, column), UndoKind::deleted);
}

Outcome deleteBackward(Editor& editor) {
  const auto [line, column] = placeForBackspace(editor);
  if (refusesEdits(editor, editor.caretLine()) || refusesEdits(editor, line)) return Outcome::refused;
  if (column == 0) return backspaceAtLineStart(editor, line);

  if (column > line.columns()) {
    editor.moveCaret(LinePosition{column - 1, line.number});
    editor.modified = true;
    return Outcome::done;
  }

  const Run& run = runAtColumn(line, column - 1);
  if ((run.object && !run.picture()) || isAtFillInMark(line, column - 1, fillInEndByte)) return Outcome::nothing;
  if (isAtFillInMark(line, column - 1, fillInStartByte)) {
    const std::optional<LineView> upper = editor.text().previous(line);
    if (!upper) return Outcome::nothing;
    return refusesEdits(editor, *upper) ? Outcome::refused : joinFillInStretches(editor, upper->number, CaretAfterJoin::afterMovedText);
  }
  return removeCharacter(editor, line, previousColumn(editor.document.tables, line, column), column, UndoKind::backspaced);
}

const Picture* pictureAfterCaret(const Editor& editor) {
  const auto [line, column] = placeForDelete(editor);
  return column < line.columns() ? runAtColumn(line, column).picture() : nullptr;
}

const Picture* pictureBeforeCaret(const Editor& editor) {
  const auto [line, column] = placeForBackspace(editor);
  return column > 0 && column <= line.columns() ? runAtColumn(line, column - 1).picture() : nullptr;
}

}  // namespace richtext
