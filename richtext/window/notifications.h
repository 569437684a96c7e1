#pragma once
// Sends notifications to the parent window. The parent is foreign code: it may send any message, replace the document or destroy the
// window. Code that goes on after `notify` must therefore hold line or paragraph numbers instead of a LineView or a pointer into the text,
// and a loop must stop when Engine::isAlive is false.

#include <optional>
#include <string>
#include <string_view>

#include "richtext/window/engine.h"

namespace richtext {

// What the parent can ask for while it handles a notification. Set the members that belong to the notification before sending it.
struct NotificationDetails {
  // The stretch of the view that was scrolled, by how many pixels, and the range of the scroll bar. For setScrollX and setScrollY,
  // `band.x` is the new position.
  struct Scrolling {
    Pair band{};
    int shift = 0;
    int range = 0;
  };

  Scrolling horizontal{};
  Scrolling vertical{};

  // The parameters of the key, mouse or focus message.
  Param wParam = 0;
  Param lParam = 0;

  std::string statusText{};

  // The text of a field, a printed line or a heading.
  std::optional<std::string> text{};

  // The length of `statusText`, or that of `text` plus 1.
  int length = 0;

  TabList tabs{};
  int fieldWidth = 0;
  int itemKind = 0;
  int runType = 0;
  int page = 0;
  LinePosition line{};
};

inline NotificationDetails& detailsOf(Engine& engine) { return engine.state.get<NotificationDetails>(); }

// Sends a notification at once, and returns the parent's result. Use it for questions and errors; `requestNotification` (requests.h) is for
// changes. Notifications of input, and of the first change, are sent only by a window with the style notifiesInput.
Param notify(Engine& engine, Notification notification);

// Sends the notification for a key, mouse or focus message with the parameters of that message.
Param notifyInput(Engine& engine, Notification notification, Param wParam, Param lParam);

// Sends a text for the parent's status line. It is cut to 79 bytes.
void notifyStatus(Engine& engine, std::string_view text);

}  // namespace richtext
