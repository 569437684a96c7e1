#include "platform/window/testing/messagelog.h"

#include <algorithm>
#include <iterator>
#include <utility>

namespace platform {
namespace {

MessageLog* currentLog = nullptr;

// Says how a parameter is written: not at all, as a number, as its two signed halves ("3,-4"), or as a window's name ("-" for none).
enum class Format { omit, number, halves, window };

struct LoggedMessage {
  unsigned message;
  const char* name;
  Format wParam = Format::omit;
  Format lParam = Format::omit;
};

constexpr LoggedMessage loggedMessages[] = {
    {WM_CREATE, "create"},
    {WM_DESTROY, "destroy"},
    {WM_NCDESTROY, "ncdestroy"},
    {WM_MOVE, "move", Format::omit, Format::halves},
    {WM_SIZE, "size", Format::omit, Format::halves},
    {WM_SHOWWINDOW, "show", Format::number},
    {WM_ACTIVATE, "activate", Format::number, Format::window},
    {WM_SETFOCUS, "setfocus", Format::window},
    {WM_KILLFOCUS, "killfocus", Format::window},
    {WM_ENABLE, "enable", Format::number},
    {WM_CANCELMODE, "cancelmode"},
    {WM_PAINT, "paint", Format::number},
    {WM_ERASEBKGND, "erase"},
    {WM_CLOSE, "close"},
    {WM_NCHITTEST, "hittest", Format::omit, Format::halves},
    {WM_SETCURSOR, "setcursor", Format::window, Format::halves},
    {WM_MOUSEACTIVATE, "mouseactivate", Format::window, Format::halves},
    {WM_MOUSEMOVE, "mousemove", Format::number, Format::halves},
    {WM_LBUTTONDOWN, "down", Format::number, Format::halves},
    {WM_LBUTTONUP, "up", Format::number, Format::halves},
    {WM_LBUTTONDBLCLK, "double", Format::number, Format::halves},
    {WM_NCMOUSEMOVE, "ncmove", Format::number, Format::halves},
    {WM_NCLBUTTONDOWN, "ncdown", Format::number, Format::halves},
    {WM_NCLBUTTONUP, "ncup", Format::number, Format::halves},
    {WM_RBUTTONDOWN, "rdown", Format::number, Format::halves},
    {WM_RBUTTONUP, "rup", Format::number, Format::halves},
    {WM_MOUSEWHEEL, "wheel", Format::halves, Format::halves},
    {WM_KEYDOWN, "keydown", Format::number, Format::halves},
    {WM_KEYUP, "keyup", Format::number, Format::halves},
    {WM_CHAR, "char", Format::number},
    {WM_SYSKEYDOWN, "syskeydown", Format::number},
    {WM_SYSKEYUP, "syskeyup", Format::number},
    {WM_SYSCHAR, "syschar", Format::number},
    {WM_SYSCOMMAND, "syscommand", Format::number, Format::number},
    {WM_TIMER, "timer", Format::number},
    {WM_HSCROLL, "hscroll", Format::halves, Format::window},
    {WM_VSCROLL, "vscroll", Format::halves, Format::window},
    {WM_USER, "user", Format::number},
    {WM_COMMAND, "command", Format::number},
};

}  // namespace

MessageLog::MessageLog() {
  const Brush white(0xFFFFFF);
  registerClass({.name = plainClass, .proc = windowProc, .background = white});
  registerClass({.name = doubleClickClass, .style = CS_DBLCLKS, .proc = windowProc, .background = white});
  registerClass({.name = fullRedrawClass, .style = CS_HREDRAW | CS_VREDRAW, .proc = windowProc, .background = white});
  currentLog = this;
}

MessageLog::~MessageLog() { currentLog = nullptr; }

Window MessageLog::addWindow(const char* name, unsigned style, const Rect& bounds, Window parent, const char* className) {
  return createWindow({.className = className,
                       .text = name,
                       .style = style,
                       .x = bounds.left,
                       .y = bounds.top,
                       .width = bounds.width(),
                       .height = bounds.height(),
                       .parent = parent});
}

std::string MessageLog::take() { return std::exchange(lines_, "\n"); }

void MessageLog::forceResult(unsigned message, Param result) {
  intercept = [=](Window, unsigned received, Param, Param) { return received == message ? std::optional(result) : std::nullopt; };
}

Param MessageLog::windowProc(Window window, unsigned message, Param wParam, Param lParam) {
  std::optional<Param> result;
  if (currentLog) {
    currentLog->record(window, message, wParam, lParam);
    if (currentLog->intercept) result = currentLog->intercept(window, message, wParam, lParam);
  }
  return result ? *result : defWindowProc(window, message, wParam, lParam);
}

void MessageLog::record(Window window, unsigned message, Param wParam, Param lParam) {
  if (message == WM_CREATE) namesById_[window.id()] = object<CreateStruct>(lParam).text;
  const auto logged = std::ranges::find(loggedMessages, message, &LoggedMessage::message);
  if (logged == std::end(loggedMessages)) return;

  const auto formatParameter = [this](Format format, Param value) -> std::string {
    switch (format) {
      case Format::number:
        return " " + std::to_string(value);
      case Format::halves:
        return " " + std::to_string(pointOf(value).x) + "," + std::to_string(pointOf(value).y);
      case Format::window:
        return " " + (value ? namesById_[value] : "-");
      default:
        return "";
    }
  };
  lines_ += namesById_[window.id()] + " " + logged->name;
  lines_ += formatParameter(logged->wParam, wParam) + formatParameter(logged->lParam, lParam) + "\n";
}

}  // namespace platform
