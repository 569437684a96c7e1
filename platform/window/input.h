#pragma once
// Keyboard, pointer, caret as they stand

#include "platform/draw/geometry.h"
#include "platform/window/window.h"

namespace platform {

int getKeyState(int key);  // below 0: down; bit 0: switched on (VK_NUMLOCK)
Point getCursorPos();      // on the screen
Window getFocus();
Window getActiveWindow();  // the top-level window in use
Window getCapture();
void releaseCapture();
void setCaretPos(Point client);
Point getCaretPos();
void destroyCaret();
void messageBeep();
inline constexpr unsigned doubleClickTime = 500;

}  // namespace platform
