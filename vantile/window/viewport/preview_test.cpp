// Tests of the print preview in a window. The paper is Letter with margins of an inch, so that 864 pixels are left for header and rows.
#include "vantile/window/viewport/preview.h"

#include <gtest/gtest.h>

#include <cstdlib>
#include <string>

#include "platform/draw/metafile.h"
#include "platform/files/file.h"
#include "platform/window/display.h"
#include "platform/window/input.h"
#include "platform/window/testing/fakedisplay.h"
#include "vantile/window/testing/testtable.h"
#include "vantile/window/testing/windowfixture.h"

namespace vn {

using namespace platform;

namespace {

constexpr const char* inchMargins = "print.margin.left=96 print.margin.right=96 print.margin.top=96 print.margin.bottom=96 ";
constexpr Size largerThanSheet{900, 1150};

// A page holds ten rows.
TestTable tenRowsPerPage(int rowCount, const std::string& settings = "", const std::string& statements = "") {
  return {.columns = {{.name = "n", .object = "font.face='Arial' font.height='-10'"}},
          .data = numbersUpTo(rowCount),
          .rowHeight = 80,
          .vantile = inchMargins + settings,
          .statements = "header(height=20) " + statements};
}

struct PreviewFixture : WindowFixture {
  explicit PreviewFixture(const TestTable& table, Size size = {400, 300}, unsigned style = 0)
      : WindowFixture(table.definition(), size, style) {
    EXPECT_TRUE(modify("vantile.print.preview=yes"));
    settle();
    owner->takeLog();
  }

  // Returns the rows on the sheet and how far it is scrolled, for example "11-20+60". A later strip adds a quote for each one before it.
  std::string shown() const {
    const Preview preview(vantile());
    return describe("vantile.firstrowonpage") + "-" + describe("vantile.lastrowonpage") + std::string(preview.sheet().strip, '\'') + "+" +
           std::to_string(preview.offset().y);
  }

  bool wasNotified(const char* name) const { return owner->takeLog().find(name) != std::string::npos; }
};

TEST(Preview, FrameFollowsRulersZoomAndWindow) {
  const struct {
    const char* statements;
    Size size;
    int margin;
    unsigned style = 0;
  } cases[] = {
      {"", {816, 1056}, 96},
      {"vantile.print.preview.rulers=yes", {852, 1092}, 114},
      {"vantile.print.preview.rulers=yes vantile.print.preview.zoom=50", {444, 564}, 66},
      {"vantile.print.orientation=1", {1056, 816}, 96},
      {"vantile.print.preview.zoom=-1", {228, 295}, 26},
      {"vantile.print.preview.rulers=yes vantile.print.preview.zoom=-1", {256, 321}, 43},
      {"vantile.print.preview.rulers=yes", {816, 1056}, 16, VNS_NOPRINTMARGINS},
  };
  for (const auto& [statements, size, margin, style] : cases) {
    PreviewFixture fixture(tenRowsPerPage(3), {400, 300}, style | VNS_VSCROLL | VNS_HSCROLL);
    ASSERT_TRUE(fixture.modify(statements));
    const PreviewFrame frame = Preview(fixture.vantile()).frame();
    EXPECT_EQ(frame.size, size) << statements;
    EXPECT_EQ(frame.margins, (Rect{margin, margin, margin, margin})) << statements;
  }
}

TEST(Preview, FittedZoomFollowsTheWindowUntilTheWheelChangesIt) {
  PreviewFixture fixture(tenRowsPerPage(3), {400, 300}, VNS_VSCROLL | VNS_HSCROLL);
  fixture.modify("vantile.syntax.modified=no vantile.print.preview.zoom=-1");
  fixture.window.moveWindow(0, 0, 500, 528);
  EXPECT_EQ(fixture.describe("vantile.print.preview.zoom"), "50");
  EXPECT_EQ(fixture.window.getClientRect(), (Rect{0, 0, 500, 528}));

  fixture.send(WM_MOUSEWHEEL, MK_CONTROL | 120 << 16);
  fixture.window.moveWindow(0, 0, 400, 300);
  EXPECT_EQ(fixture.describe("vantile.print.preview.zoom vantile.zoom vantile.syntax.modified"), "60\n100\nno");
  EXPECT_FALSE(fixture.modify("vantile.print.preview.zoom=1001"));
}

TEST(Preview, FittedSheetRemovesScrollBarsThatTheRowsNeeded) {
  const std::string wideObject = "text(band=header text='Wide' x='450' y='0' width='50' height='18')";
  const Rect whole{0, 0, 400, 518};  // In the proportions of the paper
  WindowFixture fixture(tenRowsPerPage(8, "", wideObject).definition(), {400, 518}, VNS_VSCROLL | VNS_HSCROLL);
  EXPECT_NE(fixture.window.getClientRect(), whole);

  // While redraw is off, the preview and its zoom take effect together.
  fixture.send(WM_SETREDRAW, false);
  fixture.modify("vantile.print.preview=yes vantile.print.preview.zoom=-1");
  fixture.send(WM_SETREDRAW, true);
  EXPECT_EQ(fixture.window.getClientRect(), whole);
}

TEST(Preview, RulersCountInchesOrCentimetres) {
  const struct {
    int units;
    int firstLongTick;
  } cases[] = {{inchUnits, 96}, {centimetreUnits, 37}, {pixelUnits, 96}};
  constexpr int rulerWidth = 18;
  for (const auto& [units, firstLongTick] : cases) {
    WindowFixture fixture("release 8; vantile(units=" + std::to_string(units) + ")");
    fixture.modify("vantile.print.preview=yes vantile.print.preview.rulers=yes");
    fixture.settle();

    // Only the ticks with a label reach this far into the ruler. The search begins beyond the marker of the left margin.
    const Bitmap picture = fixture.window.picture();
    const auto hasLongTick = [&](int x) { return picture.getPixel({x, 6}) == blackColor && picture.getPixel({x, 14}) == blackColor; };
    int offset = 30;
    while (offset < 200 && !hasLongTick(rulerWidth + offset)) offset++;
    EXPECT_EQ(offset, firstLongTick) << units;
  }
}

TEST(Preview, MarkersDragTheMargins) {
  const struct {
    Point from;
    Point to;
    const char* margins;
    int zoom = 100;
  } cases[] = {
      {{114, 5}, {161, 5}, "1500 1000 1000 1000"},     {{112, 1085}, {0, 900}, "0 1000 1000 1000"},
      {{738, 5}, {690, 5}, "1000 1500 1000 1000"},     {{5, 114}, {5, 65}, "1000 1000 500 1000"},
      {{845, 978}, {845, 930}, "1000 1000 1000 1500"}, {{66, 5}, {113, 5}, "2000 1000 1000 1000", 50},
      {{114, 5}, {850, 5}, "7156 1000 1000 1000"},     {{116, 5}, {161, 5}, "1000 1000 1000 1000"},
      {{114, 18}, {161, 18}, "1000 1000 1000 1000"},
  };
  const std::string unchanged = "1000 1000 1000 1000";
  for (const auto& [from, to, margins, zoom] : cases) {
    WindowFixture fixture(
        "release 8; vantile(units=2 print.margin.left=1000 print.margin.right=1000 print.margin.top=1000 print.margin.bottom=1000)",
        largerThanSheet);
    fixture.modify("vantile.print.preview=yes vantile.print.preview.rulers=yes vantile.print.preview.zoom=" + std::to_string(zoom));
    fixture.person.drag(fixture.window, from, to);

    std::string actual =
        fixture.describe("vantile.print.margin.left vantile.print.margin.right vantile.print.margin.top vantile.print.margin.bottom");
    std::ranges::replace(actual, '\n', ' ');
    EXPECT_EQ(actual, margins);
    EXPECT_EQ(fixture.owner->log.find("PRINTMARGINCHANGED") != std::string::npos, margins != unchanged) << margins;
    EXPECT_TRUE(fixture.matchesFreshPainting());
  }
}

TEST(Preview, KeysMessagesAndScrollBarTurnTheSheets) {
  PreviewFixture fixture(tenRowsPerPage(35, "", "text(band=header text='far' x='700' y='0' width='50' height='18')"));
  const struct {
    unsigned message;
    Param wParam;
    const char* shown;
    Param lParam = 0;
  } steps[] = {
      {WM_KEYDOWN, VK_DOWN, "1-10+60"},     {WM_KEYDOWN, VK_NEXT, "1-10'+60"},     {VNM_SCROLLNEXTPAGE, 0, "11-20+60"},
      {WM_KEYDOWN, VK_END, "11-20'+60"},    {WM_KEYDOWN, VK_HOME, "11-20+60"},     {WM_VSCROLL, SB_PAGEUP, "11-20+0"},
      {WM_VSCROLL, SB_LINEUP, "1-10'+756"}, {WM_VSCROLL, SB_PAGEDOWN, "11-20+0"},  {VNM_SCROLLTOROW, 0, "21-30+0", 30},
      {VNM_SCROLLTOROW, 0, "31-35+0", 999}, {WM_VSCROLL, SB_BOTTOM, "31-35'+756"}, {WM_VSCROLL, SB_LINEDOWN, "31-35'+756"},
      {VNM_SCROLLFIRSTROW, 0, "1-10+0"},    {VNM_SCROLLPRIORPAGE, 0, "1-10+0"},    {VNM_SCROLLLASTROW, 0, "31-35+0"},
  };
  for (const auto& [message, wParam, shown, lParam] : steps) {
    fixture.send(message, wParam, lParam);
    ASSERT_EQ(fixture.shown(), shown) << message << " " << wParam;
  }
  EXPECT_EQ(fixture.currentCellName(), "1 n");
  EXPECT_EQ(fixture.describe("evaluate('page()', 11) evaluate('pagecount()', 1) evaluate('pagecountacross()', 1)"), "2\n4\n2");

  fixture.modify("vantile.print.columns=2");
  EXPECT_EQ(fixture.shown(), "21-35+0");
  EXPECT_EQ(fixture.describe("evaluate('page()', 11) evaluate('pagecount()', 1)"), "1\n2");
}

TEST(Preview, WheelSkipsNoSheet) {
  PreviewFixture fixture(tenRowsPerPage(45));
  const auto shownByNotches = [&](int direction) {
    std::string shown;
    for (int notch = 0; notch < 6; notch++) {
      fixture.person.wheel(fixture.window, {50, 50}, direction);
      shown += fixture.shown() + " ";
    }
    return shown;
  };
  EXPECT_EQ(shownByNotches(-1), "1-10+180 1-10+360 1-10+540 1-10+720 1-10+756 11-20+0 ") << "Each sheet is read from its top to its end.";
  EXPECT_EQ(shownByNotches(1), "1-10+756 1-10+576 1-10+396 1-10+216 1-10+36 1-10+0 ");

  fixture.modify("vantile.print.preview.zoom=-1");
  fixture.person.wheel(fixture.window, {50, 50}, -1);
  EXPECT_EQ(fixture.shown(), "11-20+0");
}

TEST(Preview, OwnerLearnsTheFinalPositionAndSize) {
  PreviewFixture fixture(tenRowsPerPage(35), {400, 300}, VNS_VSCROLL | VNS_HSCROLL);
  fixture.modify("vantile.verticalscrollposition=2200 vantile.horizontalscrollposition=100");
  fixture.owner->takeLog();
  fixture.send(VNM_RESET);
  EXPECT_EQ(fixture.owner->takeLog(), "HSCROLL (0, 1) VSCROLL (0)");

  // Both scroll bars go while the window reacts to its new size.
  fixture.window.moveWindow(0, 0, 900, 1150);
  EXPECT_TRUE(fixture.owner->log.ends_with("RESIZED (0, 900, 1150)")) << fixture.owner->log;
}

TEST(Preview, ThumbShowsThePageNumberWhileItIsDragged) {
  PreviewFixture fixture(tenRowsPerPage(40), {400, 300}, VNS_VSCROLL);
  const auto tip = [&] {
    for (const Window child : fixture.window.children()) {
      if (child != fixture.editWindow()) return child;
    }
    return Window();
  };
  fixture.send(WM_VSCROLL, SB_THUMBTRACK | 6000 << 16);
  EXPECT_EQ(tip().getWindowText(), "Page: 3");
  EXPECT_TRUE(fixture.wasNotified("VSCROLL"));

  // The tip stays beside the scroll bar when the application resizes the window meanwhile.
  fixture.window.moveWindow(0, 0, 300, 300);
  fixture.send(WM_VSCROLL, SB_THUMBTRACK | 6000 << 16);
  EXPECT_LT(fixture.rectOf(tip()).right, fixture.window.getClientRect().right);

  fixture.send(WM_VSCROLL, SB_THUMBPOSITION | 6000 << 16);
  EXPECT_FALSE(tip());
  EXPECT_EQ(fixture.describe("vantile.firstrowonpage"), "21");
}

TEST(Preview, RetrievesEachPageWhenItIsNeeded) {
  const NumbersDatabase database(200);
  TestTable table = NumbersDatabase::asNeededTable();
  table.vantile = inchMargins;
  table.rowHeight = 80;
  PreviewFixture fixture(table);
  vnSetTrans(fixture.window.id(), database.connection());
  fixture.send(VNM_RETRIEVE);
  for (int page = 1; page < 5; page++) fixture.person.press(VK_NEXT);
  EXPECT_EQ(fixture.shown(), "41-50+0");
  EXPECT_LT(fixture.send(VNM_ROWCOUNT), 70);

  fixture.send(VNM_SCROLLTOROW, 0, 151);
  EXPECT_EQ(fixture.shown(), "151-160+0");
}

TEST(Preview, EditsNothingAndLeavesTheWindowAsItWas) {
  TestTable table = tenRowsPerPage(35);
  table.columns.push_back({.name = "flag", .object = "checkbox.text='' checkbox.on='2' checkbox.off='0'"});
  table.data = numbersUpTo(70);
  for (const int column : {1, 2}) {
    WindowFixture fixture(table.definition(), {400, 300}, VNS_VSCROLL | VNS_HSCROLL | VNS_SPLITSCROLL);
    fixture.modify("vantile.horizontalscrollsplit=150");
    fixture.send(VNM_SCROLLTOCOLUMN, column);
    fixture.send(VNM_SCROLLTOROW, 0, 17);
    fixture.settle();
    const Bitmap before = fixture.window.picture();
    const Window focus = getFocus();

    fixture.modify("vantile.print.preview=yes");
    fixture.owner->takeLog();
    fixture.person.click(fixture.window, {160, 200});
    EXPECT_NE(fixture.owner->log.find("CLICKED (160, 200, 2, flag)"), std::string::npos) << fixture.owner->log;
    fixture.person.type("7 \t");
    fixture.person.press(VK_DELETE);
    fixture.person.press(VK_NEXT);
    fixture.send(VNM_ACCEPTTEXT);
    EXPECT_EQ(fixture.send(VNM_MODIFIEDCOUNT), 0);

    fixture.modify("vantile.print.preview=no");
    fixture.settle();
    EXPECT_EQ(getFocus(), focus);
    EXPECT_TRUE(haveSamePixels(before, fixture.window.picture()));
  }
}

TEST(Preview, ButtonsSwitchItAndWorkInItOnlyIfTheyAreShown) {
  const std::string buttons =
      "button(band=header name=toggle action='16' x='0' y='0' width='60' height='20') "
      "button(band=header name=rulers action='17' x='100' y='0' width='60' height='20')";
  WindowFixture fixture(tenRowsPerPage(3, "", buttons).definition(), {400, 300});
  const auto click = [&](Point point) {
    fixture.person.click(fixture.window, point);
    return fixture.describe("vantile.print.preview") + " " + fixture.describe("vantile.print.preview.rulers");
  };
  EXPECT_EQ(click({130, 10}), "no no");
  EXPECT_EQ(click({30, 10}), "yes no");
  EXPECT_EQ(click({226, 106}), "yes no");
  EXPECT_EQ(fixture.describe("vantile.syntax.modified"), "no");

  fixture.modify("vantile.print.preview.buttons=yes");
  EXPECT_EQ(click({226, 106}), "yes yes");
  EXPECT_EQ(click({144, 124}), "no yes");
}

TEST(Preview, GridIsDraggedAndSelectedAtItsZoom) {
  const TestTable grid{
      .columns = {{.name = "a"}, {.name = "b"}, {.name = "c", .object = "width='560'"}},
      .data = numbersUpTo(12),
      .vantile = std::string(inchMargins) + "processing=1",
      .statements = "header(height=20) text(band=foreground name=note text='Note' moveable=1 x='200' y='400' width='80' height='40')"};
  PreviewFixture fixture(grid, largerThanSheet);
  fixture.modify("vantile.print.preview.zoom=50");
  fixture.settle();

  // The columns a and b begin at 49 and 79, and the rows at 58. The edge of the paper would cut c, which therefore has its own sheet.
  EXPECT_EQ(fixture.window.picture().getPixel({78, 62}), getSysColor(COLOR_BTNFACE));
  fixture.person.drag(fixture.window, {60, 72}, {90, 82});
  EXPECT_EQ(fixture.describe("vantile.selected"), "2/3/a/b");
  EXPECT_EQ(fixture.window.picture().getPixel({100, 72}), blackColor);

  fixture.person.drag(fixture.window, {78, 52}, {99, 52});
  EXPECT_EQ(fixture.describe("a.width"), "100");
  fixture.person.drag(fixture.window, {115, 52}, {55, 52});
  EXPECT_EQ(fixture.describe("vantile.table.gridcolumns"), "b\ta\tc");
  fixture.person.drag(fixture.window, {160, 255}, {170, 275});
  EXPECT_EQ(fixture.describe("note.x note.y"), "220\n440");

  fixture.person.press(VK_NEXT);
  fixture.person.drag(fixture.window, {329, 52}, {299, 52});
  EXPECT_EQ(fixture.describe("c.width"), "500");
  EXPECT_TRUE(fixture.matchesFreshPainting());
}

// Returns the mean brightness of a square, from 0 to 255.
int brightnessAt(const Bitmap& picture, Point corner, int side) {
  int sum = 0;
  for (int y = 0; y < side; y++) {
    for (int x = 0; x < side; x++) sum += int(picture.getPixel({corner.x + x, corner.y + y}) >> 8 & 0xFF);
  }
  return sum / (side * side);
}

// A sheet of half the size has the same pixels on a display that shows it twice as large.
TEST(Preview, IsSharpOnADisplayThatEnlargesWindows) {
  const auto partOfRows = [](const PreviewFixture& fixture) {
    constexpr Rect part{100, 100, 400, 300};
    Bitmap pixels(part.width(), part.height());
    Dc(pixels).bitBlt({0, 0, part.width(), part.height()}, *windowSurface(fixture.window), part);
    return pixels;
  };
  PreviewFixture fixture(tenRowsPerPage(3));
  const Bitmap expected = partOfRows(fixture);

  const FakeDisplay display(2);
  fixture.modify("vantile.print.preview.zoom=50");
  fixture.settle();
  EXPECT_TRUE(haveSamePixels(partOfRows(fixture), expected));
}

TEST(Preview, CanBePaintedIntoAMetafile) {
  PreviewFixture fixture(tenRowsPerPage(3));
  constexpr Size size{400, 300};
  const Rect whole{0, 0, size.cx, size.cy};
  MetafileDc recording(size);
  EXPECT_EQ(vnPaintDC(fixture.window.id(), &recording, &whole), VN_OK);

  Bitmap played(size.cx, size.cy);
  Dc dc(played);
  dc.setMapping({.windowExt = size, .viewportExt = size});
  recording.closeMetaFile().playMetaFile(dc);
  EXPECT_TRUE(haveSamePixels(played, fixture.window.picture()));
}

TEST(Preview, LooksTheSameWhateverTheApplicationHasDrawnBefore) {
  PreviewFixture fixture(tenRowsPerPage(3));
  fixture.modify("vantile.print.preview.rulers=yes");
  fixture.settle();

  const Rect whole = fixture.window.getClientRect();
  Bitmap picture(whole.width(), whole.height());
  Dc dc(picture);
  dc.setTextColor(makeColor(255, 0, 0));
  EXPECT_EQ(vnPaintDC(fixture.window.id(), &dc, &whole), VN_OK);
  EXPECT_TRUE(haveSamePixels(picture, fixture.window.picture()));
}

TEST(Preview, DiffersFromThePrintedSheetOnlyBySmoothing) {
  const std::string stem = std::string(std::getenv("VANTILE_DATA")) + "/sheet";
  const std::string objects =
      "compute(band=detail expression='\"Page \" + page() + \", row \" + n' x='70' y='5' width='200' height='40' font.height='-18') "
      "column(band=detail id=1 x='100' y='50' width='90' height='25' font.height='-16' checkbox.text='Last' checkbox.on='35' "
      "checkbox.off='1') "
      "ellipse(band=detail x='10' y='30' width='50' height='40' brush.color='255' brush.hatch='6')";
  PreviewFixture fixture(tenRowsPerPage(35, "print.columns=2 print.filename='" + stem + ".pdf'", objects), largerThanSheet);
  fixture.person.press(VK_NEXT);
  ASSERT_EQ(fixture.send(VNM_PRINT), VN_OK);
  ASSERT_EQ(std::system(("pdftoppm -png -r 96 -f 2 -singlefile " + stem + ".pdf " + stem).c_str()), 0);

  fixture.settle();
  const Bitmap printed = Bitmap::decode(readFile(stem + ".png").value()).at(0).bitmap;
  const Bitmap previewed = fixture.window.picture();
  constexpr int side = 12;
  int inkedSquares = 0;
  for (int y = 96; y < 960; y += side) {
    for (int x = 96; x < 720; x += side) {
      inkedSquares += brightnessAt(printed, {x, y}, side) < 200;
      ASSERT_NEAR(brightnessAt(previewed, {x, y}, side), brightnessAt(printed, {x, y}, side), 30) << x << ", " << y;
    }
  }
  EXPECT_GT(inkedSquares, 200);
}

}  // namespace
}  // namespace vn
