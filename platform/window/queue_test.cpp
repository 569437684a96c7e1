#include <gtest/gtest.h>

#include <optional>

#include "platform/window/display.h"
#include "platform/window/testing/messagelog.h"
#include "platform/window/typeahead.h"

namespace platform {
namespace {

TEST(Queue, DispatchesMessagesThenPaintsThenFiresTimers) {
  Person person;
  MessageLog log;
  const Window main = log.addWindow("main", WS_VISIBLE, {0, 0, 100, 100});
  const Window inner = log.addWindow("inner", visibleChild, {0, 0, 50, 50}, main);
  log.take();
  main.setTimer(7, 10);
  getFocus().postMessage(WM_USER, 1);
  EXPECT_TRUE(waitMessage());
  EXPECT_EQ(log.take(), "\n");

  log.intercept = [&](Window, unsigned message, Param, Param) -> std::optional<Param> {
    if (message == WM_USER) inner.invalidateRect();
    return std::nullopt;
  };
  person.wait(20);
  EXPECT_EQ(log.take(), R"(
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
  MessageLog log;
  const Window main = log.addWindow("main", 0, {0, 0, 100, 100});
  log.take();
  main.setTimer(1, 100);
  main.setTimer(2, 60);
  main.setTimer(3, 1);
  main.killTimer(3);
  const unsigned startTime = getTickCount();
  person.wait(250);
  EXPECT_EQ(getTickCount() - startTime, 250u);
  EXPECT_EQ(log.take(), "\nmain timer 2\nmain timer 1\nmain timer 2\nmain timer 2\nmain timer 1\nmain timer 2\n");

  main.destroyWindow();
  EXPECT_FALSE(waitMessage());  // The timers ended with their window, so nothing can arrive.
}

TEST(Queue, QuitEndsNestedLoops) {
  Person person;
  MessageLog log;
  const Window main = log.addWindow("main", WS_VISIBLE, {0, 0, 100, 100});
  log.intercept = [&](Window, unsigned message, Param, Param) -> std::optional<Param> {
    if (message != WM_USER) return std::nullopt;
    postQuitMessage(3);
    EXPECT_FALSE(pumpMessages());
    EXPECT_EQ(runModal(log.addWindow("late", WS_POPUP, {}), main), -1);
    return 0;
  };
  main.postMessage(WM_USER);
  EXPECT_EQ(runMessages(), 3);
  EXPECT_TRUE(pumpMessages());
}

TEST(Queue, TypedKeysWaitUntilTheUserClicks) {
  Person person;
  MessageLog log;
  const Window main = log.addWindow("main", WS_VISIBLE, {0, 0, 100, 100});
  main.setFocus();
  person.moveTo(main, {5, 5});
  const auto waitForFocus = [] { return true; };
  const auto strike = [](int key) {
    keyInput(key, /*down=*/true);
    keyInput(key, /*down=*/false);
  };
  log.take();

  strike(VK_ESCAPE);
  strike('A');
  strike(VK_ESCAPE);
  EXPECT_TRUE(pumpMessagesExceptKeys(waitForFocus));
  EXPECT_EQ(log.take(), "\nmain keydown 27 0,0\nmain char 27\nmain keyup 27 0,-16384\n");

  mouseInput({5, 5}, VK_LBUTTON, /*down=*/true);
  mouseInput({5, 5}, VK_LBUTTON, /*down=*/false);
  strike('B');
  EXPECT_TRUE(pumpMessagesExceptKeys(waitForFocus));
  EXPECT_EQ(person.beeps, 1);
  log.take();
  person.wait(0);
  EXPECT_EQ(log.take(), "\nmain keydown 66 0,0\nmain keyup 66 0,-16384\n");

  // A window is not closed before it has what was typed for it.
  strike('C');
  main.postMessage(WM_CLOSE);
  EXPECT_TRUE(pumpMessagesExceptKeys(waitForFocus));
  EXPECT_TRUE(main.isWindow());
  mouseInput({5, 5}, VK_LBUTTON, /*down=*/true);
  EXPECT_TRUE(pumpMessagesExceptKeys(waitForFocus));
  EXPECT_EQ(person.beeps, 2);
  EXPECT_FALSE(main.isWindow());
}

struct ModalLoop : testing::Test {
  static constexpr int buttonId = 6;

  Person person;
  MessageLog log;
  Window main = log.addWindow("main", WS_VISIBLE, {0, 0, 300, 200});
  Window field = log.addWindow("field", visibleChild, {0, 0, 100, 100}, main);
  Window other = log.addWindow("other", WS_VISIBLE | WS_DISABLED, {300, 0, 400, 100});

  ModalLoop() { field.setFocus(); }

  // Runs a modal window with a text and one button, and returns its result.
  Param runBox(Window owner) {
    const Window box = log.addWindow("box", WS_POPUP, {0, 0, 200, 100}, owner);
    log.addWindow("Really?", visibleChild, {0, 0, 50, 50}, box).setFocus();
    createWindow(
        {.className = MessageLog::plainClass, .style = visibleChild, .x = 50, .width = 50, .height = 50, .parent = box, .id = buttonId});
    log.take();
    const Param result = runModal(box, owner);
    box.destroyWindow();
    return result;
  }
};

TEST_F(ModalLoop, DisablesOwnerUntilAnswered) {
  log.intercept = [&](Window window, unsigned message, Param wParam, Param) -> std::optional<Param> {
    if (message == WM_COMMAND) endModal(window, wParam);
    return std::nullopt;
  };
  person.answer(buttonId);
  EXPECT_EQ(runBox(main), buttonId);
  EXPECT_EQ(getFocus(), field);
  EXPECT_TRUE(main.isWindowEnabled());
  EXPECT_FALSE(other.isWindowEnabled());
  ASSERT_EQ(person.modals.size(), 1u);
  EXPECT_EQ(person.modals[0].caption, "box");
  EXPECT_EQ(person.modals[0].text, "Really?");
  EXPECT_EQ(person.modals[0].result, buttonId);
  EXPECT_TRUE(person.modals[0].expected);

  // A box without an owner disables all windows, and a click on a disabled window is lost.
  person.onNextModal([&](Window box) {
    EXPECT_FALSE(main.isWindowEnabled());
    EXPECT_EQ(getActiveWindow(), box);
    person.click(main, {250, 150});
    EXPECT_EQ(getActiveWindow(), box);
    endModal(box, 9);
  });
  EXPECT_EQ(runBox({}), 9);
}

TEST_F(ModalLoop, EndsWhenUnanswered) {
  EXPECT_EQ(runBox(main), -1);  // The default handling of WM_CLOSE destroys the box.
  log.forceResult(WM_CLOSE, 0);
  EXPECT_EQ(runBox(main), -1);
  person.answer(99);  // The box has no such button.
  EXPECT_EQ(runBox(main), -1);
  ASSERT_EQ(person.modals.size(), 3u);
  for (const auto& record : person.modals) EXPECT_FALSE(record.expected);
}

// A handler opens a modal window, and the handler's own window is destroyed while that is open.
TEST_F(ModalLoop, SurvivesDestructionOfItsOwner) {
  log.intercept = [&](Window window, unsigned message, Param, Param) -> std::optional<Param> {
    if (window != field || message != WM_TIMER) return std::nullopt;
    EXPECT_EQ(runBox(field), -1);
    EXPECT_FALSE(field.isWindow());
    field.invalidateRect();
    return std::nullopt;
  };
  field.setTimer(1, 10);
  person.onNextModal([&](Window) { main.destroyWindow(); });
  person.wait(100);
  EXPECT_EQ(person.modals.size(), 1u);
}

TEST(Queue, PeekShowsPostedMessagesAndInputAndRemovesOnlyOnRequest) {
  Person person;
  MessageLog log;
  const Window main = log.addWindow("main", WS_VISIBLE, {0, 0, 100, 100});
  const Window inner = log.addWindow("inner", visibleChild, {10, 10, 50, 50}, main);
  inner.setFocus();
  EXPECT_FALSE(peekMessage({}, 0, 0));

  main.postMessage(WM_USER, 5);
  keyInput(VK_SHIFT, /*down=*/true);
  mouseInput(inner.clientToScreen({3, 4}), VK_LBUTTON, /*down=*/true);
  EXPECT_EQ(peekMessage({}, 0, 0, /*remove=*/false).value().wParam, 5);
  EXPECT_EQ(peekMessage(inner, 0, 0, /*remove=*/false).value().message, WM_KEYDOWN);
  EXPECT_GE(getKeyState(VK_SHIFT), 0);
  EXPECT_FALSE(peekMessage(main, WM_MOUSEMOVE, WM_MOUSEWHEEL));

  EXPECT_EQ(peekMessage(inner, WM_MOUSEMOVE, WM_MOUSEWHEEL).value().lParam, makeParam(3, 4));
  EXPECT_LT(getKeyState(VK_LBUTTON), 0);
  EXPECT_FALSE(peekMessage(inner, WM_MOUSEMOVE, WM_MOUSEWHEEL));
}

TEST(WindowText, DropsATerminatorThatTheClassCounted) {
  Person person;
  MessageLog log;
  const Window main = log.addWindow("abc", 0, {0, 0, 100, 100});
  log.intercept = [](Window window, unsigned message, Param wParam, Param lParam) -> std::optional<Param> {
    if (message == WM_GETTEXTLENGTH) return 10;
    if (message == WM_GETTEXT) return defWindowProc(window, message, wParam, lParam) + 1;
    return std::nullopt;
  };
  EXPECT_EQ(main.getWindowText(), "abc");
}

}  // namespace
}  // namespace platform
