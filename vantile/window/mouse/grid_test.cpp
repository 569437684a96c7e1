// Tests of a grid in a window: its column table, the drags in its heading, scrolling by columns, and selected cells.
#include <gtest/gtest.h>

#include <functional>
#include <string>

#include "platform/storage/testing/storagetools.h"
#include "platform/testing/seededruns.h"
#include "platform/window/clipboard.h"
#include "platform/window/cursor.h"
#include "vantile/record/gridtable.h"
#include "vantile/window/mouse/handle.h"
#include "vantile/window/mouse/mousepointer.h"
#include "vantile/window/testing/testtable.h"
#include "vantile/window/testing/windowfixture.h"
#include "vantile/window/viewport/panes.h"

namespace vn {

using namespace platform;

namespace {

// The grid places q at 2, r at 94 and p at 136. The heading is 20 high and the four rows begin at 21, 41, 61 and 81.
std::string threeColumnGrid(const std::string& settings = "", const std::string& cellKeywords = "", const std::string& statements = "") {
  const struct {
    std::string name;
    std::string place;
  } columns[] = {{"p", "x='300' width='60'"}, {"q", "x='0' width='90'"}, {"r", "x='120' width='40'"}};

  TestTable table{.columns = {},
                  .data = "1, 2, 3, 4, 5, 6, 7, 8, 9, 10, 11, 12",
                  .vantile = "processing=1 color=16777215 " + settings,
                  .statements = "header(height=20) summary(height=20) "};
  for (const auto& [name, place] : columns) {
    const std::string frame = place + " y='0' height='18'";
    table.columns.push_back({name, "long", place + " " + cellKeywords});
    table.statements += "text(band=header name=" + name + "_t text='" + name + "' " + frame + ") ";
    table.statements += "compute(band=summary name=" + name + "_sum expression='sum(" + name + " for all)' " + frame + ") ";
  }
  table.statements += statements;
  return table.definition();
}

constexpr const char* notEditable = "tabsequence=0";

struct GridFixture : WindowFixture {
  using WindowFixture::WindowFixture;

  // Returns "name x+width" for each visible column. A heading or a sum that is not where its column is adds a remark.
  std::string columns() const {
    const auto placeOf = [&](const std::string& name) { return describe(name + ".x") + "+" + describe(name + ".width"); };
    std::string text;
    for (const char name : describe("vantile.table.gridcolumns")) {
      const std::string column(1, name);
      if (name == '\t' || describe(column + ".visible") == "0") continue;
      text += (text.empty() ? "" : ", ") + column + " " + placeOf(column);
      for (const std::string& member : {column + "_t", column + "_sum"})
        if (placeOf(member) != placeOf(column) || describe(member + ".visible") == "0") text += " without " + member;
    }
    return text;
  }

  // Returns the notifications about the columns that the drag has caused.
  std::string dragHeading(int fromX, int toX) {
    std::string codes;
    owner->onAny([&](int code) {
      if (code == VNN_OBJECTPLACED) codes += "placed ";
      if (code == VNN_GRIDCOLUMNRESIZED) codes += "resized ";
      return 0;
    });
    person.drag(window, {fromX, 10}, {toX, 10});
    owner->removeHandlers();
    return codes;
  }

  std::string selected() const { return describe("vantile.selected"); }
  bool showsEditWindow() const { return !rectOf(editWindow()).intersectRect(window.getClientRect()).isRectEmpty(); }
};

TEST(Grid, WritesPlacesAndTabOrderIntoTheDefinition) {
  GridFixture grid(threeColumnGrid());
  EXPECT_EQ(grid.columns(), "q 2+90, r 94+40, p 136+60");
  EXPECT_EQ(grid.describe("q.tabsequence r.tabsequence p.tabsequence vantile.syntax.modified"), "10\n20\n30\nno");
  EXPECT_NE(grid.describe("vantile.syntax").find("x=\"136\""), std::string::npos);
  EXPECT_EQ(grid.describe("vantile.syntax").find("x=\"300\""), std::string::npos);

  // A change that concerns no column leaves the application's own tab order alone.
  EXPECT_TRUE(grid.modify("p.tabsequence=5 vantile.zoom=200 p.color=255"));
  EXPECT_EQ(grid.columns(), "q 2+90, r 94+40, p 136+60");
  EXPECT_EQ(grid.describe("p.tabsequence"), "5");
}

TEST(Grid, HeadingsAndSumsFollowModifiedColumns) {
  const std::string place = " x='50' y='0' width='70' height='18') ";
  const struct {
    std::string statements;
    const char* columns;
  } steps[] = {
      {"p.x=1", "p 2+60, q 64+90, r 156+40"},
      {"p.width='30~t30 + 0'", "p 2+\"30\t30 + 0\" without p_t without p_sum, q 34+90, r 126+40"},
      {"p.width='30~tp * 50'", "p 2+\"50\tp * 50\" without p_t without p_sum, q 54+90, r 146+40"},
      {"p.width=20", "p 2+20, q 24+90, r 116+40"},
      {"q.visible=0", "p 2+20, r 24+40"},
      {"q.visible=1", "p 2+20, r 24+40, q 66+90"},
      {"create text(band=header name=s_t text='s'" + place + "create compute(band=summary name=s_sum expression='1'" + place +
           "create compute(band=detail name=s expression='p'" + place,
       "p 2+20, r 24+40, s 66+70, q 138+90"},
      {"destroy r vantile.horizontalscrollposition=1 destroy r_t destroy r_sum", "p 2+20, s 24+70, q 96+90"},
      {"p_sum.x=100 p.width=30", "p 2+30 without p_sum, s 34+70, q 106+90"},
  };
  GridFixture grid(threeColumnGrid());
  for (const auto& [statements, columns] : steps) {
    EXPECT_TRUE(grid.modify(statements)) << statements;
    EXPECT_EQ(grid.columns(), columns) << statements;
    EXPECT_TRUE(grid.matchesFreshPainting()) << statements;
  }
}

TEST(Grid, HiddenColumnComesBackWithItsMembers) {
  std::string saved;
  {
    GridFixture grid(threeColumnGrid());
    EXPECT_TRUE(grid.modify("r_sum.visible='1~tif(r > 0, 1, 0)' r.visible=0"));
    EXPECT_EQ(grid.describe("r_t.visible r_sum.visible"), "0\n0");
    saved = grid.describe("vantile.syntax");

    EXPECT_TRUE(grid.modify("r.visible=1"));
    EXPECT_NE(grid.describe("r_sum.visible").find("r > 0"), std::string::npos);
  }
  GridFixture reopened(saved);
  EXPECT_TRUE(reopened.modify("r.visible=1"));
  EXPECT_EQ(reopened.columns(), "q 2+90, p 94+60, r 156+40");
}

TEST(Grid, ClosedNeighboursKeepTheirOrderAndTheirMembers) {
  std::string saved;
  {
    GridFixture grid(threeColumnGrid());
    EXPECT_TRUE(grid.modify("q.width=0 r.width=0"));
    saved = grid.describe("vantile.syntax");
    EXPECT_TRUE(grid.modify("q.width=50"));
    EXPECT_EQ(grid.columns(), "q 2+50, r 54+0, p 54+60");
  }
  GridFixture reopened(saved);
  EXPECT_TRUE(reopened.modify("q.width=50 r.width=30"));
  EXPECT_EQ(reopened.columns(), "q 2+50, r 54+30, p 86+60");
}

TEST(Grid, DragsResizeMoveCloseAndOpenColumns) {
  const struct {
    int fromX;
    int toX;
    const char* notifications;
    const char* columns;
  } drags[] = {
      {132, 132, "", "q 2+90, r 94+40, p 136+60"},
      {134, 154, "placed resized ", "q 2+90, r 94+60, p 156+60"},
      {180, 150, "", "q 2+90, r 94+60, p 156+60"},  // The column is dropped on its own border.
      {180, 20, "placed ", "p 2+60, q 64+90, r 156+60"},
      {153, 30, "placed resized ", "p 2+60, q 64+0, r 64+60"},
      {63, 40, "", "p 2+60, q 64+0, r 64+60"},
      {63, 114, "placed resized ", "p 2+60, q 64+50, r 116+60"},
      {30, 390, "placed ", "q 2+50, r 54+60, p 116+60"},
      {52, -20, "placed resized ", "q 2+0, r 2+60, p 64+60"},
      {2, 32, "placed resized ", "q 2+30, r 34+60, p 96+60"},
  };
  GridFixture grid(threeColumnGrid());
  for (const auto& [fromX, toX, notifications, columns] : drags) {
    EXPECT_EQ(grid.dragHeading(fromX, toX), notifications) << fromX << " to " << toX;
    EXPECT_EQ(grid.columns(), columns) << fromX << " to " << toX;
    EXPECT_TRUE(grid.matchesFreshPainting());
  }
  EXPECT_EQ(grid.describe("vantile.syntax.modified"), "yes");

  grid.dragHeading(120, 5);
  EXPECT_EQ(grid.describe("p.tabsequence q.tabsequence r.tabsequence"), "10\n20\n30");
  EXPECT_EQ(grid.currentCellName(), "1 p") << "The cursor has left the column that was closed.";
}

// They act on the whole grid, and a narrow column would cut them.
TEST(Grid, FooterButtonsStayWhereTheyAre) {
  GridFixture grid(threeColumnGrid(
      "", "", "footer(height=20) button(band=footer name=save text='Save' action='13' x='100' y='0' width='50' height='18')"));
  grid.dragHeading(134, 104);
  EXPECT_EQ(grid.describe("r.width save.x save.width"), "10\n100\n50");
}

TEST(Grid, ResizeCarriesShapesAndSpanningHeadingsAndAllowsForTheZoom) {
  GridFixture grid(threeColumnGrid("", "",
                                   "header[2](height=5) text(band=header name=wide text='' x='2' y='0' width='132' height='2') "
                                   "rectangle(band=summary name=box x='120' y='0' width='30' height='5') "
                                   "line(band=summary name=rule x1='300' y1='1' x2='360' y2='1')"));
  EXPECT_TRUE(grid.modify("vantile.zoom=200"));
  grid.dragHeading(264, 304);
  EXPECT_EQ(grid.describe("r.width p.x wide.width box.x box.width rule.x1 rule.x2"), "60\n156\n152\n120\n50\n320\n380");
}

TEST(Grid, AShapeStaysWhenOtherColumnsAreDraggedBetweenItsOwn) {
  GridFixture grid(threeColumnGrid("", "", "rectangle(band=header name=bar x='2' y='0' width='132' height='9') "));
  grid.dragHeading(170, 93);
  EXPECT_EQ(grid.columns(), "q 2+90, p 94+60, r 156+40");
  EXPECT_EQ(grid.describe("bar.x bar.width"), "2\n132");
  const std::string syntax = grid.describe("vantile.syntax");
  EXPECT_EQ(syntax.find("rectangle("), syntax.rfind("rectangle(")) << "There is one bar.";
}

TEST(Grid, SettingsTurnTheDragsOff) {
  const struct {
    const char* settings;
    bool resizes;
    bool moves;
  } cases[] = {{"grid.lines=0", true, true},   {"grid.lines=1", false, false}, {"grid.lines=2", true, true},
               {"grid.lines=3", false, false}, {"grid.lines=4", false, false}, {"grid.columnmove=no", true, false}};
  for (const auto& [settings, resizes, moves] : cases) {
    GridFixture grid(threeColumnGrid(settings));
    EXPECT_EQ(mousePointerAt(grid.vantile(), {134, 10}) == loadDragPointer(DragPointer::columnBorder), resizes) << settings;
    EXPECT_EQ(!grid.dragHeading(134, 140).empty(), resizes) << settings;
    EXPECT_EQ(!grid.dragHeading(170, 20).empty(), moves) << settings;
  }
}

TEST(Grid, RepaintDuringADragLeavesNoMarks) {
  GridFixture grid(threeColumnGrid("selected.mouse=no", notEditable));
  const Bitmap before = grid.window.picture();
  for (const int startX : {134, 110}) {
    grid.person.moveTo(grid.window, {startX, 10});
    grid.person.mouseButton(/*down=*/true);
    for (const int x : {190, 30, startX}) {
      grid.person.moveTo(grid.window, {x, 50});
      EXPECT_FALSE(haveSamePixels(before, grid.window.picture()));
      EXPECT_TRUE(grid.matchesFreshPainting());
    }
    grid.person.mouseButton(/*down=*/false);
    EXPECT_TRUE(haveSamePixels(before, grid.window.picture()));
  }
}

TEST(Grid, ScrollsByColumns) {
  TestTable table{.columns = {}, .vantile = "processing=1"};
  for (const char* name : {"a", "b", "c", "d", "e", "f"}) table.columns.push_back({name, "long", "width='100'"});
  GridFixture grid(table.definition(), {250, 100}, VNS_HSCROLL);

  const struct {
    int code;
    int position;
  } steps[] = {{SB_LINEDOWN, 31}, {SB_LINEDOWN, 62},  {SB_LINEDOWN, 102}, {SB_LINEUP, 71},    {SB_LINEUP, 40},
               {SB_LINEUP, 0},    {SB_PAGEDOWN, 204}, {SB_PAGEDOWN, 363}, {SB_LINEDOWN, 363}, {SB_PAGEUP, 204},
               {SB_PAGEUP, 0},    {SB_BOTTOM, 363},   {SB_TOP, 0}};
  for (const auto& [code, position] : steps) {
    grid.send(WM_HSCROLL, makeParam(code, 0));
    EXPECT_EQ(grid.describe("vantile.horizontalscrollposition"), std::to_string(position)) << "code " << code;
  }
}

TEST(Grid, ClickBesideTheCellsDoesNothing) {
  GridFixture grid(threeColumnGrid("", "height='8'"));
  EXPECT_EQ(grid.send(WM_LBUTTONDOWN, MK_LBUTTON, makeParam(93, 50)), 1);
  EXPECT_EQ(grid.currentCellName(), "1 q");

  // The column objects fill only the upper half of the row.
  grid.person.click(grid.window, {110, 55});
  EXPECT_EQ(grid.currentCellName(), "2 r");
}

TEST(SelectedCells, TextIsNormalizedAndWrongTextChangesNothing) {
  GridFixture grid(threeColumnGrid());
  const auto select = [&](const std::string& text) { return grid.modify("vantile.selected='" + text + "'"); };
  const struct {
    const char* text;
    const char* normalized;
  } cases[] = {{"1/1/q/Q", "1/1/q"}, {" 2 /4/p/", "2/4/p"}, {"1/2/r;", "1/2/r"}, {"", ""}};
  for (const auto& [text, normalized] : cases) {
    EXPECT_TRUE(select(text)) << text;
    EXPECT_EQ(grid.selected(), normalized);
  }

  EXPECT_TRUE(select("3/1/r;1/3/q;2/2/p"));
  for (const char* wrong :
       {"0/3/q", "1/5/q", "3/4", "3/4/", "1/ 2/q", "/1/q", "1/1/x", "1/1/#1", "1/1/q r", "1/1/q;p", "1/1/q//r", "0000000000001/1/q", "q"}) {
    EXPECT_FALSE(select(wrong)) << wrong;
  }
  EXPECT_EQ(grid.selected(), "3/1/q/r;2/2/p");
  EXPECT_EQ(grid.describe("vantile.selected.data"), "2\t3\r\n5\t6\r\n8\t9\r\n4");
  EXPECT_EQ(grid.describe("vantile.syntax.modified"), "no");
}

TEST(SelectedCells, KeepTheirPlacesWhenATextHasTabsOrLineBreaks) {
  const TestTable table{{{"a", "char(20)"}, {"b", "char(20)"}}, "'two\r\nlines', 'a\tb', '\"c\" d', 'e'"};
  GridFixture grid(table.definition());
  EXPECT_TRUE(grid.modify("vantile.selected='1/2/a/b'"));
  EXPECT_EQ(grid.describe("vantile.selected.data"), "\"two\r\nlines\"\t\"a\tb\"\r\n\"\"\"c\"\" d\"\te");
  EXPECT_TRUE(grid.modify("vantile.selected='1/1/a'"));
  EXPECT_EQ(grid.describe("vantile.selected.data"), "two\r\nlines");
}

TEST(SelectedCells, DoNotOutliveTheirRowsAndObjects) {
  GridFixture grid(threeColumnGrid());
  EXPECT_TRUE(grid.modify("vantile.selected='4/2/q/r;4/4/p'"));
  grid.send(VNM_DELETEROW, 0, 4);
  grid.send(VNM_INSERTROW);
  EXPECT_EQ(grid.selected(), "3/2/q/r");
  EXPECT_TRUE(grid.modify("destroy r"));
  EXPECT_EQ(grid.describe("vantile.selected vantile.selected.data"), "3/2/q\n5\r\n8");
}

TEST(SelectedCells, GiveWayWhenTheProgramGoesToACell) {
  const TestTable table{.columns = {{"name", "char(20)"}}, .data = "'Anna', 'Bo'"};
  GridFixture grid(table.definition());
  EXPECT_TRUE(grid.modify("vantile.selected='1/2/name'"));
  EXPECT_EQ(vnSetCurrentRowCol(grid.window.id(), 2, 1), VN_OK);
  grid.person.type("Zoe");
  EXPECT_EQ(grid.send(VNM_ACCEPTTEXT), VN_DONE);
  EXPECT_EQ(grid.describe("vantile.data vantile.selected"), "Anna\r\nZoe\n");
}

TEST(SelectedCells, OfAWholeColumnAreThoseOfTheRowsThatItHad) {
  GridFixture grid(threeColumnGrid());
  grid.person.click(grid.window, {50, 10});
  EXPECT_EQ(grid.selected(), "1/4/q");
  grid.send(VNM_INSERTROW);
  EXPECT_EQ(grid.selected(), "1/4/q");
}

TEST(SelectedCells, FollowTheMouse) {
  const struct {
    Point from;
    Point to;
    int modifiers;
    const char* selected;
  } drags[] = {
      {{110, 70}, {50, 30}, 0, "3/1/q/r"},
      {{160, 90}, {160, 90}, MK_CONTROL, "3/1/q/r;4/4/p"},
      {{110, 50}, {110, 50}, MK_SHIFT, "3/1/q/r;4/2/r/p"},
      {{300, 170}, {310, 180}, 0, ""},
      {{50, 10}, {50, 10}, 0, "1/4/q"},
      {{160, 10}, {160, 10}, MK_CONTROL, "1/4/q/p"},
      {{160, 50}, {160, 190}, 0, "2/4/p"},
      {{50, 10}, {50, 10}, MK_SHIFT, "1/4/q/r/p"},
      {{134, 10}, {134, 10}, 0, ""},
  };
  GridFixture grid(threeColumnGrid("", notEditable));
  for (const auto& [from, to, modifiers, selected] : drags) {
    grid.person.drag(grid.window, from, to, modifiers);
    EXPECT_EQ(grid.selected(), selected) << from.x << ", " << from.y;
    EXPECT_TRUE(grid.matchesFreshPainting());
  }
}

// Below the last row of the grid or of a group, a click belongs to no row.
TEST(SelectedCells, AClickSelectsCellsOfTheCurrentRowOnly) {
  const std::string group = "group(level=1 by=('q') header.height=0 trailer.height=20) ";
  for (const std::string& statements : {std::string(), group}) {
    for (const char* object : {"", "height='30'"}) {
      GridFixture grid(threeColumnGrid("", notEditable + (" " + std::string(object)), statements), {400, 300});
      for (int y = 22; y < 200; y++) {
        grid.person.click(grid.window, {110, y});
        const std::string row = std::to_string(grid.send(VNM_GETROW));
        const std::string selected = grid.selected();
        EXPECT_TRUE(selected.empty() || selected == row + "/" + row + "/r") << selected << " at " << y << " in row " << row;
      }
    }
  }
}

TEST(SelectedCells, EndWithWhatTheWindowShows) {
  TestTable table{.columns = {{"a", "long", notEditable}, {"b", "long", notEditable}, {"c", "long", notEditable}},
                  .data = numbersUpTo(30),
                  .vantile = "processing=1",
                  .statements = "footer(height=20)"};

  // Three rows fit above the footer, and the third column lies beyond the edge.
  GridFixture grid(table.definition(), {115, 86}, VNS_VSCROLL);
  for (const Point outside : {Point{100, 75}, Point{100, 200}, Point{400, 75}}) {
    grid.person.drag(grid.window, {10, 30}, outside);
    EXPECT_EQ(grid.selected(), "2/3/a/b") << outside.x << ", " << outside.y;
  }
}

TEST(SelectedCells, AreCopiedInThePreviewToo) {
  GridFixture grid(threeColumnGrid("", notEditable));
  grid.modify("vantile.print.preview=yes");
  setClipboardData({{CF_TEXT, "before"}});
  grid.person.press('C', MK_CONTROL);
  EXPECT_EQ(getClipboardData(CF_TEXT), "before");

  grid.person.drag(grid.window, {30, 70}, {30, 90});
  EXPECT_EQ(grid.selected(), "2/3/q");
  grid.person.press('C', MK_CONTROL);
  EXPECT_EQ(getClipboardData(CF_TEXT), "5\r\n8");
}

TEST(SelectedCells, AreCopiedAsFormattedValues) {
  const struct {
    const char* style;
    const char* copied;
    const char* data = copied;
  } cases[] = {{"ddlb.limit=0", "1\r\n2"}, {"format='0.0'", "1.0\r\n2.0"}, {"edit.password=yes", "*\r\n*", "1\r\n2"}};
  for (const auto& [style, copied, data] : cases) {
    const TestTable table{.columns = {{"kind", "long", style, "values='red~t1/white~t2'"}}, .data = "1, 2"};
    GridFixture grid(table.definition());
    EXPECT_TRUE(grid.modify("vantile.selected='1/2/kind'"));
    grid.person.press('C', MK_CONTROL);
    EXPECT_EQ(getClipboardData(CF_TEXT), copied) << style;
    EXPECT_EQ(grid.describe("vantile.selected.data"), data) << style;
  }
}

TEST(SelectedCells, InAFormOnlyTouchedObjectsCount) {
  const TestTable form{.columns = {{"a", "long", notEditable}, {"b", "long", "tabsequence=0 x='0' y='30'"}},
                       .data = "1, 2, 3, 4",
                       .rowHeight = 60,
                       .vantile = "selected.mouse=yes"};
  GridFixture fixture(form.definition());
  fixture.person.drag(fixture.window, {100, 25}, {10, 55});
  EXPECT_EQ(fixture.selected(), "1/1/b");
  fixture.person.drag(fixture.window, {100, 25}, {10, 70});
  EXPECT_EQ(fixture.selected(), "1/2/a/b");
}

TEST(SelectedCells, HideTheEditWindowUntilTheUserEditsAgain) {
  GridFixture grid(threeColumnGrid());
  const std::function<void()> actions[] = {[&] {
                                             grid.person.drag(grid.window, {110, 50}, {50, 70});
                                           },
                                           [&] { grid.person.press(VK_DOWN); }, [&] { grid.person.press(VK_ESCAPE); }};
  for (const auto& action : actions) {
    grid.person.click(grid.window, {50, 10});
    EXPECT_EQ(grid.selected(), "1/4/q");
    EXPECT_FALSE(grid.showsEditWindow());
    action();
    EXPECT_EQ(grid.selected(), "");
    EXPECT_TRUE(grid.showsEditWindow());
  }
}

TEST(SelectedCells, KeysChangeNoOtherCell) {
  for (const char* style : {"", "editmask.mask='###'", "ddlb.limit=0", "checkbox.text='Yes' checkbox.on='5' checkbox.off='0'"}) {
    GridFixture grid(threeColumnGrid("", style));
    const auto values = [&] {
      std::string items;
      for (int row = 1; row <= 4; row++) items += grid.item(row, 1) + "," + grid.item(row, 2) + "," + grid.item(row, 3) + " ";
      return items;
    };
    const std::string before = values();
    setClipboardData({{CF_TEXT, "3"}});
    grid.person.click(grid.window, {110, 10});
    for (const int key : {VK_DELETE, VK_BACK}) grid.person.press(key);
    for (const int key : {int('X'), int('V'), int('Z')}) grid.person.press(key, MK_CONTROL);
    grid.person.press(VK_INSERT, MK_SHIFT);
    grid.send(VNM_ACCEPTTEXT);
    EXPECT_EQ(values(), before) << style;

    grid.person.press('C', MK_CONTROL);
    EXPECT_EQ(getClipboardData(CF_TEXT), grid.describe("vantile.selected.data")) << style;
    EXPECT_NE(getClipboardData(CF_TEXT), "3") << style;
  }
}

TEST(SelectedCells, LeaveTheTypedTextInSight) {
  GridFixture grid(threeColumnGrid());
  grid.person.press(VK_DOWN);
  grid.person.type("77");
  const std::string cell = grid.currentCellName();
  const Rect place = grid.rectOf(grid.editWindow());
  grid.owner->takeLog();

  grid.person.click(grid.window, {110, 10});
  EXPECT_EQ(grid.selected(), "1/4/r");
  EXPECT_EQ(grid.currentCellName(), cell);
  EXPECT_EQ(grid.editText(), "77");
  EXPECT_EQ(grid.rectOf(grid.editWindow()), place);
  EXPECT_EQ(grid.owner->log.find("ITEMCHANGED"), std::string::npos);

  // The column that the text belongs to can be resized and moved meanwhile.
  EXPECT_EQ(grid.dragHeading(92, 72), "placed resized ");
  EXPECT_EQ(grid.dragHeading(40, 190), "placed ");
  EXPECT_EQ(grid.currentCellName() + " " + grid.editText(), cell + " 77");

  grid.person.press(VK_ESCAPE);
  EXPECT_FALSE(grid.showsEditWindow());
}

TEST(SelectedCells, AreWhiteOnBlackInEveryEditStyle) {
  constexpr Color black = 0;
  constexpr Color white = 0xFFFFFF;
  for (const char* style : {"", "editmask.mask='###'", "ddlb.useasborder=yes", "checkbox.text='Yes' checkbox.on='5' checkbox.off='0'",
                            "radiobuttons.columns=1"}) {
    GridFixture grid(threeColumnGrid("", style));
    EXPECT_TRUE(grid.modify("q.values='A~t5/B~t8' vantile.selected='2/2/q'"));
    grid.settle();
    EXPECT_EQ(grid.window.picture().getPixel({65, 50}), black) << style;
    EXPECT_EQ(grid.window.picture().getPixel({65, 70}), white) << style;
  }
}

TEST(SelectedCells, AreMadeInOnePaneAndShownInBoth) {
  constexpr Color black = 0;
  GridFixture grid(threeColumnGrid("", notEditable), {420, 200}, VNS_SPLITSCROLL | VNS_HSCROLL);
  EXPECT_TRUE(grid.modify("vantile.horizontalscrollsplit=200 p.width=400 vantile.horizontalscrollposition2=50"));
  const int offset = panesOf(grid.vantile()).back().area.left - 50;

  grid.person.click(grid.window, {offset + 100, 50});
  EXPECT_EQ(grid.selected(), "2/2/r");
  for (const int x : {120, offset + 120}) EXPECT_EQ(grid.window.picture().getPixel({x, 50}), black);

  EXPECT_EQ(grid.dragHeading(offset + 134, offset + 154), "placed resized ");
  EXPECT_EQ(grid.describe("r.width"), "60");
}

TEST(SelectedCells, HeadingClickNamesANamelessColumn) {
  GridFixture grid(threeColumnGrid("", "", "compute(band=detail expression='p + 100' x='400' y='0' width='50' height='18')"));
  grid.person.click(grid.window, {220, 10});
  const std::string selected = grid.selected();
  EXPECT_TRUE(selected.starts_with("1/4/obj_")) << selected;
  EXPECT_TRUE(grid.modify("vantile.selected='" + selected + "'"));
  EXPECT_EQ(grid.describe("vantile.selected.data"), "101\r\n104\r\n107\r\n110");
}

}  // namespace
}  // namespace vn
