#include "richtext/layout/pictures.h"

#include <gtest/gtest.h>

#include <string>

#include "platform/draw/testing/asciiart.h"
#include "platform/draw/testing/samplepictures.h"

namespace richtext {
namespace {

using namespace platform;

// Draws a box of 4 x 3 screen pixels, either directly or as printer pixels that a mapping reduces again.
std::string drawnPixels(Picture picture, Scaling scaling, Point offset, int printerScale) {
  picture.box = {4, 2, 1};
  picture.natural = {2, 2};
  picture.scaling = scaling;
  picture.offset = offset;

  Bitmap bitmap(5, 3);
  Dc dc(bitmap);
  dc.setMapping({.windowExt = {printerScale, printerScale}});
  drawPicture(dc, picture, {printerScale, 0, 5 * printerScale, 3 * printerScale});
  return toAsciiArt(bitmap);
}

TEST(PictureDrawing, ScalesAndCropsBitmapsAndMetafilesAlikeOnEveryDevice) {
  const Picture bitmap = pictureFromDib(fourPixelDib()).value();
  const Picture metafile = pictureFromMetafilePict(metafilePictOf(bitmap));
  const struct {
    Scaling scaling;
    Point offset;
    const char* ofBitmap;
    const char* ofMetafile = ofBitmap;
  } cases[] = {
      {Scaling::natural, {0, 0}, ".rg..\n.br..\n.....\n"},  {Scaling::natural, {-1, 2}, ".....\n.....\n.g...\n"},
      {Scaling::natural, {-2, 0}, ".....\n.....\n.....\n"}, {Scaling::stretched, {1, 1}, ".rrgg\n.bbrr\n.bbrr\n"},
      {Scaling(7), {0, 0}, ".rrgg\n.bbrr\n.bbrr\n"},        {Scaling::fitted, {1, 0}, ".rgg.\n.brr.\n.brr.\n", "..rg.\n..br.\n.....\n"},
  };
  for (const auto& [scaling, offset, ofBitmap, ofMetafile] : cases) {
    for (const int printerScale : {1, 6}) {
      EXPECT_EQ(drawnPixels(bitmap, scaling, offset, printerScale), ofBitmap);
      EXPECT_EQ(drawnPixels(metafile, scaling, offset, printerScale), ofMetafile);
    }
  }
}

}  // namespace
}  // namespace richtext
