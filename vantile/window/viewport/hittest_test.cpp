#include "vantile/window/viewport/hittest.h"

#include <gtest/gtest.h>

#include <string>

#include "vantile/window/testing/testtable.h"
#include "vantile/window/testing/windowfixture.h"
#include "vantile/window/viewport/bandgeometry.h"

namespace vn {
namespace {

std::string nameOrEmpty(const VnObject* object) { return object ? object->name : ""; }

TEST(HitTest, FindsBandRowAndObject) {
  WindowFixture fixture(
      "release 8; vantile(units=1) header(height=20) detail(height=20) summary(height=20) "
      "table(column=(type=long name=a dbname='a')) group(level=1 header.height=10 trailer.height=10 by=('a')) "
      "groupbox(name=box band=header text='' x='0' y='0' height='20' width='100') "
      "text(name=inside band=header text='x' x='0' y='0' height='10' width='20') "
      "column(name=a band=detail id=1 x='0' y='0' height='18' width='50' tabsequence=10) "
      "line(name=rule band=detail x1='100' y1='10' x2='200' y2='10') "
      "text(name=total band=summary text='x' x='0' y='0' height='20' width='50') data(1,1,2)",
      {400, 300});
  VnInstance& vantile = fixture.vantile();

  const struct {
    Point point;
    VnBand::Kind band;
    long row;
    const char* object;
  } cases[] = {
      // A group box never hides the objects inside it.
      {{5, 5}, VnBand::header, 0, "inside"},   {{50, 15}, VnBand::header, 0, "box"},

      {{5, 25}, VnBand::groupHeader, 0, ""},   {{5, 35}, VnBand::detail, 0, "a"},       {{5, 55}, VnBand::detail, 1, "a"},
      {{5, 75}, VnBand::groupTrailer, 1, ""},  {{5, 85}, VnBand::groupHeader, 2, ""},   {{5, 95}, VnBand::detail, 2, "a"},
      {{150, 104}, VnBand::detail, 2, "rule"}, {{5, 125}, VnBand::summary, 2, "total"},
  };
  for (const auto& [point, band, row, object] : cases) {
    const HitResult hit = hitTest(vantile, point);
    ASSERT_TRUE(hit.band) << point.y;
    EXPECT_EQ(hit.band->kind, band) << point.y;
    EXPECT_EQ(hit.row, row) << point.y;
    EXPECT_EQ(nameOrEmpty(hit.object), object) << point.y;
  }

  EXPECT_EQ(hitTest(vantile, {5, 200}).row, -1);
  EXPECT_EQ(cellRect(vantile, *cast<VnColumnObject>(vantile.findObject("a")), 2), (Rect{0, 91, 50, 109}));
}

TEST(HitTest, ClickReachesCellUnderAnotherObject) {
  const char* const covers[] = {
      "rectangle(name=cover band=detail x='50' y='0' width='200' height='20' brush.hatch='7')",
      "text(name=cover band=foreground text='DRAFT' x='100' y='0' width='200' height='100')",
  };
  for (const char* cover : covers) {
    SCOPED_TRACE(cover);
    WindowFixture fixture(TestTable{.columns = {{"a"}, {"b"}}, .data = numbersUpTo(6), .statements = cover}.definition());
    Param clickedColumn = 0;
    fixture.owner->once(VNN_CLICKED, [&] { clickedColumn = fixture.send(VNM_GETCLICKEDCOLUMN); });

    fixture.person.click(fixture.window, {110, 30});
    EXPECT_EQ(fixture.currentCellName(), "2 b");
    EXPECT_EQ(clickedColumn, 2);
    EXPECT_EQ(vnClientToObject(fixture.window.id(), "cover", 110, 30), VN_OK);

    // Beside the columns the cover itself is hit, and the row is still known.
    const HitResult beside = hitTest(fixture.vantile(), {200, 50});
    EXPECT_EQ(nameOrEmpty(beside.object), "cover");
    EXPECT_EQ(beside.row, 2);
  }
}

TEST(HitTest, ButtonUnderAnotherObjectIsNotClicked) {
  const std::string button = "header(height=20) button(band=header name=go text='Go' x='10' y='0' width='50' height='20') ";
  for (const char* cover : {"rectangle(band=foreground brush.hatch='7'", "text(band=header text='DRAFT'"}) {
    const TestTable table{.columns = {{"a"}}, .statements = button + cover + " name=cover x='0' y='0' width='40' height='20')"};
    WindowFixture fixture(table.definition());
    fixture.person.click(fixture.window, {30, 10});
    EXPECT_EQ(fixture.owner->takeLog().find("BUTTONCLICKED"), std::string::npos) << cover;
    fixture.person.click(fixture.window, {50, 10});
    EXPECT_NE(fixture.owner->takeLog().find("BUTTONCLICKED"), std::string::npos) << cover;
  }
}

// A text that grows has no height while it is empty, and leaves space below the cells beside it.
TEST(HitTest, EveryCellOfAGrowingRowCanBeClicked) {
  const TestTable table{.columns = {{"a"}, {"note", "char(99)", "height.autosize=yes"}, {"b", "long", "tabsequence=0"}},
                        .data = "1, '', 1, 2, 'one two three four five six seven', 2, 3, '', 3",
                        .statements =
                            "detail(height=20 height.autosize=yes) "
                            "column(band=detail name=below id=1 tabsequence=40 x='60' y='18' width='58' height='18' slideup=allabove)"
                            "groupbox(band=detail name=frame text='' border='5' x='60' y='0' width='58' height='18')"};
  WindowFixture fixture(table.definition());
  const Rect longNote = *cellRect(fixture.vantile(), *cast<VnColumnObject>(fixture.vantile().findObject("note")), 1);
  ASSERT_GT(longNote.height(), 30);

  const struct {
    Point point;
    const char* cell;
  } cases[] = {
      {{30, longNote.bottom - 2}, "2 a"},      // below its only line
      {{90, longNote.bottom - 2}, "2 note"},   // its last line
      {{150, longNote.bottom - 2}, "2 note"},  // nobody can enter the third column
      {{90, longNote.bottom + 3}, "2 below"},
  };
  for (const auto& [point, cell] : cases) {
    fixture.person.click(fixture.window, point);
    EXPECT_EQ(fixture.currentCellName(), cell) << point.x << ' ' << point.y;
  }

  ASSERT_TRUE(fixture.modify("destroy below"));
  fixture.person.click(fixture.window, {90, 10});
  EXPECT_EQ(fixture.currentCellName(), "1 note");
}

TEST(HitTest, FindsNothingThatIsNotPainted) {
  // The grid hides the heading together with its column, and the window has space for two and a half rows.
  const TestTable grid{.columns = {{"a"}, {"b", "long", "visible='0'"}},
                       .data = numbersUpTo(20),
                       .vantile = "processing=1",
                       .statements = "header(height=19) text(name=b_t band=header text='B' x='60' y='0' width='58' height='18')"};
  WindowFixture fixture(grid.definition(), {400, 70});
  EXPECT_EQ(nameOrEmpty(hitTest(fixture.vantile(), {80, 10}).object), "");
  EXPECT_EQ(hitTest(fixture.vantile(), {10, 55}).row, 1);
  EXPECT_EQ(hitTest(fixture.vantile(), {10, 65}).row, -1);
}

}  // namespace
}  // namespace vn
