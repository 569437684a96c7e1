#include "platform/screen/screen.h"

#include <stdlib.h>

#include "platform/controls/controls.h"
#include "platform/controls/messagebox.h"
#include "platform/draw/device.h"
#include "platform/screen/testing/xserver.h"
#include "platform/window/input.h"
#include "platform/window/messages.h"
#include "platform/window/queue.h"
#include "platform/window/window.h"

namespace platform {
namespace {

// Until it is so, or for as long as a slow machine may need.
bool becomes(const std::function<bool()>& so) {
  const unsigned begun = getTickCount();
  while (pumpMessages() && !so()) {
    if (getTickCount() - begun > 5000) return false;
    waitMessage(20);
  }
  return so();
}

std::function<void()> onTimer;

Param form(Window window, unsigned message, Param wParam, Param lParam) {
  if (message == WM_TIMER) onTimer();
  if (message == WM_SIZE) window.getDlgItem(2).moveWindow(10, 40, loWord(lParam) - 20, hiWord(lParam) - 50);
  return defWindowProc(window, message, wParam, lParam);
}

TEST(Screen, ShowsTheWindowsAndBringsWhatThePersonDoes) {
  XServer server;
  ASSERT_TRUE(server) << "Xvfb does not start";
  ASSERT_TRUE(openScreen());
  EXPECT_EQ(screenDevice().horzRes, 900);
  registerControls();
  registerClass({.name = "form", .style = CS_HREDRAW | CS_VREDRAW, .proc = form, .background = Brush(0xF0F0F0)});
  const Window window = createWindow(
      {.className = "form", .text = "Orders", .style = WS_CAPTION | WS_THICKFRAME, .x = 20, .y = 30, .width = 300, .height = 200});
  const auto add = [&](const char* className, unsigned style, int id) {
    return createWindow({.className = className,
                         .style = style | WS_CHILD | WS_VISIBLE | WS_BORDER,
                         .x = 10,
                         .y = 10,
                         .width = 200,
                         .height = 22,
                         .parent = window,
                         .id = id});
  };
  const Window edit = add("edit", 0, 1), list = add("listbox", WS_VSCROLL, 2);
  for (int line = 0; line < 100; line++) list.sendMessage(LB_ADDSTRING, 0, param(("Line " + std::to_string(line)).c_str()));
  window.moveWindow(20, 30, 310, 200);  // the list takes its place
  edit.setFocus();
  window.showWindow(SW_SHOW);

  ASSERT_TRUE(becomes([&] { return server.focusWindow("Orders"); }));
  EXPECT_TRUE(becomes([&] { return getActiveWindow() == window; }));
  server.type("typed");
  EXPECT_TRUE(becomes([&] { return edit.getWindowText() == "typed"; })) << edit.getWindowText();
  server.click({30, 60}, 1);
  EXPECT_TRUE(becomes([&] { return list.sendMessage(LB_GETCURSEL) >= 0; }));
  EXPECT_EQ(getFocus(), list);
  server.click({30, 60}, 5);  // the wheel
  EXPECT_TRUE(becomes([&] { return list.sendMessage(LB_GETTOPINDEX) == 3; }));
  server.resize(400, 350);
  EXPECT_TRUE(becomes([&] { return window.getClientRect() == Rect{0, 0, 400, 350}; }));
  EXPECT_EQ(list.getWindowRect().height(), 300);
  EXPECT_TRUE(becomes([&] { return server.countDifferentPixels(window.picture()) == 0; })) << server.countDifferentPixels(window.picture());

  onTimer = [&] {  // the box is open and waits
    if (server.focusWindow("Question")) server.type("y");
  };
  window.setTimer(1, 50);
  EXPECT_EQ(messageBox(window, "Go on?", "Question", MB_YESNO | MB_DEFBUTTON2), IDYES);
  window.killTimer(1);
  ASSERT_TRUE(server.focusWindow("Orders"));
  server.requestClose();
  EXPECT_TRUE(becomes([&] { return !window.isWindow(); }));
  closeScreen();
}

TEST(Screen, StaysClosedWithoutADisplay) {
  for (const char* name : {"DISPLAY", "WAYLAND_DISPLAY", "SDL_VIDEODRIVER"}) unsetenv(name);
  EXPECT_FALSE(openScreen());
  closeScreen();
}

}  // namespace
}  // namespace platform
