#pragma once
// The current state of keyboard, mouse, focus and caret. Keys and mouse are reported as of the input event that was dispatched last,
// so a handler sees the state that belongs to its message even if more input is waiting.

#include "platform/draw/font.h"
#include "platform/draw/geometry.h"
#include "platform/window/window.h"

namespace platform {

// The longest time between the two presses of a double click, in milliseconds.
inline constexpr unsigned doubleClickTime = 500;

// Returns a negative value if the key or mouse button is down. The lowest bit is set if a toggle key such as VK_NUMLOCK is on.
int getKeyState(int key);

// Sends a key that the user has not pressed. The modifiers that are held for the user's own key do not belong to it.
Param pressPlainKey(Window window, int key);

// Returns whether a message of the keyboard or the mouse is being handled, or one that was posted meanwhile. It makes no difference whether
// the user has caused the message or the program has sent it. Returns false while a timer or a repaint is handled.
bool isAnsweringInput();

// Returns the position of the mouse pointer on the screen.
Point getCursorPos();

// Returns the window that receives keyboard input, or no window.
Window getFocus();

// Returns the top-level window that the user is working in, or no window if the user is in another program.
Window getActiveWindow();

// Returns the window that receives all mouse input because of Window::setCapture, or no window.
Window getCapture();
void releaseCapture();

// The caret's position is its top left corner, in the client area of the window that called Window::createCaret.
void setCaretPos(Point client);
Point getCaretPos();
void destroyCaret();

// Tells an input method where to show the text that the user is composing: in a line of this font, whose top left corner is at `client`.
void setCompositionWindow(Window window, Point client, const Font& font);

// Signals that an input was refused. There is no sound output; tests can count the calls.
void messageBeep();

}  // namespace platform
