// How a window follows changes to its rows, its definition and its size.
#include "vantile/window/scrolling/refresh.h"

#include <gtest/gtest.h>

#include <cstdint>
#include <memory>
#include <string>

#include "platform/controls/controls.h"
#include "vantile/expr/layoutinfo.h"
#include "vantile/window/testing/testtable.h"
#include "vantile/window/testing/windowfixture.h"
#include "vantile/window/viewport/contentarea.h"

namespace vn {

using namespace platform;

namespace {

constexpr unsigned bothScrollBars = VNS_VSCROLL | VNS_HSCROLL;

std::string topRow(const WindowFixture& fixture) { return fixture.describe("vantile.firstrowonpage"); }

void setLong(const WindowFixture& fixture, int row, int column, std::int32_t value) {
  vnSetItemLong(fixture.window.id(), row, column, &value);
}

TEST(Refresh, FetchingMoreRowsKeepsScrollPosition) {
  const NumbersDatabase database(100);
  WindowFixture fixture(NumbersDatabase::asNeededTable().definition(), {80, 117}, bothScrollBars);
  vnSetTrans(fixture.window.id(), database.connection());
  vnRetrieve(fixture.window.id(), 0, nullptr);
  ASSERT_TRUE(fixture.modify("vantile.horizontalscrollposition=30"));

  for (int line = 0; line < 20; line++) fixture.send(WM_VSCROLL, SB_LINEDOWN);
  EXPECT_EQ(topRow(fixture), "21");
  EXPECT_LT(fixture.send(VNM_ROWCOUNT), 100);

  ASSERT_TRUE(fixture.modify("vantile.retrieve.asneeded=no"));
  EXPECT_EQ(fixture.send(VNM_ROWCOUNT), 100);
  EXPECT_EQ(topRow(fixture), "21");
  EXPECT_EQ(fixture.describe("vantile.horizontalscrollposition"), "30");
}

TEST(Refresh, EnlargedWindowFetchesRowsToFillIt) {
  const NumbersDatabase database(100);
  WindowFixture fixture(NumbersDatabase::asNeededTable().definition(), {400, 100}, bothScrollBars);
  vnSetTrans(fixture.window.id(), database.connection());
  EXPECT_EQ(vnRetrieve(fixture.window.id(), 0, nullptr), 5);

  fixture.window.moveWindow(0, 0, 400, 901);
  EXPECT_EQ(fixture.describe("vantile.lastrowonpage"), "45");
  EXPECT_LT(fixture.send(VNM_ROWCOUNT), 100);

  // No rows can be fetched until the owner has refused the new retrieve.
  fixture.owner->on(VNN_RETRIEVESTART, [&] {
    fixture.window.moveWindow(0, 0, 400, 1401);
    return VNR_RETRIEVE_CANCEL;
  });
  EXPECT_EQ(vnRetrieve(fixture.window.id(), 0, nullptr), VNE_FAILED);
  EXPECT_EQ(fixture.describe("vantile.lastrowonpage"), "70");
}

TEST(Refresh, ThePageCountIsThatOfAllRows) {
  const NumbersDatabase database(100);
  const struct {
    const char* expression;
    int rows;
  } cases[] = {{"'Page ' + page()", 5}, {"'Page ' + page() + ' of ' + pagecount()", 100}};
  for (const auto& [expression, rows] : cases) {
    TestTable table = NumbersDatabase::asNeededTable();
    table.statements =
        "compute(band=foreground name=pages expression=\"" + std::string(expression) + "\" x='0' y='0' width='90' height='18')";
    WindowFixture fixture(table.definition(), {400, 100}, bothScrollBars);
    vnSetTrans(fixture.window.id(), database.connection());
    EXPECT_EQ(vnRetrieve(fixture.window.id(), 0, nullptr), rows) << expression;
  }
}

TEST(Refresh, SharingWindowWithSumsOrGroupsNeedsAllRows) {
  const NumbersDatabase database(100);
  for (const char* statements : {"summary(height=20) compute(band=summary expression='sum(id for all)' x='0' y='0' height='18' width='80')",
                                 "group(level=1 by=('id / 60') trailer.height=20)"}) {
    const WindowFixture list(NumbersDatabase::asNeededTable().definition());
    TestTable table = NumbersDatabase::asNeededTable();
    table.statements = statements;
    const WindowFixture sharing(table.definition());
    vnSetTrans(list.window.id(), database.connection());
    ASSERT_LT(vnRetrieve(list.window.id(), 0, nullptr), 100);

    ASSERT_EQ(vnShareData(list.window.id(), sharing.window.id()), VN_OK);
    EXPECT_EQ(sharing.send(VNM_ROWCOUNT), 100) << statements;
    EXPECT_EQ(vnRetrieve(list.window.id(), 0, nullptr), 100) << statements;
  }
}

TEST(Refresh, SharingWindowScrollsToRowsThatHaveNotComeYet) {
  const NumbersDatabase database(100);
  const WindowFixture list(NumbersDatabase::asNeededTable().definition());
  const WindowFixture sharing(NumbersDatabase::asNeededTable().definition(), {400, 101}, VNS_VSCROLL);
  vnSetTrans(list.window.id(), database.connection());
  ASSERT_EQ(vnShareData(list.window.id(), sharing.window.id()), VN_OK);

  vnRetrieve(list.window.id(), 0, nullptr);
  sharing.send(VNM_SCROLLTOROW, 0, 31);
  EXPECT_EQ(topRow(sharing), "31");
  EXPECT_LT(list.send(VNM_ROWCOUNT), 100);

  sharing.send(WM_VSCROLL, SB_BOTTOM);
  EXPECT_EQ(sharing.describe("vantile.lastrowonpage"), "100");
}

TEST(Refresh, SortAndFilterKeepTextTypedInAnyWindowOnTheRows) {
  const std::string definition = TestTable{.columns = {{"a"}}, .data = "1, 2, 3", .table = "sort='a A'"}.definition();
  for (const unsigned request : {VNM_SORT, VNM_FILTER}) {
    for (const bool isSentToForm : {false, true}) {
      const WindowFixture list(definition);
      WindowFixture form(definition);
      ASSERT_EQ(vnShareData(list.window.id(), form.window.id()), VN_OK);
      vnSetCurrentRowCol(form.window.id(), 1, 1);
      form.editWindow().sendMessage(EM_SETSEL, 0, -1);
      form.person.type("7");

      (isSentToForm ? form : list).send(request);
      EXPECT_EQ(list.item(1, 1) + list.item(2, 1) + list.item(3, 1), request == VNM_SORT ? "237" : "723") << isSentToForm;
    }
  }
}

TEST(Refresh, StoresTheTextThatIsTypedLastInOneOfTwoWindows) {
  const std::string definition = TestTable{.columns = {{"a"}}, .data = "1, 2, 3"}.definition();
  WindowFixture list(definition);
  WindowFixture form(definition);
  ASSERT_EQ(vnShareData(list.window.id(), form.window.id()), VN_OK);
  for (WindowFixture* const fixture : {&list, &form}) {
    vnSetCurrentRowCol(fixture->window.id(), 2, 1);
    fixture->window.setFocus();
    fixture->editWindow().sendMessage(EM_SETSEL, 0, -1);
    fixture->person.type(fixture == &list ? "7" : "8");
  }
  EXPECT_EQ(list.editText(), "2");

  list.send(VNM_FILTER);
  EXPECT_EQ(list.item(2, 1), "8");
}

TEST(Refresh, MovingRowsKeepsScrollPositionButSortingResetsIt) {
  WindowFixture fixture(TestTable{.columns = {{"a"}}, .data = numbersUpTo(100), .table = "sort='a A'"}.definition(), {400, 201},
                        VNS_VSCROLL);
  fixture.send(VNM_SCROLLTOROW, 0, 51);

  vnRowsMove(fixture.window.id(), 1, 2, VNB_PRIMARY, fixture.window.id(), 10, VNB_PRIMARY, VN_ROWS_MOVE);
  EXPECT_EQ(fixture.item(1, 1), "3");
  EXPECT_EQ(topRow(fixture), "51");

  fixture.owner->takeLog();
  fixture.send(VNM_SORT);
  EXPECT_EQ(topRow(fixture), "1");
  EXPECT_TRUE(fixture.owner->log.ends_with("VSCROLL (0)")) << fixture.owner->log;
}

TEST(Refresh, TallGroupedRowSurvivesYieldingRetrieve) {
  const NumbersDatabase database(3);
  const TestTable form{.columns = {{"id"}},
                       .rowHeight = 300,
                       .table = "retrieve='select id from numbers order by id'",
                       .statements = "group(level=1 by=('id') header.height=10)"};
  WindowFixture fixture(form.definition(), {400, 100}, VNS_VSCROLL);
  vnSetTrans(fixture.window.id(), database.connection());
  vnRetrieve(fixture.window.id(), 0, nullptr);
  fixture.send(VNM_SCROLLTOROW, 0, 3);

  fixture.owner->on(VNN_RETRIEVEROW, [&] {
    EXPECT_EQ(topRow(fixture), "1");
    EXPECT_EQ(fixture.describe("vantile.verticalscrollmaximum"), "211");
    return 0;
  });
  EXPECT_EQ(vnRetrieve(fixture.window.id(), /*yields=*/1, nullptr), 3);
  EXPECT_EQ(fixture.currentCellName(), "1 id");
}

TEST(Refresh, DoesNoWorkWhileRedrawIsOff) {
  // The key of the group calls page(), so counting those calls shows whether the rows are grouped or laid out.
  struct PageCounter : NoWindowInfo {
    double page(long) const override { return ++calls * 0; }
    mutable int calls = 0;
  };
  const TestTable report{.columns = {{"a"}}, .data = numbersUpTo(30), .statements = "group(level=1 by=('a * 0 + page()'))"};
  WindowFixture fixture(report.definition(), {400, 201}, VNS_VSCROLL);
  fixture.send(VNM_SCROLLTOROW, 0, 15);
  ASSERT_EQ(topRow(fixture), "11");
  const auto counter = std::make_shared<PageCounter>();
  fixture.vantile().state.set<LayoutInfo>(counter);

  fixture.send(WM_SETREDRAW, false);
  for (int count = 0; count < 5; count++) {
    fixture.send(VNM_INSERTROW, 0, 1);
    setLong(fixture, 1, 1, count);
  }
  fixture.send(VNM_DELETEROW, 0, 2);
  fixture.send(VNM_SELECTROW, true, 20);
  fixture.modify("a.width=40 vantile.zoom=100");
  fixture.settle();
  EXPECT_EQ(counter->calls, 0);

  fixture.send(WM_SETREDRAW, true);
  EXPECT_GT(counter->calls, 0);
  EXPECT_EQ(topRow(fixture), "15");
  EXPECT_TRUE(fixture.matchesFreshPainting());
}

TEST(Refresh, ChangedItemRepaintsEverythingThatDependsOnIt) {
  const auto computed = [](const std::string& expression) {
    return "compute(band=detail name=c x='100' y='0' width='80' height='18' expression='" + expression + "')";
  };
  const std::string cases[] = {
      computed("sum(a for all)"),
      computed("cumulativesum(a for all)"),
      computed("a[-1]"),
      "sparse(names='a')",
      "detail(height=20 color='0~tif(a > 9, 255, 65535)')",

      // The border of the next row reaches into the changed row.
      "text(band=detail text='' x='100' y='0' width='80' height='10' border='2')",
      "column(band=detail id=1 name=list x='100' y='1' width='80' height='16' ddlb.useasborder=yes)",

      // The mark of the previous row is taller than its cell.
      "column(band=detail id=1 name=mark x='100' y='8' width='80' height='4' checkbox.text='' checkbox.on='1' checkbox.off='0')",
  };
  for (const std::string& statements : cases) {
    WindowFixture fixture(TestTable{.columns = {{"a"}}, .data = "1, 2, 2, 4", .statements = statements}.definition());
    setLong(fixture, 2, 1, 500);
    EXPECT_TRUE(fixture.matchesFreshPainting()) << statements;
  }
}

TEST(Refresh, RepaintsEditWindowWhoseCellLooksDifferent) {
  for (const char* statement : {"a.color=255", "a.background.mode=2 a.background.color=255", "a.width=25"}) {
    WindowFixture fixture(TestTable{.columns = {{"a", "char(9)"}}, .data = "'a'"}.definition());
    fixture.person.type("to wrap");
    ASSERT_TRUE(fixture.modify(statement));
    EXPECT_TRUE(fixture.matchesFreshPainting()) << statement;
  }
}

TEST(Refresh, RepaintsDropDownCellUnderForegroundObject) {
  WindowFixture fixture(TestTable{.columns = {{"a"}, {"b", "long", "ddlb.useasborder=no"}},
                                  .data = "1, 2",
                                  .statements = "text(band=foreground text='' x='70' y='0' width='30' height='30' background.mode='1')"}
                            .definition());
  fixture.person.press(VK_TAB);
  EXPECT_TRUE(fixture.matchesFreshPainting());
}

TEST(Refresh, ArrowOfNarrowDropDownStaysInItsCell) {
  WindowFixture fixture(TestTable{.columns = {{"a"}, {"b", "long", "x='100' width='5' ddlb.useasborder=no"}}, .data = "1, 2"}.definition());
  fixture.person.press(VK_TAB);
  EXPECT_TRUE(fixture.matchesFreshPainting());
}

TEST(Refresh, ScrollBarsDoNotStayGrayAfterWindowWasDisabled) {
  WindowFixture fixture(TestTable{.columns = {{"a"}}, .data = numbersUpTo(50)}.definition(), {400, 200}, VNS_VSCROLL);
  focusOtherWindow();
  fixture.settle();
  const Bitmap before = fixture.window.picture();

  fixture.window.enableWindow(false);
  fixture.send(WM_VSCROLL, SB_LINEDOWN);
  fixture.send(WM_VSCROLL, SB_LINEUP);
  fixture.window.enableWindow(true);
  fixture.settle();
  EXPECT_TRUE(haveSamePixels(before, fixture.window.picture()));
}

TEST(Refresh, LeavesNoFocusRectangleOfCellTallerThanItsRow) {
  WindowFixture fixture(
      TestTable{.columns = {{"a", "long", "height='18~tif(a = 1, 90, 18)' edit.focusrectangle=yes"}}, .data = "1"}.definition());
  setLong(fixture, 1, 1, 2);
  EXPECT_TRUE(fixture.matchesFreshPainting());
}

TEST(Refresh, ShowsTypedTextWithoutFocusUntilItIsDiscarded) {
  WindowFixture fixture(TestTable{.columns = {{"a"}}, .data = "1"}.definition());
  fixture.owner->once(VNN_KEYDOWN, focusOtherWindow);
  fixture.person.press(VK_DELETE);
  EXPECT_TRUE(fixture.matchesFreshPainting());

  fixture.send(VNM_RESTORETEXT);
  EXPECT_TRUE(fixture.matchesFreshPainting());
}

TEST(Refresh, RepaintsRowsThatAreNoLongerModified) {
  const NumbersDatabase database(3);
  TestTable table = NumbersDatabase::asNeededTable();
  table.columns[0].object = "color='0~tif(isrowmodified(), 255, 0)'";
  WindowFixture fixture(table.definition());
  vnSetTrans(fixture.window.id(), database.connection());
  vnRetrieve(fixture.window.id(), 0, nullptr);

  setLong(fixture, 2, 2, 5);
  fixture.settle();
  EXPECT_EQ(fixture.send(VNM_UPDATE), VN_OK);
  EXPECT_TRUE(fixture.matchesFreshPainting());

  setLong(fixture, 2, 2, 6);
  fixture.settle();
  vnClearOriginalValues(fixture.window.id());
  EXPECT_TRUE(fixture.matchesFreshPainting());
}

TEST(Refresh, HidesScrollBarsThatOnlyNeedEachOther) {
  WindowFixture fixture(TestTable{.columns = {{"a"}, {"b"}}, .data = numbersUpTo(12)}.definition(), {125, 105}, bothScrollBars);
  ASSERT_GT(fixture.window.getScrollInfo(SB_HORZ).max, 0);
  fixture.send(VNM_DELETEROW);
  EXPECT_EQ(fixture.window.getClientRect(), (Rect{0, 0, 125, 105}));
}

// Whichever size the window had before, it has the scroll bars of a new window.
TEST(Refresh, ScrollBarsDependOnlyOnTheSize) {
  constexpr Size sizes[] = {{90, 60}, {300, 90}, {130, 105}, {119, 102}, {136, 118}, {100, 300}};
  const TestTable tables[] = {
      {.columns = {{"a"}, {"b"}}, .data = "1, 2, 3, 4, 5, 6, 7, 8, 9, 10"},
      {.columns = {{"a"}, {"b"}}, .data = "1, 2, 3, 4, 5, 6", .statements = "header(height=20) footer(height=19)"},
      {.columns = {{"a"}, {"b"}}, .data = "1, 2, 3, 4", .statements = "group(level=1 by=('a') header.height=20 trailer.height=20)"},
      {.columns = {{"a"}, {"b"}}, .data = "1, 2, 3, 4, 5, 6, 7, 8, 9, 10", .vantile = "processing=1"},
  };
  for (const TestTable& table : tables) {
    for (const unsigned style : {bothScrollBars, bothScrollBars | VNS_SPLITSCROLL}) {
      const auto barsOf = [](const WindowFixture& fixture) {
        const Size size = sizeWithoutScrollBars(fixture.vantile());
        const Rect area = contentArea(fixture.vantile());
        return std::to_string(size.cx - area.width()) + " " + std::to_string(size.cy - area.height());
      };
      for (const Size& size : sizes) {
        const std::string expected = barsOf(WindowFixture(table.definition(), size, style));
        for (const Size& previous : sizes) {
          WindowFixture fixture(table.definition(), previous, style);
          fixture.window.moveWindow(0, 0, size.cx, size.cy);
          EXPECT_EQ(barsOf(fixture), expected) << table.statements << table.vantile << table.rowHeight << " style " << style << " from "
                                               << previous.cx << "," << previous.cy << " to " << size.cx << "," << size.cy;
        }
      }
    }
  }
}

TEST(Refresh, EditWindowFollowsOwnerThatMovesOnBeforeListOpens) {
  WindowFixture fixture(
      TestTable{.columns = {{"a"}, {"b", "long", "ddlb.showlist=yes", "values='1/2'"}}, .data = "1, 1, 2, 2"}.definition());
  fixture.owner->once(VNN_DROPDOWN, [&] { vnSetCurrentRowCol(fixture.window.id(), 2, 2); });
  fixture.person.press(VK_TAB);
  EXPECT_EQ(fixture.rectOf(fixture.editWindow()).top, 21);
  EXPECT_TRUE(fixture.listWindow());
}

// The columns fit only without the vertical bar, and the horizontal bar leaves no height that could be scrolled.
TEST(Refresh, EndsAlthoughScrollBarsNeverSettle) {
  WindowFixture fixture(TestTable{.columns = {{"a"}, {"b"}}, .data = numbersUpTo(20)}.definition(), {400, 200}, bothScrollBars);
  fixture.window.moveWindow(0, 0, 125, 10);
  EXPECT_TRUE(fixture.matchesFreshPainting());
}

TEST(Refresh, MovesEditWindowBeforeNextPaint) {
  WindowFixture fixture(TestTable{.columns = {{"a"}}, .data = "1, 2"}.definition());
  const auto editRectAfter = [&](const char* statement) {
    EXPECT_TRUE(fixture.modify(statement));
    return fixture.rectOf(fixture.editWindow());
  };
  EXPECT_EQ(editRectAfter("a.x=100"), (Rect{100, 1, 158, 19}));
  EXPECT_EQ(editRectAfter("vantile.zoom=200"), (Rect{200, 1, 316, 37}));
  EXPECT_TRUE(editRectAfter("a.visible=0").intersectRect(fixture.window.getClientRect()).isRectEmpty());
}

TEST(Refresh, ZoomKeepsTopRow) {
  for (const char* group : {"", "group(level=1 by=('int(a / 7)') header.height=15)"}) {
    SCOPED_TRACE(group);
    WindowFixture fixture(TestTable{.columns = {{"a"}}, .data = numbersUpTo(200), .statements = group}.definition(), {400, 201},
                          bothScrollBars);
    for (int line = 0; line < 50; line++) fixture.send(WM_VSCROLL, SB_LINEDOWN);

    for (const int notches : {1, 3, -6}) {
      constexpr int wheelDelta = 120;
      fixture.send(WM_MOUSEWHEEL, makeParam(MK_CONTROL, notches * wheelDelta));
      EXPECT_EQ(topRow(fixture), "51");
    }
    EXPECT_EQ(fixture.describe("vantile.zoom"), "80");

    fixture.owner->takeLog();
    ASSERT_TRUE(fixture.modify("vantile.zoom=200"));
    EXPECT_EQ(topRow(fixture), "51");
    EXPECT_EQ(fixture.owner->takeLog(), "VSCROLL (" + fixture.describe("vantile.verticalscrollposition") + ")");
  }
}

TEST(ScrollPosition, ReadsBackWhatWasSet) {
  const struct {
    int rowHeight;
    int rowCount;
    std::string position;
  } cases[] = {
      // In a form that is taller than the window, the position is the offset within the current row.
      {600, 3, "150"},

      // A position may exceed the limit for lengths.
      {100, 20000, "1500000"},
  };
  for (const auto& [rowHeight, rowCount, position] : cases) {
    WindowFixture fixture(TestTable{{{"a"}}, numbersUpTo(rowCount), rowHeight}.definition(), {400, 201}, VNS_VSCROLL);
    fixture.send(VNM_SCROLLTOROW, 0, 2);
    EXPECT_EQ(fixture.describe("vantile.verticalscrollposition"), "0");

    fixture.owner->takeLog();
    ASSERT_TRUE(fixture.modify("vantile.verticalscrollposition=" + position));
    EXPECT_EQ(fixture.describe("vantile.verticalscrollposition"), position);
    EXPECT_EQ(fixture.owner->takeLog(), "VSCROLL (" + position + ")");
  }
}

TEST(ScrollPosition, WindowLowerThanRowDisplaysRowThatWasMadeCurrent) {
  WindowFixture fixture(TestTable{.columns = {{"a"}}, .data = "1, 2, 3", .rowHeight = 400}.definition());
  EXPECT_EQ(vnSetCurrentRowCol(fixture.window.id(), 3, 1), VN_OK);
  EXPECT_EQ(topRow(fixture), "3");
}

TEST(ScrollPosition, FollowsClickedRowIfOwnerMakesWindowLowerThanRow) {
  WindowFixture fixture(TestTable{.columns = {{"a"}}, .data = "1, 2, 3"}.definition());
  fixture.owner->once(VNN_ROWFOCUSCHANGING, [&] { fixture.window.moveWindow(0, 0, 400, 15); });
  fixture.person.click(fixture.window, {5, 45});
  EXPECT_EQ(topRow(fixture), "3");
}

TEST(ScrollPosition, BarFollowsTallRowIfOwnerModifiesDefinitionDuringMove) {
  const TestTable table{.columns = {{"a"}}, .data = "1, 1, 1", .rowHeight = 400, .statements = "group(level=1 by=('a') header.height=90)"};
  WindowFixture fixture(table.definition(), {400, 200}, VNS_VSCROLL);
  fixture.owner->once(VNN_ROWFOCUSCHANGED, [&] { fixture.modify("a.color=255"); });
  fixture.send(VNM_SCROLLLASTROW);

  const auto thumbSize = fixture.window.getScrollInfo(SB_VERT).page;
  fixture.send(VNM_RELAYOUT);
  EXPECT_EQ(fixture.window.getScrollInfo(SB_VERT).page, thumbSize);
}

TEST(ScrollPosition, ReachesColumnThatIsHiddenInFirstRow) {
  const TestTable table{.columns = {{"a"}, {"b", "long", "x='900' visible='1~tif(a = 1, 0, 1)'"}}, .data = "1, 2, 3, 4"};
  WindowFixture fixture(table.definition(), {400, 200}, bothScrollBars);
  ASSERT_TRUE(fixture.modify("vantile.horizontalscrollposition=900"));
  EXPECT_EQ(fixture.describe("vantile.horizontalscrollposition"), "558");
}

TEST(ScrollPosition, RightToLeftWindowStartsAtRightEdgeButScrolls) {
  WindowFixture fixture(TestTable{{{"a", "long", "x='542'"}}, numbersUpTo(50)}.definition(), {416, 200}, bothScrollBars | VNS_RIGHTTOLEFT);
  const auto position = [&] { return fixture.describe("vantile.horizontalscrollposition"); };
  EXPECT_EQ(position(), "200");

  fixture.send(WM_HSCROLL, SB_LINELEFT);
  fixture.send(WM_VSCROLL, SB_LINEDOWN);
  EXPECT_EQ(position(), "150");

  fixture.send(VNM_DELETEROW, 0, 50);
  EXPECT_EQ(position(), "200");
  fixture.window.moveWindow(0, 0, 316, 200);
  EXPECT_EQ(position(), "300");
}

}  // namespace
}  // namespace vn
