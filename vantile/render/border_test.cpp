#include "vantile/render/border.h"

#include "vantile/render/testing/paintedvantile.h"

using namespace platform;
using namespace vn;

namespace {

std::string border(int border) {
  Bitmap picture(14, 11);
  Dc dc(picture);
  drawBorder(dc, {}, {4, 4, 8, 6}, border);
  return pixelsAsText(picture, {{0x000000, '#'}, {0xA0A0A0, 's'}, {0x696969, 'd'}, {0xE3E3E3, 'l'}});
}

}  // namespace

TEST(Borders, AreExactToThePixel) {
  EXPECT_EQ(border(noBorder).find_first_not_of(".\n"), std::string::npos);
  EXPECT_EQ(border(boxBorder),
            "..............\n"
            "..............\n"
            "..............\n"
            "...######.....\n"
            "...#....#.....\n"
            "...#....#.....\n"
            "...######.....\n"
            "..............\n"
            "..............\n"
            "..............\n"
            "..............\n");
  EXPECT_EQ(border(shadowBoxBorder),
            "..............\n"
            "..............\n"
            "..............\n"
            "...######.....\n"
            "...#....#.....\n"
            "...#....#.....\n"
            "...######sss..\n"
            "......ssssss..\n"
            "......ssssss..\n"
            "......ssssss..\n"
            "..............\n");
  EXPECT_EQ(border(underlineBorder),
            "..............\n"
            "..............\n"
            "..............\n"
            "..............\n"
            "..............\n"
            "..............\n"
            "....####......\n"
            "..............\n"
            "..............\n"
            "..............\n"
            "..............\n");
  EXPECT_EQ(border(raisedBorder),  // the corners belong to the lower and right edge
            "..............\n"
            "..............\n"
            "..llllllld....\n"
            "..lllllldd....\n"
            "..ll....dd....\n"
            "..ll....dd....\n"
            "..lddddddd....\n"
            "..dddddddd....\n"
            "..............\n"
            "..............\n"
            "..............\n");
}

TEST(Borders, FollowTheDevice) {
  const Scale half{.zoom = 50}, printer{.deviceDpiX = 600, .deviceDpiY = 600, .printing = true};
  const Rect place{20, 20, 60, 60};
  EXPECT_EQ(borderWidths(shadowBoxBorder, half), (Rect{1, 1, 2, 2}));
  EXPECT_EQ(borderWidths(loweredBorder, printer), (Rect{12, 12, 12, 12}));
  EXPECT_EQ(withBorder(place, underlineBorder, printer), (Rect{20, 20, 60, 61}));

  Bitmap picture(80, 80);
  Dc dc(picture);
  drawBorder(dc, printer, place, loweredBorder);  // from A0A0A0 to 696969 in four steps of three pixels
  std::string shades;
  for (const int x : {7, 8, 10, 11, 13, 14, 16, 17, 19, 20}) {
    char text[8];
    std::snprintf(text, sizeof text, "%02X ", unsigned(picture.getPixel({x, 40}) & 0xFF));
    shades += text;
  }
  EXPECT_EQ(shades, "FF A0 A0 8D 8D 7B 7B 69 69 FF ");
}

TEST(Borders, LeaveOutTheTitleOfAGroupBox) {
  Bitmap picture(12, 6);
  Dc dc(picture);
  drawGroupBoxBorder(dc, {}, {1, 2, 11, 5}, boxBorder, {3, 0, 8, 3});
  EXPECT_EQ(pixelsAsText(picture, {{0, '#'}}),
            "............\n"
            "###.....####\n"
            "#..........#\n"
            "#..........#\n"
            "#..........#\n"
            "############\n");
}
