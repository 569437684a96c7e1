#include "vantile/render/painters/checkmarks.h"

#include "vantile/render/testing/paintedvantile.h"

using namespace vn;

TEST(RadioButtons, FillOneColumnAfterTheOther) {
  const auto vantile = makeVantile(
      "release 8; vantile(units=1) detail(height=60) table(column=(type=char(1) name=a dbname=\"a\" values=\"a/b/c/d/e\")) data(\"c\")"
      "column(id=1 name=a x=\"0\" y=\"0\" height=\"60\" width=\"200\" radiobuttons.columns=2)");
  const auto& column = static_cast<const VnColumnObject&>(*vantile->findObject("a"));
  std::string places;
  for (const MarkRects& place : radioButtonRects(column, 5, {}, {0, 0, 200, 60}, {}))
    places += std::to_string(place.mark.left) + "," + std::to_string(place.mark.top) + " ";
  EXPECT_EQ(places, "3,2 3,22 3,42 103,2 103,22 ");  // lines of 16 pixels in the middle of 20
}

TEST(CheckBoxes, CrossOnlyWhatIsOn) {
  const auto vantile = makeVantile(
      "release 8; vantile(units=1) detail(height=20) table(column=(type=char(1) name=a dbname=\"a\")) data(\"Y\", \"y\", \"N\", null)"
      "column(id=1 name=a x=\"0\" y=\"0\" height=\"20\" width=\"20\" color=\"255\" checkbox.text=\"\" checkbox.on=\"Y\" "
      "checkbox.off=\"N\")");
  const PaintedVantile painted(*vantile, {20, 81});
  std::string crossed;
  for (int row = 0; row < 4; row++) crossed += painted.picture.getPixel({4, 1 + row * 20 + 4}) == 0xFF ? 'x' : '.';
  EXPECT_EQ(crossed, "x...");
}
