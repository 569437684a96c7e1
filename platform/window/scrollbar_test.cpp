#include "platform/window/scrollbar.h"

#include <gtest/gtest.h>

#include <sstream>
#include <string>

#include "platform/window/testing/messagelog.h"

namespace platform {
namespace {

// The window is 200 pixels square. With both bars its client area and each bar are 184 pixels long, and each track is 152.
struct ScrollBar : testing::Test {
  Person person;
  MessageLog log;
  Window main = log.addWindow("main", WS_VISIBLE, {0, 0, 200, 200});

  ScrollBar() {
    main.setScrollInfo(SB_HORZ, {0, 99, 25, 0});
    main.setScrollInfo(SB_VERT, {0, 99, 25, 0});
    person.wait(0);
    log.take();
  }

  // Takes the log and returns only its scroll messages, which read "window hscroll|vscroll request,position control".
  // The requests are SB_LINEDOWN (1), SB_PAGEDOWN (3), SB_THUMBPOSITION (4), SB_THUMBTRACK (5) and SB_ENDSCROLL (8).
  std::string takeScrollMessages() {
    std::string messages;
    std::istringstream lines(log.take());
    for (std::string line; std::getline(lines, line);) {
      if (line.find("scroll") != std::string::npos) messages += line + "\n";
    }
    return messages;
  }
};

TEST_F(ScrollBar, VisibilityChangesTheClientArea) {
  EXPECT_EQ(main.getClientRect().right, 184);
  main.setScrollInfo(SB_VERT, {});
  EXPECT_EQ(log.take(), "\nmain size 200,184\n");
  main.showScrollBar(SB_BOTH, /*show=*/true);
  EXPECT_EQ(log.take(), "\nmain size 184,184\n");

  // A change of style takes effect only with SWP_FRAMECHANGED.
  main.setWindowLong(GWL_STYLE, main.getWindowLong(GWL_STYLE) & ~Param(WS_HSCROLL));
  EXPECT_EQ(log.take(), "\n");
  main.setWindowPos(0, 0, 0, 0, SWP_NOMOVE | SWP_NOSIZE | SWP_FRAMECHANGED);
  EXPECT_EQ(log.take(), "\nmain size 184,200\n");
}

TEST_F(ScrollBar, ClampsPositionToRange) {
  main.setScrollPos(SB_VERT, 99);
  EXPECT_EQ(main.getScrollPos(SB_VERT), 75);
  main.setScrollPos(SB_VERT, -5);
  EXPECT_EQ(main.getScrollPos(SB_VERT), 0);
}

TEST_F(ScrollBar, ArrowRepeatsWhileHeld) {
  person.moveTo(main, {190, 180});
  log.take();
  person.mouseButton(/*down=*/true);
  EXPECT_EQ(takeScrollMessages(), "main vscroll 1,0 -\n");
  person.wait(500);  // The request repeats after 400, 450 and 500 milliseconds.
  EXPECT_EQ(takeScrollMessages(), "main vscroll 1,0 -\nmain vscroll 1,0 -\nmain vscroll 1,0 -\n");
  person.mouseButton(/*down=*/false);
  EXPECT_EQ(takeScrollMessages(), "main vscroll 8,0 -\n");
  person.wait(500);
  EXPECT_EQ(takeScrollMessages(), "");

  person.click(main, {150, 190});
  EXPECT_EQ(takeScrollMessages(), "main hscroll 3,0 -\nmain hscroll 8,0 -\n");
}

TEST_F(ScrollBar, ReportsDraggedThumbWithoutMovingIt) {
  // The thumb is 38 pixels long and can travel 114. It is dragged half of that way.
  person.drag(main, {190, 20}, {190, 77});
  EXPECT_EQ(takeScrollMessages(), "main vscroll 5,18 -\nmain vscroll 5,38 -\nmain vscroll 4,38 -\nmain vscroll 8,0 -\n");
  EXPECT_EQ(main.getScrollPos(SB_VERT), 0);  // Setting the position is up to the window.
}

TEST_F(ScrollBar, HeldThumbDoesNotRepeatAfterAClickOnAnArrow) {
  person.click(main, {190, 180});
  person.moveTo(main, {190, 20});
  person.mouseButton(/*down=*/true);
  log.take();
  person.wait(1000);
  EXPECT_EQ(takeScrollMessages(), "");
}

TEST_F(ScrollBar, ControlReportsToItsParent) {
  registerClass({.name = "bar", .proc = [](Window window, unsigned message, Param wParam, Param lParam) -> Param {
                   if (message == WM_LBUTTONDOWN) pressScrollBar(window, SB_CTL, window.clientToScreen(pointOf(lParam)));
                   return defWindowProc(window, message, wParam, lParam);
                 }});
  constexpr unsigned verticalStyle = 1;
  const Window bar = createWindow({.className = "bar", .style = visibleChild | verticalStyle, .width = 16, .height = 40, .parent = main});
  bar.setScrollInfo(SB_CTL, {0, 10, 1, 0});
  person.click(bar, {8, 30});  // The bar is too short for a thumb.
  const std::string expected = "main vscroll 1,0 ";
  EXPECT_TRUE(takeScrollMessages().starts_with(expected));
  EXPECT_EQ(main.getClientRect().right, 184);
}

}  // namespace
}  // namespace platform
