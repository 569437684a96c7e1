// Seeded random tests of the window: messages in any order, and a parent that interferes at every notification.
#include <gtest/gtest.h>

#include <functional>
#include <set>
#include <utility>
#include <vector>

#include "platform/window/input.h"
#include "richtext/window/messagetable.h"
#include "richtext/window/testing/enginefixture.h"
#include "richtext/window/testing/randommessages.h"

namespace richtext {
namespace {

using namespace platform;

class RandomTextWindow : public EngineFixture {
 public:
  // `interfere` is called for the notifications, but not for those that its own messages cause.
  void sendRandomMessages(RandomSource& random, int count, const std::function<void()>& interfere) {
    bool isInterfering = false;
    for (int sent = 0; sent < count && !HasFailure(); sent++) {
      if (sent == 0 || !window.isWindow()) reopen();
      onNotification = [&](Notification) {
        if (std::exchange(isInterfering, true)) return 0;
        interfere();
        isInterfering = false;
        return 0;
      };
      sendRandomMessage(window, random);
      if (random.oneIn(10)) person.wait(0);
      onNotification = nullptr;
      takeNotifications();
      for (const auto& engine : allEngines()) expectSoundText(engine->editor);
    }
  }

  // Does one thing that a user can do, or that the parent does on a user's behalf.
  void actAsUser(RandomSource& random) {
    constexpr int keys[] = {VK_LEFT, VK_RIGHT, VK_UP, VK_DOWN, VK_PRIOR, VK_NEXT, VK_END, VK_DELETE, VK_BACK, VK_RETURN, VK_TAB, VK_ESCAPE};
    constexpr int modifiers[] = {0, 0, MK_SHIFT, MK_CONTROL};
    const Point point{random.between(0, 200), random.between(0, 100)};
    const int modifier = random.pick(modifiers);
    const NewField field{firstFieldId, editable | visible, "City"};
    const std::function<void()> actions[] = {
        [&] { person.type("some words "); },
        [&] { person.press(random.pick(keys), modifier); },
        [&] { person.click(window, point, VK_LBUTTON, modifier); },
        [&] {
          person.drag(window, point, {point.y, point.x});
        },
        [&] { person.wheel(window, point, random.between(-2, 2)); },
        [&] { window.moveWindow(0, 0, 2 * point.x, 2 * point.y); },
        [&] { send(window, msg::split, random.oneIn(2)); },
        [&] { send(window, msg::togglePreview); },
        [&] { send(window, msg::readOnly.set, random.oneIn(4)); },
        [&] {
          if (send(window, msg::insertField, &field)) person.press(VK_LEFT);
          person.type("x");
        },
    };
    random.pick(actions)();
  }

  // The panes and the preview cover the window exactly while they are said to, and the scroll bars are away just then.
  void expectSoundWindow() const {
    EXPECT_EQ(engine().panes.header.isWindowVisible(), engine().isSplit);
    EXPECT_FALSE(engine().isSplit && engine().preview);
    EXPECT_EQ(!(window.getWindowLong(GWL_STYLE) & WS_VSCROLL), engine().isSplit || engine().preview);
    EXPECT_TRUE(engine().isSplit || engine().route == Pane::body);
    EXPECT_TRUE(engine().redraws || engine().preview);
    EXPECT_FALSE(getCapture());
  }

 private:
  void reopen() {
    open(defaultStyle, {300, 120});
    setText(numberedLines(20));
  }

  static void expectSoundText(const Editor& editor) {
    const Selection& selection = editor.selection();
    EXPECT_EQ(editor.text().normalize(selection.caret).offset, selection.caret.offset);
    EXPECT_LT(selection.range().to.paragraph, editor.text().paragraphs());
    for (int index = 0; index < editor.text().paragraphs(); index++) {
      const Paragraph& paragraph = editor.text()[index];
      int covered = 0;
      for (const auto& run : paragraph.runs) covered += run.length;
      EXPECT_EQ(covered, paragraph.size());
      EXPECT_EQ(paragraph.lines.back().end, paragraph.size());
      EXPECT_EQ(paragraph.runs.back().type, markRun);
    }
  }
};

TEST_F(RandomTextWindow, SendsEveryMessageThatWritesNoFile) {
  constexpr unsigned endOfPrivateMessages = 0x8000;
  std::set<unsigned> expected;
  for (unsigned number = WM_USER; number < endOfPrivateMessages; number++) {
    if (findHandler(number)) expected.insert(number);
  }
  for (const auto& message : {msg::saveText, msg::saveOemText, msg::saveRtf, msg::saveNative, msg::saveNativeWithOptions})
    expected.erase(message.number);

  const std::vector<unsigned> sent = randomMessageNumbers();
  EXPECT_EQ(std::set(sent.begin(), sent.end()), expected) << "A new message belongs in randommessages.cpp.";
}

TEST_F(RandomTextWindow, Messages) {
  forEachSeed(20, [&](RandomSource& random) { sendRandomMessages(random, 300, [] {}); });
}

TEST_F(RandomTextWindow, ParentDestroysTheWindow) {
  forEachSeed(10, [&](RandomSource& random) {
    sendRandomMessages(random, 300, [&] {
      if (random.oneIn(6)) window.destroyWindow();
    });
  });
}

TEST_F(RandomTextWindow, ParentReplacesTheDocumentOrSendsMessages) {
  forEachSeed(10, [&](RandomSource& random) {
    sendRandomMessages(random, 300, [&] {
      if (random.oneIn(8)) send(window, msg::newDocument);
      if (random.oneIn(3)) sendRandomMessage(window, random);
    });
  });
}

TEST_F(RandomTextWindow, UserWorksWhileTheParentChangesTheView) {
  forEachSeed(10, [&](RandomSource& random) {
    open(defaultStyle, {400, 200});
    setText(numberedLines(20));
    for (int step = 0; step < 60 && !HasFailure(); step++) {
      onNotification = [&](Notification) {
        if (random.oneIn(100)) send(window, msg::newDocument);
        if (random.oneIn(100)) send(window, msg::split, random.oneIn(2));
        if (random.oneIn(200)) send(window, msg::togglePreview);
        return 0;
      };
      actAsUser(random);
      onNotification = nullptr;
      expectSoundWindow();
    }
  });
}

}  // namespace
}  // namespace richtext
