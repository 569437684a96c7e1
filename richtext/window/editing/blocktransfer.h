#pragma once
// Moves formatted text between a window, a pair of blocks (richtext/formats/blocks/) and the clipboard. The functions that take an Engine
// show their progress, which may notify the parent; see notifications.h.

#include "richtext/window/engine.h"

namespace richtext {

// Returns the selection, or else the object that the caret holds.
Blocks blocksOfSelection(Engine& engine);

// Deletes the selection. Returns false if the caret is on a locked line, before or after that.
bool makeRoomForPaste(Editor& editor, UndoKind kind);

// Replaces the selection and leaves the caret before the new text. On a locked line it does nothing. If the blocks are damaged, it changes
// nothing, notifies the parent and returns false.
bool insertNativeBlocks(Engine& engine, const Blocks& blocks, UndoKind kind);

// Other programs receive the selection as plain text, in which each field stands as its value.
void copyBlocksToClipboard(Engine& engine);

// Both blocks are empty unless the clipboard has a native one.
Blocks blocksOnClipboard();

}  // namespace richtext
