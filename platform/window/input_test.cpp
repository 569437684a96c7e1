#include <gtest/gtest.h>

#include <cstddef>
#include <functional>
#include <optional>
#include <string>

#include "platform/window/display.h"
#include "platform/window/testing/messagelog.h"

namespace platform {
namespace {

struct Input : testing::Test {
  Person person;
  MessageLog log;
  Window main = log.addWindow("main", WS_VISIBLE, {100, 100, 400, 300});
  Window inner = log.addWindow("inner", visibleChild | WS_BORDER, {10, 10, 110, 60}, main, MessageLog::doubleClickClass);

  Input() {
    person.wait(0);
    log.take();
  }

  void clickAt(Point screen) {
    mouseInput(screen, VK_LBUTTON, /*down=*/true);
    mouseInput(screen, VK_LBUTTON, /*down=*/false);
  }

  // Clicks once, and after a pause twice more at this distance. Returns what the windows have received since the pause.
  std::string clickAgain(unsigned pause, Point distance) {
    clickAt({200, 280});
    person.wait(0);
    person.wait(pause);
    log.take();
    clickAt({200 + distance.x, 280 + distance.y});
    clickAt({200 + distance.x, 280 + distance.y});
    person.wait(0);
    return log.take();
  }
};

// In the lines with "setcursor" and "mouseactivate", the numbers are the hit-test code and the mouse message that follows.
TEST_F(Input, ClickSendsMessagesInOrder) {
  person.click(inner, {4, 5});
  EXPECT_EQ(log.take(), R"(
inner hittest 115,116
inner setcursor inner 1,512
main setcursor inner 1,512
inner mousemove 0 4,5
inner hittest 115,116
inner mouseactivate main 1,513
main mouseactivate main 1,513
inner setcursor inner 1,513
main setcursor inner 1,513
inner down 1 4,5
inner hittest 115,116
inner setcursor inner 1,514
main setcursor inner 1,514
inner up 0 4,5
)");

  // This point is on the border.
  person.moveTo(inner, {-1, 0});
  EXPECT_EQ(log.take(), R"(
inner hittest 110,111
inner setcursor inner 18,160
main setcursor inner 18,160
inner ncmove 18 110,111
)");

  log.forceResult(WM_MOUSEACTIVATE, MA_NOACTIVATEANDEAT);
  person.mouseButton(/*down=*/true);
  EXPECT_EQ(log.take(), R"(
inner hittest 110,111
inner mouseactivate main 18,161
)");
}

TEST_F(Input, MouseGoesToTopmostWindowThatAcceptsIt) {
  const Window above = log.addWindow("above", visibleChild, {10, 10, 60, 60}, main);
  const auto receiverOfMouseMove = [&] {
    log.take();
    person.moveTo(main, {20, 20});
    const std::string lines = log.take();
    const std::size_t nameEnd = lines.find(" mousemove");
    if (nameEnd == std::string::npos) return std::string("none");
    const std::size_t nameStart = lines.rfind('\n', nameEnd) + 1;
    return lines.substr(nameStart, nameEnd - nameStart);
  };

  EXPECT_EQ(receiverOfMouseMove(), "above");
  above.enableWindow(false);
  EXPECT_EQ(receiverOfMouseMove(), "inner");
  inner.showWindow(SW_HIDE);
  EXPECT_EQ(receiverOfMouseMove(), "main");
  above.enableWindow(true);
  log.intercept = [&](Window window, unsigned message, Param, Param) {
    return message == WM_NCHITTEST && window == above ? std::optional<Param>(HTTRANSPARENT) : std::nullopt;
  };
  EXPECT_EQ(receiverOfMouseMove(), "main");
  main.enableWindow(false);
  EXPECT_EQ(receiverOfMouseMove(), "none");
}

TEST_F(Input, DoubleClickNeedsTwoQuickPressesAtOnePlace) {
  const auto isDoubleClick = [&](Window window, unsigned pause, int distance) {
    person.click(window, {5, 5});
    person.wait(pause);
    log.take();
    mouseInput(window.clientToScreen({5 + distance, 5}), VK_LBUTTON, /*down=*/true);
    mouseInput(window.clientToScreen({5 + distance, 5}), VK_LBUTTON, /*down=*/false);
    person.wait(0);
    return log.take().find("double") != std::string::npos;
  };
  EXPECT_TRUE(isDoubleClick(inner, 500, 2));
  EXPECT_FALSE(isDoubleClick(inner, 501, 0));
  EXPECT_FALSE(isDoubleClick(inner, 0, 3));
  EXPECT_FALSE(isDoubleClick(main, 0, 0));  // Its class lacks CS_DBLCLKS.

  log.take();
  person.doubleClick(inner, {5, 5});
  const std::string lines = log.take();
  EXPECT_LT(lines.find("inner down"), lines.find("inner up"));
  EXPECT_LT(lines.find("inner up"), lines.find("inner double"));
  EXPECT_LT(lines.find("inner double"), lines.rfind("inner up"));
}

TEST_F(Input, DoubleClickNeedsTwoPressesWithNothingBetween) {
  const struct {
    const char* name;
    std::function<void()> input;
    bool isDoubleClick;
  } cases[] = {
      {"key",
       [] {
         keyInput(VK_DOWN, /*down=*/true);
         keyInput(VK_DOWN, /*down=*/false);
       },
       false},
      {"text without a key", [] { keyInput(0, /*down=*/true, "x"); }, false},
      {"wheel", [] { wheelInput(-1); }, false},
      {"release of an earlier key", [] { keyInput(VK_DOWN, /*down=*/false); }, true},
      {"Shift", [] { keyInput(VK_SHIFT, /*down=*/true); }, true},
  };
  for (const auto& [name, input, isDoubleClick] : cases) {
    person.click(inner, {5, 5});
    log.take();
    input();
    clickAt(inner.clientToScreen({5, 5}));
    person.wait(0);
    EXPECT_EQ(log.take().find("double") != std::string::npos, isDoubleClick) << name;
    releaseKeys();
  }
}

// Two clicks, of which the first changes the window under the pointer, and whether the second one reaches the new one.
const struct {
  unsigned pause;
  Point distance;
  bool isReached;
} secondClicks[] = {{0, {0, 0}, false}, {400, {2, -2}, false}, {600, {0, 0}, true}, {0, {0, 15}, true}};

TEST_F(Input, SecondClickDoesNotReachWhatClosedWindowHasCovered) {
  for (const auto& [pause, distance, reachesMain] : secondClicks) {
    const Window list = log.addWindow("list", WS_VISIBLE | WS_POPUP, {150, 250, 250, 350}, main);
    log.intercept = [&](Window window, unsigned message, Param, Param) {
      if (window == list && message == WM_LBUTTONUP) list.showWindow(SW_HIDE);
      return std::nullopt;
    };
    const std::string lines = clickAgain(pause, distance);
    EXPECT_EQ(lines.find("main down") != lines.npos, reachesMain) << pause;
    EXPECT_EQ(lines.find("main up") != lines.npos, reachesMain) << pause;
    person.wait(1000);
  }
}

TEST_F(Input, SecondClickDoesNotReachWindowThatFirstHasOpened) {
  for (const auto& [pause, distance, reachesQuestion] : secondClicks) {
    Window question;
    log.intercept = [&](Window window, unsigned message, Param, Param) {
      if (window == main && message == WM_LBUTTONUP)
        question = log.addWindow("question", WS_VISIBLE | WS_POPUP, {150, 250, 250, 350}, main);
      return std::nullopt;
    };
    const std::string lines = clickAgain(pause, distance);
    EXPECT_EQ(lines.find("question down") != lines.npos, reachesQuestion) << pause;
    EXPECT_EQ(lines.find("question up") != lines.npos, reachesQuestion) << pause;
    EXPECT_EQ(lines.find("main down"), lines.npos) << pause;
    question.destroyWindow();
    person.wait(1000);
  }
}

TEST_F(Input, ClickAfterAKeyReachesWhatClosedWindowHasCovered) {
  const Window list = log.addWindow("list", WS_VISIBLE | WS_POPUP, {150, 250, 250, 350}, main);
  log.intercept = [&](Window window, unsigned message, Param, Param) {
    if (window == list && message == WM_LBUTTONUP) list.showWindow(SW_HIDE);
    return std::nullopt;
  };
  clickAt({200, 280});
  person.press(VK_TAB);
  log.take();
  clickAt({200, 280});
  person.wait(0);
  EXPECT_NE(log.take().find("main down"), std::string::npos);
}

TEST_F(Input, SecondClickThatHasWaitedDoesNotReachANewWindow) {
  Window question;
  log.intercept = [&](Window window, unsigned message, Param, Param) -> std::optional<Param> {
    if (window != main || message != WM_LBUTTONUP) return std::nullopt;

    // The program is busy for a while before it asks. The second click is already waiting.
    postQuitMessage();
    person.wait(100);
    question = log.addWindow("question", WS_VISIBLE | WS_POPUP, {150, 250, 250, 350}, main);
    person.wait(0);
    cancelQuitMessage();
    return std::nullopt;
  };
  clickAt({200, 280});
  clickAt({200, 280});
  person.wait(0);
  EXPECT_EQ(log.take().find("question down"), std::string::npos);
}

TEST_F(Input, MouseGoesToCapturingWindow) {
  inner.setCapture();
  person.moveTo(main, {0, 0});
  person.mouseButton(/*down=*/true, VK_RBUTTON);
  EXPECT_EQ(log.take(), R"(
inner mousemove 0 -11,-11
inner rdown 2 -11,-11
)");
  inner.sendMessage(WM_CANCELMODE);
  EXPECT_FALSE(getCapture());
}

// For "keydown" and "keyup", the last number is the high word of lParam: 16384 if the key was down, and -16384 if it is also released.
TEST_F(Input, KeysSendMessagesInOrder) {
  inner.setFocus();
  log.take();
  keyInput('A', /*down=*/true, "a");
  keyInput('A', /*down=*/true, "a");  // The held key repeats.
  keyInput('A', /*down=*/false);

  // X11 reports a text for keys with Ctrl, too. The command types nothing.
  keyInput(VK_CONTROL, /*down=*/true);
  keyInput('1', /*down=*/true, "1");
  keyInput('1', /*down=*/false);
  keyInput(VK_CONTROL, /*down=*/false);
  person.press(VK_RETURN);
  person.press('C', MK_CONTROL);
  EXPECT_EQ(log.take(), R"(
inner keydown 65 0,0
inner char 97
inner keydown 65 0,16384
inner char 97
inner keyup 65 0,-16384
inner keydown 17 0,0
inner keydown 49 0,0
inner keyup 49 0,-16384
inner keyup 17 0,-16384
inner keydown 13 0,0
inner char 13
inner keyup 13 0,-16384
inner keydown 17 0,0
inner keydown 67 0,0
inner char 3
inner keyup 67 0,-16384
inner keyup 17 0,-16384
)");

  person.press('S', MK_ALT);
  EXPECT_EQ(log.take(), R"(
inner syskeydown 18
inner syskeydown 83
inner syschar 115
inner syscommand 61696 115
inner syskeyup 83
inner syskeyup 18
)");

  person.wheel(main, {1, 2}, -1);
  EXPECT_TRUE(log.take().ends_with("inner wheel 0,-120 101,102\nmain wheel 0,-120 101,102\n"));
  person.press(VK_F4, MK_ALT);
  EXPECT_FALSE(main.isWindow());
}

TEST_F(Input, TheWheelScrollsTheNeighborUnderThePointer) {
  const Window neighbor = log.addWindow("neighbor", visibleChild, {60, 0, 100, 50}, main);
  const Window field = log.addWindow("field", visibleChild, {0, 0, 20, 20}, inner);
  const auto receiverAt = [&](Window window) {
    log.take();
    person.wheel(window, {1, 1}, -1);
    const std::string lines = log.take();
    const std::size_t end = lines.find(" wheel");
    const std::size_t start = lines.rfind('\n', end) + 1;
    return lines.substr(start, end - start);
  };
  field.setFocus();
  EXPECT_EQ(receiverAt(neighbor), "neighbor");
  EXPECT_EQ(receiverAt(inner), "field");
  neighbor.enableWindow(false);
  EXPECT_EQ(receiverAt(neighbor), "field");
}

TEST_F(Input, TypeAheadFollowsTheFocus) {
  log.intercept = [&](Window window, unsigned message, Param wParam, Param) -> std::optional<Param> {
    if (message == WM_CHAR && wParam == '\t') (window == main ? inner : main).setFocus();
    return std::nullopt;
  };
  person.type("a\tb");
  const std::string lines = log.take();
  EXPECT_NE(lines.find("main char 97"), std::string::npos);
  EXPECT_NE(lines.find("inner char 98"), std::string::npos);
}

TEST_F(Input, KeyFilterOfAncestorSeesKeysFirst) {
  static std::string filtered;
  registerClass({.name = "filtering", .proc = defWindowProc, .keyFilter = [](Window, const Message& message) {
                   filtered += std::to_string(message.message) + " " + std::to_string(message.wParam) + "\n";
                   return message.wParam == VK_TAB;
                 }});
  const Window filtering = createWindow({.className = "filtering", .style = WS_VISIBLE, .width = 100, .height = 100});
  log.addWindow("field", visibleChild, {0, 0, 50, 50}, filtering).setFocus();
  person.wait(0);
  log.take();
  person.type("\ta");

  // The numbers are WM_KEYDOWN (256), WM_KEYUP (257) and WM_CHAR (258). The consumed Tab key produces no character.
  EXPECT_EQ(filtered, "256 9\n257 9\n256 65\n258 97\n257 65\n");
  EXPECT_EQ(log.take(), "\nfield keydown 65 0,0\nfield char 97\nfield keyup 65 0,-16384\n");
}

}  // namespace
}  // namespace platform
