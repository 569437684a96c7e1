#include "vantile/render/appearance/border.h"

#include <gtest/gtest.h>

#include <cstdio>
#include <string>

#include "vantile/render/testing/paintedvantile.h"

namespace vn {

using namespace platform;

namespace {

// Draws a border around a rectangle of 4 by 2 pixels. The letters stand for the shadow, dark and light shades.
std::string pictureOfBorder(Border border) {
  Bitmap picture(14, 11);
  Dc dc(picture);
  drawBorder(dc, Scale{}, {4, 4, 8, 6}, border);
  return pixelsAsText(picture, {{0x000000, '#'}, {0xA0A0A0, 's'}, {0x696969, 'd'}, {0xE3E3E3, 'l'}});
}

TEST(Borders, AreExactToThePixel) {
  EXPECT_EQ(pictureOfBorder(noBorder).find_first_not_of(".\n"), std::string::npos);
  EXPECT_EQ(pictureOfBorder(boxBorder),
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
  EXPECT_EQ(pictureOfBorder(shadowBoxBorder),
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
  EXPECT_EQ(pictureOfBorder(underlineBorder),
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
  EXPECT_EQ(pictureOfBorder(raisedBorder),  // Where the shades meet, the corner is dark.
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

TEST(Borders, ScaleWithDeviceAndZoom) {
  const Scale half{.zoom = 50};
  const Scale printer{.deviceDpiX = 600, .deviceDpiY = 600, .printing = true};
  const Rect rect{20, 20, 60, 60};
  EXPECT_EQ(borderWidths(shadowBoxBorder, half), (Rect{1, 1, 2, 2}));
  EXPECT_EQ(borderWidths(loweredBorder, printer), (Rect{12, 12, 12, 12}));
  EXPECT_EQ(withBorder(rect, underlineBorder, printer), (Rect{20, 20, 60, 61}));

  // The shade goes from A0A0A0 to 696969 in four rings of three pixels each.
  Bitmap picture(80, 80);
  Dc dc(picture);
  drawBorder(dc, printer, rect, loweredBorder);
  std::string shades;
  for (const int x : {7, 8, 10, 11, 13, 14, 16, 17, 19, 20}) {
    char text[8];
    std::snprintf(text, sizeof text, "%02X ", unsigned(picture.getPixel({x, 40}) & 0xFF));
    shades += text;
  }
  EXPECT_EQ(shades, "FF A0 A0 8D 8D 7B 7B 69 69 FF ");
}

TEST(Borders, LeaveGapForGroupBoxTitle) {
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

}  // namespace
}  // namespace vn
