#include "platform/window/display.h"

#include "platform/window/clipboard.h"
#include "platform/window/testing/messagelog.h"

namespace platform {
namespace {

std::string textOf(const Rect& rect) {
  return std::to_string(rect.left) + "," + std::to_string(rect.top) + "," + std::to_string(rect.right) + "," + std::to_string(rect.bottom);
}

struct Screen : Display {
  std::string told = "\n";
  std::function<void()> person;  // what comes at the next poll

  Screen() { setDisplay(this); }
  ~Screen() override { setDisplay(nullptr); }
  std::string take() { return std::exchange(told, "\n"); }

  void windowChanged(Window topLevel) override {
    told += "changed " + (topLevel.isWindow() ? topLevel.getWindowText() + (topLevel.isWindowVisible() ? " seen" : "") : "dead") + "\n";
  }
  void windowPainted(Window, const Rect& part) override { told += "painted " + textOf(part) + "\n"; }
  void cursorChanged(const Cursor& cursor) override { told += std::string("pointer ") + (cursor == IDC_WAIT ? "wait" : "other") + "\n"; }
  void caretChanged(Window, const Rect& client) override { told += "caret " + textOf(client) + "\n"; }
  void clipboard(const std::string* text) override { told += "clipboard " + (text ? *text : "-") + "\n"; }
  void poll(int) override {
    if (const auto act = std::exchange(person, nullptr)) act();
  }
};

TEST(Display, IsToldWhatIsSeen) {
  MessageLog heard;
  Screen screen;
  EXPECT_EQ(screen.take(), "\npointer other\n");
  const Window main = heard.addWindow("main", WS_VISIBLE, {0, 0, 100, 80});
  pumpMessages();
  EXPECT_EQ(screen.take(), "\nchanged main seen\npainted 0,0,100,80\n");
  const Window inner = heard.addWindow("inner", WS_CHILD | WS_VISIBLE, {10, 10, 60, 60}, main);
  inner.invalidateRect(Rect{5, 5, 9, 9});
  inner.validateRect(Rect{0, 0, 50, 49});
  pumpMessages();
  EXPECT_EQ(screen.take(), "\npainted 10,59,60,60\n");

  { WaitCursor wait; }
  inner.createCaret(1, 12);
  inner.showCaret();
  setCaretPos({3, 4});
  inner.destroyWindow();
  EXPECT_EQ(screen.take(), "\npointer wait\npointer other\ncaret 0,0,1,12\ncaret 3,4,4,16\ncaret 0,0,0,0\n");

  main.setCapture();
  pumpMessages();
  releaseCapture();
  EXPECT_EQ(screen.take(), "\npainted 0,0,100,80\npainted 10,10,60,60\npainted 0,0,100,80\n");

  main.setWindowText("new");
  main.moveWindow(5, 5, 100, 80);
  main.showWindow(SW_HIDE);
  main.destroyWindow();
  EXPECT_EQ(screen.take(), "\nchanged new seen\nchanged new seen\nchanged new\nchanged dead\n");
}

TEST(Display, BringsWhatThePersonDoes) {
  MessageLog heard;
  Screen screen;
  const Window main = heard.addWindow("main", WS_VISIBLE, {0, 0, 100, 80});
  pumpMessages();
  heard.take();
  screen.person = [] { keyInput(0, true, "\xE4"); };
  EXPECT_TRUE(waitMessage());
  pumpMessages();
  EXPECT_EQ(heard.take(), "\nmain char 228\n");
  screen.person = [] {
    keyInput(VK_MENU, true);
    activationInput({});  // Alt is let go of in another program
  };
  pumpMessages();
  activationInput(main);
  pumpMessages();
  EXPECT_GE(getKeyState(VK_MENU), 0);
  EXPECT_EQ(heard.take(), "\nmain syskeydown 18\nmain activate 0 -\nmain killfocus -\nmain activate 1 -\nmain setfocus -\n");
  main.destroyWindow();
}

TEST(Clipboard, KeepsEachFormat) {
  setClipboardData({{CF_TEXT, "a"}, {CF_DIB, "b"}});
  EXPECT_EQ(getClipboardData(CF_TEXT), "a");
  EXPECT_EQ(getClipboardData(CF_BITMAP), "b");
  setClipboardData({{CF_BITMAP, "c"}});
  EXPECT_EQ(getClipboardData(CF_DIB), "c");
  EXPECT_EQ(getClipboardData(CF_TEXT), std::nullopt);
}

}  // namespace
}  // namespace platform
