#pragma once
// The print preview: a child window that covers the engine window, with the panel (previewpanel.h) at its left and the caret's page beside
// it. The page is drawn by the code that prints it, through a mapping from printer pixels. msg::togglePreview opens and closes it.

#include "richtext/window/engine.h"

namespace richtext {

// The procedures of the preview's window, and of the window in it that shows the page.
Param previewWindowProc(Window window, unsigned message, Param wParam, Param lParam);
Param previewPageProc(Window window, unsigned message, Param wParam, Param lParam);

}  // namespace richtext
