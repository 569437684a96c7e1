#include "richtext/edit/moves.h"

#include <algorithm>
#include <optional>

#include "mbcs/mbcs.h"
#include "richtext/edit/words.h"
#include "richtext/layout/pieces.h"
#include "richtext/model/tabs.h"

namespace richtext {
namespace {

bool isFillInMarkAt(const LineView& line, int column) {
  const char byte = line.text()[column];
  return (byte == fillInStartByte || byte == fillInEndByte) && line.runAt(column).type == tabRun;
}

// The caret does not stand before a field without value and width at the start of a line.
int firstColumnOf(const LineView& line) {
  const Field* const field = line.runAt(0).field();
  return field && !(field->flags & showsValue) && field->width == 0 ? 1 : 0;
}

// A selection never reaches into the space beyond the text.
int startingColumn(const Editor& editor, MoveMode mode) {
  return editor.caretPlace().column - (mode == MoveMode::extend ? editor.selection().beyond : 0);
}

bool isHoldable(const Run& run, const Options& options) {
  return run.field() ? isFieldShown(options, *run.field()) : run.object != nullptr;
}

bool hasSpaceAt(const Editor& editor, const LineView& line, int column) {
  if (column > maxLineLength) return false;
  if (!editor.options.wraps) return true;

  const PageSetup& page = editor.document.tables.page;
  const int rightIndent = page.printer.toScreenX(indentsOf(line.paragraph->format, page).right.device);
  return xOfColumn(editor.document, editor.options, line, column) < rightIndent;
}

bool stopsSelection(const LineView& line) { return line.line->marks.kind != plainLine && line.line->marks.kind != bodyLine; }

// Returns the line to which a vertical move leads, or nullopt if there is none or the selection must not grow any further.
std::optional<LineView> reachableNeighbor(const Editor& editor, const LineView& line, Direction direction, MoveMode mode) {
  const std::optional<LineView> neighbor = visibleNeighbor(editor.text(), line, direction);
  if (!neighbor || mode == MoveMode::move) return neighbor;

  const bool stops = direction == Direction::up ? stopsSelection(line) : stopsSelection(*neighbor) || editor.runTypeAtCaret() == fillInRun;
  return stops ? std::nullopt : neighbor;
}

// Returns whether all lines from `line` on let a selection pass, as far as the end of the text or a line of the kind `lastKind`. The
// first and the last line of the text always do.
bool letSelectionPass(const Text& text, std::optional<LineView> line, Direction direction, int lastKind) {
  for (; line && line->number > 0 && !(line->isLast && direction == Direction::down) && line->line->marks.kind != lastKind;
       line = direction == Direction::up ? text.previous(*line) : text.next(*line)) {
    if (stopsSelection(*line)) return false;
  }
  return true;
}

}  // namespace

std::optional<LineView> visibleNeighbor(const Text& text, const LineView& line, Direction direction) {
  std::optional<LineView> neighbor = line;
  do {
    neighbor = direction == Direction::up ? text.previous(*neighbor) : text.next(*neighbor);
  } while (neighbor && neighbor->isHidden());
  return neighbor;
}

void moveTo(Editor& editor, Position position, MoveMode mode) {
  const Selection& selection = editor.selection();
  mode == MoveMode::extend ? editor.select(selection.anchor.value_or(selection.caret), position) : editor.moveCaret(position);
}

void moveLeft(Editor& editor, MoveMode mode) {
  const LineView line = editor.caretLine();
  const int column = startingColumn(editor, mode);
  if (column > line.columns()) return editor.moveCaret(LinePosition{column - 1, line.number});

  if (column <= firstColumnOf(line)) {
    const std::optional<LineView> upper = visibleNeighbor(editor.text(), line, Direction::up);
    return moveTo(editor, upper ? upper->at(upper->columns()) : line.at(column), mode);
  }
  if (isFillInMarkAt(line, column - 1) && !editor.heldObject()) return moveTo(editor, line.at(column), mode);

  const Position target = line.at(int(mbcs::charStart(line.text(), column - 1)));
  if (mode == MoveMode::extend || editor.heldObject()) return moveTo(editor, target, mode);
  editor.moveCaret(target, {.takesObject = true});
}

void moveRight(Editor& editor, MoveMode mode) {
  const LineView line = editor.caretLine();
  const int column = startingColumn(editor, mode);
  if (column < line.columns()) {
    const bool takesObject = mode == MoveMode::move && !editor.heldObject() && isHoldable(line.runAt(column), editor.options);
    if (takesObject) return editor.moveCaret(line.at(column), {.takesObject = true});

    const int step = isFillInMarkAt(line, column) ? 0 : int(mbcs::charSize(line.text(), column));
    return moveTo(editor, line.at(column + step), mode);
  }

  if (mode == MoveMode::move && hasSpaceAt(editor, line, column + 1)) return editor.moveCaret(LinePosition{column + 1, line.number});

  const std::optional<LineView> lower = visibleNeighbor(editor.text(), line, Direction::down);
  moveTo(editor, lower ? lower->start : line.at(column), mode);
}

void moveWordLeft(Editor& editor, MoveMode mode) {
  LineView line = editor.caretLine();
  int column = editor.caretPlace().column;
  std::optional<int> start = previousWordStart(line.text(), column);
  while (!start) {
    const std::optional<LineView> upper = visibleNeighbor(editor.text(), line, Direction::up);
    if (!upper) break;

    line = *upper;
    column = line.columns();
    start = previousWordStart(line.text(), column);
  }
  moveTo(editor, line.at(start.value_or(column)), mode);
}

void moveWordRight(Editor& editor, MoveMode mode) {
  LineView line = editor.caretLine();
  const int column = editor.caretPlace().column;
  if (column < line.columns()) return moveTo(editor, line.at(nextWordEnd(line.text(), column).value_or(line.columns())), mode);

  while (const std::optional<LineView> lower = visibleNeighbor(editor.text(), line, Direction::down)) {
    line = *lower;
    if (const std::optional<int> start = firstWordStart(line.text())) return moveTo(editor, line.at(*start), mode);
  }
  moveTo(editor, line.at(line.columns()), mode);
}

void moveToLineStart(Editor& editor, MoveMode mode) {
  const LineView line = editor.caretLine();
  const bool inFillIn = editor.runTypeAtCaret() == fillInRun;
  moveTo(editor, line.at(inFillIn ? int(line.text().find(fillInStartByte)) + 1 : firstColumnOf(line)), mode);
}

void moveToLineEnd(Editor& editor, MoveMode mode) {
  const LineView line = editor.caretLine();
  moveTo(editor, line.at(line.columns()), mode);
}

Outcome moveToTextStart(Editor& editor, MoveMode mode) {
  const Text& text = editor.text();
  if (mode == MoveMode::extend && !letSelectionPass(text, editor.caretLine(), Direction::up, groupEndLine)) return Outcome::refused;

  const LineView first = text.lineAtY(0);
  moveTo(editor, first.at(firstColumnOf(first)), mode);
  return Outcome::done;
}

Outcome moveToTextEnd(Editor& editor, MoveMode mode) {
  const Text& text = editor.text();
  const std::optional<LineView> lower = text.next(editor.caretLine());
  if (mode == MoveMode::extend && lower) {
    if (editor.runTypeAtCaret() == fillInRun || !letSelectionPass(text, lower, Direction::down, headingLine)) return Outcome::refused;
  }
  moveTo(editor, text.end(), mode);
  return Outcome::done;
}

bool moveByLine(Editor& editor, Direction direction, int x, MoveMode mode) {
  const std::optional<LineView> line = reachableNeighbor(editor, editor.caretLine(), direction, mode);
  if (!line) {
    // A selection that may not leave its fill-in stretch goes to the start of the stretch instead.
    if (editor.runTypeAtCaret() == fillInRun && visibleNeighbor(editor.text(), editor.caretLine(), direction))
      moveToLineStart(editor, mode);
    return false;
  }

  const int nearestEdge = direction == Direction::up ? line->line->height() - 1 : 0;
  const Position target = line->at(columnAtPoint(editor.document, editor.options, *line, {x, nearestEdge}));
  if (mode == MoveMode::move && !editor.hasSelection()) {
    editor.moveCaret(target, {.takesObject = true});
  } else {
    moveTo(editor, target, mode);
  }
  return true;
}

void moveTowardsLine(Editor& editor, int number, int x, MoveMode mode) {
  LineView line = editor.caretLine();
  const Direction direction = number < line.number ? Direction::up : Direction::down;
  while (direction == Direction::up ? line.number > number : line.number < number) {
    const std::optional<LineView> neighbor = reachableNeighbor(editor, line, direction, mode);
    if (!neighbor) break;
    line = *neighbor;
  }
  moveTo(editor, line.at(std::max(columnAtX(editor.document, editor.options, line, x), firstColumnOf(line))), mode);
}

void moveCaretOffHiddenLine(Editor& editor) {
  const LineView hidden = editor.caretLine();
  if (!hidden.isHidden()) return;

  const int x = xOfColumn(editor.document, editor.options, hidden, editor.caretPlace().column);
  const LineView shown = editor.text().lineAtY(editor.text().before(hidden.number).height);
  editor.moveCaret(shown.at(columnAtX(editor.document, editor.options, shown, x)));
}

}  // namespace richtext
