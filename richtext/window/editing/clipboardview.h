#pragma once
// Draws the contents of the clipboard for a clipboard viewer. The viewer sends WM_SIZECLIPBOARD, WM_PAINTCLIPBOARD and the two scroll
// messages with itself in wParam. The engine window then keeps a hidden engine window that holds the contents and paints into the viewer.

#include "richtext/window/engine.h"

namespace richtext {

// Gives the hidden window the current contents of the clipboard, if there is such a window.
void refreshClipboardView(Engine& engine);

// Handles a notification of the hidden window, whose scroll bars are those of the viewer.
Param relayClipboardViewNotification(Engine& engine, Notification notification);

}  // namespace richtext
