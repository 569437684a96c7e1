#pragma once
// Cut, copy and paste. A selection goes to the clipboard as text and a native block, and a picture that the caret holds as a bitmap or a
// metafile.

#include "richtext/window/engine.h"

namespace richtext {

// These notify the parent if there is neither a selection nor a picture. A cut that could not remove everything is refused.
void copyToClipboard(Engine& engine);
void cutToClipboard(Engine& engine);

// Replaces the selection with the native block on the clipboard, or else its text, or else its picture. It beeps if there is none, and does
// nothing in a read-only document. If the caret holds a field, the text replaces the field's value as a typed one would.
void pasteFromClipboard(Engine& engine);

// If the caret holds a field whose value is shown, opens that for changes and empties it. Returns false if it holds none.
bool clearSelectedValue(Engine& engine);

void copyPicture(Engine& engine, const Picture& picture);

}  // namespace richtext
