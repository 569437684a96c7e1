#include "vantile/render/gridcolumns.h"

#include "vantile/render/contentwidth.h"
#include "vantile/render/testing/paintedvantile.h"

using namespace platform;
using namespace vn;

namespace {

std::string column(std::string_view name, int id, int x, int width, std::string_view more = "") {
  return "column(id=" + std::to_string(id) + " name=" + std::string(name) + " x=\"" + std::to_string(x) +
         "\" y=\"0\" height=\"2\" width=\"" + std::to_string(width) + "\" " + std::string(more) + ")";
}
std::string text(std::string_view band, std::string_view name, int x, int width) {
  return "text(band=" + std::string(band) + " name=" + std::string(name) + " text=\"\" x=\"" + std::to_string(x) +
         "\" y=\"0\" height=\"2\" width=\"" + std::to_string(width) + "\")";
}
std::unique_ptr<VnInstance> grid(const std::string& objects) {
  return makeVantile(
      "release 8; vantile(units=1 processing=1) header(height=2) detail(height=3)"
      "table(column=(type=long name=a dbname=\"a\") column=(type=long name=b dbname=\"b\") column=(type=long name=c dbname=\"c\"))"
      "data(1, 1, 1, 1, 2, 1)" +
      objects);
}

std::string placesOf(const std::vector<GridColumn>& columns) {  // "b 2+3: b b_t"
  std::string text;
  for (const GridColumn& column : columns) {
    text +=
        column.object->name + " " + (column.isHidden ? "hidden" : std::to_string(column.left) + "+" + std::to_string(column.width)) + ":";
    for (const VnObject* member : column.members) text += " " + member->name;
    text += "\n";
  }
  return text;
}

}  // namespace

TEST(GridColumns, StandSideBySideWithAllThatGoesWithThem) {
  const auto vantile = grid(column("a", 1, 60, 20) + column("b", 2, 10, 30, "visible=\"0\"") + column("c", 3, 45, 10) +
                            text("header", "a_t", 62, 10) + text("header", "b_t", 12, 10) + text("summary", "c_s", 44, 12));
  EXPECT_EQ(placesOf(gridColumnsOf(*vantile, {.scale = {.units = 1}})), "c 2+10: c_s c\na 14+20: a_t a\nb hidden: b_t b\n");

  Target paper{.mode = Target::paper, .scale = {.units = 1}};
  paper.page.cx = 30;  // a column that would cross the edge goes to the next page
  EXPECT_EQ(placesOf(gridColumnsOf(*vantile, paper)).substr(0, 28), "c 2+10: c_s c\na 32+20: a_t a");
  EXPECT_EQ(contentWidth(*vantile, paper), 52);
}

TEST(GridLines, StandBetweenCells) {
  const auto vantile = grid(column("a", 1, 0, 3) + column("b", 2, 3, 2) + "sparse(names=\"a\")");
  const PaintedVantile painted(*vantile, {12, 10});
  EXPECT_EQ(pixelsAsText(painted.picture, {{getSysColor(COLOR_BTNFACE), '+'}}),
            ".....+...+..\n"
            ".....+...+..\n"
            "++++++++++..\n"
            ".....+...+..\n"
            ".....+...+..\n"
            ".....+++++..\n"  // the same value goes on below
            ".....+...+..\n"
            ".....+...+..\n"
            "++++++++++..\n"
            "............\n");
}
