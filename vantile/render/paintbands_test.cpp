#include "vantile/render/paintbands.h"

#include "vantile/render/testing/paintedvantile.h"

using namespace platform;
using namespace vn;

namespace {

// A line of pixels, as the null pen draws it: it shows where an object stands.
std::string bar(std::string_view band, int x, int height, std::string_view color, std::string_view more = "") {
  return "rectangle(band=" + std::string(band) + " x=\"" + std::to_string(x) + "\" y=\"0\" height=\"" + std::to_string(height + 1) +
         "\" width=\"2\" pen.style=\"5\" brush.hatch=\"6\" brush.color=\"" + std::string(color) + "\" " + std::string(more) + ")";
}

}  // namespace

TEST(Bands, StandInTheirOrder) {
  const auto vantile = makeVantile(
      "release 8; vantile(units=1) header(height=2) detail(height=2) summary(height=1) footer(height=1)"
      "table(column=(type=long name=n dbname=\"n\")) data(1, 1, 2)"
      "group(level=1 by=(\"n\") header.height=1 trailer.height=1)" +
      bar("header", 1, 4, "1") + bar("detail", 2, 3, "2") + bar("header.1", 3, 2, "3") + bar("trailer.1", 4, 2, "4") +
      bar("summary", 5, 2, "5") + bar("footer", 6, 2, "6"));
  const PaintedVantile painted(*vantile, {8, 18});
  EXPECT_EQ(pixelsAsText(painted.picture, {{1, 'h'}, {2, 'd'}, {3, 'g'}, {4, 't'}, {5, 's'}, {6, 'f'}}),
            ".h......\n"
            ".h......\n"
            "........\n"  // a grid has its line here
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

TEST(Bands, EvaluateOnlyWhatIsDue) {
  struct Asked : NoWindowInfo {
    mutable std::set<long> rows;
    double page(long row) const override {
      rows.insert(row);
      return 1;
    }
  };
  const auto vantile = makeVantile(
      "release 8; vantile(units=1) header(height=10) detail(height=10) table(column=(type=long name=n dbname=\"n\")) data(1, 2, 3, 4, 5)" +
      bar("detail", 0, 5, "0~tpage()") + bar("detail", 20, 5, "0~tpage()") + bar("header", 0, 5, "0~tpage()"));
  const auto asked = std::make_shared<Asked>();
  vantile->state.set<LayoutInfo>(asked);
  const PaintedVantile painted(*vantile, {30, 61}, {10, 23, 30, 31});  // the second row, right of the first object
  EXPECT_EQ(asked->rows, std::set<long>{1});
  EXPECT_EQ(pixelsAsText(painted.picture, {{1, '#'}}).find('#'), 31u * 23 + 20);
}

TEST(Bands, MarkSelectedRows) {
  const auto vantile =
      makeVantile("release 8; vantile(units=1) detail(height=1 color=\"7\") table(column=(type=long name=n dbname=\"n\")) data(1, 2, 3)" +
                  bar("detail", 1, 1, "8"));
  viewOf(*vantile).select(1, true);
  const PaintedVantile painted(*vantile, {3, 4});
  EXPECT_EQ(pixelsAsText(painted.picture, {{7, 'b'}, {8, 'o'}, {getSysColor(COLOR_HIGHLIGHT), 'm'}}), "...\nbob\nmom\nbob\n");
}

TEST(Bands, ShowRepeatedValuesOnce) {
  const auto vantile = makeVantile(
      "release 8; vantile(units=1) detail(height=1) table(column=(type=long name=a dbname=\"a\") column=(type=char(20) name=b "
      "dbname=\"b\"))"
      "data(1, \"x\", 1, \"x\", 2, \"x\", 2, \"y\", null, \"y\", null, \"y\")"
      "column(id=1 name=a x=\"0\" y=\"0\" height=\"1\" width=\"1\" background.mode=\"0\" background.color=\"1\")"
      "column(id=2 name=b x=\"1\" y=\"0\" height=\"1\" width=\"1\" background.mode=\"0\" background.color=\"2\")"
      "sparse(names=\"a~t2\")");
  // A value is shown again when one before it in the list has changed.
  EXPECT_EQ(pixelsAsText(PaintedVantile(*vantile, {2, 7}).picture, {{1, 'a'}, {2, 'b'}}), "..\nab\n..\nab\n.b\nab\n..\n");
}

TEST(Bands, PutRowsSideBySide) {
  const auto column = [](int row, int x) {
    return "column(id=1 row_in_detail=" + std::to_string(row) + " x=\"" + std::to_string(x) +
           "\" y=\"0\" height=\"1\" width=\"1\" background.mode=\"0\" background.color=\"0~tn\")";
  };
  const auto vantile = makeVantile(
      "release 8; vantile(units=1 rows_per_detail=3) detail(height=1) table(column=(type=long name=n dbname=\"n\")) data(1, 2, 3, 4, 5)" +
      column(1, 0) + column(2, 1) + column(3, 2));
  EXPECT_EQ(pixelsAsText(PaintedVantile(*vantile, {3, 3}).picture, {{1, '1'}, {2, '2'}, {3, '3'}, {4, '4'}, {5, '5'}}), "...\n123\n45.\n");
}
