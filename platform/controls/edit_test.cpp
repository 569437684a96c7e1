#include <gtest/gtest.h>

#include <cstddef>
#include <cstdio>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "platform/controls/controls.h"
#include "platform/draw/bitmap.h"
#include "platform/window/clipboard.h"
#include "platform/window/input.h"
#include "platform/window/testing/fakedisplay.h"
#include "platform/window/testing/messagelog.h"

namespace platform {
namespace {

struct SelectedRange {
  int begin;
  int end;
  bool operator==(const SelectedRange&) const = default;
};

struct Edits : testing::Test {
  Edits() { registerControls(); }

  // Creates an edit control with the focus, paints it and clears the log.
  Window addEdit(unsigned style, const char* text = "", int width = 200, int height = 20) {
    const Window edit = createWindow(
        {.className = "edit", .text = text, .style = style | visibleChild, .width = width, .height = height, .parent = main, .id = 9});
    edit.setFocus();
    person.wait(0);
    log.take();
    return edit;
  }

  static SelectedRange selection(Window edit) {
    const Param packed = edit.sendMessage(EM_GETSEL);
    return {loWord(packed), hiWord(packed)};
  }

  MessageLog log;
  Person person;
  Window main = log.addWindow("main", WS_VISIBLE, {0, 0, 400, 300});
};

struct Press {
  int key;
  int modifiers = 0;
};

// Each case starts with the text "one two" and the caret at its end.
TEST_F(Edits, HandleEditingKeys) {
  constexpr int shift = MK_SHIFT;
  constexpr int control = MK_CONTROL;
  struct Case {
    std::vector<Press> keys;
    std::string text;
    SelectedRange selection;
  };
  const Case cases[] = {
      {{{VK_HOME}, {VK_DELETE}}, "ne two", {0, 0}},
      {{{VK_LEFT, control}, {VK_BACK}}, "onetwo", {3, 3}},
      {{{VK_LEFT, control | shift}, {'X'}}, "one x", {5, 5}},
      {{{VK_HOME}, {VK_RIGHT, control}, {VK_RIGHT, shift}}, "one two", {4, 5}},
      {{{'A', control}, {VK_LEFT}}, "one two", {0, 0}},
      {{{'A', control}, {VK_BACK}}, "", {0, 0}},
      {{{'A', control}, {VK_BACK}, {'Z', control}}, "one two", {0, 7}},
      {{{'X'}, {'Y'}, {'Z', control}}, "one two", {7, 7}},  // Consecutive typing is one undo step.
      {{{VK_LEFT, control | shift}, {'X', control}, {VK_HOME}, {'V', control}}, "twoone ", {3, 3}},
      {{{VK_LEFT, control | shift}, {'C', control}, {VK_HOME}, {VK_INSERT, shift}}, "twoone two", {3, 3}},
      {{{VK_UP}, {VK_DOWN}, {VK_RETURN}, {VK_TAB}, {VK_ESCAPE}}, "one two", {7, 7}},
  };
  for (const Case& testCase : cases) {
    const Window edit = addEdit(ES_AUTOHSCROLL, "one two");
    edit.sendMessage(EM_SETSEL, 7, 7);
    for (const Press& press : testCase.keys) person.press(press.key, press.modifiers);
    EXPECT_EQ(edit.getWindowText(), testCase.text) << &testCase - cases;
    EXPECT_EQ(selection(edit), testCase.selection) << &testCase - cases;
    edit.destroyWindow();
  }
  EXPECT_EQ(person.beeps, 0);
}

TEST_F(Edits, NotifyBeforeAndAfterPaintingAChange) {
  // The request for colors shows when the edit paints. Repeated requests are recorded once.
  std::string events;
  log.intercept = [&](Window, unsigned message, Param wParam, Param) -> std::optional<Param> {
    if (message == WM_CTLCOLOREDIT && !events.ends_with("paint ")) events += "paint ";
    if (message == WM_COMMAND && hiWord(wParam) == EN_UPDATE) events += "update ";
    if (message == WM_COMMAND && hiWord(wParam) == EN_CHANGE) events += "change ";
    return std::nullopt;
  };
  const Window edit = addEdit(0);
  const Window multiline = addEdit(ES_MULTILINE);
  const auto eventsOf = [&](auto action) {
    events.clear();
    action();
    return events;
  };

  EXPECT_EQ(eventsOf([&] { person.type("a"); }), "update paint change ");
  EXPECT_EQ(eventsOf([&] { edit.sendMessage(EM_REPLACESEL, 0, param("b")); }), "update paint change ");
  EXPECT_TRUE(edit.sendMessage(EM_GETMODIFY));
  EXPECT_EQ(eventsOf([&] { edit.setWindowText("c"); }), "update paint change ");
  EXPECT_FALSE(edit.sendMessage(EM_GETMODIFY));
  EXPECT_EQ(eventsOf([&] { multiline.setWindowText("d"); }), "");

  // The windows outlive `events`.
  log.intercept = nullptr;
}

TEST_F(Edits, RespectLimitAndStyle) {
  const Window edit = addEdit(ES_UPPERCASE);
  edit.sendMessage(EM_LIMITTEXT, 4);
  edit.setWindowText("longer");
  EXPECT_EQ(edit.getWindowText(), "LONGER");
  edit.sendMessage(EM_SETSEL, 0, -1);
  person.type("abcde");
  EXPECT_EQ(edit.getWindowText(), "ABCD");
  EXPECT_EQ(person.beeps, 1);

  // The end of a line has two bytes.
  const Window lines = addEdit(ES_MULTILINE);
  lines.sendMessage(EM_LIMITTEXT, 4);
  person.type("abc\r");
  EXPECT_EQ(lines.getWindowText(), "abc");
  person.type("\b\rd");
  EXPECT_EQ(lines.getWindowText(), "ab\r\n");
  edit.setFocus();

  edit.sendMessage(EM_SETSEL, 1, 3);
  setClipboardData({{CF_TEXT, "xyz\r\nnext"}});
  edit.sendMessage(WM_PASTE);
  EXPECT_EQ(edit.getWindowText(), "AXYD");

  FakeDisplay display;
  display.copiedElsewhere = "\u0141";
  person.beeps = 0;
  edit.sendMessage(WM_PASTE);
  EXPECT_EQ(edit.getWindowText(), "AXYD") << "the code page lacks the letter";
  EXPECT_EQ(person.beeps, 1);
  setClipboardData({{CF_TEXT, "xyz\r\nnext"}});

  addEdit(ES_PASSWORD, "secret").sendMessage(EM_SETSEL, 0, -1);
  getFocus().sendMessage(WM_COPY);
  getFocus().sendMessage(WM_CUT);
  EXPECT_EQ(getClipboardData(CF_TEXT), "xyz\r\nnext");
  EXPECT_EQ(getFocus().getWindowText(), "secret");

  addEdit(ES_READONLY, "fixed");
  person.type("x\b");
  EXPECT_EQ(getFocus().getWindowText(), "fixed");
}

TEST_F(Edits, StayUnmodifiedByCommandsThatCannotChangeTheText) {
  const struct {
    const char* name;
    unsigned style;
    int selectionEnd;
    unsigned command;
  } cases[] = {
      {"cut without a selection", 0, 0, WM_CUT},          {"clear without a selection", 0, 0, WM_CLEAR},
      {"cut when read-only", ES_READONLY, 2, WM_CUT},     {"clear when read-only", ES_READONLY, 2, WM_CLEAR},
      {"paste when read-only", ES_READONLY, 2, WM_PASTE},
  };
  for (const auto& [name, style, selectionEnd, command] : cases) {
    const Window edit = addEdit(style, "text");
    setClipboardData({{CF_TEXT, "pasted"}});
    edit.sendMessage(EM_SETSEL, 0, selectionEnd);
    edit.sendMessage(command);
    EXPECT_EQ(edit.getWindowText(), "text") << name;
    EXPECT_FALSE(edit.sendMessage(EM_GETMODIFY)) << name;
  }
}

// Whoever extends the selection past the first or last line means the rest of that line.
TEST_F(Edits, SelectUpToTheirEndsWithShiftAndAnArrow) {
  const Window edit = addEdit(ES_MULTILINE, "one\r\ntwo", 100, 100);
  const struct {
    int caret;
    int key;
    int modifiers;
    SelectedRange selection;
  } cases[] = {
      {6, VK_DOWN, MK_SHIFT, {6, 8}}, {1, VK_UP, MK_SHIFT, {0, 1}},    {6, VK_NEXT, MK_SHIFT, {6, 8}},
      {1, VK_DOWN, MK_SHIFT, {1, 6}}, {6, VK_PRIOR, MK_SHIFT, {1, 6}}, {6, VK_DOWN, 0, {6, 6}},
  };
  for (const auto& [caret, key, modifiers, expected] : cases) {
    edit.sendMessage(EM_SETSEL, caret, caret);
    person.press(key, modifiers);
    EXPECT_EQ(selection(edit), expected) << caret << " " << key;
  }
}

// The text wraps into "a " and the longer "wwwwww".
TEST_F(Edits, PutTheCaretOnAShortWrappedLine) {
  const int width = Font().getTextExtent("wwwwww").cx + 2;
  const Window edit = addEdit(ES_MULTILINE, "a wwwwww", width, 100);
  person.press(VK_END, MK_CONTROL);
  ASSERT_EQ(edit.sendMessage(EM_LINEFROMCHAR, -1), 1);

  person.press(VK_UP);
  EXPECT_EQ(edit.sendMessage(EM_LINEFROMCHAR, -1), 0);
  person.click(edit, {width - 3, 3});
  EXPECT_EQ(edit.sendMessage(EM_LINEFROMCHAR, -1), 0);
}

TEST_F(Edits, WrapLinesAtWords) {
  const Window edit = addEdit(ES_MULTILINE | ES_AUTOVSCROLL, "", Font().getTextExtent("one two t").cx, 100);
  person.type("one two three\rfour");
  EXPECT_EQ(edit.getWindowText(), "one two three\r\nfour");
  EXPECT_EQ(edit.sendMessage(EM_GETLINECOUNT), 3);
  EXPECT_EQ(edit.sendMessage(EM_LINEFROMCHAR, 8), 1);
  EXPECT_EQ(edit.sendMessage(EM_LINEFROMCHAR, -1), 2);
  EXPECT_EQ(edit.sendMessage(EM_LINELENGTH, 8), 5);

  char line[8] = {8, 0};  // The first two bytes hold the size of the buffer.
  EXPECT_EQ(std::string_view(line, std::size_t(edit.sendMessage(EM_GETLINE, 1, param(line)))), "three");

  person.press(VK_HOME);
  person.press(VK_BACK);  // This deletes both CR and LF.
  EXPECT_EQ(edit.getWindowText(), "one two threefour");
  person.press(VK_UP);
  EXPECT_EQ(edit.sendMessage(EM_LINEFROMCHAR, -1), 0);
}

// Texts from other systems and from files have lines that end with LF or CR alone.
TEST_F(Edits, TreatEveryKindOfLineBreakAlike) {
  constexpr int shift = MK_SHIFT;
  const struct {
    const char* name;
    int caret;
    std::vector<Press> keys;
    std::string result;  // "|" stands for the line break, and "X" shows where the caret was.
  } cases[] = {
      {"right over the break", 3, {{VK_RIGHT}}, "one|Xtwo||end"},
      {"left over the break", 4, {{VK_LEFT}}, "oneX|two||end"},
      {"end of the line", 0, {{VK_END}}, "oneX|two||end"},
      {"down", 1, {{VK_DOWN}}, "one|tXwo||end"},
      {"down to an empty line", 5, {{VK_DOWN}}, "one|two|X|end"},
      {"backspace joins lines", 4, {{VK_BACK}}, "oneXtwo||end"},
      {"delete joins lines", 3, {{VK_DELETE}}, "oneXtwo||end"},
      {"next word", 0, {{VK_RIGHT, MK_CONTROL}}, "one|Xtwo||end"},
      {"selected break", 3, {{VK_RIGHT, shift}}, "oneXtwo||end"},
      {"selected line", 4, {{VK_END, shift}}, "one|X||end"},
      {"copied break", 3, {{VK_RIGHT, shift}, {'C', MK_CONTROL}, {VK_END, MK_CONTROL}, {'V', MK_CONTROL}}, "one|two||end|X"},
  };
  const auto withBreaks = [](std::string text, const std::string& lineBreak) {
    for (std::size_t bar = 0; (bar = text.find('|', bar)) != text.npos; bar += lineBreak.size()) text.replace(bar, 1, lineBreak);
    return text;
  };
  for (const std::string lineBreak : {"\r\n", "\n", "\r"}) {
    for (const auto& [name, caret, keys, result] : cases) {
      SCOPED_TRACE(std::string(name) + " with a break of " + std::to_string(lineBreak.size()) + " bytes, the first " +
                   std::to_string(int(lineBreak[0])));
      const Window edit = addEdit(ES_MULTILINE, withBreaks("one|two||end", lineBreak).c_str(), 200, 100);
      EXPECT_EQ(edit.sendMessage(EM_GETLINECOUNT), 4);
      const int position = caret > 3 ? caret - 1 + int(lineBreak.size()) : caret;
      edit.sendMessage(EM_SETSEL, position, position);
      for (const Press& press : keys) person.press(press.key, press.modifiers);
      edit.sendMessage(EM_REPLACESEL, 0, param("X"));
      EXPECT_EQ(edit.getWindowText(), withBreaks(result, lineBreak));
      edit.destroyWindow();
    }
  }
}

TEST_F(Edits, ScrollVerticallyByCaretAndScrollBar) {
  std::string lines;
  for (int line = 0; line < 20; line++) lines += std::to_string(line) + "\r\n";
  const Window edit = addEdit(ES_MULTILINE | WS_VSCROLL, lines.c_str(), 100, 5 * Font().getTextMetrics().height);
  EXPECT_EQ(edit.getScrollInfo(SB_VERT).max, 20);
  person.press(VK_END, MK_CONTROL);
  EXPECT_EQ(edit.getScrollPos(SB_VERT), 16);
  person.click(edit, {edit.getClientRect().right + 5, 3});  // This is the upper arrow of the scroll bar.
  EXPECT_EQ(edit.getScrollPos(SB_VERT), 15);
  person.drag(edit, {edit.getClientRect().right + 5, 55}, {edit.getClientRect().right + 5, 300});
  EXPECT_EQ(edit.getScrollPos(SB_VERT), 16);
  edit.setWindowText("few");
  EXPECT_EQ(edit.getClientRect().right, 100);  // The scroll bar is gone.
}

TEST_F(Edits, ShowAPartOfATextAreaThatIsHigherThanTheirWindow) {
  const std::string lines = "one\r\ntwo\r\nthree\r\nfour\r\nfive";
  constexpr int width = 60;
  constexpr int areaHeight = 100;
  constexpr int hiddenHeight = 23;
  constexpr int visibleHeight = 40;
  const auto pictureOf = [&](Window control) {
    person.wait(0);
    Bitmap picture = main.picture();
    control.destroyWindow();
    return picture;
  };
  for (const char* const className : {"edit", "static"}) {
    const auto addControl = [&](int height) {
      const unsigned style = visibleChild | (className == std::string("edit") ? ES_MULTILINE : 0);
      return createWindow({.className = className, .text = lines, .style = style, .width = width, .height = height, .parent = main});
    };
    const Bitmap whole = pictureOf(addControl(areaHeight));
    const Window control = addControl(visibleHeight);
    control.sendMessage(EM_SETTEXTAREA, -hiddenHeight, areaHeight);
    const Bitmap part = pictureOf(control);
    int differences = 0;
    for (int y = 0; y < visibleHeight; y++) {
      for (int x = 0; x < width; x++) differences += part.getPixel({x, y}) != whole.getPixel({x, y + hiddenHeight});
    }
    EXPECT_EQ(differences, 0) << className;
  }

  const Window edit = addEdit(ES_MULTILINE, lines.c_str(), width, visibleHeight);
  edit.sendMessage(EM_SETTEXTAREA, -hiddenHeight, areaHeight);
  const int lineHeight = Font().getTextMetrics().height;
  person.click(edit, {0, 3 * lineHeight - hiddenHeight + 1});
  EXPECT_EQ(edit.sendMessage(EM_LINEFROMCHAR, -1), 3);
  EXPECT_EQ(edit.sendMessage(EM_GETLINETOP, -1), 3 * lineHeight);
  EXPECT_EQ(getCaretPos().y, 3 * lineHeight - hiddenHeight);
  person.press(VK_PRIOR);
  EXPECT_EQ(edit.sendMessage(EM_LINEFROMCHAR, -1), 2) << "A page is what the window shows.";

  // The text does not fit into an area of four lines, so the wheel first scrolls it there, and then the parent.
  int wheelsOfParent = 0;
  log.intercept = [&](Window window, unsigned message, Param, Param) -> std::optional<Param> {
    wheelsOfParent += window == main && message == WM_MOUSEWHEEL;
    return std::nullopt;
  };
  edit.sendMessage(EM_SETTEXTAREA, -hiddenHeight, 4 * lineHeight);
  person.wheel(edit, {5, 5}, -1);
  EXPECT_EQ(wheelsOfParent, 0);
  person.wheel(edit, {5, 5}, -1);
  EXPECT_EQ(wheelsOfParent, 1);
  log.intercept = nullptr;
}

TEST_F(Edits, ScrollHorizontallyIfLinesDoNotWrap) {
  const Window edit = addEdit(ES_MULTILINE | ES_AUTOHSCROLL | WS_HSCROLL, "", 100, 60);
  person.type("a line that is much wider than its window");
  const int offsetAtEnd = edit.getScrollPos(SB_HORZ);
  EXPECT_EQ(offsetAtEnd, Font().getTextExtent("a line that is much wider than its window").cx - 99);
  person.click(edit, {5, 50});  // This is the left arrow of the scroll bar.
  EXPECT_LT(edit.getScrollPos(SB_HORZ), offsetAtEnd);
  person.press(VK_HOME);
  EXPECT_EQ(edit.getScrollPos(SB_HORZ), 0);
}

TEST_F(Edits, SelectByMouse) {
  const Window edit = addEdit(0, "one two three");
  const auto widthOf = [](const char* text) { return Font().getTextExtent(text).cx; };
  person.drag(edit, {widthOf("one"), 5}, {widthOf("one two"), 5});
  EXPECT_EQ(selection(edit), (SelectedRange{3, 7}));
  person.doubleClick(edit, {widthOf("one t"), 5});
  EXPECT_EQ(selection(edit), (SelectedRange{4, 8}));
  person.click(edit, {widthOf("one"), 5}, VK_LBUTTON, MK_SHIFT);
  EXPECT_EQ(selection(edit), (SelectedRange{3, 4}));
}

TEST_F(Edits, ShowACaretAsHighAsTheirFontUnlessTextIsSelected) {
  FakeDisplay display;
  const Window edit = addEdit(0, "one two");
  const auto caretHeight = [&] {
    const std::size_t last = display.calls.rfind("caret ");
    int left = 0;
    int top = 0;
    int right = 0;
    int bottom = 0;
    std::sscanf(display.calls.c_str() + last, "caret %d,%d,%d,%d", &left, &top, &right, &bottom);
    return bottom - top;
  };
  EXPECT_EQ(caretHeight(), Font().getTextMetrics().height);

  const Font large(LogFont{.height = 40});
  edit.sendMessage(WM_SETFONT, large.handle());
  EXPECT_EQ(caretHeight(), 40);

  person.press('A', MK_CONTROL);
  EXPECT_EQ(caretHeight(), 0);
  person.press(VK_RIGHT);
  EXPECT_EQ(caretHeight(), 40);
  person.press(VK_LEFT, MK_SHIFT);
  EXPECT_EQ(caretHeight(), 0);
  person.type("x");
  EXPECT_EQ(caretHeight(), 40);
}

}  // namespace
}  // namespace platform
