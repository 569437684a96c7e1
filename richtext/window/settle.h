#pragma once
// Brings the window and its parent up to date after a message. It compares the state of the Engine with what was last shown and reported,
// and then scrolls the caret into view, repaints, places the caret and the scroll bars, and notifies the parent of the differences.
// The other functions here let a handler ask for something that no difference would cause.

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

// Has the view repainted, although text, selection and options are the same.
void repaintView(Engine& engine);

// Has the caret scrolled into view, although it has not moved.
void revealCaret(Engine& engine);

// Keeps the view where it is, although the caret has moved.
void keepViewInPlace(Engine& engine);

// Has a notification sent, once, although nothing differs. This works for the notifications of the format at the caret (alignmentChanged,
// spacingChanged, formatChanged, tabsChanged, faceChanged, sizeChanged), and for caretMoved, scrolledX and scrolledY.
void mention(Engine& engine, Notification notification);

// Says that the current message scrolls line by line. Only then does the parent receive scrolledY when the view moves; a jump is not
// reported.
void scrollsByLines(Engine& engine);

// Says that the parent need not be told of the horizontal position that the current message leads to.
void acceptScrollX(Engine& engine);

// Says that the parent need not be told that the document has become modified.
void acceptModified(Engine& engine);

// Holds back the notifications of the format until the next flush: those of the current message, or all of them.
void deferNotifications(Engine& engine);
void holdNotifications(Engine& engine);

// Stops holding notifications back. Those that were held still wait for the next flush.
void resumeNotifications(Engine& engine);

// Sends what was held back, and then caretSettled if the caret has moved since the last flush.
void flushNotifications(Engine& engine);

// Decides whether the next flush sends caretSettled. Releasing the mouse button asks for it, and typing withdraws it.
void expectCaretSettled(Engine& engine, bool expected);

// Between these two calls the window is not brought up to date and notifications of the format are held back. The calls are not counted.
void beginBatch(Engine& engine);
void endBatch(Engine& engine);

}  // namespace richtext
