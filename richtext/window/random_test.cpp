// Seeded random tests of the window: messages in any order, and a parent that interferes at every notification.
#include <gtest/gtest.h>

#include "richtext/window/dispatch.h"
#include "richtext/window/testing/enginefixture.h"
#include "richtext/window/testing/randommessages.h"

namespace richtext {
namespace {

class RandomTextWindow : public EngineFixture {
 public:
  // `interfere` is called for the notifications, but not for those that its own messages cause.
  void sendRandomMessages(platform::RandomSource& random, int count, const std::function<void()>& interfere) {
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

TEST_F(RandomTextWindow, EveryMessageHasAHandler) {
  for (const unsigned number : randomMessageNumbers()) EXPECT_TRUE(findHandler(number)) << number;
}

TEST_F(RandomTextWindow, Messages) {
  platform::forEachSeed(20, [&](platform::RandomSource& random) { sendRandomMessages(random, 300, [] {}); });
}

TEST_F(RandomTextWindow, ParentDestroysTheWindow) {
  platform::forEachSeed(10, [&](platform::RandomSource& random) {
    sendRandomMessages(random, 300, [&] {
      if (random.oneIn(6)) window.destroyWindow();
    });
  });
}

TEST_F(RandomTextWindow, ParentReplacesTheDocumentOrSendsMessages) {
  platform::forEachSeed(10, [&](platform::RandomSource& random) {
    sendRandomMessages(random, 300, [&] {
      if (random.oneIn(8)) send(window, msg::newDocument);
      if (random.oneIn(3)) sendRandomMessage(window, random);
    });
  });
}

}  // namespace
}  // namespace richtext
