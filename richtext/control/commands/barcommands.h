#pragma once
// Carries out what the user does in a control's bars, and opens the two dialogs for the format of the text. The bars' notifications are
// handled by CommandTable rows.

#include "richtext/control/control.h"

namespace richtext::control {

// These change the selection, or else the format at the caret, if the user accepts the dialog.
void editFont(Control& control);
void editParagraph(Control& control);

}  // namespace richtext::control
