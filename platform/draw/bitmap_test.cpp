#include "platform/draw/bitmap.h"

#include <gtest/gtest.h>

#include <string>
#include <vector>

namespace platform {
namespace {

using namespace std::string_literals;

constexpr Color pureRed = makeColor(255, 0, 0);
constexpr Color pureGreen = makeColor(0, 255, 0);
constexpr Color pureBlue = makeColor(0, 0, 255);

// This BMP file has a red and a blue pixel of 24 bits each, in a row that is padded to 8 bytes.
const std::string bmp =
    "BM\x3E\0\0\0\0\0\0\0\x36\0\0\0\x28\0\0\0\2\0\0\0\1\0\0\0\1\0\x18\0\0\0\0\0\x08\0\0\0\0\0\0\0\0\0\0\0\0\0\0\0\0\0\0\0"
    "\0\0\xFF\xFF\0\0\0\0"s;

// This GIF file has one pixel, which is red for 50 milliseconds and then green for 100.
const std::string gif =
    "GIF89a\1\0\1\0\x80\0\0\xFF\0\0\0\xFF\0"
    "!\xF9\4\0\5\0\0\0,\0\0\0\0\1\0\1\0\0\2\2\x44\1\0"
    "!\xF9\4\0\x0A\0\0\0,\0\0\0\0\1\0\1\0\0\2\2\x4C\1\0;"s;

TEST(Bitmap, DecodesImagesAndRejectsOtherData) {
  const std::vector<ImageFrame> still = Bitmap::decode(bmp);
  ASSERT_EQ(still.size(), 1u);
  EXPECT_EQ(still[0].bitmap.getPixel({0, 0}), pureRed);
  EXPECT_EQ(still[0].bitmap.getPixel({1, 0}), pureBlue);

  const std::vector<ImageFrame> animation = Bitmap::decode(gif);
  ASSERT_EQ(animation.size(), 2u);
  EXPECT_EQ(animation[0].bitmap.getPixel({0, 0}), pureRed);
  EXPECT_EQ(animation[1].bitmap.getPixel({0, 0}), pureGreen);
  EXPECT_EQ(animation[0].delay, 50);
  EXPECT_EQ(animation[1].delay, 100);

  for (const std::string& invalid : {""s, "no picture at all, only a text"s, bmp.substr(0, 40), std::string(1000, '\1')}) {
    EXPECT_TRUE(Bitmap::decode(invalid).empty()) << invalid;
  }
}

TEST(Bitmap, PngPreservesColorsAndAlpha) {
  Bitmap bitmap = Bitmap::decode(bmp).front().bitmap;
  bitmap.setTransparentColor(pureRed);
  const std::vector<ImageFrame> decoded = Bitmap::decode(bitmap.toPng());
  ASSERT_EQ(decoded.size(), 1u);
  EXPECT_TRUE(std::equal(bitmap.pixels(), bitmap.pixels() + 2, decoded[0].bitmap.pixels()));
}

}  // namespace
}  // namespace platform
