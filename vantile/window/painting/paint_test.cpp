// What a window paints and prints, and what expressions can read about it.
#include "vantile/window/painting/paint.h"

#include <gtest/gtest.h>

#include <cstdlib>
#include <fstream>
#include <string>
#include <vector>

#include "platform/controls/controls.h"
#include "vantile/render/testing/paintedvantile.h"
#include "vantile/window/mouse/mousepointer.h"
#include "vantile/window/testing/testtable.h"
#include "vantile/window/testing/windowfixture.h"

namespace vn {

using namespace platform;

namespace {

std::string pathInDataFolder(const std::string& name) { return std::string(std::getenv("VANTILE_DATA")) + "/" + name; }

// Prints the Vantile into a file and returns the number of sheets, or -1 on failure.
int printedSheetCount(WindowFixture& fixture) {
  fixture.vantile().print.fileName = pathInDataFolder("printed.pdf");
  fixture.owner->takeLog();
  if (fixture.send(VNM_PRINT, /*suppressesDialogs=*/1) != VN_OK) return -1;

  const std::string endNotification = "PRINTEND (";
  const std::string log = fixture.owner->takeLog();
  return std::stoi(log.substr(log.find(endNotification) + endNotification.size()));
}

std::string pixelsOf(WindowFixture& fixture) {
  fixture.settle();
  return pixelsAsText(fixture.window.picture(), {});
}

TEST(WindowPainting, ShowDefinitionPaintsNamesAndExpressions) {
  const std::string table = "release 8; vantile(units=1) detail(height=20) table(column=(type=long name=a dbname='a')) data(7) ";
  const std::string first = " band=detail x='0' y='0' width='90' height='18')";
  const std::string second = " band=detail x='100' y='0' width='90' height='18')";
  const std::string third = " band=detail x='200' y='0' width='90' height='18')";

  WindowFixture texts(table + "text(text='price'" + first + "text(text='a'" + second + "text(text='a * 2'" + third);
  const std::string expected = pixelsOf(texts);

  WindowFixture values(table + "column(id=1 name=price alignment='1'" + first + "column(id=1" + second + "compute(expression='a * 2'" +
                       third);
  EXPECT_FALSE(pixelsOf(values) == expected);
  ASSERT_TRUE(values.modify("vantile.showdefinition=yes"));
  EXPECT_TRUE(pixelsOf(values) == expected);
}

TEST(WindowPainting, TextsDoNotTouchTheirBorder) {
  for (const std::string object : {"text(text='HHH'", "column(id=1", "column(id=1 tabsequence=1 edit.focusrectangle=no"}) {
    for (const std::string alignment : {"0", "1"}) {
      WindowFixture fixture(
          "release 8; vantile(units=1 color=16777215) detail(height=60) table(column=(type=char(9) name=a dbname='a')) "
          "data('HHH') " +
          object + " band=detail border='2' color='0' alignment='" + alignment + "' x='20' y='10' width='100' height='18')");
      fixture.settle();
      const platform::Bitmap picture = fixture.window.picture();
      const int firstColumn = alignment == "0" ? 20 : 118;
      for (int y = 12; y < 27; y++)
        for (int x = firstColumn; x < firstColumn + 2; x++) EXPECT_EQ(picture.getPixel({x, y}), platform::whiteColor) << object << x;
    }
  }
}

TEST(WindowPainting, NumbersOfAGridStayInPlaceWhileTheyAreEdited) {
  WindowFixture fixture(
      "release 8; vantile(units=1 color=16777215 processing=1) detail(height=20) table(column=(type=long name=a dbname='a')) "
      "data(417, 417) column(id=1 tabsequence=1 edit.focusrectangle=no alignment='1' x='2' y='2' width='60' height='16')");
  fixture.settle();
  fixture.editWindow().sendMessage(EM_SETSEL, 0, 0);
  fixture.settle();

  // The first row is being edited, and the second one is not.
  const platform::Bitmap picture = fixture.window.picture();
  const auto rowOfPixels = [&](int y) {
    std::vector<platform::Color> colors;
    for (int x = 0; x < 62; x++) colors.push_back(picture.getPixel({x, y}));
    return colors;
  };
  for (int y = 2; y < 18; y++) EXPECT_EQ(rowOfPixels(y), rowOfPixels(y + 20)) << y;
}

// An overflow in the arithmetic is reported by the sanitizers.
TEST(WindowPainting, SurvivesExtremeLengths) {
  const auto objectsWith = [](const std::string& length) {
    const std::string value = "='" + length + "' ";
    const std::string rect = "x" + value + "y" + value + "width" + value + "height" + value;
    const std::string size = "x='100' y='0' width" + value + "height" + value;
    return "text(band=detail text='x' border='3' " + rect + ") text(band=detail text='a b' height.autosize=yes slideleft=yes " + size +
           ") text(band=header text='x' x='100' y='0' width='50' height='50' font.height" + value + "font.width" + value +
           ") button(band=detail text='x' " + size + ") groupbox(band=foreground text='x' border='5' " + size +
           ") roundrectangle(band=detail ellipsewidth" + value + "ellipseheight" + value + rect + ") ellipse(band=summary pen.width" +
           value + size + ") line(band=detail x1='100' y1='0' x2" + value + "y2" + value + ")";
  };
  const auto bandsWith = [](const std::string& length) {
    return "summary(height=" + length + ") group(level=1 by=('a') trailer.height=" + length +
           ") group(level=2 by=('a') trailer.height=" + length + ")";
  };

  for (const std::string length : {"2147483647", "-2147483648", "-1073741824", "99999999999"}) {
    const std::string cases[] = {objectsWith(length), bandsWith(length), "footer(height=" + length + ")", "header(height=" + length + ")"};
    for (const std::string& statements : cases) {
      for (const char* settings : {"", "processing=1"}) {
        SCOPED_TRACE(statements + settings);
        const TestTable table{.columns = {{"a"}}, .data = "1, 2", .vantile = settings, .statements = statements};
        WindowFixture fixture(table.definition(), {400, 200}, VNS_VSCROLL | VNS_HSCROLL);
        ASSERT_TRUE(fixture.modify("vantile.zoom=400"));

        fixture.person.click(fixture.window, {150, 10});
        for (const int code : {SB_PAGEDOWN, SB_BOTTOM, SB_LINEUP}) {
          fixture.send(WM_VSCROLL, code);
          fixture.send(WM_HSCROLL, code);
        }
        fixture.send(VNM_SCROLLTOROW, 0, 2);
        fixture.settle();

        EXPECT_EQ(fixture.send(VNM_GETROW), 2);
        EXPECT_GE(std::stol(fixture.describe("vantile.verticalscrollmaximum")), 0);
      }
    }
  }
}

TEST(WindowPrinting, MeasuresWidthAfterEveryChange) {
  // A sheet of Letter paper is about 780 pixels wide. Empty space needs none.
  WindowFixture fixture(TestTable{.columns = {{"a"}, {"b"}}, .data = "1, 2"}.definition());
  const struct {
    const char* statement;
    int sheetCount;
  } steps[] = {{"b.x=900", 2}, {"b.visible=0", 1}, {"b.visible=1 b.x=1700", 2}, {"destroy column b", 1}};
  for (const auto& [statement, sheetCount] : steps) {
    ASSERT_TRUE(fixture.modify(statement)) << statement;
    EXPECT_EQ(printedSheetCount(fixture), sheetCount) << statement;
  }
}

TEST(WindowPrinting, StyleRemovesMargins) {
  // The 40 rows fit on one sheet, but not between margins of three inches.
  const TestTable table{.columns = {{"a"}}, .data = numbersUpTo(40), .vantile = "print.margin.top=288 print.margin.bottom=288"};
  WindowFixture fixture(table.definition(), {400, 200}, VNS_NOPRINTMARGINS);
  EXPECT_EQ(printedSheetCount(fixture), 1);

  vnStyleChange(fixture.window.id(), VNS_VISIBLE);
  EXPECT_EQ(printedSheetCount(fixture), 2);
}

TEST(WindowPainting, RowIndicatorScrollsWithItsRow) {
  const platform::Bitmap picture(5, 5, /*fill=*/255);
  WindowFixture fixture(TestTable{{{"a", "long", "x='500'"}}, "1"}.definition(), {400, 200}, VNS_HSCROLL);
  fixture.send(VNM_SETROWINDICATOR, VNI_PICTURE, param(&picture));
  ASSERT_TRUE(fixture.modify("vantile.horizontalscrollposition=3"));
  fixture.settle();
  EXPECT_EQ(fixture.window.picture().getPixel({1, 1}), 255u);
  EXPECT_NE(fixture.window.picture().getPixel({2, 1}), 255u);

  ASSERT_TRUE(fixture.modify("create report(band=detail dataobject='' x='300' y='0' width='9' height='9')"));
  fixture.settle();
  EXPECT_NE(fixture.window.picture().getPixel({1, 1}), 255u) << "the parent of nested reports shows no indicator";
}

TEST(WindowExpressions, AggregateForPageCoversVisibleRows) {
  // The window holds three rows. It is hidden, so nothing here depends on painting.
  WindowFixture fixture(TestTable{{{"a"}}, numbersUpTo(10)}.definition(), {400, 61}, VNS_VSCROLL);
  fixture.window.showWindow(SW_HIDE);
  const auto sumForPage = [&] { return fixture.describe("evaluate('sum(a for page)', 1)"); };

  fixture.send(VNM_DELETEROW, 0, 2);
  EXPECT_EQ(sumForPage(), "8");
  fixture.send(WM_VSCROLL, SB_PAGEDOWN);
  EXPECT_EQ(sumForPage(), "18");
  EXPECT_EQ(printedSheetCount(fixture), 1);
  EXPECT_EQ(sumForPage(), "18");
}

TEST(WindowExpressions, LookupDisplayReturnsDisplayedText) {
  const char* const codes = "values='One~t1/Nothing~tnull!'";
  const struct {
    TestColumn column;
    const char* texts;
  } cases[] = {
      {{"a", "long", "edit.codetable=yes", codes}, "One|2|Nothing"},
      {{"a", "long", "radiobuttons.columns=1 format='0.0'", codes}, "One|2.0|Nothing"},
      {{"a", "long", "format='000'"}, "001|002|"},

      // The format refers to its own result.
      {{"a", "long", "format=\"0~tif(lookupdisplay(a) = '2', '0.0', '0')\""}, "1|2.0|"},
  };
  for (const auto& [column, texts] : cases) {
    WindowFixture fixture(TestTable{{column}, "1, 2, null"}.definition());
    EXPECT_EQ(evaluate(fixture.vantile(), "lookupdisplay(a) + '|' + lookupdisplay(a[1]) + '|' + lookupdisplay(a[2])"), texts)
        << column.object;
  }
}

TEST(MousePointer, ComesFromSystemOrFile) {
  const std::string path = pathInDataFolder("pointer.png");
  std::ofstream(path, std::ios::binary) << Bitmap(32, 32).toPng();
  const TestTable table{
      .columns = {{"a", "long", "pointer='HourGlass!'"}, {"b", "long", "pointer='" + path + "'"}, {"c", "long", "pointer='nosuch.cur'"}},
      .data = "1, 2, 3",
      .vantile = "pointer='Cross!'"};
  WindowFixture fixture(table.definition());
  const auto pointerOverColumn = [&](int index) { return mousePointerAt(fixture.vantile(), {index * 60 + 5, 5}); };

  EXPECT_EQ(pointerOverColumn(0), Cursor(IDC_WAIT));
  EXPECT_EQ(pointerOverColumn(2), Cursor(IDC_CROSS));

  // Pointers from files compare equal only if they come from the same loading.
  const Cursor loaded = pointerOverColumn(1);
  EXPECT_TRUE(loaded && loaded != Cursor(IDC_CROSS));
  EXPECT_EQ(pointerOverColumn(1), loaded);
}

}  // namespace
}  // namespace vn
