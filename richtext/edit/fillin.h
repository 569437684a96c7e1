#pragma once
// A fill-in stretch is the part of a form's line that the user fills in. It stands between the bytes fillInStartByte and fillInEndByte, and
// may go on in the stretch of the next line.

#include <string>

#include "richtext/edit/editor.h"

namespace richtext {

enum class CaretAfterJoin { beforeMovedText, afterMovedText };

// Moves the text of the stretch below the line `upperLine` to the end of that line's stretch. The lower line is removed if nothing but its
// two marks would be left. The result is `nothing` if one of the lines has no stretch. This cannot be undone.
Outcome joinFillInStretches(Editor& editor, int upperLine, CaretAfterJoin caret);

// Returns the part of a line between two columns, without what stands before and behind its stretch.
Range narrowedToStretch(const LineView& line, int first, int end);

// Returns the plain text of the selection. If the caret is in a stretch, what stands before and behind the stretch of each line is left
// out.
std::string selectedPlainText(const Editor& editor);

// The same in UTF-8, without the hidden lines and invisible fields of the selection.
std::string selectedShownText(const Editor& editor);

}  // namespace richtext
