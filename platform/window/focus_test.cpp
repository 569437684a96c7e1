#include <gtest/gtest.h>

#include <functional>
#include <optional>

#include "platform/window/testing/messagelog.h"

namespace platform {
namespace {

struct Focus : testing::Test {
  Person person;
  MessageLog log;
  Window main = log.addWindow("main", WS_VISIBLE, {0, 0, 300, 200});
  Window one = log.addWindow("one", visibleChild, {0, 0, 100, 100}, main);
  Window two = log.addWindow("two", visibleChild, {100, 0, 200, 100}, main);

  Focus() { log.take(); }
};

TEST_F(Focus, SendsMessagesOnlyForRealChanges) {
  one.setFocus();
  one.setFocus();
  EXPECT_EQ(log.take(), R"(
main killfocus one
one setfocus main
)");

  // A handler of WM_KILLFOCUS redirects the focus, as a field does that refuses invalid input.
  log.intercept = [&](Window, unsigned message, Param wParam, Param) -> std::optional<Param> {
    if (message == WM_KILLFOCUS && wParam == two.id()) main.setFocus();
    return std::nullopt;
  };
  two.setFocus();
  EXPECT_EQ(getFocus(), main);
  EXPECT_EQ(log.take(), R"(
one killfocus two
two killfocus main
main setfocus two
)");
}

TEST_F(Focus, MovesToParentOfHiddenDisabledOrDestroyedWindow) {
  const Window inner = log.addWindow("inner", visibleChild, {0, 0, 50, 50}, one);
  const struct {
    const char* name;
    std::function<void()> change;
  } cases[] = {
      {"hidden", [&] { one.showWindow(SW_HIDE); }},
      {"disabled", [&] { one.enableWindow(false); }},
      {"destroyed", [&] { one.destroyWindow(); }},
  };
  for (const auto& [name, change] : cases) {
    one.showWindow(SW_SHOW);
    one.enableWindow(true);
    inner.setFocus();
    EXPECT_EQ(getFocus(), inner) << name;
    change();
    EXPECT_EQ(getFocus(), main) << name;
    two.setFocus();
  }

  // A disabled window cannot take the focus, but a hidden window can.
  two.enableWindow(false);
  two.setFocus();
  EXPECT_EQ(getFocus(), main);
  const Window hidden = log.addWindow("hidden", WS_CHILD, {}, main);
  hidden.setFocus();
  EXPECT_EQ(getFocus(), hidden);
}

TEST_F(Focus, IsRestoredWhenTopLevelWindowIsReactivated) {
  one.setFocus();
  log.take();
  const Window other = log.addWindow("other", WS_VISIBLE, {300, 0, 400, 100});
  EXPECT_EQ(log.take(), R"(
other create
other move 300,0
other size 100,100
other show 1
main activate 0 other
other activate 1 main
one killfocus other
other setfocus one
)");

  // In the lines with "setcursor" and "mouseactivate", the numbers are HTCLIENT and the mouse message that follows.
  person.wait(0);
  log.take();
  person.click(main, {250, 150});
  EXPECT_EQ(log.take(), R"(
main hittest 250,150
main setcursor main 1,512
main mousemove 0 250,150
main hittest 250,150
main mouseactivate main 1,513
other activate 0 main
main activate 2 other
other killfocus one
one setfocus other
main setcursor main 1,513
main down 1 250,150
main hittest 250,150
main setcursor main 1,514
main up 0 250,150
)");

  log.addWindow("quiet", WS_POPUP, {}, main).showWindow(SW_SHOWNOACTIVATE);
  EXPECT_EQ(getActiveWindow(), main);
  other.setFocus();
  EXPECT_EQ(getActiveWindow(), other);
  other.destroyWindow();
  EXPECT_FALSE(getActiveWindow());
}

}  // namespace
}  // namespace platform
