#include "richtext/widgets/widgets.h"

#include <gtest/gtest.h>

#include <optional>
#include <string>
#include <vector>

#include "platform/controls/messagebox.h"
#include "platform/files/library.h"
#include "platform/window/testing/messagelog.h"
#include "richtext/widgets/buttonlayout.h"

namespace richtext {
namespace {

using namespace platform;

class Widgets : public testing::Test {
 protected:
  Widgets() {
    registerWidgets();
    log.intercept = [this](Window, unsigned message, Param wParam, Param lParam) -> std::optional<Param> {
      if (message != WM_COMMAND) return std::nullopt;
      const Window sender(lParam);
      const bool isGroup = sender.getClass().name == buttonGroupClass;
      commands += wParam == IDCANCEL ? "cancel " : std::to_string(sender.sendMessage(isGroup ? +BGM_GETCURRENT : SPM_GETPOSITION)) + " ";
      return 0;
    };
  }

  // Creates three buttons in a row, of which the first is pressed unless they are push buttons.
  Window addGroup(unsigned behavior) {
    const ButtonGroupSpec spec{.style = fixedSizeButtons | behavior,
                               .buttonSize = {40, 20},
                               .buttons = {{.pressed = behavior != pushButtons, .text = "&a"}, {.text = "&b"}, {.text = "&c"}}};
    return createWindow({.className = buttonGroupClass,
                         .style = visibleChild | WS_TABSTOP,
                         .width = 160,
                         .height = 30,
                         .parent = parent,
                         .id = 7,
                         .parameter = param(&spec)});
  }

  static Point centerOf(int button) { return {30 + 50 * button, 15}; }

  static std::string pressedButtons(Window group) {
    std::string pressed;
    for (int i = 0; i < 3; i++) pressed += group.sendMessage(BGM_ISPRESSED, i) ? 'X' : '-';
    return pressed;
  }

  Person person;
  MessageLog log;
  const Window parent = log.addWindow("parent", WS_VISIBLE, {0, 0, 200, 200});
  std::string commands;
};

TEST_F(Widgets, ClicksFollowTheBehaviorOfTheGroup) {
  const struct {
    unsigned behavior;
    const char* afterOneClick;
    const char* afterTwoClicks;
    int current;
  } cases[] = {
      {radioButtons, "-X-", "-X-", 1},
      {toggleButtons, "XX-", "X--", 1},
      {exclusiveToggleButtons, "-X-", "---", 1},
      {pushButtons, "---", "---", noButton},
  };
  for (const auto& [behavior, afterOneClick, afterTwoClicks, current] : cases) {
    SCOPED_TRACE(behavior);
    commands.clear();
    const Window group = addGroup(behavior);
    const std::string atFirst = pressedButtons(group);
    person.drag(group, centerOf(2), centerOf(1));
    EXPECT_EQ(pressedButtons(group), atFirst);

    person.click(group, centerOf(1));
    EXPECT_EQ(pressedButtons(group), afterOneClick);
    person.click(group, centerOf(1));
    EXPECT_EQ(pressedButtons(group), afterTwoClicks);
    EXPECT_EQ(commands, "1 1 ");
    EXPECT_EQ(group.sendMessage(BGM_GETCURRENT), current);
    group.destroyWindow();
  }
}

TEST_F(Widgets, KeysSkipDisabledButtonsAndLeaveTheGroup) {
  const Window group = addGroup(toggleButtons);
  const Window other = log.addWindow("other", visibleChild | WS_TABSTOP, {0, 50, 10, 60}, parent);
  group.sendMessage(BGM_ENABLE, 0, 1);
  person.click(group, centerOf(0));
  person.press('B', MK_ALT);
  person.press(VK_TAB);
  person.press(VK_SPACE);
  EXPECT_EQ(pressedButtons(group), "--X");

  person.press('A', MK_ALT);
  group.sendMessage(BGM_SETPRESSED, 2, 0);
  person.press(VK_ESCAPE);
  EXPECT_EQ(pressedButtons(group), "X--");
  EXPECT_EQ(commands, "0 2 0 cancel ");

  person.press(VK_TAB);
  person.press(VK_TAB);
  EXPECT_EQ(getFocus(), other);
}

TEST(ButtonLayout, ChoosesRowsByTheShapeOfTheWindow) {
  using Rects = std::vector<Rect>;
  EXPECT_EQ(layOutFixedButtons(2, {20, 20}, {70, 30}), (Rects{{9, 4, 31, 26}, {39, 4, 61, 26}}));
  EXPECT_EQ(layOutFixedButtons(2, {20, 20}, {30, 70}), (Rects{{4, 9, 26, 31}, {4, 39, 26, 61}}));
  EXPECT_EQ(layOutFixedButtons(3, {20, 20}, {60, 60}), (Rects{{19, -1, 41, 21}, {19, 19, 41, 41}, {19, 39, 41, 61}}));
  EXPECT_EQ(layOutFillingButtons(2, {102, 32}), (Rects{{2, 2, 49, 29}, {52, 2, 99, 29}}));
  EXPECT_EQ(layOutFillingButtons(3, {102, 102}), (Rects{{2, 2, 49, 49}, {52, 2, 99, 49}, {2, 52, 49, 99}}));
  EXPECT_EQ(layOutFillingButtons(3, {0, 0}).size(), 3u);
}

TEST_F(Widgets, SplitBoxReportsWhereADragEnded) {
  const Window box =
      createWindow({.className = splitBoxClass, .style = visibleChild | WS_BORDER, .y = 49, .width = 200, .height = 5, .parent = parent});
  const Rect bounds = box.getWindowRect();
  person.click(box, {10, 0});
  person.drag(box, {10, 0}, {10, 30});
  person.drag(box, {10, 0}, {10, -70});
  EXPECT_EQ(commands, "50 80 -20 ");
  EXPECT_EQ(box.getWindowRect(), bounds);
  EXPECT_TRUE(setCursor(IDC_ARROW).picture());
}

TEST(CursorResources, LoadOnceAndFailCleanly) {
  const Library& library = *Library::loadLibrary("kqrtc80");
  for (const char* name : {"10", "11", "12", "13", "14", "15"}) EXPECT_TRUE(Cursor::loadCursor(library, name).picture()) << name;
  EXPECT_EQ(Cursor::loadCursor(library, "11"), Cursor::loadCursor(library, "11"));
  EXPECT_NE(Cursor::loadCursor(library, "11"), Cursor::loadCursor(library, "12"));
  EXPECT_FALSE(Cursor::loadCursor(library, "missing"));
}

}  // namespace
}  // namespace richtext
