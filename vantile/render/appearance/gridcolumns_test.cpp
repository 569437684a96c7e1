#include "vantile/render/appearance/gridcolumns.h"

#include <gtest/gtest.h>

#include <memory>
#include <string>
#include <vector>

#include "vantile/render/layout/contentwidth.h"
#include "vantile/render/testing/paintedvantile.h"

namespace vn {

using namespace platform;

namespace {

// The format hides the values, of which the lines of a cell that is so low would show a part.
std::string gridCell(const std::string& name, int id, int x, int width, const std::string& keywords = "") {
  return "column(id=" + std::to_string(id) + " name=" + name + " x='" + std::to_string(x) + "' y='0' height='2' width='" +
         std::to_string(width) + "' " + keywords + ")";
}

std::string gridText(const std::string& band, const std::string& name, int x, int width) {
  return "text(band=" + band + " name=" + name + " text='' x='" + std::to_string(x) + "' y='0' height='2' width='" + std::to_string(width) +
         "')";
}

std::unique_ptr<VnInstance> makeGrid(const std::string& objects) {
  return makeVantile(
      "release 8; vantile(units=1 processing=1) header(height=2) detail(height=3)"
      "table(column=(type=long name=a dbname='a') column=(type=long name=b dbname='b') column=(type=long name=c dbname='c'))"
      "data(null, null, null, null, null, null)" +
      objects);
}

// Writes a line for each column, in the form "name left+width: members".
std::string describeColumns(const std::vector<GridColumn>& columns) {
  std::string text;
  for (const GridColumn& column : columns) {
    const std::string position = column.isHidden ? "hidden" : std::to_string(column.left) + "+" + std::to_string(column.width);
    text += column.object->name + " " + position + ":";
    for (const VnObject* member : column.members) text += " " + member->name;
    text += "\n";
  }
  return text;
}

TEST(GridColumns, ArePlacedSideBySideWithTheirMembers) {
  const auto vantile = makeGrid(gridCell("a", 1, 60, 20) + gridCell("b", 2, 10, 30, "visible='0'") + gridCell("c", 3, 45, 10) +
                                gridText("header", "a_t", 62, 10) + gridText("header", "b_t", 12, 10) + gridText("summary", "c_s", 44, 12));

  const Target screen{.scale = {.units = 1}};
  EXPECT_EQ(describeColumns(gridColumnsOf(*vantile, screen)), "c 2+10: c c_s\na 14+20: a a_t\nb hidden: b b_t\n");
  EXPECT_EQ(contentWidth(*vantile, screen), 35);

  // Column "a" would cross the edge of the sheet, so it moves to the next.
  const Target narrowPaper{.mode = Target::paper, .scale = {.units = 1}, .page = {30, 0}};
  EXPECT_EQ(describeColumns(gridColumnsOf(*vantile, narrowPaper)), "c 2+10: c c_s\na 32+20: a a_t\nb hidden: b b_t\n");
  EXPECT_EQ(contentWidth(*vantile, narrowPaper), 52);
}

TEST(GridColumns, AreNotCutByTheEdgeOfASheetThatTheyFit) {
  const auto vantile = makeGrid(gridCell("a", 1, 0, 29) + gridCell("b", 2, 40, 70) + gridCell("c", 3, 120, 30));
  const auto onSheets = [&](int width) {
    return describeColumns(gridColumnsOf(*vantile, {.mode = Target::paper, .scale = {.units = 1}, .page = {width, 0}}));
  };
  EXPECT_EQ(onSheets(30), "a 1+29: a\nb 32+70: b\nc 120+30: c\n");
  EXPECT_EQ(onSheets(0), "a 2+29: a\nb 33+70: b\nc 105+30: c\n");
  EXPECT_EQ(onSheets(-5), onSheets(0));
}

TEST(GridColumns, ALineBelowTheHeadingsGetsNoSheetOfItsOwn) {
  const auto vantile = makeGrid(gridCell("a", 1, 0, 29) + "line(band=header x1='0' y1='1' x2='40' y2='1' pen.width='1') ");
  EXPECT_EQ(contentWidth(*vantile, {.scale = {.units = 1}}), 40);
  EXPECT_EQ(contentWidth(*vantile, {.mode = Target::paper, .scale = {.units = 1}, .page = {30, 0}}), 30);
}

std::string gridLinePixels(VnInstance& vantile, Size size) {
  const PaintedVantile painted(vantile, size);
  return pixelsAsText(painted.picture, {{getSysColor(COLOR_BTNFACE), '+'}, {getSysColor(COLOR_BTNSHADOW), '#'}});
}

TEST(GridLines, DivideTheHeaderBands) {
  const auto vantile = makeGrid("header[2](height=1) header[3](height=1) " + gridCell("a", 1, 0, 1) + gridCell("b", 2, 3, 1) +
                                "compute(band=detail expression='~'~'' x='9' y='0' height='2' width='2')");
  EXPECT_EQ(gridLinePixels(*vantile, {12, 9}),
            "+++++++++++.\n"
            "...+..+...+.\n"
            "+++++++++++.\n"
            "......+...+.\n"  // The two columns share a heading here.
            "+++++++...+.\n"  // The heading of a computed field is not divided again.
            "...+..+...+.\n"
            "+++++++++++.\n"
            "...+..+...+.\n"
            "...+..+...+.\n");
}

TEST(GridLines, FollowGroupBandsAndTheSummary) {
  const auto vantile = makeGrid(
      "detail(height=2) summary(height=3) group(level=1 by=('a') header.height=2 trailer.height=2)"
      "group(level=2 by=('c') header.height=2 trailer.height=0)" +
      gridCell("a", 1, 0, 2) + gridText("summary", "total", 0, 2));
  EXPECT_EQ(gridLinePixels(*vantile, {6, 19}),
            "....+.\n....+.\n+++++.\n"  // The header
            "....+.\n....+.\n"          // The outermost group header has no line of its own.
            "....+.\n+++++.\n"          // The inner group header
            "....+.\n+++++.\n"          // The first row
            "....+.\n+++++.\n"          // The second row
            "....+.\n+++++.\n"          // The trailer
            "....+.\n....+.\n+++++.\n"  // The summary
            "......\n......\n......\n");
}

TEST(GridLines, AreDarkerOnAGreyBand) {
  const auto vantile = makeGrid("detail(height=2 color='" + std::to_string(getSysColor(COLOR_BTNFACE)) + "')" + gridCell("a", 1, 0, 2));
  EXPECT_EQ(gridLinePixels(*vantile, {6, 5}), "....#.\n....#.\n#####.\n++++#+\n#####+\n");
}

TEST(GridLines, SeparateCellsButNotRepeatedValues) {
  const auto vantile = makeGrid(gridCell("a", 1, 0, 3) + gridCell("b", 2, 3, 2) + "sparse(names='a')");
  EXPECT_EQ(gridLinePixels(*vantile, {12, 10}),
            ".....+...+..\n"
            ".....+...+..\n"
            "++++++++++..\n"
            ".....+...+..\n"
            ".....+...+..\n"
            ".....+++++..\n"  // Column "a" has the same value in both rows.
            ".....+...+..\n"
            ".....+...+..\n"
            "++++++++++..\n"
            "............\n");
}

}  // namespace
}  // namespace vn
