#pragma once
// Keeps what the user types until there is something to type into.

#include <functional>

#include "platform/window/window.h"

namespace platform {

// Refuses the key that is being handled with a beep if it was not meant for a button of this top-level window: the user was typing when it
// appeared, and has gone on before he can have read it, or without a pause. Any other such key is a command, which ends his typing.
bool refuseUnseenKey(Window topLevel);

// The user has typed a character for which this top-level window has no use. If he was typing when it appeared, he may still not have seen
// it.
void noteStrayCharacter(Window topLevel);

// The user has seen the windows that are open, so what he types next is meant for them. This is for simulated users, who read in no time.
void noteWindowsSeen();

// Dispatches the waiting messages as pumpMessages does, except that typed keys wait in the queue while `keysMustWait` returns true, and so
// do all keys behind them. Esc, the function keys and those with Alt are dispatched unless another key is waiting. A click shows that the
// user has turned to something else, so it discards the waiting keys with a beep. A request to close a window waits behind them, too.
bool pumpMessagesExceptKeys(const std::function<bool()>& keysMustWait);

// Dispatches the waiting messages as pumpMessages does, but leaves all input and the requests to close a window in the queue.
bool pumpMessagesExceptInput();

}  // namespace platform
