#include "platform/window/display.h"

#include <gtest/gtest.h>

#include <optional>

#include "platform/window/clipboard.h"
#include "platform/window/testing/fakedisplay.h"
#include "platform/window/testing/messagelog.h"

namespace platform {
namespace {

TEST(Display, IsNotifiedOfEverythingVisible) {
  MessageLog log;
  FakeDisplay display;
  EXPECT_EQ(display.take(), "\npointer other\n");
  const Window main = log.addWindow("main", WS_VISIBLE, {0, 0, 100, 80});
  pumpMessages();
  EXPECT_EQ(display.take(), "\nchanged main visible\npainted 0,0,100,80\n");

  const Window inner = log.addWindow("inner", WS_CHILD | WS_VISIBLE, {10, 10, 60, 60}, main);
  inner.invalidateRect(Rect{5, 5, 9, 9});
  inner.validateRect(Rect{0, 0, 50, 49});
  pumpMessages();
  EXPECT_EQ(display.take(), "\npainted 10,59,60,60\n");

  { WaitCursor wait; }
  inner.createCaret(1, 12);
  inner.showCaret();
  Window().createCaret(5, 5);  // A window that does not exist cannot take the caret away.
  setCaretPos({3, 4});
  inner.destroyWindow();
  EXPECT_EQ(display.take(), "\npointer wait\npointer other\ncaret 0,0,1,12\ncaret 3,4,4,16\ncaret 0,0,0,0\n");

  setCompositionWindow(main, {3, 4}, Font(LogFont{.height = 20, .width = 9}));
  EXPECT_EQ(display.take(), "\ncomposition 3,4,12,24\n");

  // While the mouse is captured, every poll presents the whole window. In between, the area of the destroyed child is repainted.
  main.setCapture();
  pumpMessages();
  releaseCapture();
  EXPECT_EQ(display.take(), "\npainted 0,0,100,80\npainted 10,10,60,60\npainted 0,0,100,80\n");

  main.setWindowText("new");
  main.moveWindow(5, 5, 100, 80);
  main.showWindow(SW_HIDE);
  main.destroyWindow();
  EXPECT_EQ(display.take(), "\nchanged new visible\nchanged new visible\nchanged new\nchanged dead\n");
}

TEST(Display, DeliversInputAndActivation) {
  MessageLog log;
  FakeDisplay display;
  const Window main = log.addWindow("main", WS_VISIBLE, {0, 0, 100, 80});
  pumpMessages();
  log.take();

  display.onNextPoll = [] { keyInput(0, /*down=*/true, "\xE4"); };
  EXPECT_TRUE(waitMessage());
  pumpMessages();
  EXPECT_EQ(log.take(), "\nmain char 228\n");

  display.onNextPoll = [] {
    keyInput(VK_MENU, /*down=*/true);
    activationInput({});  // The user releases Alt in the other program.
  };
  pumpMessages();
  activationInput(main);
  pumpMessages();
  EXPECT_GE(getKeyState(VK_MENU), 0);
  EXPECT_EQ(log.take(), "\nmain syskeydown 18\nmain activate 0 -\nmain killfocus -\nmain activate 1 -\nmain setfocus -\n");
  main.destroyWindow();
}

TEST(Clipboard, StoresEachFormat) {
  setClipboardData({{CF_TEXT, "a"}, {CF_DIB, "b"}});
  EXPECT_EQ(getClipboardData(CF_TEXT), "a");
  EXPECT_EQ(getClipboardData(CF_BITMAP), "b");
  setClipboardData({{CF_BITMAP, "c"}});
  EXPECT_EQ(getClipboardData(CF_DIB), "c");
  EXPECT_EQ(getClipboardData(CF_TEXT), std::nullopt);
}

TEST(Clipboard, HasNoTextAfterAnotherProgramCopiedSomethingElse) {
  FakeDisplay display;
  setClipboardData({{CF_TEXT, "old"}});
  EXPECT_EQ(getClipboardData(CF_TEXT), "old");
  display.copiedElsewhere = "";
  EXPECT_EQ(getClipboardData(CF_TEXT), std::nullopt);
}

TEST(Clipboard, NoticesLettersThatTheCodePageLacks) {
  FakeDisplay display;
  display.copiedElsewhere = "Why\u202F? \u20AC 5";
  EXPECT_EQ(getClipboardData(CF_TEXT), "Why\xA0? \x80 5");
  EXPECT_FALSE(hasClipboardLostCharacters());
  EXPECT_EQ(textToPaste(), "Why\xA0? \x80 5");
  display.copiedElsewhere = "Why? \u0416";
  EXPECT_TRUE(hasClipboardLostCharacters());
  EXPECT_EQ(textToPaste(), std::nullopt);
  setClipboardData({{CF_TEXT, "?"}});
  EXPECT_FALSE(hasClipboardLostCharacters());
  EXPECT_EQ(textToPaste(), "?");

  // The same holds for what this program copies.
  display.take();
  setClipboardUtf8("Caf\u00E9\r\n", {{CF_DIB, "picture"}});
  EXPECT_EQ(textToPaste(), "Caf\xE9\r\n");
  EXPECT_EQ(getClipboardData(CF_DIB), "picture");
  setClipboardUtf8("\u0416?", {});
  EXPECT_EQ(getClipboardData(CF_TEXT), "??");
  EXPECT_EQ(textToPaste(), std::nullopt);
  EXPECT_EQ(display.take(), "\nclipboard Caf\u00E9\n\nclipboard \u0416?\n");
}

}  // namespace
}  // namespace platform
