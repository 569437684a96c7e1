#pragma once
// Keyboard navigation in dialogs: Tab, the arrow keys, Enter, Escape and mnemonics.

#include <optional>
#include <string_view>

#include "platform/controls/dialog.h"
#include "platform/window/queue.h"

namespace platform {

// Returns the character after the "&" in a text, in upper case. "&&" stands for a plain ampersand.
std::optional<unsigned> mnemonicIn(std::string_view text);

// The key filter of the dialog class. It sees a keyboard message before the focused control does, and returns true if it handled it.
bool filterDialogKey(Window dialog, const Message& message);

// Returns the first visible and enabled tab stop, or no window.
Window firstTabStop(Dialog dialog);

// Gives the control the focus and, if it is an edit control, selects all its text.
void focusAndSelectAll(Window control);

}  // namespace platform
