#include "platform/controls/controls.h"
#include "platform/window/clipboard.h"
#include "platform/window/testing/messagelog.h"

namespace platform {
namespace {

struct Edits : testing::Test {
  Edits() { registerControls(); }
  Window make(unsigned style, const char* text = "", int width = 200, int height = 20) {
    const Window edit = createWindow({.className = "edit",
                                      .text = text,
                                      .style = style | WS_CHILD | WS_VISIBLE,
                                      .width = width,
                                      .height = height,
                                      .parent = main,
                                      .id = 9});
    edit.setFocus();
    person.wait(0);
    heard.take();
    return edit;
  }
  std::pair<int, int> selection(Window edit) {
    const Param both = edit.sendMessage(EM_GETSEL);
    return {loWord(both), hiWord(both)};
  }

  MessageLog heard;
  Person person;
  Window main = heard.addWindow("main", WS_VISIBLE, {0, 0, 400, 300});
};

struct Press {
  int key, held = 0;
};

TEST_F(Edits, FollowTheKeys) {
  constexpr int shift = MK_SHIFT, control = MK_CONTROL;
  struct Case {
    std::vector<Press> keys;
    std::string text;
    std::pair<int, int> selection;
  };
  const Case cases[] = {
      {{{VK_HOME}, {VK_DELETE}}, "ne two", {0, 0}},
      {{{VK_LEFT, control}, {VK_BACK}}, "onetwo", {3, 3}},
      {{{VK_LEFT, control | shift}, {'X'}}, "one x", {5, 5}},
      {{{VK_HOME}, {VK_RIGHT, control}, {VK_RIGHT, shift}}, "one two", {4, 5}},
      {{{'A', control}, {VK_LEFT}}, "one two", {0, 0}},
      {{{'A', control}, {VK_BACK}}, "", {0, 0}},
      {{{'A', control}, {VK_BACK}, {'Z', control}}, "one two", {0, 7}},
      {{{'X'}, {'Y'}, {'Z', control}}, "one two", {7, 7}},  // what was typed in one go is undone in one
      {{{VK_LEFT, control | shift}, {'X', control}, {VK_HOME}, {'V', control}}, "twoone ", {3, 3}},
      {{{VK_LEFT, control | shift}, {'C', control}, {VK_HOME}, {VK_INSERT, shift}}, "twoone two", {3, 3}},
      {{{VK_UP}, {VK_DOWN}, {VK_RETURN}, {VK_TAB}, {VK_ESCAPE}}, "one two", {7, 7}},
  };
  for (const Case& one : cases) {
    const Window edit = make(ES_AUTOHSCROLL, "one two");
    edit.sendMessage(EM_SETSEL, 7, 7);
    for (const Press& press : one.keys) person.press(press.key, press.held);
    EXPECT_EQ(edit.getWindowText(), one.text) << &one - cases;
    EXPECT_EQ(selection(edit), one.selection) << &one - cases;
    edit.destroyWindow();
  }
  EXPECT_EQ(person.beeps, 0);
}

TEST_F(Edits, TellOfChangesBeforeAndAfterPainting) {
  std::string told;
  heard.intercept = [&](Window, unsigned message, Param wParam, Param) -> std::optional<Param> {
    const char* what = message == WM_CTLCOLOREDIT                             ? "paint "
                       : message == WM_COMMAND && hiWord(wParam) == EN_UPDATE ? "update "
                       : message == WM_COMMAND && hiWord(wParam) == EN_CHANGE ? "change "
                                                                              : "";
    if (!told.ends_with(what)) told += what;
    return {};
  };
  const Window edit = make(0), lines = make(ES_MULTILINE);
  const auto after = [&](auto act) {
    told = "! ";
    act();
    return told;
  };
  EXPECT_EQ(after([&] { person.type("a"); }), "! update paint change ");
  EXPECT_EQ(after([&] { edit.sendMessage(EM_REPLACESEL, 0, param("b")); }), "! update paint change ");
  EXPECT_TRUE(edit.sendMessage(EM_GETMODIFY));
  EXPECT_EQ(after([&] { edit.setWindowText("c"); }), "! update paint change ");
  EXPECT_FALSE(edit.sendMessage(EM_GETMODIFY));
  EXPECT_EQ(after([&] { lines.setWindowText("d"); }), "! ");
  heard.intercept = nullptr;  // the windows outlive `told`
}

TEST_F(Edits, KeepToTheirLimitAndStyle) {
  const Window edit = make(ES_UPPERCASE);
  edit.sendMessage(EM_LIMITTEXT, 4);
  edit.setWindowText("longer");
  EXPECT_EQ(edit.getWindowText(), "LONGER");
  edit.sendMessage(EM_SETSEL, 0, -1);
  person.type("abcde");
  EXPECT_EQ(edit.getWindowText(), "ABCD");
  EXPECT_EQ(person.beeps, 1);
  edit.sendMessage(EM_SETSEL, 1, 3);
  setClipboardData({{CF_TEXT, "xyz\r\nnext"}});
  edit.sendMessage(WM_PASTE);
  EXPECT_EQ(edit.getWindowText(), "AXYD");

  make(ES_PASSWORD, "secret").sendMessage(EM_SETSEL, 0, -1);
  getFocus().sendMessage(WM_COPY);
  EXPECT_EQ(getClipboardData(CF_TEXT), "xyz\r\nnext");
  make(ES_READONLY, "fixed");
  person.type("x\b");
  EXPECT_EQ(getFocus().getWindowText(), "fixed");
}

TEST_F(Edits, BreakLinesAtWords) {
  const Window edit = make(ES_MULTILINE | ES_AUTOVSCROLL, "", Font().getTextExtent("one two t").cx, 100);
  person.type("one two three\rfour");
  EXPECT_EQ(edit.getWindowText(), "one two three\r\nfour");
  EXPECT_EQ(edit.sendMessage(EM_GETLINECOUNT), 3);
  EXPECT_EQ(edit.sendMessage(EM_LINEFROMCHAR, 8), 1);
  EXPECT_EQ(edit.sendMessage(EM_LINEFROMCHAR, -1), 2);
  EXPECT_EQ(edit.sendMessage(EM_LINELENGTH, 8), 5);
  char line[8] = {8, 0};
  EXPECT_EQ(std::string_view(line, std::size_t(edit.sendMessage(EM_GETLINE, 1, param(line)))), "three");
  person.press(VK_HOME);
  person.press(VK_BACK);  // both bytes of the line's end
  EXPECT_EQ(edit.getWindowText(), "one two threefour");
  person.press(VK_UP);
  EXPECT_EQ(edit.sendMessage(EM_LINEFROMCHAR, -1), 0);
}

TEST_F(Edits, ScrollWithTheCaretAndTheBar) {
  std::string lines;
  for (int line = 0; line < 20; line++) lines += std::to_string(line) + "\r\n";
  const Window edit = make(ES_MULTILINE | WS_VSCROLL, lines.c_str(), 100, 5 * Font().getTextMetrics().height);
  EXPECT_EQ(edit.getScrollInfo(SB_VERT).max, 20);
  person.press(VK_END, MK_CONTROL);
  EXPECT_EQ(edit.getScrollPos(SB_VERT), 16);
  person.click(edit, {edit.getClientRect().right + 5, 3});  // the upper arrow
  EXPECT_EQ(edit.getScrollPos(SB_VERT), 15);
  person.drag(edit, {edit.getClientRect().right + 5, 55}, {edit.getClientRect().right + 5, 300});
  EXPECT_EQ(edit.getScrollPos(SB_VERT), 16);
  edit.setWindowText("few");
  EXPECT_EQ(edit.getClientRect().right, 100);  // without a bar
}

TEST_F(Edits, ScrollAsideWhereLinesDoNotBreak) {
  const Window edit = make(ES_MULTILINE | ES_AUTOHSCROLL | WS_HSCROLL, "", 100, 60);
  person.type("a line that is much wider than its window");
  const int wide = edit.getScrollPos(SB_HORZ);
  EXPECT_EQ(wide, Font().getTextExtent("a line that is much wider than its window").cx - 99);
  person.click(edit, {5, 50});  // the left arrow
  EXPECT_LT(edit.getScrollPos(SB_HORZ), wide);
  person.press(VK_HOME);
  EXPECT_EQ(edit.getScrollPos(SB_HORZ), 0);
}

TEST_F(Edits, SelectByMouse) {
  const Window edit = make(0, "one two three");
  const auto x = [](const char* text) { return Font().getTextExtent(text).cx; };
  person.drag(edit, {x("one"), 5}, {x("one two"), 5});
  EXPECT_EQ(selection(edit), std::pair(3, 7));
  person.doubleClick(edit, {x("one t"), 5});
  EXPECT_EQ(selection(edit), std::pair(4, 8));
  person.click(edit, {x("one"), 5}, VK_LBUTTON, MK_SHIFT);
  EXPECT_EQ(selection(edit), std::pair(3, 4));
}

}  // namespace
}  // namespace platform
