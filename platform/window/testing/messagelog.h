#pragma once
// Test windows that log the messages they receive. Each message becomes a line with the window's name, a short name of the message and
// its relevant parameters, such as "main size 298,198". messagelog.cpp lists the messages that are logged.

#include <functional>
#include <map>
#include <optional>
#include <string>

#include "platform/window/input.h"
#include "platform/window/messages.h"
#include "platform/window/testing/person.h"
#include "platform/window/window.h"

namespace platform {

constexpr unsigned visibleChild = WS_CHILD | WS_VISIBLE;

class MessageLog {
 public:
  // The window classes whose messages are logged. The second has CS_DBLCLKS, and the third has CS_HREDRAW and CS_VREDRAW.
  static constexpr const char* plainClass = "logged";
  static constexpr const char* doubleClickClass = "logged with double clicks";
  static constexpr const char* fullRedrawClass = "logged with full redraw";

  // Only one log may exist at a time. Its windows may outlive it.
  MessageLog();
  ~MessageLog();

  // Creates a window with a white background. `name` is its text and identifies it in the log.
  Window addWindow(const char* name, unsigned style, const Rect& bounds, Window parent = {}, const char* className = plainClass);

  // Returns the lines logged since the previous call. The text starts with a line break, so that it can be compared with a raw string
  // literal whose lines all start at the left margin.
  std::string take();

  // If this is set, it is called for every message after logging. It returns the message's result, or nullopt for the default handling.
  std::function<std::optional<Param>(Window window, unsigned message, Param wParam, Param lParam)> intercept;

  // Sets `intercept` so that all windows return `result` for this message.
  void forceResult(unsigned message, Param result);

 private:
  static Param windowProc(Window window, unsigned message, Param wParam, Param lParam);
  void record(Window window, unsigned message, Param wParam, Param lParam);

  std::string lines_ = "\n";
  std::map<Param, std::string> namesById_;
};

}  // namespace platform
