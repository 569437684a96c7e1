#include <ctime>

#include "platform/window/testing/messagelog.h"

namespace platform {
namespace {

TEST(Window, TellsOfCreationInOrder) {
  Person person;
  MessageLog heard;
  const Window main = heard.addWindow("main", WS_VISIBLE | WS_BORDER, {10, 20, 310, 220});
  EXPECT_EQ(heard.take(), R"(
main create
main move 11,21
main size 298,198
main show 1
main activate 1 -
main setfocus -
)");
  heard.addWindow("inner", visibleChild, {5, 6, 55, 26}, main);
  EXPECT_EQ(heard.take(), R"(
inner create
inner move 5,6
inner size 50,20
inner show 1
)");
  EXPECT_FALSE(createWindow({.className = "unknown"}));
  heard.intercept = [](Window, unsigned message, Param, Param) { return message == WM_CREATE ? std::optional<Param>(-1) : std::nullopt; };
  EXPECT_FALSE(heard.addWindow("refused", visibleChild, {}, main));
  EXPECT_EQ(main.children().size(), 1u);
}

TEST(Window, TellsOfDestructionInOrder) {
  Person person;
  MessageLog heard;
  const Window main = heard.addWindow("main", WS_VISIBLE, {0, 0, 300, 200});
  const Window inner = heard.addWindow("inner", visibleChild, {0, 0, 100, 100}, main);
  const Window innermost = heard.addWindow("innermost", visibleChild, {0, 0, 50, 50}, inner);
  heard.addWindow("popup", WS_POPUP, {0, 0, 50, 50}, inner);
  innermost.setFocus();
  heard.take();
  inner.destroyWindow();
  EXPECT_EQ(heard.take(), R"(
inner show 0
innermost killfocus main
main setfocus innermost
popup destroy
popup ncdestroy
inner destroy
innermost destroy
innermost ncdestroy
inner ncdestroy
)");
  EXPECT_FALSE(inner.isWindow() || innermost.isWindow());
  EXPECT_TRUE(main.isWindow());
}

TEST(Window, CountsPopupsAmongTheChildrenOnlyWhenAsked) {
  Person person;
  MessageLog heard;
  const Window main = heard.addWindow("main", WS_VISIBLE, {10, 10, 300, 200});
  const Window box = heard.addWindow("box", WS_POPUP, {0, 0, 50, 50}, main);
  const Window list = heard.addWindow("list", WS_CHILD | WS_POPUP, {0, 0, 50, 50}, main);
  EXPECT_EQ(main.children(), std::vector{list});
  EXPECT_EQ(Window().children(), (std::vector{main, box, list}));
  EXPECT_EQ(list.getParent(), main);
  EXPECT_EQ(list.clientToScreen({}).x, 0);
  main.destroyWindow();
  EXPECT_TRUE(Window().children().empty());
}

// Whatever a window is being told, it may end there, alone or with its parent; whoever called goes on.
TEST(Window, MayEndInsideAnyOfItsHandlers) {
  MessageLog heard;
  struct Case {
    unsigned style;
    bool withParent;
    std::vector<unsigned> fatal;
  };
  const std::vector<unsigned> anywhere = {WM_CREATE,    WM_MOVE,       WM_SIZE,        WM_SHOWWINDOW, WM_SETFOCUS,  WM_KILLFOCUS,
                                          WM_ENABLE,    WM_CANCELMODE, WM_PAINT,       WM_ERASEBKGND, WM_NCHITTEST, WM_MOUSEACTIVATE,
                                          WM_SETCURSOR, WM_MOUSEMOVE,  WM_LBUTTONDOWN, WM_LBUTTONUP,  WM_KEYDOWN,   WM_CHAR,
                                          WM_KEYUP,     WM_MOUSEWHEEL, WM_TIMER,       WM_HSCROLL,    WM_VSCROLL,   WM_SETTEXT,
                                          WM_GETTEXT,   WM_CLOSE,      WM_USER,        WM_DESTROY,    WM_NCDESTROY};
  const Case cases[] = {{visibleChild, false, anywhere},
                        {visibleChild, true, anywhere},
                        {WS_POPUP | WS_VISIBLE, false, {WM_ACTIVATE}},
                        {WS_POPUP | WS_VISIBLE, true, {WM_ACTIVATE}}};
  for (const Case& one : cases) {
    for (const unsigned fatal : one.fatal) {
      SCOPED_TRACE(fatal);
      Person person;
      const Window main = heard.addWindow("main", WS_VISIBLE, {0, 0, 300, 200});
      bool met = false;
      heard.intercept = [&](Window window, unsigned message, Param, Param) -> std::optional<Param> {
        if (message != fatal || met || window == main) return std::nullopt;
        met = true;
        Dc dc = window.getDc();
        (one.withParent ? main : window).destroyWindow();
        dc.fillRect({0, 0, 50, 50}, 0);  // onto what is no longer seen
        return std::nullopt;
      };
      const Window inner = heard.addWindow("inner", one.style | WS_BORDER, {0, 0, 200, 100}, main);
      inner.setFocus();
      inner.setTimer(1, 100);
      inner.setScrollInfo(SB_VERT, {0, 100, 10, 0});
      inner.setScrollInfo(SB_HORZ, {0, 100, 10, 0});
      inner.setWindowText(inner.getWindowText() + "!");
      inner.postMessage(WM_USER);
      person.click(inner, {20, 20});
      person.click(inner, {190, 75});
      person.click(inner, {180, 90});
      person.type("a");
      person.wheel(inner, {20, 20}, 1);
      person.wait(100);
      inner.moveWindow(1, 1, 100, 90);
      inner.enableWindow(false);
      inner.sendMessage(WM_CLOSE);
      EXPECT_TRUE(met);
      EXPECT_FALSE(inner.isWindow());
      EXPECT_EQ(main.isWindow(), !one.withParent);
      heard.intercept = nullptr;
    }
  }
}

TEST(Window, KeepsWhatItIsGiven) {
  Person person;
  MessageLog heard;
  const Window main = heard.addWindow("main", 0, {0, 0, 300, 200});
  const Window field = createWindow({.className = "HEARD", .style = WS_CHILD, .parent = main, .id = 7, .instance = 3});
  EXPECT_EQ(main.getDlgItem(7), field);
  EXPECT_EQ(field.setWindowLong(GWL_ID, 8), 7);
  EXPECT_EQ(main.getDlgItem(8), field);
  EXPECT_FALSE(main.getDlgItem(7));
  EXPECT_EQ(field.getWindowLong(GWL_HINSTANCE), 3);
  field.setWindowLong(3, 44);
  EXPECT_EQ(field.getWindowLong(3), 44);
  EXPECT_EQ(field.getWindowLong(4), 0);
  field.setProp("note", 5);
  EXPECT_EQ(field.getProp("note"), 5);
  field.setProp("note", 0);
  EXPECT_EQ(field.getProp("note"), 0);

  field.setWindowText("abcdef");
  EXPECT_EQ(field.getWindowText(), "abcdef");
  char few[4];
  EXPECT_EQ(field.sendMessage(WM_GETTEXT, sizeof few, param(few)), 3);
  EXPECT_STREQ(few, "abc");

  main.destroyWindow();
  EXPECT_EQ(field.setWindowLong(GWL_USERDATA, 1), 0);
  EXPECT_EQ(field.getWindowText(), "");
  EXPECT_EQ(field.getClass().name, "");
}

// Twice as many windows take twice as long, whoever of them is made, found, told or ended.
TEST(Window, TenThousandAreAsQuickAsTen) {
  Person person;
  MessageLog heard;
  const auto microsecondsEach = [&](int count) {
    const std::clock_t begun = std::clock();  // of this process alone
    const Window main = createWindow({.className = "heard", .style = WS_VISIBLE, .width = 1000, .height = 1000});
    for (int id = 1; id <= count; id++) {
      createWindow({.className = "heard",
                    .style = visibleChild,
                    .x = id % 100 * 10,
                    .y = id / 100 * 10,
                    .width = 10,
                    .height = 10,
                    .parent = main,
                    .id = id});
    }
    for (int id = count; id >= 1; id--) main.getDlgItem(id).postMessage(WM_USER);
    person.wait(0);
    for (int id = 1; id <= count; id++) main.getDlgItem(id * 7919 % count + 1).destroyWindow();
    EXPECT_TRUE(main.children().empty());
    main.destroyWindow();
    return double(std::clock() - begun) * 1e6 / CLOCKS_PER_SEC / count;
  };
  microsecondsEach(1000);
  const double few = microsecondsEach(1000), many = microsecondsEach(10000);
  EXPECT_LT(many, few * 4) << "microseconds for each window";
}

}  // namespace
}  // namespace platform
