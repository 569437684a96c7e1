#include <gtest/gtest.h>

#include <string>

#include "vantile/render/appearance/markrects.h"
#include "vantile/render/testing/paintedvantile.h"

namespace vn {
namespace {

TEST(RadioButtons, FillOneColumnAfterTheOther) {
  const auto vantile = makeVantile(
      "release 8; vantile(units=1) detail(height=60) table(column=(type=char(1) name=a dbname='a' values='a/b/c/d/e')) data('c')"
      "column(id=1 name=a x='0' y='0' height='60' width='200' radiobuttons.columns=2)");
  const auto& column = static_cast<const VnColumnObject&>(*vantile->findObject("a"));

  std::string positions;
  for (const MarkRects& button : radioButtonRects(column, 5, Appearance{}, {0, 0, 200, 60}, Target{})) {
    positions += std::to_string(button.mark.left) + "," + std::to_string(button.mark.top) + " ";
  }

  // Each button is 16 pixels high and centred in a slot of 20.
  EXPECT_EQ(positions, "3,2 3,22 3,42 103,2 103,22 ");
}

TEST(RadioButtons, DotStaysVisibleOnASelectedRow) {
  const auto vantile = makeVantile(
      "release 8; vantile(units=1) detail(height=40) table(column=(type=char(1) name=a dbname='a' values='a/b')) data('a')"
      "column(id=1 name=a x='0' y='0' height='40' width='90' color='255' radiobuttons.columns=1)");
  viewOf(*vantile).select(0, true);
  constexpr Color red = 0xFF;
  constexpr Point dot{11, gapBelowHeader + 10};
  EXPECT_EQ(PaintedVantile(*vantile, {90, 41}).picture.getPixel(dot), red);
}

// Radio buttons that scale with their font are drawn as on paper. Generated columns are transparent, and their unused background is black.
TEST(RadioButtons, CircleOfATransparentColumnIsEmptyUnlessChosen) {
  const auto vantile = makeVantile(
      "release 8; vantile(units=1) detail(height=40) table(column=(type=char(1) name=a dbname='a' values='a/b')) data('a')"
      "column(id=1 name=a x='0' y='0' height='40' width='90' color='0' background.mode='1' background.color='0' radiobuttons.columns=1 "
      "radiobuttons.scale=yes)");
  const PaintedVantile painted(*vantile, {90, 41});
  constexpr Color black = 0;
  constexpr Color white = 0xFFFFFF;
  EXPECT_EQ(painted.picture.getPixel({11, gapBelowHeader + 10}), black);
  EXPECT_EQ(painted.picture.getPixel({11, gapBelowHeader + 30}), white);
}

TEST(CheckBoxes, AreCheckedOnlyForTheOnValue) {
  const auto vantile = makeVantile(
      "release 8; vantile(units=1) detail(height=20) table(column=(type=char(1) name=a dbname='a')) data('Y', 'y', 'N', null)"
      "column(id=1 name=a x='0' y='0' height='20' width='20' color='255' checkbox.text='' checkbox.on='Y' checkbox.off='N')");
  const PaintedVantile painted(*vantile, {20, 81});

  // The pixel at (4, 4) of a box lies on its cross.
  constexpr Color red = 0xFF;
  std::string states;
  for (int row = 0; row < 4; row++) states += painted.picture.getPixel({4, gapBelowHeader + row * 20 + 4}) == red ? 'x' : '.';
  EXPECT_EQ(states, "x...");
}

}  // namespace
}  // namespace vn
