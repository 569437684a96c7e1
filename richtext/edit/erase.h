#pragma once
// The commands that take text out of a document. None of them touches the clipboard.

#include "richtext/edit/editor.h"

namespace richtext {

// Returns whether a line is locked and the options do not override that.
bool isLocked(const Editor& editor, const LineView& line);

// Returns whether the user cannot change a line, because it is locked or hidden. Nobody sees what happens to a hidden line, and joining it
// with another one would hide that, too.
bool refusesEdits(const Editor& editor, const LineView& line);

// Returns whether the caret is in the fixed text of a heading, which cannot be edited outside its fill-in stretch.
bool isInFixedHeading(const Editor& editor);

// Returns whether deleteSelection would remove all of the selection.
bool canDeleteSelection(const Editor& editor);

// Deletes the selection, or the part of it before the first locked or hidden line, in which case the result is `refused`. Hidden lines go
// only with the whole text. The selection is dropped.
Outcome deleteSelection(Editor& editor, UndoKind kind = UndoKind::erased);

// The Delete and Backspace keys without a selection. They remove a character or a picture, or join two lines; input fields stay.
Outcome deleteForward(Editor& editor);
Outcome deleteBackward(Editor& editor);

// These return the picture that the two functions above would remove, or null.
const Picture* pictureAfterCaret(const Editor& editor);
const Picture* pictureBeforeCaret(const Editor& editor);

}  // namespace richtext
