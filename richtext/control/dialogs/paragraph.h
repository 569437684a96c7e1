#pragma once
// The paragraph dialog, which edits the indents, alignment, line spacing and tab stops of the selected paragraphs of an engine window, and
// the distance of the document's default stops. Nothing reaches the engine before OK.

#include "richtext/control/dialogs/kit.h"

namespace richtext::control {

// Returns false after Cancel.
bool paragraphDialogBox(Window owner, Window engine);

// Returns whether lines with these indents lie on the paper and have room for text there. The first two count from the left margin, and
// `right` from the right one.
bool indentsFitOnPaper(Window engine, int left, int first, int right);

// The parameter of the dialog is the address of the engine's Window.
Param paragraphDialogProc(platform::Dialog dialog, unsigned message, Param wParam, Param lParam);

}  // namespace richtext::control
