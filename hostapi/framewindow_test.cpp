#include <gtest/gtest.h>

#include <cstdlib>
#include <fstream>
#include <string>

#include "include/kqvm80.h"
#include "platform/controls/messagebox.h"
#include "platform/draw/bitmap.h"
#include "platform/files/file.h"
#include "platform/screen/screen.h"
#include "platform/screen/testing/xserver.h"
#include "platform/window/input.h"
#include "platform/window/messages.h"
#include "platform/window/queue.h"

using platform::Window;

TEST(Frame, ResizesItsChildAndEndsTheMessageLoop) {
  unsetenv("DISPLAY");
  unsetenv("WAYLAND_DISPLAY");
  unsetenv("SDL_VIDEODRIVER");
  EXPECT_EQ(vmStart(), 0) << "there is no screen";
  const Window frame(vmFrame("Orders", 300, 200));
  const Window other(vmFrame("Customers", 100, 100));
  const Window child = platform::createWindow(
      {.className = "edit", .text = "Graz", .style = platform::WS_CHILD | platform::WS_VISIBLE, .width = 1, .height = 1, .parent = frame});

  testing::internal::CaptureStderr();
  EXPECT_EQ(platform::messageBox(frame, "Keep the changes?", "Orders", platform::MB_YESNO), platform::IDNO);
  EXPECT_EQ(testing::internal::GetCapturedStderr(), "Orders: Keep the changes?\n");

  vmSend(other.id(), platform::WM_CLOSE, 0, 0);
  EXPECT_TRUE(frame.isWindow());
  EXPECT_EQ(child.getClientRect().width(), frame.getClientRect().width());

  const std::string file = std::string(getenv("HOME")) + "/orders.png";
  EXPECT_EQ(vmSavePicture(frame.id(), file.c_str()), 1);
  EXPECT_EQ(platform::Bitmap::decode(platform::readFile(file).value_or("")).at(0).bitmap.size(), (platform::Size{300, 200}));
  EXPECT_EQ(vmSavePicture(frame.id(), "/nosuch/orders.png"), 0);

  frame.postMessage(platform::WM_CLOSE);
  EXPECT_EQ(vmRun(), 0);
  EXPECT_EQ(vmSavePicture(frame.id(), file.c_str()), 0) << "the window is gone";
}

TEST(Frame, LetsTheProgramPlaceItsChildren) {
  unsetenv("DISPLAY");
  unsetenv("WAYLAND_DISPLAY");
  unsetenv("SDL_VIDEODRIVER");
  vmStart();
  const intptr_t frame = vmFrame("Orders", 300, 200);
  const auto addChild = [&] {
    return platform::createWindow({.className = "edit", .style = platform::WS_CHILD | platform::WS_VISIBLE, .parent = Window(frame)});
  };
  Window children[] = {addChild(), addChild()};
  const auto placeChildren = [](void* context, int width, int height) {
    const auto* const windows = static_cast<const Window*>(context);
    vmMoveWindow(windows[0].id(), 0, 0, width, 50);
    vmMoveWindow(windows[1].id(), 0, 50, width, height - 50);
  };
  const auto placeOf = [&](Window child) {
    const platform::Point origin = child.clientToScreen({});
    const platform::Point inFrame = Window(frame).screenToClient(origin);
    const platform::Rect size = child.getClientRect();
    return size.offsetRect(inFrame.x, inFrame.y);
  };

  vmSetResizeHandler(frame, placeChildren, children);
  EXPECT_EQ(placeOf(children[1]), (platform::Rect{0, 50, 300, 200}));
  vmChangeFrame(frame, "Orders", 400, 250);
  platform::pumpMessages();
  EXPECT_EQ(placeOf(children[0]), (platform::Rect{0, 0, 400, 50}));
  EXPECT_EQ(placeOf(children[1]), (platform::Rect{0, 50, 400, 250}));

  // The frame never leaves the keyboard to a hidden window.
  vmFocusWindow(children[1].id());
  EXPECT_EQ(platform::getFocus(), children[1]);
  vmShowWindow(children[0].id(), 0);
  vmFocusWindow(frame);
  EXPECT_EQ(platform::getFocus(), children[1]);
  vmShowWindow(children[0].id(), 1);
  EXPECT_TRUE(children[0].isWindowVisible());

  vmSetResizeHandler(frame, nullptr, nullptr);
  EXPECT_EQ(placeOf(children[0]), (platform::Rect{0, 0, 400, 250}));
  vmDestroyWindow(frame);
  EXPECT_EQ(vmRun(), 0);
}

TEST(Frame, OpensAfterTheLastOneWasClosed) {
  unsetenv("DISPLAY");
  vmStart();
  vmDestroyWindow(vmFrame("Sign in", 100, 100));

  const Window frame(vmFrame("Orders", 300, 200));
  frame.postMessage(platform::WM_CLOSE);
  vmRun();
  EXPECT_FALSE(frame.isWindow()) << "the message loop has not run";
}

TEST(Frame, FollowsResizeAndCloseOnARealScreen) {
  platform::XServer server;
  ASSERT_TRUE(server) << "Xvfb does not start";
  ASSERT_EQ(vmStart(), 1);
  const Window frame(vmFrame("Orders", 300, 200));
  const Window child = platform::createWindow(
      {.className = "edit", .style = platform::WS_CHILD | platform::WS_VISIBLE, .width = 1, .height = 1, .parent = frame});
  const unsigned startTime = platform::getTickCount();
  const auto keepWaiting = [&] { return platform::pumpMessages() && platform::getTickCount() - startTime < 5000; };
  while (keepWaiting() && !server.focusWindow("Orders")) platform::waitMessage(20);
  server.resize(400, 350);
  while (keepWaiting() && child.getClientRect().width() != 400) platform::waitMessage(20);
  EXPECT_EQ(child.getClientRect().height(), 350);
  server.requestClose();
  EXPECT_EQ(vmRun(), 0);
  platform::closeScreen();
}

TEST(Frame, ReadsTheCodePageFromTheSettings) {
  std::ofstream(std::string(getenv("VANTILE_SETTINGS")) + "/win.ini") << "[intl]\niCodePage=932\n";
  unsetenv("DISPLAY");
  vmStart();
  char* const text = vmFromUtf8("\u30BD");
  EXPECT_STREQ(text, "\x83\x5C");
  free(text);
}
