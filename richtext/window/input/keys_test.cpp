#include <gtest/gtest.h>

#include <string>
#include <string_view>
#include <vector>

#include "platform/text/testing/scopedcodepage.h"
#include "platform/window/clipboard.h"
#include "platform/window/input.h"
#include "platform/window/testing/fakedisplay.h"
#include "richtext/window/testing/enginefixture.h"

namespace richtext {
namespace {

using namespace platform;

class Keys : public EngineFixture {
 protected:
  std::string text() const { return plainText(engine().editor.document); }
  std::string selected() const { return plainText(engine().editor.document, engine().editor.selection().range()); }
  int topLine() const { return engine().editor.text().lineAtY(engine().view.top).number; }
  int lineHeight() const { return engine().editor.caretLine().line->height(); }

  // Opens a window without scroll bars that shows exactly ten of the numbered lines.
  void showTenOf(int lineCount) {
    setText("");
    open(notifiesInput, {200, 10 * lineHeight()});
    setText(numberedLines(lineCount));
  }
};

TEST_F(Keys, MoveAndSelect) {
  const struct {
    int key;
    int modifiers;
    LinePosition caret;
    std::string_view selectedWithShift;
  } cases[] = {
      {VK_LEFT, 0, {6, 1}, "i"},
      {VK_RIGHT, 0, {8, 1}, "v"},
      {VK_LEFT, MK_CONTROL, {5, 1}, "fi"},
      {VK_RIGHT, MK_CONTROL, {9, 1}, "ve"},
      {VK_UP, 0, {7, 0}, " three\r\nfour fi"},
      {VK_DOWN, 0, {3, 2}, "ve six\r\nend"},
      {VK_HOME, 0, {0, 1}, "four fi"},
      {VK_END, 0, {13, 1}, "ve six"},
      {VK_HOME, MK_CONTROL, {0, 0}, "one two three\r\nfour fi"},
      {VK_END, MK_CONTROL, {3, 2}, "ve six\r\nend"},
      {VK_PRIOR, 0, {7, 0}, " three\r\nfour fi"},
      {VK_NEXT, 0, {3, 2}, "ve six\r\nend"},
  };
  setText("one two three\nfour five six\nend");
  for (const auto& [key, modifiers, place, selectedWithShift] : cases) {
    SCOPED_TRACE(selectedWithShift);
    send(window, msg::goTo, 7, 1);
    send(window, msg::select, 2, 0);
    person.press(key, modifiers);
    EXPECT_EQ(caret(), place);
    EXPECT_FALSE(send(window, msg::canCopy));

    send(window, msg::goTo, 7, 1);
    person.press(key, modifiers | MK_SHIFT);
    EXPECT_EQ(caret(), place);
    EXPECT_EQ(selected(), selectedWithShift);
  }

  // There is no line to which these would move.
  for (const auto& [key, line] : {std::pair(VK_UP, 0), {VK_DOWN, 2}}) {
    send(window, msg::goTo, 0, line);
    send(window, msg::select, 2, 0);
    person.press(key);
    EXPECT_TRUE(send(window, msg::canCopy));
  }

  // A selection begins where the text ends, and not in the space beyond it.
  setText("ab\nfour");
  for (const int key : {VK_DOWN, VK_NEXT}) {
    send(window, msg::goTo, 4, 0);
    person.press(key, MK_SHIFT);
    EXPECT_EQ(selected(), "\r\nfo");
  }
}

TEST_F(Keys, Edit) {
  const struct {
    int key;
    int modifiers;
    int selectedColumns;
    std::string_view text;
    std::string_view clipboard = "old";
    int beeps = 0;
  } cases[] = {
      {'X', 0, 0, "abxcd"},
      {'X', MK_SHIFT, 2, "abX"},
      {'N', MK_CONTROL, 0, "\r\nabcd"},
      {'G', MK_CONTROL, 0, "abcd"},
      {VK_DELETE, 0, 0, "abd"},
      {VK_DELETE, MK_CONTROL, 0, "abcd"},
      {VK_DELETE, 0, 2, "ab", "cd"},
      {VK_DELETE, MK_SHIFT, 2, "ab"},
      {VK_BACK, 0, 0, "acd"},
      {VK_BACK, 0, 2, "ab", "cd"},
      {VK_BACK, MK_SHIFT, 2, "ab"},
      {VK_BACK, MK_ALT, 0, "abcd", "old", 1},
      {VK_INSERT, MK_CONTROL, 2, "abcd", "cd"},
      {VK_INSERT, MK_SHIFT, 2, "abold"},
      {VK_TAB, 0, 0, "ab\tcd"},
      {VK_TAB, MK_SHIFT, 0, "abcd", "old", 1},
      {VK_RETURN, 0, 0, "ab\r\ncd"},
      {VK_RETURN, MK_CONTROL, 0, "abcd", "old", 1},
  };
  for (const auto& test : cases) {
    for (const bool readOnly : {false, true}) {
      SCOPED_TRACE(testing::Message() << "key " << test.key << ", modifiers " << test.modifiers << ", read-only " << readOnly);
      setText("abcd");
      setClipboardData({{CF_TEXT, "old"}});
      send(window, msg::readOnly.set, readOnly);
      send(window, msg::caretWhileReadOnly.set, true);
      send(window, msg::goTo, 2, 0);
      send(window, msg::select, test.selectedColumns, 0);
      person.beeps = 0;

      person.press(test.key, test.modifiers);
      EXPECT_EQ(text(), readOnly ? "abcd" : test.text);
      EXPECT_EQ(getClipboardData(CF_TEXT), readOnly && test.key != VK_INSERT ? "old" : test.clipboard);
      EXPECT_TRUE(readOnly || person.beeps == test.beeps);
    }
  }
}

TEST_F(Keys, TypeBeyondTheLineBreakAndUndo) {
  setText("ab\ncd");
  person.press(VK_END);
  person.press(VK_RIGHT);
  person.press(VK_RIGHT);
  EXPECT_EQ(caret(), (LinePosition{4, 0}));
  EXPECT_FALSE(send(window, msg::modified.isOn));

  person.type("x");
  person.press(VK_RETURN, MK_SHIFT);
  EXPECT_EQ(lines(), (std::vector<std::string>{"ab  x", "", "cd"}));
  EXPECT_EQ(engine().editor.text().paragraphs(), 2);

  send(window, msg::readOnly.set, true);
  person.press(VK_BACK, MK_ALT);
  EXPECT_EQ(lines().size(), 3u);

  send(window, msg::readOnly.set, false);
  person.press(VK_BACK, MK_ALT);
  person.press(VK_BACK, MK_ALT);
  EXPECT_EQ(text(), "ab\r\ncd");
}

TEST_F(Keys, ReadOnlyWindowIgnoresShift) {
  setText("abc");
  send(window, msg::readOnly.set, true);
  person.press(VK_END, MK_SHIFT);
  EXPECT_EQ(caret(), (LinePosition{3, 0}));
  EXPECT_EQ(selected(), "");
  EXPECT_EQ(send(window, msg::character, 'x'), 1);
}

TEST_F(Keys, NotificationsComeInOrder) {
  setText("a");
  const auto notificationsOf = [&](int key) {
    takeNotifications();
    person.press(key);
    return takeNotifications();
  };
  EXPECT_EQ(notificationsOf('X'), "keyDown character changed caretMoved keyUp");
  EXPECT_EQ(notificationsOf(VK_BACK), "keyDown caretMoved caretSettled keyUp");
  EXPECT_EQ(notificationsOf(VK_INSERT), "keyDown insertKey caretMoved caretSettled keyUp");
  EXPECT_EQ(notificationsOf(VK_SHIFT), "keyDown keyUp");

  // An arrow key holds a new format back until it is released, and Home does not.
  const Bitmap bitmap(20, 20, blackColor);
  send(window, msg::insertBitmap, &bitmap);
  EXPECT_EQ(notificationsOf(VK_RETURN), "keyDown pictureActivated caretMoved caretSettled keyUp");
  EXPECT_EQ(notificationsOf(VK_HOME), "keyDown formatChanged caretMoved caretSettled keyUp");
  EXPECT_EQ(notificationsOf(VK_RIGHT), "keyDown caretMoved formatChanged caretSettled keyUp");
}

TEST_F(Keys, ParentTakesKeysButNotTheEnginesOwnMessages) {
  setText("a");
  onNotification = [&](Notification notification) {
    return notification == Notification::keyDown || (notification == Notification::character && send(window, msg::notifiedKey) == 'x');
  };
  person.press(VK_DELETE);
  person.type("xy");
  EXPECT_EQ(text(), "ya");

  send(window, msg::keyDown, VK_DELETE);
  EXPECT_EQ(send(window, msg::character, 'x'), 0);
  EXPECT_EQ(text(), "yx");
}

TEST_F(Keys, HeldKeyKeepsItsColumnAcrossShortLines) {
  setText("a long line\nab\na long line");
  send(window, msg::goTo, 8, 0);
  window.sendMessage(WM_KEYDOWN, VK_DOWN);
  EXPECT_EQ(caret(), (LinePosition{2, 1}));
  window.sendMessage(WM_KEYDOWN, VK_DOWN);
  EXPECT_EQ(caret(), (LinePosition{8, 2}));

  person.press(VK_UP);
  person.press(VK_UP);
  EXPECT_EQ(caret(), (LinePosition{2, 0}));
}

TEST_F(Keys, PagesKeepTheCaretsPlaceInTheWindow) {
  showTenOf(25);
  send(window, msg::goTo, 0, 3);
  const struct {
    int key;
    int line;
    int top;
  } steps[] = {{VK_NEXT, 12, 9}, {VK_NEXT, 21, 18}, {VK_NEXT, 24, 21}, {VK_PRIOR, 15, 12}, {VK_PRIOR, 6, 3}, {VK_PRIOR, 0, 0}};
  for (const auto& [key, line, top] : steps) {
    takeNotifications();
    person.press(key);
    EXPECT_EQ(caret().line, line);
    EXPECT_EQ(topLine(), top);
    EXPECT_EQ(takeNotifications(), std::string("keyDown ") + (line == 24 ? "atEnd " : "") + "caretMoved caretSettled keyUp");
  }
}

TEST_F(Keys, PagesPassALineThatIsTallerThanTheView) {
  showTenOf(3);
  send(window, msg::goTo, 0, 1);
  const Bitmap tall(20, 400, blackColor);
  send(window, msg::insertBitmap, &tall);
  person.press(VK_NEXT);
  EXPECT_EQ(caret().line, 2);
  person.press(VK_PRIOR);
  person.press(VK_PRIOR);
  EXPECT_EQ(caret().line, 0);
}

TEST_F(Keys, ScrollBarMovesTheCaretUntilTheViewScrolls) {
  showTenOf(25);
  window.sendMessage(WM_VSCROLL, SB_LINEDOWN);
  EXPECT_EQ(caret().line, 10);
  EXPECT_EQ(topLine(), 1);
  EXPECT_EQ(takeNotifications(), "scrolledY caretMoved");
  EXPECT_EQ(send(window, msg::notifiedShiftY), -lineHeight());

  window.sendMessage(WM_VSCROLL, SB_PAGEDOWN);
  window.sendMessage(WM_VSCROLL, SB_LINEUP);
  EXPECT_EQ(caret().line, 9);
  EXPECT_EQ(topLine(), 9);

  // The view is painted anew when a selection disappears, which is not reported as a scroll.
  send(window, msg::select, 2, 0);
  takeNotifications();
  send(window, msg::keyDown, VK_UP);
  EXPECT_EQ(topLine(), 8);
  EXPECT_EQ(takeNotifications(), "caretMoved");
}

TEST_F(Keys, InputMethodFollowsTheCaret) {
  struct CompositionDisplay : FakeDisplay {
    void compositionAreaChanged(Window, const Rect& area) override { corner = {area.left, area.top}; }

    Point corner{};
  };

  showTenOf(25);
  CompositionDisplay display;
  send(window, msg::goTo, 3, 9);
  window.sendMessage(WM_KEYDOWN, VK_DOWN);
  EXPECT_EQ(display.corner, (Point{3 * 8 - 1, 9 * lineHeight()}));
  person.type("x");
  EXPECT_EQ(display.corner, getCaretPos());
}

TEST_F(Keys, SearchShowsItsMatchAndSnapshotsPutTheViewBack) {
  showTenOf(40);
  send(window, msg::goTo, 1, 12);
  send(window, msg::select, 3, 0);
  send(window, msg::pushView);

  EXPECT_EQ(send(window, msg::find, newSearch | ignoreCase, "E 3?"), SearchResult::found);
  EXPECT_EQ(send(window, msg::find, ignoreCase, "E 3?"), SearchResult::found);
  EXPECT_EQ(selected(), "e 30");
  EXPECT_EQ(topLine(), 21);
  EXPECT_TRUE(send(window, msg::selectWord));
  person.type("x");
  EXPECT_EQ(lines()[30], "x 30");

  send(window, msg::popView);
  EXPECT_EQ(selected(), "ine");
  EXPECT_EQ(topLine(), 3);
  EXPECT_FALSE(send(window, msg::modified.isOn));

  // A snapshot does not outlive its document.
  send(window, msg::pushView);
  send(window, msg::newDocument);
  person.type("abc");
  send(window, msg::popView);
  EXPECT_TRUE(send(window, msg::modified.isOn));
}

TEST_F(Keys, SnapshotOfAnOlderTextDoesNotSplitADoubleByteCharacter) {
  const ScopedCodePage japanese(932);
  setText("abcd");
  send(window, msg::goTo, 1, 0);
  send(window, msg::select, 2, 0);
  send(window, msg::pushView);
  window.setWindowText("\x83\x41\x83\x43");
  send(window, msg::popView);
  EXPECT_EQ(selected(), "\x83\x41");
}

}  // namespace
}  // namespace richtext
