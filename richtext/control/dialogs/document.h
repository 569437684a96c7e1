#pragma once
// Two dialogs about the document of an engine window as a whole. They change it at OK, and return false after Cancel. The control has no
// command that opens them.

#include "richtext/control/dialogs/kit.h"

namespace richtext::control {

// Edits the size of the page, its margins and the distance of the default tab stops.
bool documentFormatDialogBox(Window owner, Window engine);

// Edits the title, the author and the like, and shows when the document was written, saved and printed.
bool documentInfoDialogBox(Window owner, Window engine);

}  // namespace richtext::control
