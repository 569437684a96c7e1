#pragma once
// The commands that move the caret by characters, words, lines and longer distances. They pass over hidden lines.
//
// A selection that grows by lines stops at headings and numbered items, and does not leave a fill-in stretch downwards. The caret does
// not pass the two marks of such a stretch character by character either.

#include <optional>

#include "richtext/edit/editor.h"

namespace richtext {

// Whether a move drops the selection, as a plain key does, or extends it, as the key does with Shift.
enum class MoveMode { move, extend };

enum class Direction { up, down };

// Returns the nearest line above or below that is not hidden.
std::optional<LineView> visibleNeighbor(const Text& text, const LineView& line, Direction direction);

// Puts the caret at a place within the text. A selection that becomes empty is dropped.
void moveTo(Editor& editor, Position position, MoveMode mode);

// A picture or a visible field is a stop of its own, at which the caret holds it. At the end of any line but the last, moveRight goes on
// into the empty space, as far as the right indent while wrapping is on.
void moveLeft(Editor& editor, MoveMode mode);
void moveRight(Editor& editor, MoveMode mode);

// To the left the caret stops at the start of a word, and to the right at its end or at the first word of the next line.
void moveWordLeft(Editor& editor, MoveMode mode);
void moveWordRight(Editor& editor, MoveMode mode);

// Within a fill-in stretch, the start is that of the stretch.
void moveToLineStart(Editor& editor, MoveMode mode);
void moveToLineEnd(Editor& editor, MoveMode mode);

// These are refused if the selection would run into a numbered item, or upwards into a heading.
Outcome moveToTextStart(Editor& editor, MoveMode mode);
Outcome moveToTextEnd(Editor& editor, MoveMode mode);

// Moves to the neighbouring line, as near to `x` as its text allows; `x` is in screen pixels. Returns false if the caret stays on its line.
bool moveByLine(Editor& editor, Direction direction, int x, MoveMode mode);

// Moves towards the line with the given number, as far as repeated calls of moveByLine would.
void moveTowardsLine(Editor& editor, int number, int x, MoveMode mode);

// If the caret's line is hidden, this takes the caret to the same x on the next line that is shown.
void moveCaretOffHiddenLine(Editor& editor);

}  // namespace richtext
