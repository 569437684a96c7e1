#include "richtext/model/image.h"

#include <gtest/gtest.h>

#include <string>

#include "platform/draw/testing/asciiart.h"
#include "platform/draw/testing/samplepictures.h"

namespace richtext {
namespace {

using namespace platform;

TEST(Image, BmpFilesAreStoredWithTheUsualHeader) {
  const std::string dib = fourPixelDib();
  const std::size_t pixelsOffset = dib.size() - 8;
  const std::string withGap = std::string(dib).insert(pixelsOffset, "gap");
  const std::string withMasks = makeDib({1, 1}, 16, wordsOf({0x1F, 0, 0x7E0, 0, 0xF800, 0}), wordsOf({0x1F, 0}), DibCompression::bitFields);
  const struct {
    const char* name;
    std::string file;
    const char* pixels;
  } cases[] = {
      {"the pixels are where the file header says", makeBmpFile(withGap, pixelsOffset + 3), "rg\nbr\n"},
      {"no file header", dib, "rg\nbr\n"},
      {"missing pixels are zero", makeBmpFile(dib.substr(0, dib.size() - 4), pixelsOffset), "rr\nbr\n"},
      {"the old header", makeBmpFile(wordsOf({12, 0, 2, 1, 1, 1}) + bytesOf({255, 0, 0, 0, 255, 0, 0x40, 0, 0, 0}), 18), "bg\n"},
      {"masks", makeBmpFile(withMasks, withMasks.size() - 4), "r\n"},
  };
  for (const auto& [name, file, pixels] : cases) {
    SCOPED_TRACE(name);
    const Picture picture = pictureFromBmpFile(file).value();
    EXPECT_EQ(toAsciiArt(picture.image->bitmap()), pixels);
    const DibLayout stored = DibLayout::parse(picture.image->dib()).value();
    EXPECT_EQ(stored.colorsOffset, dibInfoHeaderSize);
    EXPECT_EQ(stored.totalSize(), picture.image->dib().size());
  }

  EXPECT_FALSE(pictureFromBmpFile(makeBmpFile(dib.substr(0, pixelsOffset - 1), 0)));
  EXPECT_FALSE(pictureFromBmpFile(makeBmpFile(dib, 5000)));
  EXPECT_FALSE(pictureFromBmpFile(makeDib({5000, 5000}, 24, "", "")));
  EXPECT_FALSE(pictureFromDib(dib.substr(0, dib.size() - 1)));
}

TEST(Image, MetafilesGetTheirSizeFromTheirWrapping) {
  const Metafile empty = Metafile::fromBits(makeMetafile("")).value();
  const struct {
    int mode;
    Size extent;
    Size natural;
  } cases[] = {
      {MM_ANISOTROPIC, {0, 0}, {300, 300}},
      {MM_ANISOTROPIC, {-2000, 1000}, {300, 150}},
      {MM_ANISOTROPIC, {1000, -2000}, {150, 300}},
      {MM_ISOTROPIC, {2560, 5090}, {96, 192}},
      {MM_HIMETRIC, {2'000'000'000, 0}, {maxPictureSide, 0}},
  };
  for (const auto& [mode, extent, natural] : cases) {
    const Picture picture = pictureFromMetafilePict({mode, extent.cx, extent.cy, empty});
    EXPECT_EQ(picture.box, (Box{natural.cx, natural.cy, 0})) << extent.cx;
    EXPECT_EQ(picture.scaling, mode == MM_ISOTROPIC ? Scaling::fitted : Scaling::stretched);
  }

  const std::string file = makePlaceableFile({-100, 0, 1900, 500}, 1000, empty.bits());
  EXPECT_EQ(pictureFromPlaceableFile(file + "trailer").value().natural, (Size{192, 48}));
  EXPECT_FALSE(pictureFromPlaceableFile(file.substr(0, file.size() - 2)));
  EXPECT_FALSE(pictureFromPlaceableFile("x" + file.substr(1)));
  EXPECT_FALSE(pictureFromPlaceableFile(makePlaceableFile({0, 0, 10, 10}, 0, empty.bits())));
}

}  // namespace
}  // namespace richtext
