#pragma once
// Keeps what the user types until there is something to type into.

#include <functional>

namespace platform {

// Dispatches the waiting messages as pumpMessages does, except that typed keys wait in the queue while `keysMustWait` returns true, and so
// do all keys behind them. Esc, the function keys and those with Alt are dispatched unless another key is waiting. A click shows that the
// user has turned to something else, so it discards the waiting keys with a beep. A request to close a window waits behind them, too.
bool pumpMessagesExceptKeys(const std::function<bool()>& keysMustWait);

// Dispatches the waiting messages as pumpMessages does, but leaves all input and the requests to close a window in the queue.
bool pumpMessagesExceptInput();

}  // namespace platform
