#pragma once
// For tests: windows that write down what they are told, one line a message, as "name message parameters"

#include <functional>
#include <map>
#include <optional>
#include <string>
#include <utility>

#include "platform/window/input.h"
#include "platform/window/messages.h"
#include "platform/window/testing/person.h"
#include "platform/window/window.h"

namespace platform {

constexpr unsigned visibleChild = WS_CHILD | WS_VISIBLE;

class MessageLog {
 public:
  MessageLog() {
    self() = this;
    for (const auto& [name, style] : {std::pair{"heard", 0u}, {"heard twice", CS_DBLCLKS}, {"heard whole", CS_HREDRAW | CS_VREDRAW}}) {
      registerClass({.name = name, .style = style, .proc = hear, .background = Brush(0xFFFFFF)});
    }
  }
  ~MessageLog() { self() = nullptr; }

  // What a window answers instead of asking defWindowProc.
  std::function<std::optional<Param>(Window, unsigned message, Param wParam, Param lParam)> intercept;

  Window addWindow(const char* name, unsigned style, const Rect& place, Window parent = {}, const char* ofClass = "heard") {
    return createWindow({.className = ofClass,
                         .text = name,
                         .style = style,
                         .x = place.left,
                         .y = place.top,
                         .width = place.width(),
                         .height = place.height(),
                         .parent = parent});
  }

  std::string take() { return std::exchange(lines_, "\n"); }  // all since the last time

 private:
  struct Told {
    unsigned message;
    const char* name;
    const char* parameters;  // of wParam and lParam: n number, w window, p pair, - not shown
  };

  static MessageLog*& self() {
    static MessageLog* heard = nullptr;
    return heard;
  }

  static Param hear(Window window, unsigned message, Param wParam, Param lParam) {
    MessageLog* heard = self();
    if (!heard) return defWindowProc(window, message, wParam, lParam);
    if (message == WM_CREATE) heard->names_[window.id()] = object<CreateStruct>(lParam).text;
    heard->write(window, message, wParam, lParam);
    const std::optional<Param> answer = heard->intercept ? heard->intercept(window, message, wParam, lParam) : std::nullopt;
    return answer ? *answer : defWindowProc(window, message, wParam, lParam);
  }

  void write(Window window, unsigned message, Param wParam, Param lParam) {
    static const Told told[] = {
        {WM_CREATE, "create", "--"},
        {WM_DESTROY, "destroy", "--"},
        {WM_NCDESTROY, "ncdestroy", "--"},
        {WM_MOVE, "move", "-p"},
        {WM_SIZE, "size", "-p"},
        {WM_SHOWWINDOW, "show", "n-"},
        {WM_ACTIVATE, "activate", "nw"},
        {WM_SETFOCUS, "setfocus", "w-"},
        {WM_KILLFOCUS, "killfocus", "w-"},
        {WM_ENABLE, "enable", "n-"},
        {WM_CANCELMODE, "cancelmode", "--"},
        {WM_PAINT, "paint", "n-"},
        {WM_ERASEBKGND, "erase", "--"},
        {WM_CLOSE, "close", "--"},
        {WM_NCHITTEST, "hittest", "-p"},
        {WM_SETCURSOR, "setcursor", "wp"},
        {WM_MOUSEACTIVATE, "mouseactivate", "wp"},
        {WM_MOUSEMOVE, "mousemove", "np"},
        {WM_LBUTTONDOWN, "down", "np"},
        {WM_LBUTTONUP, "up", "np"},
        {WM_LBUTTONDBLCLK, "double", "np"},
        {WM_NCMOUSEMOVE, "ncmove", "np"},
        {WM_NCLBUTTONDOWN, "ncdown", "np"},
        {WM_NCLBUTTONUP, "ncup", "np"},
        {WM_RBUTTONDOWN, "rdown", "np"},
        {WM_RBUTTONUP, "rup", "np"},
        {WM_MOUSEWHEEL, "wheel", "pp"},
        {WM_KEYDOWN, "keydown", "np"},
        {WM_KEYUP, "keyup", "np"},
        {WM_CHAR, "char", "n-"},
        {WM_SYSKEYDOWN, "syskeydown", "n-"},
        {WM_SYSKEYUP, "syskeyup", "n-"},
        {WM_SYSCHAR, "syschar", "n-"},
        {WM_SYSCOMMAND, "syscommand", "nn"},
        {WM_TIMER, "timer", "n-"},
        {WM_HSCROLL, "hscroll", "pw"},
        {WM_VSCROLL, "vscroll", "pw"},
        {WM_USER, "user", "n-"},
        {WM_COMMAND, "command", "n-"},
    };
    for (const Told& line : told) {
      if (line.message != message) continue;
      lines_ +=
          names_[window.id()] + " " + line.name + parameter(line.parameters[0], wParam) + parameter(line.parameters[1], lParam) + "\n";
    }
  }

  std::string parameter(char kind, Param value) {
    if (kind == 'n') return " " + std::to_string(value);
    if (kind == 'p') return " " + std::to_string(pointOf(value).x) + "," + std::to_string(pointOf(value).y);
    if (kind == 'w') return " " + (value ? names_[value] : "-");
    return {};
  }

  std::string lines_ = "\n";
  std::map<Param, std::string> names_;
};

}  // namespace platform
