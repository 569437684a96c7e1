#include <gtest/gtest.h>

#include <functional>
#include <string>

#include "platform/controls/controls.h"
#include "platform/window/clipboard.h"
#include "platform/window/input.h"
#include "vantile/window/testing/testtable.h"
#include "vantile/window/testing/windowfixture.h"
#include "vantile/window/viewport/bandgeometry.h"
#include "vantile/window/viewport/scroll.h"
#include "vantile/window/windowstyle.h"

namespace vn {

using namespace platform;

namespace {

const std::string threeRows = TestTable{{{"a"}, {"b"}}, numbersUpTo(6)}.definition();

bool isEditWindowInView(const WindowFixture& fixture) {
  const Rect rect = fixture.rectOf(fixture.editWindow());
  return rect.intersectRect(fixture.window.getClientRect()) == rect;
}

TEST(Navigation, KeysMoveCurrentCell) {
  const struct {
    int key;
    int modifiers;
    const char* cell;
  } steps[] = {
      {VK_TAB, 0, "1 b"}, {VK_TAB, 0, "2 a"},           {VK_TAB, MK_SHIFT, "1 b"},   {VK_RETURN, 0, "2 b"}, {VK_DOWN, 0, "3 b"},
      {VK_UP, 0, "2 b"},  {VK_HOME, MK_CONTROL, "1 a"}, {VK_END, MK_CONTROL, "3 b"}, {VK_HOME, 0, "3 b"},   {VK_PRIOR, 0, "1 b"},
  };
  WindowFixture fixture(threeRows);
  for (const auto& [key, modifiers, cell] : steps) {
    fixture.person.press(key, modifiers);
    EXPECT_EQ(fixture.currentCellName(), cell) << key;
    EXPECT_EQ(getFocus(), fixture.editWindow()) << key;
  }
}

// These cells have no further lines to which a key could lead, or the user does not see them.
TEST(Navigation, KeysLeadFromEveryOtherFieldToItsNeighbors) {
  const struct {
    const char* field;
    const char* setting;
    int key;
    int modifiers;
    const char* cell;
  } cases[] = {
      {"edit.autovscroll=yes", "", VK_END, MK_CONTROL, "3 b"},
      {"edit.autovscroll=yes", "", VK_DOWN, MK_SHIFT, "3 b"},
      {"edit.autovscroll=yes", "", VK_NEXT, MK_SHIFT, "3 b"},
      {"height='60' editmask.mask='!!!!'", "", VK_HOME, MK_CONTROL, "1 a"},
      {"height='60' editmask.mask='!!!!'", "", VK_UP, MK_SHIFT, "1 b"},
      {"height='60' ddlb.limit=0", "", VK_END, MK_CONTROL, "3 b"},
      {"height='60' ddlb.limit=0", "", VK_RETURN, 0, "3 b"},
      {"height='60'", "", VK_DOWN, 0, "3 b"},
      {"height='60'", "", VK_NEXT, 0, "3 b"},
      {"height='60'", "vantile.selected='1/1/a'", VK_END, MK_CONTROL, "3 b"},
      {"height='60'", "vantile.selected='1/1/a'", VK_RETURN, 0, "3 b"},
  };
  for (const auto& [field, setting, key, modifiers, cell] : cases) {
    SCOPED_TRACE(testing::Message() << field << " " << setting << ": key " << key << " with " << modifiers);
    const TestTable table{
        .columns = {{"a"}, {"b", "char(20)", field}}, .data = "1, 'x', 2, 'y', 3, 'z'", .rowHeight = 62, .vantile = "processing=1"};
    WindowFixture fixture(table.definition());
    vnSetCurrentRowCol(fixture.window.id(), 2, 2);
    fixture.settle();
    ASSERT_TRUE(fixture.modify(setting));
    fixture.person.press(key, modifiers);
    EXPECT_EQ(fixture.currentCellName(), cell);
    EXPECT_EQ(fixture.describe("vantile.data"), "1\tx\r\n2\ty\r\n3\tz");
  }
}

TEST(Navigation, WindowFollowsTheCaretInATextThatIsTallerThanIt) {
  std::string lines = "line";
  for (int line = 1; line < 80; line++) lines += "\r\nline " + std::to_string(line);
  const struct {
    const char* name;
    std::string field;
    std::string rows;
  } forms[] = {
      {"growing rows", "width='180' height.autosize=yes", "detail(height=20 height.autosize=yes) "},
      {"high fields", "width='180' height='1200'", "detail(height=1300) "},
  };
  struct Keys {
    int key;
    int modifiers;
    int count;
  };
  constexpr int shift = MK_SHIFT;
  constexpr Keys steps[] = {
      {VK_LEFT, 0, 1},  {VK_DOWN, 0, 45},   {VK_UP, 0, 30},       {VK_DOWN, 0, 50},     {VK_UP, shift, 40},
      {VK_RIGHT, 0, 1}, {VK_RETURN, 0, 25}, {'Z', MK_CONTROL, 1}, {VK_DOWN, shift, 10}, {VK_BACK, 0, 1},
  };
  for (const auto& [name, field, rows] : forms) {
    const TestTable table{.columns = {{"a", "char(0)", field}, {"b", "char(0)", field + " x='190'"}},
                          .data = "'" + lines + "', '" + lines + "', 'x', 'y'",
                          .statements = rows + "header(height=30) footer(height=30)"};
    WindowFixture fixture(table.definition(), {400, 250}, VNS_VSCROLL);
    for (const auto& [key, modifiers, count] : steps) {
      for (int press = 0; press < count; press++) fixture.person.press(key, modifiers);

      const Point caret = fixture.window.screenToClient(getFocus().clientToScreen(getCaretPos()));
      const Rect area = detailArea(fixture.vantile());
      const int lineHeight = Font::fromHandle(getFocus().sendMessage(WM_GETFONT)).getTextMetrics().height;
      EXPECT_GE(caret.y, area.top) << name << " " << key << " " << modifiers;
      EXPECT_LE(caret.y + lineHeight, area.bottom) << name << " " << key << " " << modifiers;
      EXPECT_EQ(fixture.currentCellName(), "1 a") << name << " " << key << " " << modifiers;
    }

    EXPECT_GT(verticalScrollPosition(fixture.vantile()), 0) << name;
    fixture.person.press(VK_TAB);
    EXPECT_EQ(fixture.currentCellName(), "1 b") << name;
    EXPECT_EQ(verticalScrollPosition(fixture.vantile()), 0) << name << ": the next field is entered at its top";
  }
}

TEST(Navigation, WindowFollowsTheCaretInATextThatIsWiderThanIt) {
  TestTable table{.columns = {{"a", "char(0)", "width='900' edit.autohscroll=yes"}}, .data = "'text'"};
  for (const char* const style : {"processing=0", "processing=1"}) {
    for (const int split : {0, 50}) {
      SCOPED_TRACE(style + std::string(" split at ") + std::to_string(split));
      table.vantile = style;
      WindowFixture fixture(table.definition(), {200, 100}, VNS_HSCROLL | VNS_SPLITSCROLL);
      fixture.modify("vantile.horizontalscrollsplit=" + std::to_string(split));
      fixture.person.click(fixture.window, {190, 10});
      const auto caretX = [&] { return fixture.window.screenToClient(getFocus().clientToScreen(getCaretPos())).x; };
      fixture.person.type("a text that is longer than the window");
      EXPECT_LT(caretX(), 200);
      fixture.person.press(VK_HOME);
      EXPECT_GE(caretX(), split);
    }
  }
}

TEST(Navigation, ATextThatIsContinuedOutOfSightComesIntoViewWithItsBeginning) {
  const TestTable table{.columns = {{"a", "char(0)", "width='900' edit.autohscroll=yes"}}, .data = "'text'"};
  WindowFixture fixture(table.definition(), {200, 100}, VNS_HSCROLL);
  fixture.person.type("two");
  fixture.modify("vantile.horizontalscrollposition=300");
  fixture.person.type(" words");
  EXPECT_EQ(fixture.describe("vantile.horizontalscrollposition"), "0");
}

TEST(Navigation, APaneStandsStillWhileTheCaretRestsAtItsEdge) {
  const TestTable table{.columns = {{"a", "char(0)", "width='900' edit.autohscroll=yes"}}, .data = "'text'"};
  WindowFixture fixture(table.definition(), {200, 100}, VNS_HSCROLL | VNS_SPLITSCROLL);
  fixture.modify("vantile.horizontalscrollsplit=100");
  fixture.person.type("a text that is longer than the pane");
  const std::string position = fixture.describe("vantile.horizontalscrollposition");
  fixture.person.press(VK_END);
  EXPECT_EQ(fixture.describe("vantile.horizontalscrollposition"), position);
}

TEST(Navigation, KeysNotifyOwnerInOrder) {
  WindowFixture fixture(threeRows);
  const auto logAfter = [&](int key, int modifiers = 0) {
    fixture.person.press(key, modifiers);
    return fixture.owner->takeLog();
  };
  EXPECT_EQ(logAfter(VK_TAB), "KEYDOWN (9, 0) ITEMFOCUSCHANGED (1, b)");
  EXPECT_EQ(logAfter(VK_TAB), "KEYDOWN (9, 0) ROWFOCUSCHANGING (1, 2) ROWFOCUSCHANGED (2) ITEMFOCUSCHANGED (2, a)");
  EXPECT_EQ(logAfter(VK_RETURN), "KEYDOWN (13, 0) ENTER ROWFOCUSCHANGING (2, 3) ROWFOCUSCHANGED (3) ITEMFOCUSCHANGED (3, a)");
  EXPECT_EQ(logAfter(VK_DOWN), "KEYDOWN (40, 0) DOWNOUT");
  EXPECT_EQ(logAfter(VK_END), "KEYDOWN (35, 0)") << "End only moves the caret";
  EXPECT_EQ(logAfter(VK_TAB), "KEYDOWN (9, 0) ITEMFOCUSCHANGED (3, b)");
  EXPECT_EQ(logAfter(VK_TAB), "KEYDOWN (9, 0) TABOUT");
  EXPECT_EQ(logAfter(VK_HOME, MK_CONTROL),
            "KEYDOWN (17, 2) KEYDOWN (36, 2) ROWFOCUSCHANGING (3, 1) ROWFOCUSCHANGED (1) ITEMFOCUSCHANGED (1, a)");
}

TEST(Navigation, LeadsOnFromAVantileInsideTheWindow) {
  const TestTable table{.columns = {{"a"}, {"b"}}, .data = "1, 2"};
  WindowFixture fixture(table.definition());
  VnVantile* const inner = vnCompile(table.definition().c_str(), nullptr, nullptr, 0);
  const Window child(vnCreateWindow(0, "", VNS_CHILD | VNS_VISIBLE, 200, 50, 130, 60, fixture.window.id(), 10, 0, inner));
  child.setFocus();

  const auto cellAfter = [&](int key) {
    fixture.owner->takeLog();
    fixture.person.press(key);
    return fixture.currentCellName() + " " + fixture.owner->takeLog();
  };
  EXPECT_EQ(cellAfter(VK_DOWN), "1 b ITEMFOCUSCHANGED (1, b)");
  EXPECT_EQ(cellAfter(VK_DOWN), "1 b TABOUT");
  EXPECT_EQ(cellAfter(VK_UP), "1 a ITEMFOCUSCHANGED (1, a)");
  EXPECT_EQ(cellAfter(VK_UP), "1 a TABOUT");

  child.setWindowLong(GWL_ID, 9);
  EXPECT_EQ(cellAfter(VK_DOWN), "1 a ");
}

TEST(Navigation, TabEntersCellThatTypedValueReleases) {
  WindowFixture fixture(TestTable{{{"a"}, {"b", "long", "protect='0~tif(a = 1, 1, 0)'"}}, numbersUpTo(4)}.definition());
  fixture.person.type("7");
  fixture.person.press(VK_TAB);
  EXPECT_EQ(fixture.currentCellName(), "1 b");
}

TEST(Navigation, TabContinuesInSameRowAfterOwnerHasMovedIt) {
  WindowFixture fixture(threeRows);
  fixture.send(VNM_SCROLLTOROW, 0, 2);
  fixture.owner->once(VNN_ITEMCHANGED, [&] { fixture.send(VNM_INSERTROW, 0, 1); });
  fixture.person.type("9");
  fixture.person.press(VK_TAB);
  EXPECT_EQ(fixture.item(3, 1), "9");
  EXPECT_EQ(fixture.currentCellName(), "3 b");
}

TEST(Navigation, KeyThatChangesHiddenCellScrollsToIt) {
  const struct {
    const char* style;
    int key;
    int modifiers;
    const char* item = "1";
  } cases[] = {
      {"", '7', 0, "7"},
      {"", VK_DELETE, 0},
      {"", VK_BACK, 0},
      {"", 'X', MK_CONTROL},
      {"", VK_INSERT, MK_SHIFT},
      {"ddlb.limit=0", VK_DOWN, 0},
      {"checkbox.text='A' checkbox.on='1' checkbox.off='2'", VK_SPACE, 0, "2"},
      {"radiobuttons.columns=2", VK_RIGHT, 0},
  };
  for (const auto& [style, key, modifiers, item] : cases) {
    WindowFixture fixture(TestTable{{{"a", "long", style, "values='A~t1/B~t2'"}}, numbersUpTo(60)}.definition(), {400, 200}, VNS_VSCROLL);
    setClipboardData({{CF_TEXT, "7"}});
    fixture.send(WM_VSCROLL, SB_BOTTOM);
    fixture.person.press(key, modifiers);
    EXPECT_EQ(fixture.describe("vantile.firstrowonpage"), "1") << style << ", " << key;
    fixture.send(VNM_ACCEPTTEXT);
    EXPECT_EQ(fixture.item(1, 1), item) << "Only a character changes the cell at once: " << style << ", " << key;
  }
}

// F5, for example, may be a command of the program.
TEST(Navigation, KeyThatMovesNoCaretLeavesTheViewAlone) {
  WindowFixture fixture(TestTable{{{"a"}}, numbersUpTo(60)}.definition(), {400, 200}, VNS_VSCROLL);
  fixture.send(WM_VSCROLL, SB_BOTTOM);
  const std::string firstRow = fixture.describe("vantile.firstrowonpage");
  fixture.person.press(VK_F1 + 4);
  fixture.person.press('C', MK_CONTROL);
  EXPECT_EQ(fixture.describe("vantile.firstrowonpage"), firstRow);

  fixture.person.press(VK_RIGHT);
  EXPECT_EQ(fixture.describe("vantile.firstrowonpage"), "1");
}

TEST(Navigation, MovesOnlyRowWithoutColumnObjects) {
  const struct {
    VnMessage message;
    const char* cell;
  } steps[] = {
      {VNM_SCROLLLASTROW, "3 -"},    {VNM_SCROLLFIRSTCOLUMN, "3 -"}, {VNM_SCROLLPRIORROW, "2 -"},
      {VNM_SCROLLLASTCOLUMN, "2 -"}, {VNM_SCROLLFIRSTROW, "1 -"},    {VNM_SCROLLNEXTROW, "2 -"},
  };
  for (const char* statements : {"destroy a destroy b", "a.tabsequence=0 b.tabsequence=0"}) {
    WindowFixture fixture(threeRows);
    ASSERT_TRUE(fixture.modify(statements));
    fixture.person.press(VK_HOME);
    for (const auto& [message, cell] : steps) {
      fixture.send(message);
      EXPECT_EQ(fixture.currentCellName(), cell) << statements << ", " << message;
    }
  }
}

// Whoever names a row may delete the current one next.
TEST(Navigation, LeadsToTheNamedRowAlsoIfNothingInItCanBeEdited) {
  constexpr int startRow = 4;
  constexpr int hiddenRow = 5;
  const struct {
    const char* name;
    std::function<void(WindowFixture&)> move;
    const char* cell;
    const char* rest;
  } cases[] = {
      {"row 3", [](WindowFixture& fixture) { fixture.send(VNM_SCROLLTOROW, 0, 3); }, "3 -", "124567"},
      {"hidden row", [](WindowFixture& fixture) { fixture.send(VNM_SCROLLTOROW, 0, hiddenRow); }, "5 -", "123467"},
      {"column of a protected row",
       [](WindowFixture& fixture) {
         fixture.send(VNM_SCROLLTOROW, 0, 3);
         fixture.send(VNM_SCROLLFIRSTCOLUMN);
         fixture.send(VNM_SCROLLTOCOLUMN, 1);
       },
       "3 -", "124567"},
      {"protected cell", [](WindowFixture& fixture) { EXPECT_EQ(vnSetCurrentRowCol(fixture.window.id(), 3, 1), VNE_FAILED); }, "4 a",
       "123567"},
      {"hidden cell", [](WindowFixture& fixture) { EXPECT_EQ(vnSetCurrentRowCol(fixture.window.id(), hiddenRow, 1), VNE_FAILED); }, "4 a",
       "123567"},
  };
  const TestTable table{{{"a", "long", "protect='0~tif(a in (1, 3, 7), 1, 0)'"}}, numbersUpTo(7)};
  for (const auto& [name, move, cell, rest] : cases) {
    WindowFixture fixture(table.definition());
    vnSetDetailHeight(fixture.window.id(), hiddenRow, hiddenRow, 0);
    ASSERT_EQ(vnSetCurrentRowCol(fixture.window.id(), startRow, 1), VN_OK);
    move(fixture);
    EXPECT_EQ(fixture.currentCellName(), cell) << name;

    fixture.send(VNM_DELETEROW);
    std::string left;
    for (int row = 1; row <= fixture.send(VNM_ROWCOUNT); row++) left += fixture.item(row, 1);
    EXPECT_EQ(left, rest) << name;
  }
}

// Otherwise a button could delete another record than the one that a form displays.
TEST(Navigation, KeysLeaveAFieldOfSeveralLines) {
  const TestTable notes{.columns = {{"a", "char(200)", "height='58'"}}, .data = "'x', 'l1~r~nl2~r~nl3', 'z'", .rowHeight = 60};
  const struct {
    int key;
    int modifiers;
    int row;
  } cases[] = {{VK_HOME, MK_CONTROL, 1}, {VK_END, MK_CONTROL, 3}, {VK_UP, 0, 1},   {VK_UP, MK_SHIFT, 1},
               {VK_DOWN, 0, 2},          {VK_PRIOR, 0, 1},        {VK_NEXT, 0, 3}, {VK_NEXT, MK_SHIFT, 3}};
  for (const auto& [key, modifiers, row] : cases) {
    WindowFixture fixture(notes.definition(), {300, 120}, VNS_VSCROLL);
    fixture.send(VNM_SCROLLTOROW, 0, 2);
    fixture.editWindow().sendMessage(EM_SETSEL, 0, 0);
    fixture.person.press(key, modifiers);
    EXPECT_EQ(fixture.send(VNM_GETROW), row) << key << " " << modifiers;
  }
}

TEST(Navigation, PageKeysNeverLeadToARowOutOfSight) {
  for (const int rowHeight : {20, 200}) {
    const TestTable table{{{"a", "long", "protect='0~tif(a > 1 and a < 58, 1, 0)'"}}, numbersUpTo(60), rowHeight};
    WindowFixture fixture(table.definition(), {400, 200}, VNS_VSCROLL);
    for (const int key : {VK_NEXT, VK_NEXT, VK_NEXT, VK_PRIOR}) {
      fixture.person.press(key);
      const int row = int(fixture.send(VNM_GETROW));
      EXPECT_GE(row, std::stoi(fixture.describe("vantile.firstrowonpage"))) << rowHeight;
      EXPECT_LE(row, std::stoi(fixture.describe("vantile.lastrowonpage"))) << rowHeight;
    }
  }
}

TEST(Navigation, ScrollsHorizontallyToCellInHiddenRow) {
  WindowFixture fixture(TestTable{{{"a"}, {"b", "long", "x='900'"}}, numbersUpTo(60)}.definition(), {400, 101});
  vnSetCurrentRowCol(fixture.window.id(), 5, 1);
  for (const char* cell : {"5 b", "6 a"}) {
    fixture.person.press(VK_TAB);
    EXPECT_EQ(fixture.currentCellName(), cell);
    EXPECT_TRUE(isEditWindowInView(fixture)) << cell;
  }

  for (const VnMessage message : {VNM_SCROLLLASTROW, VNM_SCROLLFIRSTROW}) {
    fixture.send(message);
    fixture.settle();
    EXPECT_TRUE(isEditWindowInView(fixture)) << message;
  }
}

TEST(Navigation, EmptyTextThatGrowsComesIntoViewWithItsFirstLine) {
  const TestTable table{.columns = {{"a"}, {"b", "char(99)", "y='300' height='0' height.autosize=yes"}}, .data = "1, ''", .rowHeight = 400};
  WindowFixture fixture(table.definition(), {200, 201}, VNS_VSCROLL);
  fixture.modify("vantile.detail.height.autosize=yes");
  fixture.person.press(VK_TAB);
  EXPECT_TRUE(isEditWindowInView(fixture));
}

TEST(Navigation, EntersRowTallerThanWindowAtItsTop) {
  WindowFixture fixture(TestTable{{{"a"}, {"b", "long", "y='550'"}}, numbersUpTo(8), 600}.definition(), {400, 200}, VNS_VSCROLL);
  for (const VnMessage message : {VNM_SCROLLNEXTROW, VNM_SCROLLTOROW, VNM_SCROLLPRIORROW, VNM_SCROLLFIRSTROW}) {
    fixture.send(WM_VSCROLL, SB_BOTTOM);
    fixture.send(message, 0, 4);
    fixture.settle();
    EXPECT_TRUE(isEditWindowInView(fixture)) << message;
  }

  for (const int row : {4, 2}) {
    fixture.send(WM_VSCROLL, SB_BOTTOM);
    vnSetCurrentRowCol(fixture.window.id(), row, 1);
    fixture.settle();
    EXPECT_TRUE(isEditWindowInView(fixture)) << "set row " << row;

    fixture.send(WM_VSCROLL, SB_BOTTOM);
    fixture.send(VNM_DELETEROW);
    fixture.settle();
    EXPECT_TRUE(isEditWindowInView(fixture)) << "delete row " << row;
  }
  fixture.send(VNM_SCROLLFIRSTROW);

  // Tab pans inside the row, in either direction.
  for (const int modifiers : {0, 0, int(MK_SHIFT)}) {
    fixture.person.press(VK_TAB, modifiers);
    EXPECT_TRUE(isEditWindowInView(fixture)) << fixture.currentCellName();
  }
}

TEST(Navigation, StoresTextTypedInLastFetchedRow) {
  const NumbersDatabase database(60);
  WindowFixture fixture(NumbersDatabase::asNeededTable().definition());
  vnSetTrans(fixture.window.id(), database.connection());
  const int lastFetched = int(fixture.send(VNM_RETRIEVE));
  ASSERT_LT(lastFetched, 60);

  vnSetCurrentRowCol(fixture.window.id(), lastFetched, 2);
  fixture.editWindow().sendMessage(EM_REPLACESEL, 0, param("99"));
  fixture.person.press(VK_DOWN);
  EXPECT_EQ(fixture.item(lastFetched, 2), "99");
  EXPECT_EQ(fixture.send(VNM_GETROW), lastFetched + 1);
}

TEST(Navigation, LeadsToTheLastRowOfAllThatCanBeRetrieved) {
  const NumbersDatabase database(60);
  const std::function<void(WindowFixture&)> moves[] = {
      [](WindowFixture& fixture) { fixture.person.press(VK_END, MK_CONTROL); },
      [](WindowFixture& fixture) { fixture.send(VNM_SCROLLLASTROW); },
  };
  for (const int rowHeight : {20, 200}) {
    for (const bool isInPreview : {false, true}) {
      for (const auto& move : moves) {
        TestTable table = NumbersDatabase::asNeededTable();
        table.rowHeight = rowHeight;
        WindowFixture fixture(table.definition());
        vnSetTrans(fixture.window.id(), database.connection());
        ASSERT_LT(fixture.send(VNM_RETRIEVE), 60);
        if (isInPreview) fixture.modify("vantile.print.preview=yes");
        move(fixture);
        EXPECT_EQ(fixture.describe("vantile.lastrowonpage"), "60") << rowHeight << isInPreview;
        EXPECT_TRUE(isInPreview || fixture.currentCellName() == "60 amount") << rowHeight;
      }
    }
  }
}

TEST(Navigation, OwnerMayRemoveRowsOrColumnsDuringMove) {
  using Step = std::function<void(WindowFixture&)>;
  const Step moves[] = {
      [](WindowFixture& fixture) { fixture.send(VNM_SCROLLTOROW, 0, 999); },
      [](WindowFixture& fixture) {
        for (int press = 0; press < 70; press++) fixture.send(WM_KEYDOWN, VK_TAB);
      },
  };
  const NumbersDatabase database(30);
  for (const VnNotice code : {VNN_RETRIEVEEND, VNN_ROWFOCUSCHANGING, VNN_ROWFOCUSCHANGED, VNN_ITEMFOCUSCHANGED}) {
    for (const Step& move : moves) {
      for (const bool removesRows : {true, false}) {
        WindowFixture fixture(NumbersDatabase::asNeededTable().definition());
        vnSetTrans(fixture.window.id(), database.connection());
        fixture.send(VNM_RETRIEVE);
        fixture.owner->once(code, [&] { removesRows ? fixture.send(VNM_RESET) : fixture.modify("destroy id destroy amount"); });

        move(fixture);
        fixture.settle();
        EXPECT_LE(fixture.send(VNM_GETROW), fixture.send(VNM_ROWCOUNT)) << notificationName(code);
        EXPECT_EQ(fixture.send(VNM_GETCOLUMN) != 0, removesRows && fixture.send(VNM_ROWCOUNT) > 0) << notificationName(code);
      }
    }
  }
}

}  // namespace
}  // namespace vn
