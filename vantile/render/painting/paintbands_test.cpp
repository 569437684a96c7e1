#include "vantile/render/painting/paintbands.h"

#include <gtest/gtest.h>

#include <memory>
#include <set>
#include <string>

#include "vantile/expr/layoutinfo.h"
#include "vantile/render/testing/paintedvantile.h"

namespace vn {

using namespace platform;

namespace {

// A vertical bar, one pixel wide, that shows where its band is painted. Without a pen a rectangle is one pixel smaller than its size.
std::string markerBar(const std::string& band, int x, int height, const std::string& color) {
  return "rectangle(band=" + band + " x='" + std::to_string(x) + "' y='0' height='" + std::to_string(height + 1) +
         "' width='2' pen.style='5' brush.hatch='6' brush.color='" + color + "')";
}

// A column object that is painted as a single pixel.
std::string pixelColumn(int x, const std::string& color, const std::string& keywords) {
  return "column(" + keywords + " x='" + std::to_string(x) + "' y='0' height='1' width='1' background.mode='0' background.color='" + color +
         "')";
}

TEST(PaintBands, StacksBandsInOrder) {
  const auto vantile = makeVantile(
      "release 8; vantile(units=1) header(height=2) detail(height=2) summary(height=1) footer(height=1)"
      "table(column=(type=long name=n dbname='n')) data(1, 1, 2)"
      "group(level=1 by=('n') header.height=1 trailer.height=1)" +
      markerBar("header", 1, 4, "1") + markerBar("detail", 2, 3, "2") + markerBar("header.1", 3, 2, "3") +
      markerBar("trailer.1", 4, 2, "4") + markerBar("summary", 5, 2, "5") + markerBar("footer", 6, 2, "6"));
  const PaintedVantile painted(*vantile, {8, 18});
  EXPECT_EQ(pixelsAsText(painted.picture, {{1, 'h'}, {2, 'd'}, {3, 'g'}, {4, 't'}, {5, 's'}, {6, 'f'}}),
            ".h......\n"
            ".h......\n"
            "........\n"  // This is the gap below the header.
            "...g....\n"
            "..d.....\n"
            "..d.....\n"
            "..d.....\n"
            "..d.....\n"
            "....t...\n"
            "...g....\n"
            "..d.....\n"
            "..d.....\n"
            "....t...\n"
            ".....s..\n"
            "........\n"
            "........\n"
            "........\n"
            "......f.\n");
}

TEST(PaintBands, ClipsTallRowAboveFooter) {
  const auto vantile =
      makeVantile("release 8; vantile(units=1) detail(height=9) footer(height=2) table(column=(type=long name=n dbname='n')) data(1)" +
                  markerBar("detail", 0, 9, "1") + markerBar("footer", 1, 2, "2"));
  EXPECT_EQ(pixelsAsText(PaintedVantile(*vantile, {2, 5}).picture, {{1, 'd'}, {2, 'f'}}), "..\nd.\nd.\n.f\n.f\n");
}

TEST(PaintBands, ShowsTheMiddleOfTextThatIsHigherThanItsField) {
  const auto pixelsOf = [](const std::string& text) {
    const auto vantile = makeVantile("release 8; vantile(units=1) detail(height=20) table(column=(type=char(9) name=a dbname='a')) data('" +
                                     text + "') column(id=1 x='0' y='0' width='10' height='12' font.face='Arial' font.height='-10')");
    return pixelsAsText(PaintedVantile(*vantile, {10, 20}).picture, {{0, '#'}});
  };
  EXPECT_NE(pixelsOf(","), pixelsOf("."));
}

TEST(PaintBands, EvaluatesOnlyDirtyObjects) {
  struct PageRecorder : NoWindowInfo {
    double page(long row) const override {
      askedRows.insert(row);
      return 1;
    }
    mutable std::set<long> askedRows;
  };
  const auto vantile = makeVantile(
      "release 8; vantile(units=1) header(height=10) detail(height=10) table(column=(type=long name=n dbname='n')) data(1, 2, 3, 4, 5)" +
      markerBar("detail", 0, 5, "0~tpage()") + markerBar("detail", 20, 5, "0~tpage()") + markerBar("header", 0, 5, "0~tpage()"));
  const auto recorder = std::make_shared<PageRecorder>();
  vantile->state.set<LayoutInfo>(recorder);

  // The dirty area lies in the second row, to the right of the first bar.
  const PaintedVantile painted(*vantile, {30, 61}, {10, 23, 30, 30});
  EXPECT_EQ(recorder->askedRows, std::set<long>{1});
  EXPECT_EQ(pixelsAsText(painted.picture, {{1, '#'}}).find('#'), 31u * 23 + 20);
}

TEST(PaintBands, HighlightsSelectedRows) {
  const auto vantile = makeVantile(
      "release 8; vantile(units=1) detail(height=1 color='7') table(column=(type=long name=n dbname='n'))"
      "data(1, 2, 3)" +
      markerBar("detail", 1, 1, "8"));
  viewOf(*vantile).select(1, true);
  const PaintedVantile painted(*vantile, {3, 4});
  EXPECT_EQ(pixelsAsText(painted.picture, {{7, 'b'}, {8, 'o'}, {getSysColor(COLOR_HIGHLIGHT), 'm'}}), "...\nbob\nmom\nbob\n");
}

TEST(PaintBands, SuppressesRepeatedValues) {
  const auto vantile = makeVantile(
      "release 8; vantile(units=1) detail(height=1) table(column=(type=long name=a dbname='a') column=(type=char(20) name=b dbname='b'))"
      "data(1, 'x', 1, 'x', 2, 'x', 2, 'y', null, 'y', null, 'y')" +
      pixelColumn(0, "1", "id=1 name=a") + pixelColumn(1, "2", "id=2 name=b") + "sparse(names='a~t2')");

  // Column "b" is also painted wherever column "a", which precedes it in the list, has changed.
  EXPECT_EQ(pixelsAsText(PaintedVantile(*vantile, {2, 7}).picture, {{1, 'a'}, {2, 'b'}}), "..\nab\n..\nab\n.b\nab\n..\n");
}

TEST(PaintBands, PlacesRowsSideBySide) {
  const auto vantile = makeVantile(
      "release 8; vantile(units=1 rows_per_detail=3) detail(height=1) table(column=(type=long name=n dbname='n')) data(1, 2, 3, 4, 5)" +
      pixelColumn(0, "0~tn", "id=1 row_in_detail=1") + pixelColumn(1, "0~tn", "id=1 row_in_detail=2") +
      pixelColumn(2, "0~tn", "id=1 row_in_detail=3"));
  EXPECT_EQ(pixelsAsText(PaintedVantile(*vantile, {3, 3}).picture, {{1, '1'}, {2, '2'}, {3, '3'}, {4, '4'}, {5, '5'}}), "...\n123\n45.\n");
}

}  // namespace
}  // namespace vn
