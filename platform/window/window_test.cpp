
#include <gtest/gtest.h>

#include <ctime>
#include <optional>
#include <vector>

#include "platform/window/testing/messagelog.h"

namespace platform {
namespace {

TEST(Window, CreationSendsMessagesInOrder) {
  Person person;
  MessageLog log;
  const Window main = log.addWindow("main", WS_VISIBLE | WS_BORDER, {10, 20, 310, 220});
  EXPECT_EQ(log.take(), R"(
main create
main move 11,21
main size 298,198
main show 1
main activate 1 -
main setfocus -
)");

  log.addWindow("inner", visibleChild, {5, 6, 55, 26}, main);
  EXPECT_EQ(log.take(), R"(
inner create
inner move 5,6
inner size 50,20
inner show 1
)");

  EXPECT_FALSE(createWindow({.className = "unknown"}));
  log.forceResult(WM_CREATE, -1);
  EXPECT_FALSE(log.addWindow("refused", visibleChild, {}, main));
  EXPECT_EQ(main.children().size(), 1u);
}

TEST(Window, DestructionSendsMessagesInOrder) {
  Person person;
  MessageLog log;
  const Window main = log.addWindow("main", WS_VISIBLE, {0, 0, 300, 200});
  const Window inner = log.addWindow("inner", visibleChild, {0, 0, 100, 100}, main);
  const Window innermost = log.addWindow("innermost", visibleChild, {0, 0, 50, 50}, inner);
  log.addWindow("popup", WS_POPUP, {0, 0, 50, 50}, inner);
  innermost.setFocus();
  log.take();
  inner.destroyWindow();
  EXPECT_EQ(log.take(), R"(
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

TEST(Window, PopupIsAChildOnlyWithChildStyle) {
  Person person;
  MessageLog log;
  const Window main = log.addWindow("main", WS_VISIBLE, {10, 10, 300, 200});
  const Window box = log.addWindow("box", WS_POPUP, {0, 0, 50, 50}, main);
  const Window list = log.addWindow("list", WS_CHILD | WS_POPUP, {0, 0, 50, 50}, main);
  EXPECT_EQ(main.children(), std::vector{list});
  EXPECT_EQ(Window().children(), (std::vector{main, box, list}));
  EXPECT_EQ(list.getParent(), main);
  EXPECT_EQ(list.clientToScreen({}).x, 0);
  main.destroyWindow();
  EXPECT_TRUE(Window().children().empty());
}

// A window may be destroyed in any of its handlers, alone or together with its parent, and the caller carries on unharmed.
TEST(Window, CanBeDestroyedInAnyHandler) {
  MessageLog log;
  enum class Victim { window, parent };
  struct Case {
    unsigned style;
    Victim victim;
    std::vector<unsigned> fatalMessages;
  };
  const std::vector<unsigned> childMessages = {WM_CREATE,    WM_MOVE,       WM_SIZE,        WM_SHOWWINDOW, WM_SETFOCUS,  WM_KILLFOCUS,
                                               WM_ENABLE,    WM_CANCELMODE, WM_PAINT,       WM_ERASEBKGND, WM_NCHITTEST, WM_MOUSEACTIVATE,
                                               WM_SETCURSOR, WM_MOUSEMOVE,  WM_LBUTTONDOWN, WM_LBUTTONUP,  WM_KEYDOWN,   WM_CHAR,
                                               WM_KEYUP,     WM_MOUSEWHEEL, WM_TIMER,       WM_HSCROLL,    WM_VSCROLL,   WM_SETTEXT,
                                               WM_GETTEXT,   WM_CLOSE,      WM_USER,        WM_DESTROY,    WM_NCDESTROY};
  const Case cases[] = {
      {visibleChild, Victim::window, childMessages},
      {visibleChild, Victim::parent, childMessages},
      {WS_POPUP | WS_VISIBLE, Victim::window, {WM_ACTIVATE}},
      {WS_POPUP | WS_VISIBLE, Victim::parent, {WM_ACTIVATE}},
  };

  for (const Case& testCase : cases) {
    for (const unsigned fatalMessage : testCase.fatalMessages) {
      SCOPED_TRACE(fatalMessage);
      Person person;
      const Window main = log.addWindow("main", WS_VISIBLE, {0, 0, 300, 200});
      bool destroyed = false;
      log.intercept = [&](Window window, unsigned message, Param, Param) -> std::optional<Param> {
        if (message != fatalMessage || destroyed || window == main) return std::nullopt;
        destroyed = true;
        Dc dc = window.getDc();
        (testCase.victim == Victim::parent ? main : window).destroyWindow();
        dc.fillRect({0, 0, 50, 50}, 0);  // The Dc outlives its window.
        return std::nullopt;
      };

      // These steps provoke each of the messages. The second and third click hit the scroll bars.
      const Window inner = log.addWindow("inner", testCase.style | WS_BORDER, {0, 0, 200, 100}, main);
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

      EXPECT_TRUE(destroyed);
      EXPECT_FALSE(inner.isWindow());
      EXPECT_EQ(main.isWindow(), testCase.victim == Victim::window);
      log.intercept = nullptr;
    }
  }
}

TEST(Window, StoresItsAttributes) {
  Person person;
  MessageLog log;
  const Window main = log.addWindow("main", 0, {0, 0, 300, 200});
  const Window field = createWindow({.className = "LOGGED", .style = WS_CHILD, .parent = main, .id = 7, .instance = 3});
  EXPECT_EQ(main.getDlgItem(7), field);
  EXPECT_EQ(field.setWindowLong(GWL_ID, 8), 7);
  EXPECT_EQ(main.getDlgItem(8), field);
  EXPECT_FALSE(main.getDlgItem(7));
  EXPECT_EQ(field.getWindowLong(GWL_HINSTANCE), 3);

  // The extra words have the indexes 0 to 3.
  field.setWindowLong(3, 44);
  EXPECT_EQ(field.getWindowLong(3), 44);
  EXPECT_EQ(field.getWindowLong(4), 0);

  field.setProp("note", 5);
  EXPECT_EQ(field.getProp("note"), 5);
  field.setProp("note", 0);
  EXPECT_EQ(field.getProp("note"), 0);

  field.setWindowText("abcdef");
  EXPECT_EQ(field.getWindowText(), "abcdef");
  char smallBuffer[4];
  EXPECT_EQ(field.sendMessage(WM_GETTEXT, sizeof smallBuffer, param(smallBuffer)), 3);
  EXPECT_STREQ(smallBuffer, "abc");

  main.destroyWindow();
  EXPECT_EQ(field.setWindowLong(GWL_USERDATA, 1), 0);
  EXPECT_EQ(field.getWindowText(), "");
  EXPECT_EQ(field.getClass().name, "");
}

// The time to create, find, paint and destroy a window must not grow with the number of its siblings.
TEST(Window, CostIsIndependentOfSiblingCount) {
  Person person;
  MessageLog log;
  const auto microsecondsPerWindow = [&](int count) {
    const std::clock_t startTime = std::clock();
    const Window main = createWindow({.className = MessageLog::plainClass, .style = WS_VISIBLE, .width = 1000, .height = 1000});
    for (int id = 1; id <= count; id++) {
      createWindow({.className = MessageLog::plainClass,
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

    // Multiplying by a prime visits all ids in a scattered order.
    for (int id = 1; id <= count; id++) main.getDlgItem(id * 7919 % count + 1).destroyWindow();
    EXPECT_TRUE(main.children().empty());
    main.destroyWindow();
    return double(std::clock() - startTime) * 1e6 / CLOCKS_PER_SEC / count;
  };

  // The first run only warms up the caches.
  microsecondsPerWindow(1000);
  const double few = microsecondsPerWindow(1000);

  // A busy machine can slow a single run several times over, so the best of a few counts.
  constexpr int maxAttempts = 5;
  double many = microsecondsPerWindow(10000);
  for (int attempt = 1; attempt < maxAttempts && many >= few * 4; attempt++) many = microsecondsPerWindow(10000);
  EXPECT_LT(many, few * 4) << "microseconds for each window";
}

}  // namespace
}  // namespace platform
