#include "platform/window/testing/messagelog.h"

namespace platform {
namespace {

struct Focus : testing::Test {
  Person person;
  MessageLog heard;
  Window main = heard.addWindow("main", WS_VISIBLE, {0, 0, 300, 200});
  Window one = heard.addWindow("one", visibleChild, {0, 0, 100, 100}, main);
  Window two = heard.addWindow("two", visibleChild, {100, 0, 200, 100}, main);

  Focus() { heard.take(); }
};

TEST_F(Focus, MovesOncePerRequest) {
  one.setFocus();
  one.setFocus();
  EXPECT_EQ(heard.take(), R"(
main killfocus one
one setfocus main
)");
  heard.intercept = [&](Window, unsigned message, Param wParam, Param) -> std::optional<Param> {
    if (message == WM_KILLFOCUS && wParam == two.id()) main.setFocus();  // a field that keeps a wrong entry from being left
    return std::nullopt;
  };
  two.setFocus();
  EXPECT_EQ(getFocus(), main);
  EXPECT_EQ(heard.take(), R"(
one killfocus two
two killfocus main
main setfocus two
)");
}

TEST_F(Focus, LeavesWhatCannotKeepIt) {
  const Window inner = heard.addWindow("inner", visibleChild, {0, 0, 50, 50}, one);
  const std::pair<const char*, std::function<void()>> ways[] = {{"hidden", [&] { one.showWindow(SW_HIDE); }},
                                                                {"disabled", [&] { one.enableWindow(false); }},
                                                                {"destroyed", [&] { one.destroyWindow(); }}};
  for (const auto& [way, act] : ways) {
    one.showWindow(SW_SHOW);
    one.enableWindow(true);
    inner.setFocus();
    EXPECT_EQ(getFocus(), inner) << way;
    act();
    EXPECT_EQ(getFocus(), main) << way;
    two.setFocus();
  }
  two.enableWindow(false);
  two.setFocus();
  EXPECT_EQ(getFocus(), main);
  const Window hidden = heard.addWindow("hidden", WS_CHILD, {}, main);
  hidden.setFocus();
  EXPECT_EQ(getFocus(), hidden);
}

TEST_F(Focus, ReturnsToWhereItWasInATopLevelWindow) {
  one.setFocus();
  heard.take();
  const Window other = heard.addWindow("other", WS_VISIBLE, {300, 0, 400, 100});
  EXPECT_EQ(heard.take(), R"(
other create
other move 300,0
other size 100,100
other show 1
main activate 0 other
other activate 1 main
one killfocus other
other setfocus one
)");
  person.wait(0);
  heard.take();
  person.click(main, {250, 150});
  EXPECT_EQ(heard.take(), R"(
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
  heard.addWindow("quiet", WS_POPUP, {}, main).showWindow(SW_SHOWNOACTIVATE);
  EXPECT_EQ(getActiveWindow(), main);
  other.setFocus();
  EXPECT_EQ(getActiveWindow(), other);
  other.destroyWindow();
  EXPECT_FALSE(getActiveWindow());
}

}  // namespace
}  // namespace platform
