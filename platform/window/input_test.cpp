#include "platform/window/display.h"
#include "platform/window/testing/messagelog.h"

namespace platform {
namespace {

struct Input : testing::Test {
  Person person;
  MessageLog heard;
  Window main = heard.addWindow("main", WS_VISIBLE, {100, 100, 400, 300});
  Window inner = heard.addWindow("inner", visibleChild | WS_BORDER, {10, 10, 110, 60}, main, "heard twice");

  Input() {
    person.wait(0);
    heard.take();
  }
  void answer(unsigned to, Param with) {
    heard.intercept = [=](Window, unsigned message, Param, Param) { return message == to ? std::optional(with) : std::nullopt; };
  }
};

TEST_F(Input, TellsOfAPressInOrder) {
  person.click(inner, {4, 5});
  EXPECT_EQ(heard.take(), R"(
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
  person.moveTo(inner, {-1, 0});  // the border
  EXPECT_EQ(heard.take(), R"(
inner hittest 110,111
inner setcursor inner 18,160
main setcursor inner 18,160
inner ncmove 18 110,111
)");
  answer(WM_MOUSEACTIVATE, MA_NOACTIVATEANDEAT);
  person.mouseButton(true);
  EXPECT_EQ(heard.take(), R"(
inner hittest 110,111
inner mouseactivate main 18,161
)");
}

TEST_F(Input, GoesToWhatLiesUnderThePointer) {
  const Window above = heard.addWindow("above", visibleChild, {10, 10, 60, 60}, main);
  const auto under = [&] {
    heard.take();
    person.moveTo(main, {20, 20});
    const std::string told = heard.take();
    const auto move = told.find(" mousemove");
    return move == std::string::npos ? "nobody" : told.substr(told.rfind('\n', move) + 1, move - told.rfind('\n', move) - 1);
  };
  EXPECT_EQ(under(), "above");
  above.enableWindow(false);
  EXPECT_EQ(under(), "inner");
  inner.showWindow(SW_HIDE);
  EXPECT_EQ(under(), "main");
  above.enableWindow(true);
  heard.intercept = [&](Window window, unsigned message, Param, Param) {
    return message == WM_NCHITTEST && window == above ? std::optional<Param>(HTTRANSPARENT) : std::nullopt;
  };
  EXPECT_EQ(under(), "main");
  main.enableWindow(false);
  EXPECT_EQ(under(), "nobody");
}

TEST_F(Input, MakesADoubleClickOfTwoPresses) {
  const auto presses = [&](Window window, unsigned pause, int apart) {
    person.click(window, {5, 5});
    person.wait(pause);
    heard.take();
    mouseInput(window.clientToScreen({5 + apart, 5}), VK_LBUTTON, true);
    mouseInput(window.clientToScreen({5 + apart, 5}), VK_LBUTTON, false);
    person.wait(0);
    return heard.take().find("double") != std::string::npos;
  };
  EXPECT_TRUE(presses(inner, 500, 2));
  EXPECT_FALSE(presses(inner, 501, 0));
  EXPECT_FALSE(presses(inner, 0, 3));
  EXPECT_FALSE(presses(main, 0, 0));  // its class asks for none
  heard.take();
  heard.intercept = [](Window, unsigned message, Param, Param) {
    return message < WM_MOUSEMOVE ? std::optional<Param>(HTCLIENT) : std::nullopt;
  };
  person.doubleClick(inner, {5, 5});
  const std::string told = heard.take();
  EXPECT_LT(told.find("inner down"), told.find("inner up"));
  EXPECT_LT(told.find("inner up"), told.find("inner double"));
  EXPECT_LT(told.find("inner double"), told.rfind("inner up"));
}

TEST_F(Input, FollowsTheCapture) {
  inner.setCapture();
  person.moveTo(main, {0, 0});
  person.mouseButton(true, VK_RBUTTON);
  EXPECT_EQ(heard.take(), R"(
inner mousemove 0 -11,-11
inner rdown 2 -11,-11
)");
  inner.sendMessage(WM_CANCELMODE);
  EXPECT_FALSE(getCapture());
}

TEST_F(Input, TellsOfKeysInOrder) {
  inner.setFocus();
  heard.take();
  keyInput('A', true, "a");
  keyInput('A', true, "a");  // held down
  keyInput('A', false);
  person.press(VK_RETURN);
  person.press('C', MK_CONTROL);
  EXPECT_EQ(heard.take(), R"(
inner keydown 65 0,0
inner char 97
inner keydown 65 0,16384
inner char 97
inner keyup 65 0,-16384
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
  EXPECT_EQ(heard.take(), R"(
inner syskeydown 18
inner syskeydown 83
inner syschar 115
inner syscommand 61696 115
inner syskeyup 83
inner syskeyup 18
)");
  person.wheel(main, {1, 2}, -1);
  EXPECT_TRUE(heard.take().ends_with("inner wheel 0,-120 101,102\nmain wheel 0,-120 101,102\n"));
  person.press(VK_F4, MK_ALT);
  EXPECT_FALSE(main.isWindow());
}

// What is typed ahead goes to whoever has the focus when its turn comes.
TEST_F(Input, FollowsTheFocus) {
  heard.intercept = [&](Window window, unsigned message, Param wParam, Param) -> std::optional<Param> {
    if (message == WM_CHAR && wParam == '\t') (window == main ? inner : main).setFocus();
    return std::nullopt;
  };
  person.type("a\tb");
  const std::string told = heard.take();
  EXPECT_NE(told.find("main char 97"), std::string::npos);
  EXPECT_NE(told.find("inner char 98"), std::string::npos);
}

TEST_F(Input, ShowsKeysToWhoeverStandsAroundFirst) {
  static std::string seen;
  registerClass({.name = "leader", .proc = defWindowProc, .keyFilter = [](Window, const Message& message) {
                   seen += std::to_string(message.message) + " " + std::to_string(message.wParam) + "\n";
                   return message.wParam == VK_TAB;
                 }});
  const Window leader = createWindow({.className = "leader", .style = WS_VISIBLE, .width = 100, .height = 100});
  heard.addWindow("field", visibleChild, {0, 0, 50, 50}, leader).setFocus();
  person.wait(0);
  heard.take();
  person.type("\ta");
  EXPECT_EQ(seen, "256 9\n257 9\n256 65\n258 97\n257 65\n");  // no character of a key that was dealt with
  EXPECT_EQ(heard.take(), "\nfield keydown 65 0,0\nfield char 97\nfield keyup 65 0,-16384\n");
}

}  // namespace
}  // namespace platform
