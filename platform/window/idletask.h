#pragma once
// Work that a program does while it waits for messages.

#include <functional>

namespace platform {

// From now on, waitMessage calls `task` when this time has passed since the last call. The task must not send messages. Unlike the timer
// of a window, it does not keep a program without a screen running.
void addIdleTask(unsigned milliseconds, std::function<void()> task);

}  // namespace platform
