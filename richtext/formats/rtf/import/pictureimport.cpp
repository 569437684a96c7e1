#include "richtext/formats/rtf/import/pictureimport.h"

#include <algorithm>
#include <cstdlib>
#include <string>
#include <utility>

#include "richtext/model/image.h"

namespace richtext::rtf {
namespace {

int sideInPixels(long long length, int pixelsPerInch, long long unitsPerInch) {
  constexpr long long maxLength = 1LL << 40;
  const long long pixels = (std::clamp(length, 0LL, maxLength) * pixelsPerInch + unitsPerInch / 2) / unitsPerInch;
  return int(std::min<long long>(pixels, maxPictureSide));
}

Size sizeInPixels(Size size, long long unitsPerInch) {
  const platform::Device& screen = platform::screenDevice();
  return {sideInPixels(size.cx, screen.logPixelsX, unitsPerInch), sideInPixels(size.cy, screen.logPixelsY, unitsPerInch)};
}

// The size before scaling may differ a little from the natural one, so that the scaled size is exact. Some programs write another kind of
// natural size, which is then far from the other one.
int naturalSide(int goalPixels, int statedPixels) {
  constexpr int closeFraction = 20;
  return goalPixels > 0 && std::abs(goalPixels - statedPixels) > goalPixels / closeFraction + 1 ? goalPixels : statedPixels;
}

Size naturalMetafileSize(const PictureData& data) {
  const Size goal = sizeInPixels(data.goal, twipsPerInch);
  const Size stated = sizeInPixels(data.size, metricUnitsPerInch);
  return {naturalSide(goal.cx, stated.cx), naturalSide(goal.cy, stated.cy)};
}

// Converts a length of the picture before scaling, in twips, to pixels on the page.
int shownLength(int twips, int percent, int pixelsPerInch) {
  constexpr int wholePercent = 100;
  const long long hundredths = std::llabs(twips) * (percent > 0 ? percent : wholePercent);
  const int pixels = sideInPixels(hundredths, pixelsPerInch, 1LL * wholePercent * twipsPerInch);
  return twips < 0 ? -pixels : pixels;
}

// Gives the picture its size on the page. A picture that is cropped keeps its whole image.
void placePicture(Picture& picture, const PictureData& data) {
  const platform::Device& screen = platform::screenDevice();
  const auto x = [&](int twips) { return shownLength(twips, data.scale.cx, screen.logPixelsX); };
  const auto y = [&](int twips) { return shownLength(twips, data.scale.cy, screen.logPixelsY); };
  const auto scaledSide = [](long long side, int percent) {
    return int(std::min<long long>(percent > 0 ? side * percent / 100 : side, maxPictureSide));
  };
  const Size image{data.goal.cx > 0 ? x(data.goal.cx) : scaledSide(picture.natural.cx, data.scale.cx),
                   data.goal.cy > 0 ? y(data.goal.cy) : scaledSide(picture.natural.cy, data.scale.cy)};
  const Rect crop{x(data.crop.left), y(data.crop.top), x(data.crop.right), y(data.crop.bottom)};
  const Size shown{std::min(image.cx - crop.left - crop.right, maxPictureSide),
                   std::min(image.cy - crop.top - crop.bottom, maxPictureSide)};

  const bool isCropped = crop != Rect{} && shown.cx > 0 && shown.cy > 0;
  picture.box = {.width = isCropped ? shown.cx : image.cx, .ascent = isCropped ? shown.cy : image.cy};
  if (!isCropped) return;

  picture.natural = image;
  picture.offset = {std::clamp<int>(-crop.left, INT16_MIN, INT16_MAX), std::clamp<int>(-crop.top, INT16_MIN, INT16_MAX)};
  picture.scaling = Scaling::natural;
}

std::optional<Picture> unscaledPictureOf(const PictureData& data) {
  if (data.bitmap) return pictureFromDib(data.bitmap->toDib());

  if (!data.placeable.empty()) {
    if (auto picture = pictureFromPlaceableFile(std::string(data.placeable).append(data.metafile))) return picture;
  }
  std::optional<platform::Metafile> metafile = platform::Metafile::fromBits(std::string(data.metafile));
  return metafile ? std::optional(pictureFromMetafile(std::move(*metafile), naturalMetafileSize(data))) : std::nullopt;
}

}  // namespace

std::optional<Picture> pictureOf(const PictureData& data) {
  std::optional<Picture> picture = unscaledPictureOf(data);
  if (picture) placePicture(*picture, data);
  return picture;
}

std::optional<Picture> pictureBehindText(const PictureData& data) {
  std::optional<Picture> picture = unscaledPictureOf(data);
  if (!picture) return std::nullopt;

  const platform::Device& screen = platform::screenDevice();
  const auto x = [&](int twips) { return shownLength(twips, data.scale.cx, screen.logPixelsX); };
  const auto y = [&](int twips) { return shownLength(twips, data.scale.cy, screen.logPixelsY); };
  picture->box = {};
  picture->natural = {x(data.goal.cx), y(data.goal.cy)};
  picture->offset = {x(data.cornerBehindText->x - data.crop.left), y(data.cornerBehindText->y - data.crop.top)};
  picture->scaling = Scaling::natural;
  return picture;
}

}  // namespace richtext::rtf
