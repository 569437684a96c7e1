#pragma once
// The editing commands as the keyboard and the messages perform them. They add to the commands of richtext/edit what needs a window: the
// beep for a refusal, the clipboard, and the two messages in which a double-byte character arrives. None of them looks at
// Options::readOnly.

#include "richtext/window/engine.h"

namespace richtext {

// Types a byte. A lead byte waits for the next one. The character replaces the selection if Options::typingReplaces is on.
void typeByte(Engine& engine, char byte);

// The Enter key; see breakLine.
void typeLineEnd(Engine& engine, End how);

// The Delete and Backspace keys. A selection or a picture goes to the clipboard, unless either Shift is down or
// Options::deleteKeepsClipboard is on. A selection with a locked or hidden line is deleted up to that line, and the clipboard stays as it
// is.
void pressDelete(Engine& engine);
void pressBackspace(Engine& engine);

}  // namespace richtext
