#pragma once
// What the handler of a message asks for. After the message, `settle` (view/settle.h) compares the window with what it last showed and
// reported, so most changes need no request. The functions here ask for something that no difference would cause, or spare the parent a
// notification that one would cause.

#include <optional>
#include <set>

#include "richtext/window/engine.h"

namespace richtext {

// What was asked for and has not been done yet. Only `settle` reads this.
struct Requests {
  // The notifications that go out with the next `settle`.
  std::set<Notification> pending{};

  bool repaints = false;
  std::optional<bool> revealsCaret{};
  bool scrollsByLines = false;
  bool acceptsScrollX = false;
  bool defers = false;
  bool holds = false;
  bool expectsCaretSettled = false;

  // Whether the document was modified when the parent was last told.
  bool reportedModified = false;

  // This grows with every request that needs the window to be settled.
  long count = 0;
};

inline Requests& requestsOf(Engine& engine) { return engine.state.get<Requests>(); }

// Has the view repainted, although text, selection and options are the same.
void repaintView(Engine& engine);

// Has the caret scrolled into view, although it has not moved.
void revealCaret(Engine& engine);

// Keeps the view where it is, although the caret has moved.
void keepViewInPlace(Engine& engine);

// Has a notification sent, once, although nothing differs. This works for the notifications of the format at the caret (alignmentChanged,
// spacingChanged, formatChanged, tabsChanged, faceChanged, sizeChanged), and for caretMoved, scrolledX and scrolledY.
void requestNotification(Engine& engine, Notification notification);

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

// Decides whether the next flush sends caretSettled. Releasing the mouse button asks for it, and typing withdraws it.
void expectCaretSettled(Engine& engine, bool expected);

}  // namespace richtext
