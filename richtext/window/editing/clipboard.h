#pragma once
// Cut, copy and paste. A selection goes to the clipboard as text and a native block, and a picture that the caret holds as a bitmap or a
// metafile.

#include "richtext/window/engine.h"

namespace richtext {

// These notify the parent if there is neither a selection nor a picture. A cut that could not remove everything is refused.
void copyToClipboard(Engine& engine);
void cutToClipboard(Engine& engine);

// Cuts the selection that a field or a picture is about to replace, if a character that is typed over it would do so.
void cutReplacedSelection(Engine& engine);

// Replaces the selection with the native block on the clipboard, or else its text, or else its picture. It beeps if there is none, and does
// nothing in a read-only document.
void pasteFromClipboard(Engine& engine);

void copyPicture(Engine& engine, const Picture& picture);

}  // namespace richtext
