#pragma once
// The message queue and the loops that empty it. Posted messages and input are dispatched in order of arrival.
// When none is left, invalid windows are painted, and after that expired timers fire.

#include <functional>
#include <optional>

#include "platform/draw/geometry.h"
#include "platform/window/window.h"

namespace platform {

struct Message {
  Window window;
  unsigned message;
  Param wParam;
  Param lParam;
  unsigned time;  // As from getTickCount.
};

// Dispatches everything that is waiting, without blocking; each window is painted at most once.
// Returns false if postQuitMessage has been called. Any window may be gone afterwards.
bool pumpMessages();

// Dispatches the waiting messages as pumpMessages does, but stops at a WM_CHAR with this character and removes it from the queue.
// Returns whether there was such a message.
bool pumpMessagesUntilCharacter(int character);

// Blocks until pumpMessages has something to do, for at most `milliseconds` unless that is negative.
// Returns false if the time ran out, or if nothing can ever arrive because there is neither a screen nor a timer.
bool waitMessage(int milliseconds = -1);

// Returns the first waiting message for `window` whose number lies between `first` and `last`, without dispatching it. "No window" stands
// for any window, and the range from 0 to 0 for any number. Input counts as the message that it would become if it were dispatched now.
// WM_PAINT and WM_TIMER never wait in the queue. A key that is removed produces no characters.
std::optional<Message> peekMessage(Window window, unsigned first, unsigned last, bool remove = true);

// Ends all message loops, from the innermost to runMessages.
void postQuitMessage(int exitCode = 0);

// Does the same within half a second. A signal handler may call it.
void requestQuit();

// Lets message loops run again after postQuitMessage. Without a pending one this does nothing.
void cancelQuitMessage();

// The program's main loop. It runs until postQuitMessage is called or nothing can arrive any more, and returns the exit code.
int runMessages();

// Returns a steady time in milliseconds. The value wraps around, so only differences are meaningful.
unsigned getTickCount();

// Returns the time at which the most recently dispatched input event was queued.
unsigned getMessageTime();

// Shows `modal` and dispatches messages until endModal is called for it. Meanwhile the owner's top-level window is disabled, or all
// other top-level windows if there is no owner; afterwards they and the focus are restored. It does not hide or destroy `modal`.
// Returns the result given to endModal, or -1 if the window was destroyed or the program is quitting.
Param runModal(Window modal, Window owner);
void endModal(Window modal, Param result);

// Returns the window of the modal loop that started last, or no window.
Window innermostModal();

// A modal handler answers modal windows in place of the user. runModal calls it whenever the queue is empty and the window is still open.
// With neither a handler nor a screen, runModal closes the window, so that an unattended program never hangs.
using ModalHandler = std::function<void(Window modal)>;
void setModalHandler(ModalHandler handler);

// Whether there is a screen or a modal handler.
bool canModalBeAnswered();

}  // namespace platform
