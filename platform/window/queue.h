#pragma once
// Messages that wait, time, modal loops

#include <functional>

#include "platform/draw/geometry.h"
#include "platform/window/window.h"

namespace platform {

struct Message {
  Window window;
  unsigned message;
  Param wParam, lParam;
  unsigned time;
};

// Dispatches the waiting messages as pumpMessages does, but stops at a WM_CHAR with this character and removes it from the queue.
// Returns whether there was such a message.
bool pumpMessagesUntilCharacter(int character);

bool pumpMessages();                      // handles all that waits; false: the program is to end
bool waitMessage(int milliseconds = -1);  // until something comes; false: time is up, or nothing can ever come
void postQuitMessage(int code = 0);
int runMessages();          // the program's own loop; answers the quit code
unsigned getTickCount();    // milliseconds
unsigned getMessageTime();  // of the input message handled last

Param runModal(Window modal, Window owner);  // every box, dialog, sheet and menu runs in here
void endModal(Window modal, Param result);
using ModalHandler = std::function<void(Window modal)>;
void setModalHandler(ModalHandler);  // acts for the person when there is no screen

}  // namespace platform
