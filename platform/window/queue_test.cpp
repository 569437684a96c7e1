#include "platform/window/testing/messagelog.h"

namespace platform {
namespace {

TEST(Queue, PaintsAfterMessagesAndTicksLast) {
  Person person;
  MessageLog heard;
  const Window main = heard.addWindow("main", WS_VISIBLE, {0, 0, 100, 100});
  const Window inner = heard.addWindow("inner", visibleChild, {0, 0, 50, 50}, main);
  heard.take();
  main.setTimer(7, 10);
  getFocus().postMessage(WM_USER, 1);
  EXPECT_TRUE(waitMessage());
  EXPECT_EQ(heard.take(), "\n");
  heard.intercept = [&](Window, unsigned message, Param, Param) -> std::optional<Param> {
    if (message == WM_USER) inner.invalidateRect();
    return std::nullopt;
  };
  person.wait(20);
  EXPECT_EQ(heard.take(), R"(
main user 1
main paint 0
main erase
inner paint 0
inner erase
main timer 7
main timer 7
)");
}

TEST(Queue, FiresTimersInOrder) {
  Person person;
  MessageLog heard;
  const Window main = heard.addWindow("main", 0, {0, 0, 100, 100});
  heard.take();
  main.setTimer(1, 100);
  main.setTimer(2, 60);
  main.setTimer(3, 1);
  main.killTimer(3);
  const unsigned begun = getTickCount();
  person.wait(250);
  EXPECT_EQ(getTickCount() - begun, 250u);
  EXPECT_EQ(heard.take(), "\nmain timer 2\nmain timer 1\nmain timer 2\nmain timer 2\nmain timer 1\nmain timer 2\n");
  main.destroyWindow();
  EXPECT_FALSE(waitMessage());  // nothing can ever come
}

TEST(Queue, EndsWithTheProgram) {
  Person person;
  MessageLog heard;
  const Window main = heard.addWindow("main", WS_VISIBLE, {0, 0, 100, 100});
  heard.intercept = [&](Window, unsigned message, Param, Param) -> std::optional<Param> {
    if (message != WM_USER) return std::nullopt;
    postQuitMessage(3);
    EXPECT_FALSE(pumpMessages());
    EXPECT_EQ(runModal(heard.addWindow("late", WS_POPUP, {}), main), -1);
    return 0;
  };
  main.postMessage(WM_USER);
  EXPECT_EQ(runMessages(), 3);
  EXPECT_TRUE(pumpMessages());
}

struct ModalLoop : testing::Test {
  Person person;
  MessageLog heard;
  Window main = heard.addWindow("main", WS_VISIBLE, {0, 0, 300, 200});
  Window field = heard.addWindow("field", visibleChild, {0, 0, 100, 100}, main);
  Window other = heard.addWindow("other", WS_VISIBLE | WS_DISABLED, {300, 0, 400, 100});

  ModalLoop() { field.setFocus(); }
  Param ask(Window owner) {
    const Window box = heard.addWindow("box", WS_POPUP, {0, 0, 200, 100}, owner);
    heard.addWindow("Really?", visibleChild, {0, 0, 50, 50}, box).setFocus();
    createWindow({.className = "heard", .style = visibleChild, .x = 50, .width = 50, .height = 50, .parent = box, .id = 6});
    heard.take();
    const Param answer = runModal(box, owner);
    box.destroyWindow();
    return answer;
  }
};

TEST_F(ModalLoop, StopsItsOwnerUntilItIsAnswered) {
  heard.intercept = [&](Window window, unsigned message, Param wParam, Param) -> std::optional<Param> {
    if (message == WM_COMMAND) endModal(window, wParam);
    return std::nullopt;
  };
  person.answer(6);
  EXPECT_EQ(ask(main), 6);
  EXPECT_EQ(getFocus(), field);
  EXPECT_TRUE(main.isWindowEnabled());
  EXPECT_FALSE(other.isWindowEnabled());
  ASSERT_EQ(person.modals.size(), 1u);
  EXPECT_EQ(person.modals[0].caption, "box");
  EXPECT_EQ(person.modals[0].text, "Really?");
  EXPECT_EQ(person.modals[0].result, 6);
  EXPECT_TRUE(person.modals[0].expected);

  person.onNextModal([&](Window box) {
    EXPECT_FALSE(main.isWindowEnabled());
    EXPECT_EQ(getActiveWindow(), box);
    person.click(main, {250, 150});
    EXPECT_EQ(getActiveWindow(), box);
    endModal(box, 9);
  });
  EXPECT_EQ(ask({}), 9);
}

TEST_F(ModalLoop, EndsWhenNobodyAnswers) {
  EXPECT_EQ(ask(main), -1);  // closed, which destroys it
  heard.intercept = [&](Window, unsigned message, Param, Param) { return message == WM_CLOSE ? std::optional<Param>(0) : std::nullopt; };
  EXPECT_EQ(ask(main), -1);
  person.answer(99);  // no such button
  EXPECT_EQ(ask(main), -1);
  ASSERT_EQ(person.modals.size(), 3u);
  for (const auto& seen : person.modals) EXPECT_FALSE(seen.expected);
}

// A window asks a question out of one of its handlers, and everything around it ends meanwhile.
TEST_F(ModalLoop, OutlivesTheWindowThatOpenedIt) {
  heard.intercept = [&](Window window, unsigned message, Param, Param) -> std::optional<Param> {
    if (window != field || message != WM_TIMER) return std::nullopt;
    EXPECT_EQ(ask(field), -1);
    EXPECT_FALSE(field.isWindow());
    field.invalidateRect();
    return std::nullopt;
  };
  field.setTimer(1, 10);
  person.onNextModal([&](Window) { main.destroyWindow(); });
  person.wait(100);
  EXPECT_EQ(person.modals.size(), 1u);
}

}  // namespace
}  // namespace platform
