// The edit window: where it is placed, and what can be typed and pasted into it.
#include <gtest/gtest.h>

#include <span>
#include <string>
#include <vector>

#include "hostapi/testing/userlocale.h"
#include "platform/controls/controls.h"
#include "platform/text/testing/scopedcodepage.h"
#include "platform/window/clipboard.h"
#include "platform/window/display.h"
#include "platform/window/input.h"
#include "vantile/render/texts/celltext.h"
#include "vantile/window/editing/imemode.h"
#include "vantile/window/testing/testtable.h"
#include "vantile/window/testing/windowfixture.h"
#include "vantile/window/viewport/bandgeometry.h"
#include "vantile/window/viewport/scroll.h"

namespace vn {

using namespace platform;

namespace {

std::string textCellWith(const std::string& keywords) { return TestTable{{{"a", "char(40)", keywords}}, "'old'", 80}.definition(); }

TEST(EditWindow, CoversCurrentCell) {
  WindowFixture fixture(TestTable{{{"qty"}, {"price"}}, numbersUpTo(6)}.definition());
  const Window edit = fixture.editWindow();
  EXPECT_EQ(fixture.rectOf(edit), (Rect{0, 1, 58, 19}));

  fixture.person.click(fixture.window, {70, 30});
  EXPECT_EQ(fixture.editWindow(), edit) << "cells that look alike share the window";
  EXPECT_EQ(fixture.rectOf(edit), (Rect{60, 21, 118, 39}));
  EXPECT_EQ(fixture.currentCellName(), "2 price");

  fixture.person.press(VK_TAB, MK_SHIFT);
  EXPECT_EQ(fixture.rectOf(edit), (Rect{0, 21, 58, 39}));
  EXPECT_TRUE(fixture.matchesFreshPainting());
}

TEST(EditWindow, LeavesForegroundObjectsAndTheirBordersFree) {
  const std::string bar = "text(band=foreground border='2' text='' y='0' height='99' ";
  WindowFixture fixture(TestTable{.columns = {{"qty"}, {"price"}}, .data = "1, 2", .statements = bar + "x='30' width='40')"}.definition());
  EXPECT_EQ(fixture.rectOf(fixture.editWindow()), (Rect{0, 1, 29, 19}));
  fixture.person.press(VK_TAB);
  EXPECT_EQ(fixture.rectOf(fixture.editWindow()), (Rect{71, 1, 118, 19}));
}

// A part of a number would read as another one.
TEST(EditWindow, GrowsOverItsNeighborsUntilTheNumberIsVisible) {
  const TestTable table{.columns = {{"name", "char(9)"},
                                    {"price", "decimal(2)", "x='70' width='30' alignment='1' format='#,##0.00'"},
                                    {"due", "date", "x='110' width='30'"}},
                        .data = "'x', 60250.25, 2026-12-11"};
  WindowFixture fixture(table.definition());
  const auto isWhole = [&] {
    const Font font = Font::fromHandle(fixture.editWindow().sendMessage(WM_GETFONT));
    return font.getTextExtent(fixture.editText()).cx < fixture.editWindow().getClientRect().width();
  };

  fixture.person.press(VK_TAB);
  EXPECT_TRUE(isWhole());
  EXPECT_EQ(fixture.rectOf(fixture.editWindow()).right, 100);
  EXPECT_LT(fixture.rectOf(fixture.editWindow()).left, 70);

  fixture.person.type("7");
  EXPECT_EQ(fixture.rectOf(fixture.editWindow()).left, 70);
  fixture.person.type("654321");
  EXPECT_TRUE(isWhole());

  fixture.person.press(VK_TAB);
  EXPECT_TRUE(isWhole());
  EXPECT_EQ(fixture.rectOf(fixture.editWindow()).left, 110);
  EXPECT_TRUE(fixture.matchesFreshPainting());

  // The window gives the neighbors back at once.
  fixture.person.press(VK_TAB, MK_SHIFT);
  fixture.person.type("1234567890");
  fixture.person.press(VK_ESCAPE);
  EXPECT_TRUE(fixture.matchesFreshPainting());
}

// Who sees only the last word types over the whole text unknowingly.
TEST(EditWindow, LongTextIsSeenFromItsBeginning) {
  const struct {
    const char* keywords;
    bool scrollsSideways;
  } cases[] = {
      {"", true},
      {"edit.autohscroll=yes", true},
      {"alignment='1'", true},
      {"ddlb.allowedit=yes", true},
      {"edit.autovscroll=yes", false},
      {"height='36'", false},
  };
  for (const auto& [keywords, scrollsSideways] : cases) {
    SCOPED_TRACE(keywords);
    const TestTable table{.columns = {{"id"}, {"name", "char(60)", keywords}},
                          .data = "1, 'Papier und Karton GmbH, Wien'",
                          .statements = "detail(height=40)"};
    WindowFixture fixture(table.definition());
    fixture.person.press(VK_TAB);
    EXPECT_EQ(fixture.editWindow().sendMessage(EM_GETLINECOUNT) == 1, scrollsSideways);

    fixture.person.click(fixture.editWindow(), {0, 5});
    fixture.person.type("1 ");
    EXPECT_EQ(fixture.editText(), "1 Papier und Karton GmbH, Wien");
  }
}

TEST(EditWindow, IsAsWideAsTheTextInItsMask) {
  const struct {
    const char* type;
    const char* style;
    const char* value;
    int width;
    bool fits;
  } cases[] = {
      {"number", "editmask.mask='#,##0.00'", "12345", 72, true},
      {"number", "editmask.mask='#,##0.00' editmask.spin=yes", "12345", 72, false},
      {"number", "editmask.mask='#,##0.00'", "1234567", 72, false},
      {"datetime", "editmask.mask='dd.mm.yyyy'", "2024-03-04 00:00:00", 80, true},
  };
  for (const auto& [type, style, value, width, fits] : cases) {
    const TestTable table{.columns = {{"a", type, "width='" + std::to_string(width) + "' " + style}, {"b", "char(9)", "x='90'"}},
                          .data = std::string(value) + ", 'x'"};
    WindowFixture fixture(table.definition());
    EXPECT_EQ(fixture.rectOf(fixture.editWindow()).width() <= width, fits) << style << " " << value;
  }
}

TEST(EditWindow, IsAtLeastAsLargeAsCharacterSize) {
  WindowFixture fixture(textCellWith(""));
  const Font large(LogFont{.height = -40});
  fixture.send(VNM_SETCHARSIZE, 0, large.handle());
  EXPECT_EQ(fixture.rectOf(fixture.editWindow()).height(), large.getTextMetrics().height + 1);
}

TEST(EditWindow, GrowsWithTypedTextLikeItsCell) {
  const TestTable table{.columns = {{"a", "char(99)", "height.autosize=yes"}, {"b"}},
                        .data = "'', 1, '', 2, '', 3",
                        .statements = "detail(height=20 height.autosize=yes) footer(height=100)"};
  WindowFixture fixture(table.definition());
  const int oneLine = fixture.rectOf(fixture.editWindow()).height();

  fixture.person.type("one two three four five six");
  const Rect grown = fixture.rectOf(fixture.editWindow());
  EXPECT_GE(grown.height(), 3 * 13);
  fixture.person.press(VK_TAB);
  fixture.person.press(VK_TAB, MK_SHIFT);
  EXPECT_EQ(fixture.rectOf(fixture.editWindow()), grown) << "the row is as high as its text";

  fixture.person.press(VK_DELETE);
  fixture.person.press(VK_TAB);
  fixture.person.press(VK_TAB, MK_SHIFT);
  EXPECT_EQ(fixture.rectOf(fixture.editWindow()).height(), oneLine);

  // The footer stays in view.
  fixture.person.type(std::string(99, 'm'));
  EXPECT_EQ(fixture.rectOf(fixture.editWindow()).bottom, 100);
  EXPECT_TRUE(fixture.matchesFreshPainting());
}

// A definition with a header of 40 and a footer of 34 pixels, whose rows grow with the text of their first column.
std::string growingList(const std::string& texts, const std::string& keywords = "edit.autoselect=no") {
  return TestTable{.columns = {{"a", "char(0)", "width='200' height.autosize=yes " + keywords}, {"b", "char(9)", "x='210' height='18'"}},
                   .data = texts,
                   .statements = "detail(height=20 height.autosize=yes) header(height=40) footer(height=34)"}
      .definition();
}

TEST(EditWindow, IsAsHighAsAGrowingTextThatNeedsNoScrollBar) {
  const std::string fullLines(std::size_t(3 * (200 / Font().getTextExtent("m").cx)), 'm');
  WindowFixture fixture(growingList("'', '', '" + fullLines + "', '', 'next', ''", "edit.vscrollbar=yes edit.autovscroll=yes"));
  fixture.person.press(VK_DOWN);
  EXPECT_TRUE(fixture.matchesFreshPainting());
}

// A text with several kinds of line breaks would show empty lines in some programs, and odd characters in others.
TEST(EditWindow, NewAndPastedLinesEndLikeTheOthers) {
  const struct {
    std::string keywords;
    std::string value;
    std::string result;
  } cases[] = {
      {"edit.limit=9", "a\nb", "a\nb\nc\nd\ne"},  // This text fills its column.
      {"edit.case=upper", "A\nB", "A\nB\nC\nD\nE"},
      {"edit.limit=0", "a\rb", "a\rb\rc\rd\re"},
      {"edit.limit=0", "a\r\nb", "a\r\nb\r\nc\r\nd\r\ne"},
      {"edit.limit=0", "ab", "ab\r\nc\r\nd\r\ne"},
      {"edit.limit=0", "a\r\nb\n", "a\r\nb\n\r\nc\r\nd\r\ne"},
  };
  for (const auto& [keywords, value, result] : cases) {
    for (const char* const copied : {"\r\nd\r\ne", "\nd\ne"}) {
      WindowFixture fixture(growingList("'" + value + "'", "edit.autoselect=no " + keywords));
      const Param end = fixture.editWindow().sendMessage(WM_GETTEXTLENGTH);
      fixture.editWindow().sendMessage(EM_SETSEL, end, end);
      fixture.person.type("\rc");
      setClipboardData({{CF_TEXT, copied}});
      fixture.person.press('V', MK_CONTROL);
      fixture.send(VNM_ACCEPTTEXT);
      EXPECT_EQ(fixture.item(1, 1), result) << keywords;
    }
  }
}

TEST(EditWindow, LinesThatAreCutAndPastedBackKeepTheirEnds) {
  for (const std::string value : {"a\nb\n\nc", "a\rb\r\rc", "a\r\nb\r\n\r\nc"}) {
    for (const bool isTyped : {false, true}) {
      // The text fills its column, so the paste would be refused if the lines got longer ends.
      WindowFixture fixture(growingList("'" + value + "'", "edit.limit=" + std::to_string(value.size())));
      fixture.person.press('A', MK_CONTROL);
      fixture.person.press('X', MK_CONTROL);
      if (isTyped) fixture.person.type("a\rb\r\rc");
      if (!isTyped) fixture.person.press('V', MK_CONTROL);
      fixture.send(VNM_ACCEPTTEXT);
      EXPECT_EQ(fixture.item(1, 1), value) << (isTyped ? "typed" : "pasted");
    }
  }
}

// An imported item can have what nobody could type or paste into its cell.
TEST(EditWindow, WhatIsCutFromACellCanBePastedBack) {
  for (const std::string text : {"ab\r\ncd", "ab\ncd", "ab\r\ncd\n", "ab\r\n", "\nab", "a\tb", "abcdefgh"}) {
    for (const std::string cell : {"", "edit.limit=3", "edit.limit=3 edit.autovscroll=yes", "edit.limit=3 height='70'", "format='@'",
                                   "ddlb.limit=3 ddlb.allowedit=yes", "edit.limit=3 edit.case=upper"}) {
      for (const int cutBegin : {0, 1}) {
        WindowFixture fixture(TestTable{{{"a", "char(40)", cell}}, "'" + text + "'", 80}.definition());
        fixture.editWindow().sendMessage(EM_SETSEL, cutBegin, -1);
        fixture.person.press('X', MK_CONTROL);
        ASSERT_EQ(fixture.editText(), text.substr(0, std::size_t(cutBegin))) << cell;
        fixture.person.press('V', MK_CONTROL);
        fixture.send(VNM_ACCEPTTEXT);
        EXPECT_EQ(fixture.item(1, 1), text) << cell << " from " << cutBegin;
      }
    }
  }
}

TEST(EditWindow, CellOfOneLineTakesSeveralOnlyIfTheyAreItsOwn) {
  const struct {
    const char* copied;
    const char* stored;
  } cases[] = {{"ab\r\ncd", "xab\r\ncd"}, {"ab\ncd", "xab\r\ncd"}, {"ab\r\n", "xab"}, {"cd\r\nab", "x"}};
  for (const auto& [copied, stored] : cases) {
    WindowFixture fixture(TestTable{{{"a", "char(40)"}}, "'ab\r\ncd'"}.definition());
    fixture.person.type("x");
    setClipboardData({{CF_TEXT, copied}});
    fixture.person.press('V', MK_CONTROL);
    fixture.send(VNM_ACCEPTTEXT);
    EXPECT_EQ(fixture.item(1, 1), stored) << copied;
  }
}

std::string numberedLines(int count) {
  std::string lines = "line 1";
  for (int line = 2; line <= count; line++) lines += "\r\nline " + std::to_string(line);
  return lines;
}

TEST(EditWindow, ClickIntoALongTextPlacesTheCaretInTheClickedLine) {
  constexpr int lineCount = 3000;
  constexpr Point clicked{20, 100};
  for (const int percent : {0, 30, 90, 100}) {
    WindowFixture fixture(growingList("'" + numberedLines(lineCount) + "', 'x'"), {400, 300}, VNS_VSCROLL);
    fixture.send(WM_VSCROLL, makeParam(SB_THUMBPOSITION, percent * 100));
    fixture.person.click(fixture.window, clicked);

    const int lineHeight = Font::fromHandle(fixture.editWindow().sendMessage(WM_GETFONT)).getTextMetrics().height;
    const long y = scrollPositionOf(fixture.vantile()).y + clicked.y - detailArea(fixture.vantile()).top;
    const std::string line = "line " + std::to_string(y / lineHeight + 1);
    fixture.person.press(VK_HOME);
    fixture.person.type("X");
    EXPECT_NE(fixture.editText().find("\nX" + line + "\r\n"), std::string::npos) << percent << " " << line;
  }
}

bool haveSamePixelsIn(const Rect& area, const Bitmap& first, const Bitmap& second) {
  for (int y = area.top; y < area.bottom; y++) {
    for (int x = area.left; x < area.right; x++) {
      if (first.getPixel({x, y}) != second.getPixel({x, y})) return false;
    }
  }
  return true;
}

TEST(EditWindow, LeavesHeaderAndFooterFreeAndItsTextWhereItWasPainted) {
  const std::string tall = "height='600' ";
  const struct {
    const char* name;
    std::string definition;
  } cases[] = {
      {"growing text", growingList("'" + numberedLines(60) + "', 'x', 'y', 'z'")},
      {"text in a high field", growingList("'" + numberedLines(40) + "', 'x'", tall + "height.autosize=no edit.autoselect=no")},
      {"centered text", growingList("'" + numberedLines(60) + "', 'x'", "alignment='2' edit.autoselect=no")},
      {"list", growingList("'" + numberedLines(40) + "', 'x'", tall + "height.autosize=no ddlb.limit=0")},
  };
  for (const auto& [name, definition] : cases) {
    for (const int position : {0, 7, 100, 233, 5000}) {
      SCOPED_TRACE(std::string(name) + " at " + std::to_string(position));
      WindowFixture fixture(definition, {400, 300}, VNS_VSCROLL);
      focusOtherWindow();
      fixture.modify("vantile.verticalscrollposition='" + std::to_string(position) + "'");
      fixture.settle();
      const Bitmap painted = fixture.window.picture();

      fixture.window.setFocus();
      fixture.settle();
      const Rect edit = fixture.rectOf(fixture.editWindow());
      const Rect rows = detailArea(fixture.vantile());

      // At the end of a list, its first row is out of sight, although it is still the current one.
      if (edit.bottom <= 0) continue;
      EXPECT_GE(edit.top, rows.top);
      EXPECT_LE(edit.bottom, rows.bottom);

      // Only the focus rectangle and the highlight of a list are new.
      const Bitmap edited = fixture.window.picture();
      const Rect client = fixture.window.getClientRect();
      constexpr int focusRectMargin = 1;
      const bool isList = fixture.editWindow().getClass().name == "static";
      EXPECT_TRUE(isList || haveSamePixelsIn(edit, painted, edited)) << "text";
      EXPECT_TRUE(haveSamePixelsIn({0, 0, client.right, rows.top - focusRectMargin}, painted, edited)) << "header";
      EXPECT_TRUE(haveSamePixelsIn({0, rows.bottom + focusRectMargin, client.right, client.bottom}, painted, edited)) << "footer";
    }
  }
}

// Beside the arrow of a list every text begins at the left, however the column is aligned, and is cut off at the right.
TEST(EditWindow, ListShowsItsTextWhereItWasPainted) {
  const struct {
    std::string style;
    std::string text;
  } cases[] = {
      {"ddlb.useasborder=yes", "Ant"},
      {"ddlb.useasborder=yes", "A customer with a long name"},
      {"ddlb.useasborder=yes righttoleft=1", "A customer with a long name"},
      {"ddlb.useasborder=yes ddlb.allowedit=yes", "Ant"},
  };
  for (const auto& [style, text] : cases) {
    for (const char* const alignment : {"0", "1", "2"}) {
      const TestTable table{{{"a", "long", style + " width='120' alignment='" + alignment + "'", "values='" + text + "~t1/Bee~t2'"}}, "1"};
      WindowFixture fixture(table.definition());
      focusOtherWindow();
      fixture.settle();
      const Bitmap painted = fixture.window.picture();

      // The text is no longer highlighted while the list is open and nothing is selected.
      fixture.window.setFocus();
      fixture.person.press(VK_F4);
      fixture.person.press(VK_END);
      EXPECT_TRUE(haveSamePixelsIn(fixture.rectOf(fixture.editWindow()), painted, fixture.window.picture())) << style << text << alignment;
    }
  }
}

// Imported texts have such line breaks.
TEST(EditWindow, ShowsTheLinesOfATextThatHasLineFeedsOnly) {
  WindowFixture fixture(growingList("'not\nbefore ten', 'x', 'not\nafter ten', 'y'"));
  EXPECT_EQ(fixture.editWindow().sendMessage(EM_GETLINECOUNT), 2);
  fixture.person.press(VK_TAB);
  fixture.person.press(VK_TAB);
  EXPECT_EQ(fixture.send(VNM_MODIFIEDCOUNT), 0);
  EXPECT_EQ(fixture.item(1, 1), "not\nbefore ten");

  fixture.editWindow().sendMessage(EM_SETSEL, 0, 0);
  fixture.person.press(VK_DOWN);
  fixture.person.type("X");
  fixture.send(VNM_ACCEPTTEXT);
  EXPECT_EQ(fixture.item(2, 1), "not\nXafter ten");
}

TEST(EditWindow, EachObjectOfAColumnIsEditedInItsOwnMask) {
  const TestTable table{
      .columns = {{"starts", "datetime", "editmask.mask='hh:mm'"}},
      .data = "2026-12-28 19:30:00",
      .statements = "column(band=detail name=day id=1 tabsequence=20 x='60' y='0' width='58' height='18' editmask.mask='dd/mm/yyyy')"};
  WindowFixture fixture(table.definition());
  fixture.person.press(VK_TAB);
  fixture.person.type("02012027");
  fixture.person.press(VK_TAB, MK_SHIFT);
  EXPECT_EQ(fixture.item(1, 1), "2027-01-02 19:30:00:000000");

  fixture.person.type("2015");
  fixture.person.press(VK_TAB);
  EXPECT_EQ(fixture.item(1, 1), "2027-01-02 20:15:00:000000");
}

TEST(EditWindow, GetsFocusAfterCheckBox) {
  const TestTable table{{{"a", "char(1)", "checkbox.text='A' checkbox.on='y' checkbox.off='n'"}, {"b", "char(5)"}}, "'y', 'x'"};
  WindowFixture fixture(table.definition());
  fixture.person.press(VK_TAB);
  EXPECT_EQ(getFocus(), fixture.editWindow());
  EXPECT_TRUE(getFocus().isWindow());
}

TEST(EditWindow, LimitCountsBytes) {
  const ScopedCodePage codePage(japaneseCodePage);
  const std::string character = "\x82\xA0";
  for (const char* const style : {"edit.limit=5", "ddlb.allowedit=yes ddlb.limit=5"}) {
    WindowFixture fixture(TestTable{{{"a", "char(6)", style}}, "'old'"}.definition());
    fixture.person.type(character + character + character);
    EXPECT_EQ(fixture.editText(), character + character) << style;
  }
}

TEST(EditWindow, TypedAndPastedTextGetsTheCaseOfItsColumn) {
  const ScopedCodePage codePage(japaneseCodePage);
  const std::string withSecondByteLikeLetter = "\x83\x61";
  WindowFixture fixture(textCellWith("edit.case=upper edit.limit=7"));
  setClipboardData({{CF_TEXT, "b" + withSecondByteLikeLetter + "c"}});
  fixture.person.type("a" + withSecondByteLikeLetter);
  fixture.person.press('V', MK_CONTROL);
  EXPECT_EQ(fixture.editText(), "A" + withSecondByteLikeLetter + "B" + withSecondByteLikeLetter + "C");
}

TEST(EditWindow, DecimalKeyOfTheKeypadTypesTheUsersSeparator) {
  const vm::ScopedUserLocale locale("sDecimal=,\nsShortDate=dd.mm.yyyy\n");
  const struct {
    const char* type;
    const char* object;
    const char* keyboard;  // what the layout of the keyboard writes
    std::vector<const char*> digits;
    const char* stored;
  } cases[] = {
      {"number", "", ".", {"12", "5"}, "12,5"},
      {"decimal(2)", "editmask.mask='#,##0.00'", ",", {"12", "05"}, "12,05"},
      {"char(9)", "", ".", {"1", "5"}, "1,5"},
      {"char(9)", "", ",", {"1", "5"}, "1,5"},
  };
  for (const auto& [type, object, keyboard, digits, stored] : cases) {
    WindowFixture fixture(TestTable{{{"a", type, object}}, "null"}.definition());
    fixture.person.type(digits.front());
    for (const char* const next : std::span(digits).subspan(1)) {
      keyInput(VK_DECIMAL, /*down=*/true, keyboard);
      keyInput(VK_DECIMAL, /*down=*/false);
      fixture.person.type(next);
    }
    fixture.send(VNM_ACCEPTTEXT);
    EXPECT_EQ(fixture.item(1, 1), stored) << type << " " << object << " with " << keyboard;
  }
}

TEST(EditWindow, DisplayOnlyCellTakesNoInput) {
  for (const char* keywords : {"edit.displayonly=yes", "edit.displayonly=yes edit.password=yes"}) {
    WindowFixture fixture(textCellWith(keywords));
    setClipboardData({{CF_TEXT, "a\tb"}});
    fixture.person.type("new");
    fixture.editWindow().sendMessage(WM_PASTE);
    fixture.send(VNM_ACCEPTTEXT);
    EXPECT_EQ(fixture.item(1, 1), "old") << keywords;
  }
}

TEST(EditWindow, PastedTextIsTakenAsAWholeOrNotAtAll) {
  const struct {
    const char* keywords;
    const char* copied;
    const char* stored;
  } cases[] = {
      {"", "a\tb\r\n", "a b"},
      {"", "\r\na", "a"},
      {"", "a\r\nb", "old"},
      {"edit.limit=2", "abc", "old"},
      {"edit.limit=2", "ab\r\n", "ab"},
      {"editmask.mask='xxx'", "a\tb\r\n", "a b"},
      {"editmask.mask='xxx'", "a\r\nb", "old"},
      {"height='70'", "a\tb\r\nc", "a\tb\r\nc"},
  };
  for (const auto& [keywords, copied, stored] : cases) {
    WindowFixture fixture(textCellWith(keywords));
    setClipboardData({{CF_TEXT, copied}});
    fixture.person.press('V', MK_CONTROL);
    fixture.send(VNM_ACCEPTTEXT);
    EXPECT_EQ(fixture.item(1, 1), stored) << keywords << ": " << copied;
    EXPECT_EQ(fixture.person.beeps > 0, std::string_view(stored) == "old") << keywords << ": " << copied;
  }
}

TEST(EditWindow, SeveralCopiedCellsBecomeNoNumberAndNoDate) {
  const vm::ScopedUserLocale french("sDecimal=,\nsThousand=\xA0\n");
  const struct {
    const char* copied;
    const char* stored;
  } cases[] = {
      {"5\t250,00", "7"},
      {"1\t200\t\r\n", "7"},
      {"\t5\r\n", "5"},
      {"5 250", "5250"},
  };
  for (const char* const keywords : {"", "format='#,##0.00'", "editmask.mask='#,##0.00'"}) {
    for (const auto& [copied, stored] : cases) {
      WindowFixture fixture(TestTable{{{"a", "number", keywords}}, "7", 80}.definition());
      setClipboardData({{CF_TEXT, copied}});
      fixture.editWindow().sendMessage(EM_SETSEL, 0, -1);
      fixture.person.press('V', MK_CONTROL);
      fixture.send(VNM_ACCEPTTEXT);
      EXPECT_EQ(fixture.item(1, 1), stored) << keywords << ": " << copied;
    }
  }

  WindowFixture fixture(TestTable{{{"a", "date", "format='dd.mm.yyyy'"}}, "2025-02-28", 80}.definition());
  setClipboardData({{CF_TEXT, "5\t6"}});
  fixture.editWindow().sendMessage(EM_SETSEL, 0, -1);
  fixture.person.press('V', MK_CONTROL);
  fixture.send(VNM_ACCEPTTEXT);
  EXPECT_EQ(fixture.item(1, 1), "2025-02-28");
}

TEST(EditWindow, EditMasksConvertAndValidate) {
  const TestTable table{{{"day", "date", "editmask.mask='MM/DD/YYYY'"}, {"sum", "decimal(2)", "editmask.mask='##,##0.00'"}},
                        "2024-02-28, 1.5"};
  WindowFixture fixture(table.definition());

  // A change of the definition in the middle of typing must not disturb the mask.
  fixture.person.type("030");
  fixture.modify("sum.color=255");
  fixture.settle();
  fixture.person.type("12024");
  fixture.person.press(VK_TAB);
  fixture.person.type("1234.5");
  fixture.person.press(VK_TAB, MK_SHIFT);
  EXPECT_EQ(fixture.describe("evaluate('day = 2024-03-01 and sum = 1234.5', 1)"), "true");

  fixture.person.type("0230");
  fixture.person.answer(IDOK);
  fixture.person.press(VK_TAB);
  EXPECT_EQ(fixture.person.modals.at(0).text, "Item '02/30/2024' does not pass validation test.");
}

TEST(EditWindow, MaskThatIsADisplayFormatShowsTheValue) {
  const struct {
    const char* type;
    const char* mask;
    const char* value;
    const char* edited;
    const char* painted;
  } cases[] = {
      {"number", "#,##0.00;(#,##0.00)", "-1234.5", "-1234.5", "-1,234.50"},
      {"number", "[Red]0.0;-0.0;free", "2", "2", "2.0"},
      {"number", "#,##0\\;", "1234", "1234", "1,234;"},  // a literal semicolon
      {"decimal(2)", "[Currency]", "-1234.5", "-1234.5", "-1234.5"},
      {"long", "", "7", "7", "7"},
      {"date", "dd.mm.yyyy;open", "2024-02-28", "2024-02-28", "28.02.2024"},
      {"date", "[LongDate]", "2024-02-28", "2/28/24", "2/28/24"},
  };
  for (const auto& [type, mask, value, edited, painted] : cases) {
    const std::string object = "editmask.mask=\"" + std::string(mask) + "\" editmask.required=yes";
    WindowFixture fixture(TestTable{{{"a", type, object}}, value}.definition());
    EXPECT_EQ(fixture.editText(), edited) << mask;
    Evaluation evaluation(fixture.vantile(), 0);
    EXPECT_EQ(displayText(*fixture.vantile().table->columns[0].object, evaluation).text, painted) << mask;
  }
}

TEST(EditWindow, ColumnsSetAndRememberInputMethodMode) {
  constexpr Param openStatusChanged = 8;
  WindowFixture fixture(TestTable{{{"a", "long", "edit.imemode=3"}, {"b", "long", "edit.imemode=1"}}, "1, 2"}.definition());
  const auto modeInForce = [&] { return fixture.editWindow().getProp(imeModeProperty); };
  const auto userSwitchesTo = [&](Param mode) {
    fixture.editWindow().setProp(imeModeProperty, mode);
    fixture.editWindow().sendMessage(WM_IME_NOTIFY, openStatusChanged);
  };
  EXPECT_EQ(modeInForce(), 3);
  userSwitchesTo(2);
  EXPECT_EQ(modeInForce(), 3) << "this mode cannot be left";

  fixture.person.press(VK_TAB);
  EXPECT_EQ(modeInForce(), 1);
  userSwitchesTo(2);
  fixture.person.press(VK_TAB, MK_SHIFT);
  EXPECT_EQ(modeInForce(), 3);
  fixture.person.press(VK_TAB);
  EXPECT_EQ(modeInForce(), 2);

  userSwitchesTo(1);
  fixture.modify("b.color=255");
  EXPECT_EQ(modeInForce(), 1) << "other statements leave the user's choice alone";
  fixture.modify("b.edit.imemode=6");
  fixture.person.press(VK_TAB, MK_SHIFT);
  EXPECT_EQ(fixture.describe("b.edit.imemode"), "6");
}

}  // namespace
}  // namespace vn
