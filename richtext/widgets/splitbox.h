#pragma once
// The split box: a thin child window between two panes, which the user drags up and down. Create it after the panes, so that it lies on top
// of them. At the end of a drag the parent receives WM_COMMAND with the code splitBoxMoved, asks for the position, and moves the panes and
// the box there.

#include "platform/window/messages.h"
#include "platform/window/window.h"

namespace richtext {

inline constexpr const char* splitBoxClass = "KQ80ToolsPane";

// The notification code in the high word of wParam of WM_COMMAND.
constexpr int splitBoxMoved = 1;

// Returns the y coordinate in the parent's client area at which the last drag ended. It may be negative or beyond the parent's height.
constexpr unsigned SPM_GETPOSITION = platform::WM_USER + 1;

platform::Param splitBoxProc(platform::Window window, unsigned message, platform::Param wParam, platform::Param lParam);
void registerSplitBox();

}  // namespace richtext
