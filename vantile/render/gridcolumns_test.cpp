#include "vantile/render/gridcolumns.h"

#include <gtest/gtest.h>

#include <memory>
#include <string>
#include <vector>

#include "vantile/render/contentwidth.h"
#include "vantile/render/testing/paintedvantile.h"

namespace vn {

using namespace platform;

namespace {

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
      "data(1, 1, 1, 1, 2, 1)" +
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

TEST(GridLines, SeparateCellsButNotRepeatedValues) {
  const auto vantile = makeGrid(gridCell("a", 1, 0, 3) + gridCell("b", 2, 3, 2) + "sparse(names='a')");
  const PaintedVantile painted(*vantile, {12, 10});
  EXPECT_EQ(pixelsAsText(painted.picture, {{getSysColor(COLOR_BTNFACE), '+'}}),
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
