#include "platform/draw/dib.h"

#include <gtest/gtest.h>

#include <optional>
#include <string>
#include <vector>

#include "platform/draw/testing/asciiart.h"
#include "platform/draw/testing/damage.h"
#include "platform/draw/testing/samplepictures.h"

namespace platform {
namespace {

struct DibCase {
  const char* name;
  std::string dib;
  const char* pixels;
};

std::vector<DibCase> validDibs() {
  const std::string colors = redGreenBlueTable();
  return {
      {"8 bits", fourPixelDib(), "rg\nbr\n"},
      {"1 bit, top row first", makeDib({3, -2}, 1, colors.substr(0, 8), bytesOf({0xA0, 0, 0, 0, 0x20, 0, 0, 0})), "grg\nrrg\n"},
      {"4 bits, with an index beyond the table", makeDib({3, 1}, 4, colors, bytesOf({0x21, 0x90, 0, 0})), "bg#\n"},
      {"16 bits", makeDib({2, 1}, 16, "", wordsOf({0x7C00, 0x03E0})), "rg\n"},
      {"masks", makeDib({2, 1}, 16, wordsOf({0xF800, 0, 0x07E0, 0, 0x1F, 0}), wordsOf({0x07E0, 0x1F}), DibCompression::bitFields), "gb\n"},
      {"24 bits", makeDib({1, 2}, 24, "", bytesOf({255, 0, 0, 0, 0, 0, 255, 0})), "r\nb\n"},
      {"old header", wordsOf({12, 0, 2, 1, 1, 1}) + bytesOf({255, 0, 0, 0, 255, 0, 0x40, 0, 0, 0}), "bg\n"},
      {"runs of 8 bits", makeDib({4, 2}, 8, colors, bytesOf({9, 1, 0, 0, 0, 2, 1, 0, 0, 3, 0, 2, 0, 0, 0, 1}), DibCompression::rle8),
       ".rbr\ngggg\n"},
      {"runs of 4 bits", makeDib({6, 1}, 4, colors, bytesOf({3, 0x12, 0, 3, 0x01, 0x20}), DibCompression::rle4), "gbgrgb\n"},
  };
}

TEST(Dib, DecodesEveryFormatAndSurvivesEncoding) {
  for (const auto& [name, dib, pixels] : validDibs()) {
    SCOPED_TRACE(name);
    const Bitmap bitmap = Bitmap::fromDib(dib).value();
    EXPECT_EQ(toAsciiArt(bitmap), pixels);
    EXPECT_EQ(toAsciiArt(Bitmap::fromDib(bitmap.toDib()).value()), pixels);
    EXPECT_FALSE(Bitmap::fromDib(dib.substr(0, dib.size() - 1)));
  }
}

TEST(Dib, RefusesSizesThatItsBytesCannotJustify) {
  EXPECT_FALSE(DibLayout::parse(makeDib({8000, 8000}, 8, redGreenBlueTable(), bytesOf({0, 1}), DibCompression::rle8)));
  EXPECT_FALSE(DibLayout::parse(makeDib({32767, 32767}, 1, "", "")));
  EXPECT_FALSE(DibLayout::parse(makeDib({1, int(0x80000000)}, 24, "", "")));
}

TEST(Dib, DeviceDependentBitmapsHaveFixedColors) {
  EXPECT_EQ(toAsciiArt(Bitmap::fromBits({2, 2}, 1, 1, 2, bytesOf({0x80, 0, 0x40, 0})).value()), ".#\n#.\n");
  EXPECT_EQ(toAsciiArt(Bitmap::fromBits({2, 1}, 4, 1, 1, bytesOf({0x80, 0, 0x40, 0xC0})).value()), "rb\n");
  EXPECT_FALSE(Bitmap::fromBits({2, 2}, 1, 24, 6, std::string(11, 'x')));
  EXPECT_FALSE(Bitmap::fromBits({2, 2}, 1, 24, -6, std::string(12, 'x')));
}

TEST(Dib, DamagedBitmapsAreDecodedOrRefused) {
  const std::vector<DibCase> cases = validDibs();
  forEachSeed(5000, [&](RandomSource& random) {
    const std::string dib = damageBytes(random.pick(cases).dib, random);
    const std::optional<DibLayout> layout = DibLayout::parse(dib);
    EXPECT_EQ(Bitmap::fromDib(dib).has_value(), layout && layout->totalSize() <= dib.size());
  });
}

}  // namespace
}  // namespace platform
