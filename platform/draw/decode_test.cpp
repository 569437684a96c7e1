#include <gtest/gtest.h>

#include <initializer_list>
#include <string>
#include <vector>

#include "platform/draw/bitmap.h"
#include "platform/draw/dc.h"
#include "platform/draw/pixels.h"
#include "platform/draw/testing/asciiart.h"
#include "platform/draw/testing/damage.h"
#include "platform/draw/testing/encodepicture.h"
#include "platform/draw/testing/samplepictures.h"

namespace platform {
namespace {

using namespace std::string_literals;

// Each page has two pixels.
std::string makeTwoPageTiff() {
  constexpr int shortType = 3;
  const auto page = [](int nextPage, int dataOffset, int pixels) {
    const auto field = [](int tag, int value) { return wordsOf({tag, shortType, 1, 0, value, 0}); };
    return wordsOf({9}) + field(256, 2) + field(257, 1) + field(258, 8) + field(259, 1) + field(262, 1) + field(273, dataOffset) +
           field(277, 1) + field(278, 1) + field(279, 2) + wordsOf({nextPage, 0, pixels});
  };
  constexpr int pageSize = 2 + 9 * 12 + 4 + 2;
  constexpr int start = 8;
  return "II*\0"s + wordsOf({start, 0}) + page(start + pageSize, start + pageSize - 2, 0xFF00) + page(0, start + 2 * pageSize - 2, 0x00FF);
}

// A picture of 8 x 8 red pixels in CMYK. Each channel has one coefficient of 8 or 9 bits, and is stored inverted, as all programs do.
std::string makeCmykJpeg() {
  const auto segment = [](int marker, const std::string& data) { return bytesOf({0xFF, marker, 0, int(data.size()) + 2}) + data; };
  const std::string quantization = bytesOf({0}) + std::string(64, 8);
  const std::string frame = bytesOf({8, 0, 8, 0, 8, 4, 1, 0x11, 0, 2, 0x11, 0, 3, 0x11, 0, 4, 0x11, 0});
  const std::string coefficientSizes = bytesOf({0, 1, 1}) + std::string(14, 0) + bytesOf({7, 8});
  const std::string endOfBlock = bytesOf({0x10, 1}) + std::string(16, 0);
  const std::string scan = bytesOf({4, 1, 0, 2, 0, 3, 0, 4, 0, 0, 63, 0});
  return "\xFF\xD8"s + segment(0xEE, "Adobe\0\x64\0\0\0\0\0"s) + segment(0xDB, quantization) + segment(0xC0, frame) +
         segment(0xC4, coefficientSizes) + segment(0xC4, endOfBlock) + segment(0xDA, scan) + "\x7F\x4F\xE9\xFC\xFE\xFF\xD9";
}

Bitmap makeStripes(std::initializer_list<Color> colors, int width = 1) {
  Bitmap bitmap(width * int(colors.size()), width);
  Dc dc(bitmap);
  for (int x = 0; const Color color : colors) {
    dc.fillRect({x, 0, x + width, width}, color);
    x += width;
  }
  return bitmap;
}

const std::string colors = redGreenBlueTable();
const std::string rgbTable = bytesOf({255, 0, 0, 0, 255, 0, 0, 0, 255});

// The first frame covers the upper pixel of two; the second covers the lower one, and leaves the first as it is.
const std::string partialGif = "GIF89a\1\0\2\0\x81\0\0"s + rgbTable + "\0\0\0"s +
                               "!\xF9\4\5\5\0\3\0,\0\0\0\0\1\0\1\0\0\2\2\x44\1\0"s
                               "!\xF9\4\5\x0A\0\3\0,\0\0\1\0\1\0\1\0\0\2\2\x4C\1\0;"s;

std::string makePcx(int bitsPerPlane, int planes, Size size, int planeSize, const std::string& pixels,
                    const std::string& longPalette = "") {
  const std::string header = bytesOf({10, 5, 1, bitsPerPlane}) + wordsOf({0, 0, size.cx - 1, size.cy - 1, 96, 96}) + rgbTable +
                             std::string(39, 0) + bytesOf({0, planes}) + wordsOf({planeSize, 1}) + std::string(58, 0);
  return header + pixels + (longPalette.empty() ? "" : "\x0C" + longPalette + std::string(768 - longPalette.size(), 0));
}

struct PictureCase {
  const char* name;
  std::string file;
  const char* pixels;
  int page = 0;
};

std::vector<PictureCase> validPictures() {
  const Bitmap rgb = makeStripes({red, green, blue});
  const std::string icons = joinIcons(
      {encodeAs("ico", makeStripes({green}, 2)), encodeAs("ico", makeStripes({red, blue}, 2)), encodeAs("ico", makeStripes({blue}))});
  const std::string tenBits =
      makeDib({2, 1}, 32, wordsOf({0, 0x3FF0, 0xFC00, 0xF, 0x3FF, 0}), wordsOf({0, 0x3FF0, 0xFC00, 0xF}), DibCompression::bitFields);
  const std::string fewColors = makeDib({2, 1}, 8, "", colors + bytesOf({1, 2, 0, 0}));
  // The mask hides the second pixel. The height in the header counts the mask too.
  const std::string withoutAlpha = makeDib({2, 2}, 32, "", bytesOf({0, 0, 255, 0, 0, 255, 0, 0, 0x40, 0, 0, 0}));
  const std::string maskedIcon = wordsOf({0, 1, 1, 0x102, 0, 1, 32, int(withoutAlpha.size()), 0, 22, 0}) + withoutAlpha;
  return {
      {"PNG", rgb.toPng(), "rgb\n"},
      {"TIFF", encodeAs("tiff", rgb), "rgb\n"},
      {"TIFF, first page", makeTwoPageTiff(), "#.\n"},
      {"TIFF, second page", makeTwoPageTiff(), ".#\n", 1},
      {"icon, largest picture", icons, "rrbb\nrrbb\n"},
      {"icon, smallest picture", icons, "b\n", 2},
      {"icon with a mask instead of alpha", maskedIcon, "r.\n"},
      {"TGA", "\0\0\2\0\0\0\0\0\0\0\0\0\2\0\1\0\x18\x20\0\0\xFF\0\xFF\0"s, "rg\n"},
      {"BMP with unusual masks", makeBmpFile(tenBits, 52), "rg\n"},
      {"BMP with a short color table and without padding", makeBmpFile(fewColors.substr(0, 54), 52), "gb\n"},
      {"PCX with planes", makePcx(1, 2, {3, 1}, 2, bytesOf({0x40, 0, 0x20, 0})), "rgb\n"},
      {"PCX with a palette", makePcx(8, 1, {4, 2}, 4, bytesOf({0xC3, 2, 0, 0xC1, 1, 0xC3, 0}), rgbTable), "bbbr\ngrrr\n"},
      {"PCX with true colors", makePcx(8, 3, {2, 1}, 2, bytesOf({0xC1, 255, 0, 0, 0xC1, 255, 0, 0})), "rg\n"},
      {"PCX with a transparent pixel", makePcx(8, 4, {2, 1}, 2, bytesOf({0xC1, 255, 0, 0, 0xC1, 255, 0, 0, 0xC1, 255, 0})), "r.\n"},
      {"animation", partialGif, "r\n.\n"},
      {"animation without its last byte, second frame", partialGif.substr(0, partialGif.size() - 1), "r\ng\n", 1},
      {"JPEG in CMYK", makeCmykJpeg(), "rrrrrrrr\nrrrrrrrr\nrrrrrrrr\nrrrrrrrr\nrrrrrrrr\nrrrrrrrr\nrrrrrrrr\nrrrrrrrr\n"},
  };
}

// Shows what the picture looks like on white.
std::string drawnOnWhite(const Bitmap& picture) {
  const Rect whole{0, 0, picture.size().cx, picture.size().cy};
  Bitmap paper(whole.right, whole.bottom);
  Dc(paper).bitBlt(whole, picture, whole);
  return toAsciiArt(paper);
}

TEST(Decode, EveryFormatAndPage) {
  for (const auto& [name, file, pixels, page] : validPictures()) {
    SCOPED_TRACE(name);
    const std::vector<ImageFrame> frames = Bitmap::decode(file, page);
    ASSERT_FALSE(frames.empty());
    EXPECT_EQ(drawnOnWhite(frames[0].bitmap), pixels);
    EXPECT_TRUE(Bitmap::decode(file, 3).empty());
  }
}

// A gray PNG of two pixels, of which black is opaque, and the other gray is declared transparent.
const std::string transparentGrayPng =
    "\x89PNG\r\n\x1A\n\0\0\0\rIHDR\0\0\0\2\0\0\0\1\x08\0\0\0\0\xD1\x49\x20\x56"
    "\0\0\0\2tRNS\0\x80\x9B\x2B\x4E\x18\0\0\0\x0BIDAT\x78\x9C\x63\x60\x68\0\0\0\x83\0\x81\x87\xCF\xEC\xA4"
    "\0\0\0\0IEND\xAE\x42\x60\x82"s;

TEST(Decode, KeepsTransparency) {
  constexpr Pixel softRed = premultipliedPixel(0x80, 0xFF, 0, 0);
  constexpr Pixel opaqueBlack = makePixel(0xFF, 0, 0, 0);
  Bitmap soft(2, 1, blackColor);
  pixelsOf(soft.surface())[1] = softRed;

  // Two files with the header that has a mask for alpha, which only the first one uses.
  const auto makeAlphaBmp = [](int firstAlpha, int secondAlpha) {
    std::string dib = makeDib({2, 1}, 32, wordsOf({0, 0xFF, 0xFF00, 0, 0xFF, 0, 0, 0xFF00}), "", DibCompression::bitFields);
    dib[0] = 56;
    return makeBmpFile(dib + bytesOf({0, 0, 0, firstAlpha, 0, 0, 0xFF, secondAlpha}), 56);
  };

  const struct {
    const char* name;
    std::string file;
    Pixel second;
  } cases[] = {
      {"PNG", soft.toPng(), softRed},
      {"PNG with a transparent gray", transparentGrayPng, 0},
      {"icon with soft edges", encodeAs("ico", soft), softRed},
      {"icon that holds a PNG",
       joinIcons({std::string(6, 0) + bytesOf({2, 1, 0, 0, 1, 0, 32, 0, 200, 0, 0, 0, 22, 0, 0, 0}) + soft.toPng()}), softRed},
      {"TIFF", encodeAs("tiff", soft), softRed},
      {"BMP", makeAlphaBmp(0xFF, 0x80), softRed},
      {"BMP without alpha", makeAlphaBmp(0, 0), makePixel(0xFF, 0xFF, 0, 0)},
  };
  for (const auto& [name, file, second] : cases) {
    SCOPED_TRACE(name);
    const std::vector<ImageFrame> frames = Bitmap::decode(file);
    ASSERT_EQ(frames.size(), 1u);
    EXPECT_EQ(frames[0].bitmap.pixels()[0], opaqueBlack);
    EXPECT_EQ(frames[0].bitmap.pixels()[1], second);
  }
}

TEST(Decode, TurnsPhotosUpright) {
  const std::string jpeg = encodeAs("jpeg", makeStripes({blackColor, whiteColor}, 8));
  const std::string turnedClockwise = "\xFF\xE1\0\x22"s + "Exif\0\0MM\0*\0\0\0\x08\0\1\1\x12\0\3\0\0\0\1\0\6\0\0\0\0\0\0"s;
  const std::vector<ImageFrame> frames = Bitmap::decode(std::string(jpeg).insert(2, turnedClockwise));
  ASSERT_EQ(frames.size(), 1u);
  ASSERT_EQ(frames[0].bitmap.size(), (Size{8, 16}));
  EXPECT_EQ(frames[0].bitmap.getPixel({0, 0}), blackColor);
  EXPECT_EQ(frames[0].bitmap.getPixel({0, 15}), whiteColor);
}

TEST(Decode, RefusesHugeSizesBeforeTakingMemory) {
  std::string bmp = makeBmpFile(makeDib({30000, 30000}, 24, "", std::string(100, 'x')), 40);
  std::string png = Bitmap(1, 1).toPng();
  std::string gif = partialGif;
  // These are the size, the format and the checksum.
  png.replace(16, 17, "\x00\x00\x75\x30\x00\x00\x75\x30\x08\x02\x00\x00\x00\xE9\x45\x6F\xED"s);
  gif.replace(6, 4, "\x30\x75\x30\x75");
  for (const std::string& file : {bmp, png, gif, makePcx(8, 1, {30000, 30000}, 30000, std::string(1000, '\xFF'), rgbTable)}) {
    EXPECT_TRUE(Bitmap::decode(file).empty()) << file.substr(0, 4);
  }
}

TEST(Decode, RefusesFilesThatAreCutShort) {
  const Bitmap noise = makeStripes({red, green, blue, blackColor}, 8);
  for (const char* type : {"png", "ico", "tiff"}) {
    const std::string file = encodeAs(type, noise);
    EXPECT_FALSE(Bitmap::decode(file).empty()) << type;
    EXPECT_TRUE(Bitmap::decode(file.substr(0, file.size() * 2 / 3)).empty()) << type;
  }
  EXPECT_TRUE(Bitmap::decode(partialGif.substr(0, partialGif.size() - 4)).empty());
}

// The first frame is removed before the second one is shown.
TEST(Decode, RefusesAnimationsWithFramesOutsideTheirScreen) {
  const std::size_t firstFrame = partialGif.find("!\xF9"s);
  std::string gif = partialGif;
  gif[firstFrame + 3] = 8 + 1;
  EXPECT_EQ(Bitmap::decode(gif).size(), 2u);
  gif[partialGif.find(',') + 2] = 1;
  EXPECT_TRUE(Bitmap::decode(gif).empty());
}

TEST(Decode, DamagedFilesAreDecodedOrRefusedInSilence) {
  std::vector<std::string> files{transparentGrayPng, encodeAs("jpeg", makeStripes({red, green}, 8))};
  for (const PictureCase& valid : validPictures()) files.push_back(valid.file);

  testing::internal::CaptureStderr();
  forEachSeed(4000, [&](RandomSource& random) {
    const std::string file = damageBytes(random.pick(files), random);
    for (const ImageFrame& frame : Bitmap::decode(file, random.between(0, 1))) EXPECT_GT(frame.bitmap.size().cx, 0);
  });
  EXPECT_EQ(testing::internal::GetCapturedStderr(), "");
}

}  // namespace
}  // namespace platform
