#include "platform/draw/bitmap.h"

using namespace platform;
using namespace std::string_literals;

// Two pixels, red and blue, 24 bits each, a row filled up to 8 bytes.
static const std::string bmp =
    "BM\x3E\0\0\0\0\0\0\0\x36\0\0\0\x28\0\0\0\2\0\0\0\1\0\0\0\1\0\x18\0\0\0\0\0\x08\0\0\0\0\0\0\0\0\0\0\0\0\0\0\0\0\0\0\0"
    "\0\0\xFF\xFF\0\0\0\0"s;

// One pixel, red for 50 milliseconds, then green for 100.
static const std::string gif =
    "GIF89a\1\0\1\0\x80\0\0\xFF\0\0\0\xFF\0"
    "!\xF9\4\0\5\0\0\0,\0\0\0\0\1\0\1\0\0\2\2\x44\1\0"
    "!\xF9\4\0\x0A\0\0\0,\0\0\0\0\1\0\1\0\0\2\2\x4C\1\0;"s;

TEST(Bitmap, DecodesPicturesAndRefusesWhatIsNone) {
  const std::vector<ImageFrame> one = Bitmap::decode(bmp);
  ASSERT_EQ(one.size(), 1u);
  EXPECT_EQ(one[0].bitmap.getPixel({0, 0}), 0x0000FFu);
  EXPECT_EQ(one[0].bitmap.getPixel({1, 0}), 0xFF0000u);

  const std::vector<ImageFrame> two = Bitmap::decode(gif);
  ASSERT_EQ(two.size(), 2u);
  EXPECT_EQ(two[0].bitmap.getPixel({0, 0}), 0x0000FFu);
  EXPECT_EQ(two[1].bitmap.getPixel({0, 0}), 0x00FF00u);
  EXPECT_EQ(two[0].delay, 50);
  EXPECT_EQ(two[1].delay, 100);

  for (const std::string& none : {""s, "no picture at all, only a text"s, bmp.substr(0, 40), std::string(1000, '\1')}) {
    EXPECT_TRUE(Bitmap::decode(none).empty()) << none;
  }
}

TEST(Bitmap, PngKeepsPixelsAndOpacity) {
  Bitmap bitmap = Bitmap::decode(bmp).front().bitmap;
  bitmap.setTransparentColor(0x0000FF);
  const std::vector<ImageFrame> again = Bitmap::decode(bitmap.toPng());
  ASSERT_EQ(again.size(), 1u);
  EXPECT_TRUE(std::equal(bitmap.pixels(), bitmap.pixels() + 2, again[0].bitmap.pixels()));
}
