// Tests the messages of input fields, and editing a field in the overlay.
#include "richtext/edit/fields.h"

#include <functional>
#include <string>
#include <utility>

#include "platform/controls/messagebox.h"
#include "platform/text/testing/scopedcodepage.h"
#include "platform/window/clipboard.h"
#include "platform/window/input.h"
#include "platform/window/testing/fakedisplay.h"
#include "richtext/window/testing/enginefixture.h"
#include "richtext/window/view/caret.h"

namespace richtext {
namespace {

using namespace platform;

constexpr int userField = editable | visible;
constexpr int forwards = LocateOption::forward;

class Fields : public EngineFixture {
 public:
  // Inserts a field named "Customer", and leaves the caret holding it if it is visible.
  void add(LinePosition place, int id, int flags = userField, const char* value = nullptr) {
    send(window, msg::goTo, place.column, place.line);
    const NewField field{id, flags, "Customer"};
    ASSERT_TRUE(send(window, msg::insertField, &field));
    const LinePosition behind = caret();
    send(window, msg::goTo, behind.column - 1, behind.line);
    if (value) send(window, msg::setFieldValue, id, value);
  }

  // Turns the field at the caret into one that shows its own text.
  void showOwnText() { send(window, msg::clearFieldFlags, showsValue); }

  std::string value(int id) const { return std::string(fieldValue(*engine().editor.document.fields, id)); }
  std::string plain() const { return plainText(engine().editor.document); }
  bool isEditing() const { return send(window, msg::isEditingField); }
  Window overlay() const { return window.getDlgItem(overlayId); }
  std::string typed() const { return plainText(engineOf(overlay())->editor.document); }

  Rect overlayRect() const {
    const Point origin = window.clientToScreen({});
    return overlay().getWindowRect().offsetRect(-origin.x, -origin.y);
  }
};

TEST_F(Fields, InsertionRegistersTheNameAndMovesBehindTheField) {
  setText("ab\nc");
  EXPECT_FALSE(send(window, msg::insertSmallField, 9, "Low"));
  EXPECT_EQ(send(window, msg::fieldCount), 0);

  send(window, msg::goTo, 4, 0);
  takeNotifications();
  EXPECT_TRUE(send(window, msg::insertSmallField, 10 | userField << 8, "City"));
  EXPECT_EQ(takeNotifications(), "changed formatChanged fieldInserted formatChanged caretMoved");
  EXPECT_EQ(plain(), "ab  ??\r\nc");
  EXPECT_EQ(caret(), (LinePosition{5, 0}));
  EXPECT_EQ(send(window, msg::fieldFlags), userField | showsValue);
  EXPECT_EQ(send(window, msg::fieldCount), 1);
  EXPECT_EQ(send(window, msg::fieldIdAt, 0), 0);
  EXPECT_EQ(send(window, msg::fieldIdAt, 1), 10);
  EXPECT_EQ(send(window, msg::fieldIdAt, 2), 0);

  EXPECT_FALSE(send(window, msg::deleteField, 0)) << "The caret is behind the field.";
  send(window, msg::goTo, 4, 0);
  EXPECT_TRUE(send(window, msg::deleteField, 0));
  EXPECT_EQ(plain(), "ab  \r\nc");

  send(window, msg::selectAll);
  send(window, msg::insertSmallField, 10, nullptr);
  EXPECT_EQ(plain(), "??");
  EXPECT_STREQ(send(window, msg::lockFieldText, 10, true), "City");
  EXPECT_FALSE(send(window, msg::setFieldValue, 10, "Ulm"));
  EXPECT_EQ(value(10), "??");
  EXPECT_EQ(send(window, msg::fieldTextLength), -1);
  send(window, msg::unlockFieldText);
  EXPECT_TRUE(send(window, msg::setFieldValue, 10, "Ulm"));
  EXPECT_FALSE(send(window, msg::setFieldValue, 11, "Ulm"));
}

TEST_F(Fields, NewValueRewrapsEveryParagraphAndThePanesAndKeepsUndo) {
  setText("one  two\nplain\nthree  four");
  send(window, msg::setTextWidth, 4235);
  add({4, 0}, 10);
  add({6, 2}, 10);
  send(window, msg::routeTo, Pane::footer);
  send(window, msg::insertText, 0, "a footer with ");
  add({14, 0}, 10);
  send(window, msg::routeTo, Pane::body);
  send(window, msg::goTo, 0, 1);
  person.type("x\t");
  const Window footer = engine().panes.footer;
  ASSERT_EQ(send(footer, msg::lineCount), 1);

  send(window, msg::setFieldValue, 10, "MMMMMMMMMMMMM");
  EXPECT_EQ(send(window, msg::lineCount), 5);
  EXPECT_EQ(send(footer, msg::lineCount), 2);
  EXPECT_TRUE(send(window, msg::undo, 1));
  EXPECT_EQ(lines().at(2), "plain");

  send(window, msg::goTo, 4, 0);
  person.type("i\r");
  EXPECT_EQ(send(window, msg::lineCount), 3);
  EXPECT_EQ(send(footer, msg::lineCount), 1) << "An edit by the user reaches the panes too.";
}

TEST_F(Fields, TextWidthAndNumberAtTheCaret) {
  setText("ab");
  EXPECT_EQ(send(window, msg::fieldFlags), 0xFFFF);
  EXPECT_EQ(send(window, msg::fieldNumber), 0xFF);

  add({1, 0}, 10, userField, "Ann");
  std::string buffer(10, '#');
  EXPECT_EQ(send(window, msg::fieldText, buffer.data()), 4);
  EXPECT_STREQ(buffer.c_str(), "Ann");
  EXPECT_EQ(send(window, msg::fieldWidth), -1);
  EXPECT_FALSE(send(window, msg::setFieldWidth, 2540));
  EXPECT_FALSE(send(window, msg::setFieldNumber, 7));

  send(window, msg::setFieldFlags, fixedWidth);
  EXPECT_EQ(send(window, msg::fieldWidth), 1693) << "The name is 400 printer pixels wide.";
  EXPECT_TRUE(send(window, msg::setFieldWidth, 2540));
  EXPECT_TRUE(send(window, msg::fillField, '_'));
  EXPECT_EQ(value(10), std::string(12, '_'));

  const FieldIds ids{10};
  takeNotifications();
  send(window, msg::setWidthOf, 1270, &ids);
  EXPECT_EQ(takeNotifications(), "fieldWidthSet caretMoved");
  EXPECT_EQ(send(window, msg::notifiedFieldWidth), 1270);
  EXPECT_EQ(send(window, msg::fieldWidth), 1270);

  showOwnText();
  buffer.assign(10, '#');
  EXPECT_EQ(send(window, msg::fieldText, buffer.data()), 8);
  EXPECT_EQ(buffer, "Customer##");
  EXPECT_TRUE(send(window, msg::setFieldNumber, 7));
  EXPECT_EQ(send(window, msg::fieldNumber), 7);
  send(window, msg::clearFieldFlags, fixedWidth);
  EXPECT_EQ(send(window, msg::fieldFlags), userField | fixedWidth);
}

TEST_F(Fields, FlagsOfListedFields) {
  const struct {
    Request<bool, int, const FieldIds*> message;
    int wParam;
    int flags;
  } cases[] = {
      {msg::assignFlagsOf, visible | multiLine | 0x10, visible | multiLine},
      {msg::assignSmallFlagsOf, alignsRight << 8, alignsRight},
      {msg::setFlagsOf, alignsRight << 8 | 2, userField | alignsRight},
      {msg::setSmallFlagsOf, fixedWidth << 8, userField | fixedWidth},
      {msg::clearFlagsOf, editable << 8, visible},
      {msg::clearSmallFlagsOf, editable, visible},
  };
  const FieldIds ids{11};
  for (const auto& [message, wParam, flags] : cases) {
    setText("ab");
    add({0, 0}, 11);
    add({0, 0}, 10);
    EXPECT_TRUE(send(window, message, wParam, &ids));
    EXPECT_EQ(send(window, msg::fieldFlags), userField | showsValue) << message.number;
    send(window, msg::goTo, 1, 0);
    EXPECT_EQ(send(window, msg::fieldFlags), flags | showsValue) << message.number;
  }
}

TEST_F(Fields, InvisibleFieldHidesItsLineUnlessThatIsTheLast) {
  setText("first\nsecond\nlast");
  add({0, 2}, 10);
  add({2, 0}, 10);
  const FieldIds ids{10};
  send(window, msg::assignFlagsOf, hidesLine, &ids);
  const Text& text = engine().editor.text();
  EXPECT_EQ(text.line(0).line->height(), 0);
  EXPECT_FALSE(text.line(2).line->marks.hidden);
  EXPECT_EQ(caret(), (LinePosition{2, 1}));

  send(window, msg::setFlagsOf, visible << 8, &ids);
  EXPECT_GT(text.line(0).line->height(), 0);
}

TEST_F(Fields, OtherProgramsReceiveOnlyWhatTheWindowShows) {
  setText("Dear ,\nWe owe  francs.\nYou are a  customer.\nBye");
  add({5, 0}, 10, userField, "Ida");
  add({7, 1}, 11, userField, "99");
  add({10, 2}, 12, 0, "bad");
  const FieldIds ids{11};
  send(window, msg::assignFlagsOf, hidesLine, &ids);

  const std::string whole = plain();
  const struct {
    Range copied;
    bool showsHidden;
    std::string received;
  } cases[] = {
      {{{0, 0}, {3, 3}}, false, "Dear Ida,\r\nYou are a  customer.\r\nBye"},
      {{{0, 5}, {2, 11}}, false, "Ida,\r\nYou are a "},
      {{{1, 3}, {1, 9}}, false, ""},
      {{{0, 0}, {3, 3}}, true, whole},
  };
  for (const auto& [copied, showsHidden, received] : cases) {
    send(window, msg::showsHiddenFields.set, showsHidden);
    send(window, msg::showsHiddenLines.set, showsHidden);
    engine().editor.select(copied.from, copied.to);
    window.sendMessage(WM_COPY);
    EXPECT_EQ(getClipboardData(CF_TEXT), received);
  }

  send(window, msg::selectAll);
  window.sendMessage(WM_PASTE);
  EXPECT_EQ(plain(), whole) << "The window itself also gets what is hidden.";
}

TEST_F(Fields, Locating) {
  setText("abc\nde\nfg");
  add({2, 0}, 11, visible);
  add({1, 0}, 10);
  add({1, 1}, 12, editable);
  add({1, 2}, 300);
  const FieldIds only10{10};
  const struct {
    LinePosition from;
    int options;
    const FieldIds* ids;
    int found;
  } cases[] = {
      {{0, 0}, forwards, nullptr, 10},
      {{1, 0}, forwards, nullptr, 11},
      {{1, 0}, forwards | editableOnly, nullptr, 12},
      {{1, 0}, forwards | editableOnly | visibleOnly, nullptr, 300},
      {{1, 1}, forwards, nullptr, 300},
      {{1, 2}, forwards, nullptr, 10},
      {{1, 2}, forwards | noWrap, nullptr, 0},
      {{3, 0}, 0, nullptr, 10},
      {{1, 0}, 0, nullptr, 300},
      {{1, 0}, noWrap, nullptr, 0},
      {{1, 0}, forwards, &only10, 0},
      {{2, 0}, forwards, &only10, 10},
  };
  for (const auto& [from, options, ids, found] : cases) {
    send(window, msg::goTo, from.column, from.line);
    EXPECT_EQ(send(window, msg::locateField, options, ids), found) << from << ", options " << options;
    EXPECT_TRUE(found ? fieldRunAtCaret(engine().editor)->type == found : caret() == from) << from;
  }
  send(window, msg::goTo, 0, 2);
  EXPECT_EQ(send(window, msg::locateSmallField, forwards, nullptr), 300 - 256);
}

TEST_F(Fields, TypingOpensTheOverlayAndEnterOrEscapeClosesIt) {
  setText("\nDear , welcome.");
  add({5, 1}, 10, userField, "Ann\r\nSmith");
  const Bitmap before = picture("field");

  person.type(" ");
  EXPECT_EQ(getFocus(), overlay());
  EXPECT_EQ(typed(), "Ann");
  picture("field-opened");
  const int width = overlayRect().width();
  person.type("Bartholomew");
  EXPECT_EQ(typed(), "Bartholomew");
  EXPECT_EQ(overlayRect().width(), width + 8 * 8);
  picture("field-widened");

  takeNotifications();
  person.press('S', MK_CONTROL);
  EXPECT_EQ(takeNotifications(), "character");
  person.press(VK_ESCAPE);
  EXPECT_EQ(*send(window, msg::notifiedText), "Customer");
  EXPECT_EQ(getFocus(), window);
  EXPECT_EQ(picture("field-cancelled").toPng(), before.toPng());

  person.type("Bob\r");
  EXPECT_FALSE(isEditing());
  EXPECT_EQ(plain(), "\r\nDear Bob\r\nSmith, welcome.");

  person.type("Cy");
  person.click(window, {2, 2});
  EXPECT_EQ(value(10), "Cy\r\nSmith");
  EXPECT_EQ(caret().line, 0);
  EXPECT_EQ(person.beeps, 0);
}

TEST_F(Fields, APressThatEndsAnEditMeansTheCharacterThatWasThere) {
  setText("Dear , here is your house");
  add({5, 0}, 10, userField, "Al");
  person.click(window, {42, 8});
  person.type("Bartholomew");
  person.click(window, {8 * 23 + 1, 8});  // Before the "o" of the last word.
  person.type("X");
  EXPECT_EQ(plain(), "Dear Bartholomew, here is your hXouse");
}

TEST_F(Fields, AnUnsteadyClickThatEndsAnEditSelectsNothing) {
  setText("Dear , here is your house");
  add({5, 0}, 10);
  person.type("Bartholomew");
  person.drag(window, {150, 8}, {153, 8});
  EXPECT_FALSE(isEditing());
  EXPECT_FALSE(engine().editor.hasSelection());
}

TEST_F(Fields, APressStaysOutsideCharactersThatTheParentMovesMeanwhile) {
  const ScopedCodePage japanese(japaneseCodePage);
  setText("\x83\x41\x83\x41");
  send(window, msg::goTo, 2, 0);
  const Rect caret = caretRect(engine());
  const Point betweenCharacters{caret.left, caret.top + 1};

  add({4, 0}, 10, userField, "Al");
  person.type("Bo");
  onNotification = [&](Notification notification) {
    if (notification != Notification::fieldEditClosed) return false;
    send(window, msg::goToStart);
    return send(window, msg::insertText, 1, "y");
  };
  person.click(window, betweenCharacters);
  person.type("X");
  EXPECT_EQ(plain(),
            "yX\x83\x41\x83\x41"
            "Bo");
}

TEST_F(Fields, ParentChangesOrRefusesTheText) {
  setText("ab");
  add({1, 0}, 10);
  std::string answer;
  onNotification = [&](Notification notification) -> Param {
    if (notification != Notification::fieldEdited) return notification == Notification::wantsFieldText;
    answer = *send(window, msg::notifiedText) + "!";
    return answer == "no!" ? 0 : pack(&answer);
  };
  person.type("no\r");
  person.click(window, {200, 2});
  EXPECT_FALSE(send(window, msg::endFieldEdit, true));
  EXPECT_TRUE(isEditing());
  EXPECT_EQ(value(10), "??");

  person.type("w\r");
  EXPECT_FALSE(isEditing());
  EXPECT_EQ(value(10), "now!");
}

TEST_F(Fields, WhatTheUserMayEdit) {
  setText("ab");
  add({1, 0}, 10, visible);
  person.type("x");
  send(window, msg::setFieldFlags, editable);
  send(window, msg::showsFieldNames.set, true);
  person.type("x");
  EXPECT_EQ(person.beeps, 2);
  EXPECT_FALSE(isEditing());

  showOwnText();
  person.type("own\r");
  send(window, msg::showsFieldNumbers.set, true);
  person.type("42\r");
  EXPECT_EQ(send(window, msg::fieldNumber), 42);
  EXPECT_EQ(plain(), "aownb");
  EXPECT_EQ(value(10), "??");
}

TEST_F(Fields, ControlTabWalksTheEditableFields) {
  setText("a\nb\nc");
  add({0, 2}, 12, userField, "third");
  add({0, 1}, 11, visible);
  add({0, 0}, 10);
  person.type("first");
  person.press(VK_TAB);
  EXPECT_EQ(typed(), "first");
  person.press(VK_TAB, MK_CONTROL);
  EXPECT_EQ(value(10), "first");
  EXPECT_EQ(typed(), "third");
  EXPECT_EQ(getFocus(), overlay());

  person.press(VK_ESCAPE);
  person.press(VK_TAB, MK_CONTROL | MK_SHIFT);
  EXPECT_EQ(caret(), (LinePosition{0, 0}));
  EXPECT_FALSE(isEditing());
}

TEST_F(Fields, OverlayGrowsAndStaysInView) {
  open(defaultStyle, {300, 150});
  setText(numberedLines(20));
  add({5, 6}, 10, userField | multiLine | fixedWidth);
  person.type("one two three");
  person.press(VK_RETURN, MK_CONTROL);
  person.type("four");
  picture("field-grown");
  EXPECT_EQ(engineOf(overlay())->editor.text().totals().lines, 3);
  EXPECT_EQ(overlayRect().bottom, window.getClientRect().bottom);

  const int top = overlayRect().top;
  send(window, msg::scrollsWithoutCaret.set, true);
  window.sendMessage(WM_VSCROLL, SB_PAGEUP);
  EXPECT_GT(overlayRect().top, top);
  for (int page = 0; page < 2; page++) window.sendMessage(WM_VSCROLL, SB_PAGEDOWN);
  EXPECT_LT(overlayRect().bottom, 0);
  person.press(VK_LEFT);
  EXPECT_GT(overlayRect().bottom, 0) << "A key brings the overlay back into view.";
  person.type("\r");
  EXPECT_EQ(value(10), "one two three\r\nfour");
  window.sendMessage(WM_VSCROLL, SB_LINEDOWN);
  picture("field-lines");

  add({5, 2}, 11);
  person.type(std::string(50, 'x'));
  picture("field-long");
  EXPECT_LE(overlayRect().right, window.getClientRect().right);
  person.press(VK_HOME);
  EXPECT_GE(overlayRect().left, 0);
  EXPECT_EQ(typed().size(), 50u);
}

TEST_F(Fields, ViewGoesBackAfterAnEditAtItsRightEdge) {
  setText("");
  send(window, msg::setTextWidth, 0);
  send(window, msg::setAlignment, Alignment::right);
  add({0, 0}, 10);
  person.type("Newcastle");
  EXPECT_GT(send(window, msg::scrollX), 0);
  person.type("\r");
  EXPECT_EQ(send(window, msg::scrollX), 0);
}

TEST_F(Fields, ViewOfAWideTextStaysAfterAnEdit) {
  setText(std::string(30, 'x'));
  send(window, msg::setTextWidth, 20000);
  add({30, 0}, 10);
  person.type(std::string(50, 'w'));
  const int scrolled = send(window, msg::scrollX);
  EXPECT_GT(scrolled, 0);
  person.type("\r");
  EXPECT_EQ(send(window, msg::scrollX), scrolled);
}

TEST_F(Fields, OnlyAGrowingOverlayTakesFurtherLines) {
  setText("ab");
  add({1, 0}, 10);
  person.type("x");
  person.press(VK_RETURN, MK_CONTROL);
  person.press('N', MK_CONTROL);
  EXPECT_EQ(person.beeps, 2);

  setClipboardData({{CF_TEXT, "yz\r\nhidden"}});
  person.press(VK_INSERT, MK_SHIFT);
  EXPECT_EQ(typed(), "xyz");
  EXPECT_EQ(person.beeps, 2);

  send(overlay(), msg::overlayGrows, true);
  person.press(VK_RETURN, MK_CONTROL);
  EXPECT_EQ(typed(), "xyz\r\n");
}

TEST_F(Fields, RefuseAPastedTextWithLettersThatTheCodePageLacks) {
  setText("Dear ,");
  add({5, 0}, 10, userField, "Ann");
  FakeDisplay display;
  const auto paste = [&](const char* copied) {
    display.copiedElsewhere = copied;
    send(overlay(), msg::selectAll);
    person.press(VK_INSERT, MK_SHIFT);
  };
  person.type(" ");
  for (const bool growsWithItsText : {false, true}) {
    send(overlay(), msg::overlayGrows, growsWithItsText);
    paste("Bjo\u0308rk");
    EXPECT_EQ(typed(), "Bj\xF6rk");
    paste("\u0141ukasz");
    EXPECT_EQ(typed(), "Bj\xF6rk");
    EXPECT_EQ(std::exchange(person.beeps, 0), 1);
  }
  person.type("\r");
  window.sendMessage(WM_PASTE);
  EXPECT_EQ(plain(), "Dear Bj\xF6rk,") << "The text around the fields takes no question marks either.";
}

TEST_F(Fields, WheelScrollsTheDocumentAroundAnOpenEdit) {
  setText(numberedLines(99));
  add({1, 0}, 10);
  send(window, msg::scrollsWithoutCaret.set, true);
  person.type("x");
  person.wheel(window, {9, 9}, -2);
  EXPECT_EQ(engine().view.top, engine().editor.text().before(6).height);
  EXPECT_TRUE(isEditing());
}

TEST_F(Fields, OverlayHasTheBackgroundOfTheFields) {
  constexpr Color yellow = 0x00FFFF;
  setText("ab");
  add({1, 0}, 10);
  send(window, msg::setFieldColor, yellow);
  person.type("   ");
  picture("field-background");
  EXPECT_EQ(overlay().picture().getPixel({4, 4}), yellow);
}

TEST_F(Fields, DoubleByteCharacterOpensTheOverlay) {
  const ScopedCodePage japanese(932);
  setText("ab");
  add({1, 0}, 10);

  // An input method posts both bytes to the window that has the focus before the first is handled.
  for (const int byte : {0x83, 0x41, 0x83, 0x5C}) window.postMessage(WM_CHAR, byte);
  person.wait(0);
  person.press(VK_RETURN);
  EXPECT_EQ(value(10), "\x83\x41\x83\x5C");
}

TEST_F(Fields, LeavingAPaneStoresItsEditUnlessTheParentRefuses) {
  const std::function<void()> waysToLeave[] = {
      [&] {
        person.click(engine().panes.footer, {5, 5});
      },
      [&] { engine().panes.footer.sendMessage(WM_VSCROLL, SB_LINEDOWN); },
      [&] { send(window, msg::split, false); },
      [&] { send(window, msg::togglePreview); },
      [&] { send(window, msg::goToPage, 1); },
  };
  onNotification = [&](Notification notification) -> Param {
    if (notification != Notification::fieldEdited) return notification == Notification::wantsFieldText;
    const std::string* const text = send(window, msg::notifiedText);
    return text && *text == "now" ? pack(text) : 0;
  };
  for (const auto& leave : waysToLeave) {
    SCOPED_TRACE(&leave - waysToLeave);
    open();
    send(window, msg::split, true);
    add({0, 0}, 10);
    const Window header = engine().panes.header;
    person.type("no");
    leave();
    EXPECT_EQ(getFocus(), header.getDlgItem(overlayId));

    person.type("w");
    leave();
    EXPECT_FALSE(send(header, msg::isEditingField));
    EXPECT_EQ(value(10), "now");
  }
}

TEST_F(Fields, MessageBoxOfTheParentTakesTheRestOfTheClick) {
  setText("ab\ncd");
  add({1, 0}, 10);
  onNotification = [&](Notification notification) {
    if (notification == Notification::wantsFieldText) messageBox(frame, "The value was rounded.", "", MB_OK);
    return 0;
  };
  person.onNextModal([&](Window) {
    person.mouseButton(/*down=*/false);
    person.press(VK_RETURN);
  });
  person.type("x");
  person.moveTo(window, {200, 100});
  person.mouseButton(/*down=*/true);
  EXPECT_EQ(value(10), "x");
  EXPECT_FALSE(getCapture());
}

TEST_F(Fields, ViewSnapshotLeavesAnOpenEditAlone) {
  setText("ab");
  add({1, 0}, 10);
  send(window, msg::modified.set, false);
  person.type("x");
  send(window, msg::pushView);
  send(window, msg::popView);
  person.type("y\r");
  EXPECT_EQ(value(10), "xy");
  EXPECT_TRUE(send(window, msg::modified.isOn));
}

TEST_F(Fields, NewDocumentClosesTheEditOfAPane) {
  send(window, msg::split, true);
  add({0, 0}, 10);
  person.type("x");
  const Window header = engine().panes.header;
  ASSERT_TRUE(send(header, msg::isEditingField));
  send(window, msg::newDocument);
  EXPECT_FALSE(send(header, msg::isEditingField));
  EXPECT_EQ(getFocus(), window);
}

TEST_F(Fields, ParentMayDestroyTheWindowOrReplaceTheDocumentAtEachNotification) {
  for (const bool destroys : {true, false}) {
    for (int turn = 0, left = -1; left < 0; turn++) {
      onNotification = nullptr;
      open();
      setText("ab");
      left = turn;
      onNotification = [&](Notification notification) -> Param {
        if (left-- == 0) destroys ? void(window.destroyWindow()) : send(window, msg::newDocument);
        if (notification == Notification::fieldEdited) return pack(send(window, msg::notifiedText));
        return notification == Notification::wantsFieldText;
      };
      for (const int id : {10, 11}) send(window, msg::insertSmallField, id | userField << 8, "Name");
      person.press(VK_TAB, MK_CONTROL);
      person.type("x");
      person.press(VK_TAB, MK_CONTROL);
      person.type("y\r");
      EXPECT_FALSE(send(window, msg::isEditingField)) << turn;
      onNotification = nullptr;
    }
  }
}

}  // namespace
}  // namespace richtext
