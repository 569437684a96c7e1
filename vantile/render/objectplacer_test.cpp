#include "vantile/render/objectplacer.h"

#include "vantile/render/layout.h"
#include "vantile/render/testing/paintedvantile.h"
#include "vantile/rows/testing/fixtures.h"

namespace vn {
namespace {

constexpr Target smallScreen{.scale = {.units = 1}, .page = {1000, 1000}};

std::string column(int id, const std::string& name, const std::string& place) {
  return " column(id=" + std::to_string(id) + " name=" + name + " " + place + " height=\"16\" font.face=\"Arial\" font.height=\"-10\")";
}

std::string placesOf(VnInstance& vantile, long row) {
  BandAppearances looks(vantile, vantile.detail, smallScreen);
  ObjectPlacer places(vantile, vantile.detail, looks, smallScreen);
  Evaluation at(vantile, viewOf(vantile));
  at.moveTo(row);
  places.placeObjects(at, row + 1);
  std::string text;
  for (const auto& object : vantile.detail.objects) {
    const Rect place = places.rectOf(*object, looks.of(*object, at));
    text += std::to_string(place.left) + "," + std::to_string(place.top) + "-" + std::to_string(place.bottom) + " ";
  }
  return text + std::to_string(places.heightNeeded(at, row + 1));
}

constexpr const char* people =
    "release 8; vantile(units=1) detail(height=100 height.autosize=yes) table(column=(type=char(99) name=name dbname=\"n\") "
    "column=(type=char(99) name=street dbname=\"s\") column=(type=char(9) name=city dbname=\"c\"))"
    " data('Ann','Elm Road','Ely', 'Ann','','Ely', 'Bartholomew Featherstone','Elm Road','Ely')";

}  // namespace

TEST(Places, WhatStandsBelowFollowsATextThatGrowsOrIsEmpty) {
  const std::string grows = "width=\"60\" height.autosize=yes ", follows = "width=\"60\" slideup=directlyabove ";
  const auto vantile = makeVantile(people + column(1, "name", "x=\"10\" y=\"10\" " + grows) +
                                   column(2, "street", "x=\"10\" y=\"30\" slideup=directlyabove " + grows) +
                                   column(3, "city", "x=\"10\" y=\"50\" " + follows) + column(3, "beside", "x=\"90\" y=\"50\" " + follows));
  // A line is 15 pixels high, a pixel less than its place.
  EXPECT_EQ(placesOf(*vantile, 0), "10,10-25 10,29-44 10,48-64 90,50-66 100");
  EXPECT_EQ(placesOf(*vantile, 1), "10,10-25 10,29-29 10,29-45 90,50-66 100");
  EXPECT_EQ(placesOf(*vantile, 2), "10,10-40 10,44-59 10,63-79 90,50-66 113");  // 34 pixels below the lowest object stay free

  const Layout layout = buildLayout(*vantile, viewOf(*vantile), smallScreen);
  EXPECT_EQ(layout.rowHeight(1), 100);
  EXPECT_EQ(layout.height(), 313);
}

TEST(Places, ObjectsMoveIntoTheRoomThatAShorterTextLeaves) {
  const auto vantile = makeVantile(people + column(1, "name", "x=\"10\" y=\"10\" width=\"80\"") +
                                   column(3, "city", "x=\"95\" y=\"10\" width=\"40\" slideleft=yes") +
                                   column(2, "street", "x=\"140\" y=\"10\" width=\"40\" slideleft=yes"));
  const Font font({.height = -13, .faceName = "Arial"});
  const int name = font.getTextExtent("Ann").cx, city = font.getTextExtent("Ely").cx;
  EXPECT_EQ(placesOf(*vantile, 0),
            "10,10-26 " + std::to_string(10 + name + 5) + ",10-26 " + std::to_string(10 + name + 5 + city + 5) + ",10-26 100");
  EXPECT_EQ(placesOf(*vantile, 2), "10,10-26 95,10-26 " + std::to_string(95 + city + 5) + ",10-26 100");  // never beyond its place
}

TEST(Places, ALineIsAsHighAsTheLongestTextOfItsRows) {
  const std::string text = "y=\"0\" width=\"60\" height=\"16\" height.autosize=yes font.face=\"Arial\" font.height=\"-10\")";
  const auto vantile = makeVantile(
      "release 8; vantile(units=1 rows_per_detail=2) detail(height=16 height.autosize=yes) "
      "table(column=(type=char(99) name=name dbname=\"n\")) data('Ann','Bartholomew Featherstone','Bea')"
      " column(id=1 name=left x=\"0\" " +
      text + " column(id=1 name=right row_in_detail=2 x=\"90\" " + text);
  const Layout layout = buildLayout(*vantile, viewOf(*vantile), smallScreen);
  EXPECT_EQ(layout.rowHeight(0), 30);
  EXPECT_EQ(layout.rowHeight(2), 16);
}

TEST(Places, ATextThatGrowsShowsAllItsLinesAlsoWhereTypingScrolls) {
  const auto vantile = makeVantile(people + column(1, "name", "x=\"0\" y=\"0\" width=\"80\" edit.autohscroll=yes height.autosize=yes"));
  removeRow(*vantile, 0), removeRow(*vantile, 0);
  const PaintedVantile painted(*vantile, {80, 30});
  const std::string drawn = pixelsAsText(painted.picture, {});
  EXPECT_NE(drawn.find('?', 16 * 81), drawn.npos);
}

TEST(Places, ARowHigherThanAPageGoesOnBelowAWholeLine) {
  const auto vantile = makeVantile(people + column(1, "name", "x=\"0\" y=\"10\" width=\"60\" height.autosize=yes"));
  std::string lines = "1";
  for (int line = 2; line <= 20; line++) lines += "\r\n" + std::to_string(line);
  viewOf(*vantile).rows->set(0, 1, Cell::text(lines));
  constexpr Target paper{.mode = Target::paper, .scale = {.units = 1}, .page = {1000, 110}};
  const Layout layout = buildLayout(*vantile, viewOf(*vantile), paper);
  EXPECT_EQ(layout.pages()[1].top, 100);  // six lines of 15 pixels
  EXPECT_EQ(layout.usedHeightOfPageAt(0), 100);
  EXPECT_EQ(layout.pages()[2].top, 205);  // seven
}

}  // namespace vn
