#include "platform/window/scrollbar.h"

#include "platform/window/testing/messagelog.h"

namespace platform {
namespace {

// A window of 200 x 200 with a client area of 184 x 184: bars of 184 pixels, shafts of 152.
struct ScrollBar : testing::Test {
  Person person;
  MessageLog heard;
  Window main = heard.addWindow("main", WS_VISIBLE, {0, 0, 200, 200});

  ScrollBar() {
    main.setScrollInfo(SB_HORZ, {0, 99, 25, 0});
    main.setScrollInfo(SB_VERT, {0, 99, 25, 0});
    person.wait(0);
    heard.take();
  }
  std::string scrolled() {
    std::string all;
    std::istringstream told(heard.take());
    for (std::string line; std::getline(told, line);) {
      if (line.find("scroll") != std::string::npos) all += line + "\n";
    }
    return all;
  }
};

TEST_F(ScrollBar, ComesAndGoesWithItsRange) {
  EXPECT_EQ(main.getClientRect().right, 184);
  main.setScrollInfo(SB_VERT, {});
  EXPECT_EQ(heard.take(), "\nmain size 200,184\n");
  main.showScrollBar(SB_BOTH, true);
  EXPECT_EQ(heard.take(), "\nmain size 184,184\n");
  main.setWindowLong(GWL_STYLE, main.getWindowLong(GWL_STYLE) & ~Param(WS_HSCROLL));
  EXPECT_EQ(heard.take(), "\n");
  main.setWindowPos(0, 0, 0, 0, SWP_NOMOVE | SWP_NOSIZE | SWP_FRAMECHANGED);
  EXPECT_EQ(heard.take(), "\nmain size 184,200\n");
}

TEST_F(ScrollBar, KeepsTheThumbInItsRange) {
  main.setScrollPos(SB_VERT, 99);
  EXPECT_EQ(main.getScrollPos(SB_VERT), 75);
  main.setScrollPos(SB_VERT, -5);
  EXPECT_EQ(main.getScrollPos(SB_VERT), 0);
}

TEST_F(ScrollBar, RepeatsWhileItIsHeld) {
  person.moveTo(main, {190, 180});
  heard.take();
  person.mouseButton(true);
  EXPECT_EQ(scrolled(), "main vscroll 1,0 -\n");
  person.wait(500);  // at 400, 450 and 500
  EXPECT_EQ(scrolled(), "main vscroll 1,0 -\nmain vscroll 1,0 -\nmain vscroll 1,0 -\n");
  person.mouseButton(false);
  EXPECT_EQ(scrolled(), "main vscroll 8,0 -\n");
  person.wait(500);
  EXPECT_EQ(scrolled(), "");
  person.click(main, {150, 190});
  EXPECT_EQ(scrolled(), "main hscroll 3,0 -\nmain hscroll 8,0 -\n");
}

TEST_F(ScrollBar, ReportsTheThumb) {
  person.drag(main, {190, 20}, {190, 77});  // half of the 114 pixels that the thumb of 38 can go
  EXPECT_EQ(scrolled(), "main vscroll 5,18 -\nmain vscroll 5,38 -\nmain vscroll 4,38 -\nmain vscroll 8,0 -\n");
  EXPECT_EQ(main.getScrollPos(SB_VERT), 0);  // the window moves it
}

TEST_F(ScrollBar, ServesAControl) {
  registerClass({.name = "bar", .proc = [](Window window, unsigned message, Param wParam, Param lParam) -> Param {
                   if (message == WM_LBUTTONDOWN) pressScrollBar(window, SB_CTL, window.clientToScreen(pointOf(lParam)));
                   return defWindowProc(window, message, wParam, lParam);
                 }});
  const Window bar = createWindow({.className = "bar", .style = WS_CHILD | WS_VISIBLE | 1, .width = 16, .height = 40, .parent = main});
  bar.setScrollInfo(SB_CTL, {0, 10, 1, 0});
  person.click(bar, {8, 30});  // too short for a thumb
  const std::string expected = "main vscroll 1,0 ";
  EXPECT_TRUE(scrolled().starts_with(expected));
  EXPECT_EQ(main.getClientRect().right, 184);
}

}  // namespace
}  // namespace platform
