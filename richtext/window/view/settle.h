#pragma once
// Brings the window and its parent up to date after a message. It compares the state of the Engine with what was last shown and reported,
// and then scrolls the caret into view, repaints, places the caret and the scroll bars, and notifies the parent of the differences. What a
// handler wants beyond that, it asks for with the functions of requests.h.

#include <functional>

#include "richtext/window/engine.h"

namespace richtext {

// Runs the handler of a message and settles afterwards. A message that the parent sends during a notification is settled only if it has
// changed something, so that a mere query does not disturb the order of the notifications.
Param runAndSettle(Engine& engine, const std::function<Param()>& handler);

// A handler calls this only if it needs the result before it goes on.
void settle(Engine& engine);

// Does only the part of `settle` that reports the first change and the format at the caret.
void settleFormat(Engine& engine);

// Sends what was held back, and then caretSettled if the caret has moved since the last flush.
void flushNotifications(Engine& engine);

// Between these two calls the window is not brought up to date and notifications of the format are held back. The calls are not counted.
void beginBatch(Engine& engine);
void endBatch(Engine& engine);

}  // namespace richtext
