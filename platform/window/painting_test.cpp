#include "platform/window/testing/messagelog.h"

namespace platform {
namespace {

constexpr Color red = 0x0000FF, green = 0x00FF00;

struct Painting : testing::Test {
  Person person;
  MessageLog heard;
  Window main = heard.addWindow("main", WS_VISIBLE, {0, 0, 100, 100});
  Window inner = heard.addWindow("inner", visibleChild, {10, 10, 50, 50}, main);

  Painting() { settle(); }
  void settle() {
    person.wait(0);
    heard.take();
  }
  static std::string due(Window window) {
    const Rect box = window.getUpdateRgn().getRgnBox();
    return std::to_string(box.left) + " " + std::to_string(box.top) + " " + std::to_string(box.right) + " " + std::to_string(box.bottom);
  }
};

TEST_F(Painting, DrawsInTheClientAreaBesideTheChildren) {
  main.getDc().fillRect({-10, -10, 200, 200}, red);
  inner.getDc().fillRect({-10, -10, 20, 200}, green);
  const Bitmap seen = main.picture();
  EXPECT_EQ(seen.getPixel({9, 30}), red);
  EXPECT_EQ(seen.getPixel({10, 30}), green);
  EXPECT_EQ(seen.getPixel({30, 30}), 0xFFFFFFu);
  EXPECT_EQ(seen.getPixel({50, 30}), red);
  EXPECT_EQ(inner.picture().getPixel({0, 0}), green);
}

TEST_F(Painting, RepaintsOnlyWhatIsDue) {
  main.getDc().fillRect({0, 0, 100, 100}, red);
  main.invalidateRect(Rect{60, 60, 70, 200});
  EXPECT_EQ(due(main), "60 60 70 100");
  EXPECT_EQ(due(inner), "0 0 0 0");
  main.validateRect(Rect{60, 60, 70, 65});
  settle();
  EXPECT_EQ(main.picture().getPixel({65, 64}), red);
  EXPECT_EQ(main.picture().getPixel({65, 65}), 0xFFFFFFu);
  EXPECT_EQ(main.picture().getPixel({70, 65}), red);

  main.invalidateRect({}, false);
  main.updateWindow();
  EXPECT_EQ(heard.take(), "\nmain paint 0\n");  // without being erased
}

TEST_F(Painting, KnowsWhatAppearsAndDisappears) {
  inner.showWindow(SW_HIDE);
  EXPECT_EQ(due(main), "10 10 50 50");
  inner.invalidateRect();
  EXPECT_EQ(due(inner), "0 0 0 0");
  settle();
  inner.showWindow(SW_SHOW);
  EXPECT_EQ(due(main), "0 0 0 0");
  EXPECT_EQ(due(inner), "0 0 40 40");
  settle();

  main.showWindow(SW_HIDE);
  main.showWindow(SW_SHOW);
  EXPECT_EQ(due(main), "0 0 100 100");
  EXPECT_EQ(due(inner), "0 0 40 40");
  settle();

  // What lay below a sibling is due as well.
  const Window above = heard.addWindow("above", visibleChild, {40, 40, 60, 60}, main);
  settle();
  above.destroyWindow();
  EXPECT_EQ(due(inner), "30 30 40 40");
}

TEST_F(Painting, FollowsTheSize) {
  heard.addWindow("whole", visibleChild, {60, 0, 80, 20}, main, "heard whole");
  const Window whole = main.children().back();
  settle();
  inner.moveWindow(10, 10, 50, 40);
  EXPECT_EQ(due(inner), "40 0 50 40");
  whole.moveWindow(60, 0, 20, 21);
  EXPECT_EQ(due(whole), "0 0 20 21");
  settle();
  main.getDc().fillRect({0, 0, 100, 100}, red);
  main.moveWindow(500, 500, 200, 100);
  EXPECT_EQ(due(main), "100 0 200 100");
  settle();
  EXPECT_EQ(main.picture().getPixel({99, 99}), red);
  EXPECT_EQ(main.picture().getPixel({100, 99}), 0xFFFFFFu);
  inner.moveWindow(0, 0, 1, 1, false);
  EXPECT_EQ(due(main), "0 0 0 0");
}

TEST_F(Painting, WaitsWhileRedrawIsOff) {
  main.sendMessage(WM_SETREDRAW, 0);
  main.invalidateRect();
  inner.invalidateRect();
  settle();
  EXPECT_EQ(due(main), "0 0 100 100");
  EXPECT_FALSE(waitMessage());
  main.sendMessage(WM_SETREDRAW, 1);
  person.wait(0);
  EXPECT_EQ(heard.take(), "\nmain paint 0\nmain erase\ninner paint 0\ninner erase\n");
}

TEST_F(Painting, KeepsItsOwnDcWhereTheClassAsks) {
  registerClass({.name = "own", .style = CS_OWNDC, .proc = defWindowProc});
  const Window own = createWindow({.className = "own", .style = visibleChild, .width = 10, .height = 10, .parent = main});
  own.getDc().setTextColor(red);
  EXPECT_EQ(own.getDc().getTextColor(), red);
  own.showWindow(SW_HIDE);
  EXPECT_EQ(own.getDc().getTextColor(), red);
  inner.getDc().setTextColor(red);
  EXPECT_EQ(inner.getDc().getTextColor(), 0u);
}

}  // namespace
}  // namespace platform
