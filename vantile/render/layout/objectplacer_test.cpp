#include "vantile/render/layout/objectplacer.h"

#include <gtest/gtest.h>

#include <memory>
#include <string>
#include <vector>

#include "platform/testing/seededruns.h"
#include "vantile/expr/layoutinfo.h"
#include "vantile/render/layout/layout.h"
#include "vantile/render/layout/layoutbuilder.h"
#include "vantile/render/testing/paintedvantile.h"
#include "vantile/rows/testing/fixtures.h"

namespace vn {

using platform::forEachSeed;
using platform::RandomSource;

namespace {

constexpr Target pixelScreen{.scale = {.units = 1}, .page = {1000, 1000}};

// A column object that is 16 pixels high. A line of its font takes 15 pixels.
std::string addressColumn(int id, const std::string& name, const std::string& keywords) {
  return " column(id=" + std::to_string(id) + " name=" + name + " " + keywords + " height='16' font.face='Arial' font.height='-10')";
}

// The second row has no street, and the third has a name that needs two lines.
std::unique_ptr<VnInstance> makeAddresses(const std::string& objects, int detailHeight = 100) {
  return makeVantile("release 8; vantile(units=1) detail(height=" + std::to_string(detailHeight) +
                     " height.autosize=yes) table(column=(type=char(99) name=name dbname='n') "
                     "column=(type=char(99) name=street dbname='s') column=(type=char(9) name=city dbname='c')) "
                     "data('Ann','Elm Road','Ely', 'Ann','','Ely', 'Bartholomew Featherstone','Elm Road','Ely')" +
                     objects);
}

// Lists "left,top-bottom" for each object of a row, followed by the height of the row.
std::string placementOf(VnInstance& vantile, long row) {
  BandObjects objects(vantile, vantile.detail, pixelScreen);
  Evaluation evaluation(vantile, viewOf(vantile), row);
  objects.placer.placeObjects(evaluation, row + 1);

  std::string text;
  for (const auto& object : vantile.detail.objects) {
    const Rect rect = objects.placer.rectOf(*object, objects.appearances.of(*object, evaluation));
    text += std::to_string(rect.left) + "," + std::to_string(rect.top) + "-" + std::to_string(rect.bottom) + " ";
  }
  return text + std::to_string(objects.placer.heightNeeded(evaluation, row + 1));
}

Target paperOf(const VnInstance& vantile, int resolution) {
  return {.mode = Target::paper,
          .scale = {.units = vantile.units, .deviceDpiX = resolution, .deviceDpiY = resolution, .printing = true},
          .page = {10000, 100000}};
}

// Places the first row and returns the rectangles of the objects with these names.
std::vector<Rect> rectsOf(VnInstance& vantile, const Target& target, const std::vector<const char*>& names) {
  BandObjects objects(vantile, vantile.detail, target);
  Evaluation evaluation(vantile, viewOf(vantile), 0);
  objects.placer.placeObjects(evaluation, 1);

  std::vector<Rect> rects;
  for (const char* const name : names) {
    const VnObject& object = *vantile.findObject(name);
    rects.push_back(objects.placer.rectOf(object, objects.appearances.of(object, evaluation)));
  }
  return rects;
}

TEST(ObjectPlacer, ObjectsSlideUpBelowTextThatGrowsOrIsEmpty) {
  const auto vantile = makeAddresses(addressColumn(1, "name", "x='10' y='10' width='80' height.autosize=yes") +
                                     addressColumn(2, "street", "x='10' y='30' width='60' height.autosize=yes slideup=directlyabove") +
                                     addressColumn(3, "city", "x='10' y='50' width='60' slideup=directlyabove") +
                                     addressColumn(3, "beside", "x='90' y='50' width='60' slideup=directlyabove"));
  EXPECT_EQ(placementOf(*vantile, 0), "10,10-25 10,29-44 10,48-64 90,50-66 100");
  EXPECT_EQ(placementOf(*vantile, 1), "10,10-25 10,29-29 10,29-45 90,50-66 100");

  // The 34 pixels below the lowest object stay free when the row grows.
  EXPECT_EQ(placementOf(*vantile, 2), "10,10-40 10,44-59 10,63-79 90,50-66 113");

  const Layout layout = buildLayout(*vantile, viewOf(*vantile), pixelScreen);
  EXPECT_EQ(layout.rowHeight(1), 100);
  EXPECT_EQ(layout.height(), 313);
}

// A field that grows to four lines never covers the text below it.
void expectTextBelowField(int units, int top, int height, int textTop, int resolution) {
  const auto place = [](int y, int rowHeight) {
    return " x='0' y='" + std::to_string(y) + "' width='2000' height='" + std::to_string(rowHeight) + "'";
  };
  const auto vantile =
      makeVantile("release 8; vantile(units=" + std::to_string(units) +
                  ") detail(height=2000 height.autosize=yes) table(column=(type=char(99) name=a dbname='a')) "
                  "data('1\r\n2\r\n3\r\n4') column(id=1 name=a font.height='-30' height.autosize=yes" +
                  place(top, height) + ") text(band=detail text='x' name=b slideup=directlyabove" + place(textTop, 400) + ")");
  const std::vector<Rect> rects = rectsOf(*vantile, paperOf(*vantile, resolution), {"a", "b"});
  EXPECT_GE(rects[1].top, rects[0].bottom) << top << " + " << height << " in units " << units << " at " << resolution;
}

TEST(ObjectPlacer, GrowingTextNeverCoversTheFieldDirectlyBelow) {
  forEachSeed(200, [](RandomSource& random) {
    const int top = random.between(0, 400);
    const int height = random.between(100, 400);
    expectTextBelowField(random.between(0, 3), top, height, top + height, random.pick(std::vector{96, 300, 600}));
  });
}

TEST(ObjectPlacer, RoundingToPixelsDoesNotChangeWhatIsBelow) {
  for (const int resolution : {96, 300, 600}) {
    // Programs that convert pixels to other units make fields that overlap by a pixel of the screen.
    for (int top = 0; top < 8; top++) expectTextBelowField(/*units=*/1, top, 18, top + 17, resolution);
    expectTextBelowField(/*units=*/2, 469, 167, 635, resolution);

    // On a screen, both begin on the same pixel.
    expectTextBelowField(/*units=*/3, 1500, 0, 1520, resolution);
  }
}

// The frame around a row, the stripe beside it and the line below it.
TEST(ObjectPlacer, WhatFollowsTheHeightOfTheRowMovesNothing) {
  struct HighRows : NoWindowInfo {
    double rowHeight(long) const override { return 90; }
  };

  // The first field grows with its text, whatever height it is given.
  const std::string fields =
      " column(id=1 name=name x='10' y='10' width='80' height='16~trowheight()' height.autosize=yes font.face='Arial' font.height='-10')" +
      addressColumn(2, "street", "x='10' y='30' width='60' slideup=directlyabove");

  // The space that the definition leaves below its lowest object stays: 4 pixels below the street, and none below a shape at the end of the
  // band.
  const struct {
    std::string shape;
    const char* bandHeight;
  } cases[] = {
      {"rectangle(band=detail x='0' y='0' width='99' height='0~trowheight()')", " 60"},
      {"rectangle(band=detail x='0' y='0' width='99' height='28~trowheight() - 2')", " 60"},
      {"rectangle(band=detail x='0' y='0' width='99' height='50~trowheight()')", " 56"},
      {"line(band=detail x1='0' y1='49~trowheight() - 1' x2='99' y2='49~trowheight() - 1')", " 56"},
  };
  for (const auto& [shape, bandHeight] : cases) {
    const auto vantile = makeAddresses(fields + shape, 50);
    vantile->state.set<LayoutInfo>(std::make_shared<HighRows>());
    const std::string placement = placementOf(*vantile, 2);
    EXPECT_TRUE(placement.starts_with("10,10-40 10,40-56 ") && placement.ends_with(bandHeight)) << shape << ": " << placement;
  }
}

TEST(ObjectPlacer, ObjectsSlideLeftAfterShortText) {
  const auto vantile = makeAddresses(addressColumn(1, "name", "x='10' y='10' width='80'") +
                                     addressColumn(3, "city", "x='95' y='10' width='40' slideleft=yes") +
                                     addressColumn(2, "street", "x='140' y='10' width='40' slideleft=yes"));
  const Font font({.height = -13, .faceName = "Arial"});
  constexpr int gap = 5;
  const int cityWidth = font.getTextExtent("Ely").cx;
  const int cityLeft = 10 + font.getTextExtent("Ann").cx + gap;
  EXPECT_EQ(placementOf(*vantile, 0),
            "10,10-26 " + std::to_string(cityLeft) + ",10-26 " + std::to_string(cityLeft + cityWidth + gap) + ",10-26 100");

  // A name that is too long does not push the city to the right.
  EXPECT_EQ(placementOf(*vantile, 2), "10,10-26 95,10-26 " + std::to_string(95 + cityWidth + gap) + ",10-26 100");
}

TEST(ObjectPlacer, NothingSlidesToFieldsThatItTouchesOrThatLeaveNoSpace) {
  const struct {
    const char* neighbour;
    int left;
  } cases[] = {{"", 90}, {"alignment='1'", 91}, {"checkbox.text='A' checkbox.on='Ann' checkbox.off=''", 91}};
  for (const auto& [neighbour, left] : cases) {
    const auto vantile = makeAddresses(addressColumn(1, "name", "x='10' y='10' width='80' " + std::string(neighbour)) +
                                       addressColumn(3, "city", "x='" + std::to_string(left) + "' y='10' width='40' slideleft=yes"));
    EXPECT_EQ(placementOf(*vantile, 0), "10,10-26 " + std::to_string(left) + ",10-26 100") << neighbour;
  }
}

// The second row has no street, to which the others could slide.
TEST(ObjectPlacer, FieldsThatTouchSlideTogether) {
  const struct {
    int nameLeft;
    int nameWidth;
    const char* placement;
  } cases[] = {
      {70, 60, "10,10-26 70,10-26 130,10-26 100"},
      {75, 55, "10,10-26 15,10-26 70,10-26 100"},
      {70, 61, "10,10-26 70,10-26 130,10-26 100"},  // The fields overlap by a pixel.
  };
  for (const auto& [nameLeft, nameWidth, placement] : cases) {
    const auto vantile = makeAddresses(
        addressColumn(2, "street", "x='10' y='10' width='60'") +
        addressColumn(1, "name", "x='" + std::to_string(nameLeft) + "' y='10' width='" + std::to_string(nameWidth) + "' slideleft=yes") +
        addressColumn(3, "city", "x='130' y='10' width='40' slideleft=yes"));
    EXPECT_EQ(placementOf(*vantile, 1), placement);
  }
}

// A program has converted fields of 100 pixels, which leaves a thousandth of an inch between them.
TEST(ObjectPlacer, RoundingDoesNotSeparateFieldsThatTouch) {
  const auto vantile = makeVantile(
      "release 8; vantile(units=2) detail(height=200) table(column=(type=char(9) name=city dbname='c')) data('Rome') "
      "column(id=1 name=city x='1041' y='0' width='1041' height='170') "
      "text(band=detail name=country text='Italy' x='2083' y='0' width='1041' height='170' slideleft=yes)");
  for (const int resolution : {96, 300, 600}) {
    const Target paper = paperOf(*vantile, resolution);
    EXPECT_EQ(rectsOf(*vantile, paper, {"country"})[0].left, paper.scale.toPixelsX(2083)) << resolution;
  }
}

TEST(ObjectPlacer, AFieldWithoutHeightStandsBesideOthersToo) {
  const auto vantile = makeAddresses(addressColumn(1, "name", "x='10' y='10' width='80'") +
                                     " column(id=2 name=street x='95' y='10' width='60' height='0' height.autosize=yes slideleft=yes "
                                     "font.face='Arial' font.height='-10')" +
                                     addressColumn(3, "city", "x='160' y='10' width='40' slideleft=yes"));
  const Font font({.height = -13, .faceName = "Arial"});
  const std::vector<Rect> rects = rectsOf(*vantile, pixelScreen, {"street", "city"});
  EXPECT_EQ(rects[0].left, 10 + font.getTextExtent("Ann").cx + 5);
  EXPECT_GE(rects[1].left, rects[0].left + font.getTextExtent("Elm Road").cx);
}

TEST(ObjectPlacer, AutosizeBandHoldsEveryVisibleObject) {
  const std::string name = addressColumn(1, "name", "x='0' y='0' width='60'");
  const struct {
    int detailHeight;
    std::string objects;
    const char* rowHeights;
  } cases[] = {
      {0, name, "16 16 16"},
      {20, name + addressColumn(3, "city", "x='0' y='40' width='60'"), "56 56 56"},
      {20, name + addressColumn(3, "city", "x='0' y='40' width='60' visible='0'"), "20 20 20"},
      {20, name + addressColumn(2, "street", "x='0' y='40' width='60' visible='1~tlen(street)'"), "56 20 56"},
  };
  for (const auto& [detailHeight, objects, rowHeights] : cases) {
    const auto vantile = makeAddresses(objects, detailHeight);
    const Layout layout = buildLayout(*vantile, viewOf(*vantile), pixelScreen);
    EXPECT_EQ(std::to_string(layout.rowHeight(0)) + " " + std::to_string(layout.rowHeight(1)) + " " + std::to_string(layout.rowHeight(2)),
              rowHeights)
        << objects;
  }
}

TEST(ObjectPlacer, LineIsAsTallAsLongestTextOfItsRows) {
  const auto vantile = makeVantile(
      "release 8; vantile(units=1 rows_per_detail=2) detail(height=16 height.autosize=yes) "
      "table(column=(type=char(99) name=name dbname='n')) data('Ann','Bartholomew Featherstone','Bea')" +
      addressColumn(1, "left", "x='0' y='0' width='80' height.autosize=yes") +
      addressColumn(1, "right", "x='90' y='0' width='80' height.autosize=yes row_in_detail=2"));
  const Layout layout = buildLayout(*vantile, viewOf(*vantile), pixelScreen);
  EXPECT_EQ(layout.rowHeight(0), 30);
  EXPECT_EQ(layout.rowHeight(2), 16);
}

TEST(ObjectPlacer, GrowingTextWrapsDespiteAutoHScroll) {
  const auto vantile = makeAddresses(addressColumn(1, "name", "x='0' y='0' width='80' edit.autohscroll=yes height.autosize=yes"));
  removeRow(*vantile, 0);
  removeRow(*vantile, 0);

  // Some pixels of the second line of text must be painted.
  constexpr int width = 80;
  const std::string pixels = pixelsAsText(PaintedVantile(*vantile, {width, 30}).picture, {});
  EXPECT_NE(pixels.find('?', 16 * (width + 1)), pixels.npos);
}

TEST(ObjectPlacer, TallRowBreaksBetweenLinesOfText) {
  const auto vantile = makeAddresses(addressColumn(1, "name", "x='0' y='10' width='60' height.autosize=yes"));
  std::string lines = "1";
  for (int line = 2; line <= 20; line++) lines += "\r\n" + std::to_string(line);
  viewOf(*vantile).rows->set(0, 1, Cell::text(lines));

  // Six lines fit on the first page, below the object's top at 10, and seven on the second.
  constexpr Target paper{.mode = Target::paper, .scale = {.units = 1}, .page = {1000, 110}};
  const Layout layout = buildLayout(*vantile, viewOf(*vantile), paper);
  EXPECT_EQ(layout.pages()[1].top, 100);
  EXPECT_EQ(layout.usedHeightOfPageAt(0), 100);
  EXPECT_EQ(layout.pages()[2].top, 205);
}

}  // namespace
}  // namespace vn
