#pragma once
// What all controls have in common. Nobody outside this module includes it.

#include <memory>
#include <unordered_map>

#include "platform/draw/font.h"
#include "platform/window/messages.h"
#include "platform/window/window.h"

namespace platform {

// Of edits and lists in a dialog: text is set with room around it.
constexpr unsigned roomyStyle = 0x4000;
constexpr int textRoom = 4;

class Control {
 public:
  explicit Control(Window window) : window(window) {}
  virtual ~Control() = default;
  virtual Param handle(unsigned message, Param wParam, Param lParam);

 protected:
  void report(int code) const;                   // to the parent, which may destroy everybody
  Brush askColors(Dc&, unsigned message) const;  // sets the text colour too
  Param erase(Dc&, unsigned message) const;      // fills the window as the parent wants it
  unsigned style() const { return unsigned(window.getWindowLong(GWL_STYLE)); }
  void redrawAround();  // a dialog draws the frames of its fields, and shows there who has the focus

  int barTarget(int bar, Param wParam, int line = 1) const;  // where WM_HSCROLL or WM_VSCROLL wants it

  const Window window;
  Font font;

 private:
  Rect around_;
};

// The state that a window of this module keeps; none of a dead one.
template <class T>
std::unordered_map<Param, std::shared_ptr<T>>& states() {
  static std::unordered_map<Param, std::shared_ptr<T>> all;
  return all;
}
template <class T>
std::shared_ptr<T> stateOf(Window window) {
  const auto found = states<T>().find(window.id());
  return found == states<T>().end() ? nullptr : found->second;
}

// The window may die in anything that its state calls: the state then stays until it has returned, and finds all windows harmless.
template <class T>
Param controlProc(Window window, unsigned message, Param wParam, Param lParam) {
  if (message == WM_CREATE) states<T>()[window.id()] = std::make_shared<T>(window, object<CreateStruct>(lParam));
  const std::shared_ptr<T> state = stateOf<T>(window);
  if (message == WM_NCDESTROY) states<T>().erase(window.id());
  return state ? state->handle(message, wParam, lParam) : defWindowProc(window, message, wParam, lParam);
}

}  // namespace platform
