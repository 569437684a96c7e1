#include "richtext/model/image.h"

#include <algorithm>
#include <cstddef>
#include <cstdint>
#include <cstdlib>
#include <memory>

#include "platform/draw/dib.h"
#include "platform/files/bytes.h"
#include "richtext/model/units.h"

namespace richtext {
namespace {

using platform::ByteReader;
using platform::DibLayout;
using platform::Metafile;

constexpr int hundredthsPerMillimeter = 100;

Picture makePicture(Image image, Size natural) {
  natural = {std::clamp(natural.cx, 0, maxPictureSide), std::clamp(natural.cy, 0, maxPictureSide)};
  return {.box = {.width = natural.cx, .ascent = natural.cy},
          .natural = natural,
          .scaling = Scaling::stretched,
          .image = std::make_shared<const Image>(std::move(image))};
}

// Returns the bitmap in the one form that documents store, which has neither masks nor any but the usual header.
std::string standardDib(std::string_view dib, const DibLayout& layout) {
  if (layout.colorsOffset > platform::dibInfoHeaderSize) return platform::Bitmap::fromDib(dib).value().toDib();

  std::string standard = layout.infoHeader();
  for (std::size_t i = 0; i < layout.colorCount; i++) {
    standard += dib.substr(layout.colorsOffset + i * layout.colorEntrySize(), 3);
    standard += '\0';
  }
  return standard.append(dib.substr(layout.pixelsOffset(), layout.pixelsSize));
}

// Converts the size of a clipboard metafile to screen pixels.
Size naturalSizeOf(const platform::MetafilePict& pict) {
  constexpr int defaultSide = 300;
  const auto limited = [](long long length) { return int(std::min<long long>(std::llabs(length), maxPictureSide)); };
  const long long width = pict.xExt;
  const long long height = pict.yExt;
  if (pict.mm == platform::MM_ANISOTROPIC || pict.mm == platform::MM_ISOTROPIC) {
    if (width == 0 || height == 0) return {defaultSide, defaultSide};
    if (width < 0) return {defaultSide, limited(defaultSide * height / width)};
    if (height < 0) return {limited(defaultSide * width / height), defaultSide};
  }
  const platform::Device& screen = platform::screenDevice();
  return {limited(screen.horzRes * width / (screen.horzSize() * hundredthsPerMillimeter)),
          limited(screen.vertRes * height / (screen.vertSize() * hundredthsPerMillimeter))};
}

}  // namespace

Size Image::bitmapSize() const { return DibLayout::parse(dib_).value().size; }

const platform::Bitmap& Image::bitmap() const {
  if (!decoded_) decoded_ = platform::Bitmap::fromDib(dib_);
  return decoded_.value();
}

std::optional<Picture> pictureFromDib(std::string_view packedDib) {
  const std::optional<DibLayout> layout = DibLayout::parse(packedDib);
  if (!layout || layout->totalSize() > packedDib.size()) return std::nullopt;
  return makePicture(Image(standardDib(packedDib, *layout)), layout->size);
}

std::optional<Picture> pictureFromBmpFile(std::string_view contents) {
  constexpr std::size_t maxFilledSize = 64 << 20;

  ByteReader reader(contents);
  std::size_t pixelsStart = 0;
  if (contents.starts_with("BM")) {
    constexpr std::size_t typeSizeAndReserved = 10;
    reader.take(typeSizeAndReserved);
    pixelsStart = reader.take<std::uint32_t>();
  }
  const std::optional<DibLayout> layout = DibLayout::parse(contents.substr(contents.size() - reader.left()));
  if (!layout || layout->headerSize > platform::dibInfoHeaderSize) return std::nullopt;

  std::string dib(reader.take(layout->pixelsOffset()));
  if (pixelsStart == 0) pixelsStart = contents.size() - reader.left();
  if (!reader || pixelsStart > contents.size()) return std::nullopt;

  dib += contents.substr(pixelsStart, layout->pixelsSize);
  if (dib.size() < layout->totalSize() && layout->pixelsSize > maxFilledSize) return std::nullopt;
  dib.resize(layout->totalSize());
  return pictureFromDib(dib);
}

Picture pictureFromMetafile(Metafile metafile, Size naturalSize) { return makePicture(Image(std::move(metafile)), naturalSize); }

Picture pictureFromMetafilePict(const platform::MetafilePict& pict) {
  Picture picture = pictureFromMetafile(pict.metafile, naturalSizeOf(pict));
  if (pict.mm == platform::MM_ISOTROPIC) picture.scaling = Scaling::fitted;
  return picture;
}

std::optional<Picture> pictureFromPlaceableFile(std::string_view contents) {
  std::optional<platform::PlaceableMetafile> file = platform::PlaceableMetafile::fromFile(contents);
  if (!file) return std::nullopt;

  const Rect bounds = file->bounds;
  const platform::Device& screen = platform::screenDevice();
  Picture picture =
      pictureFromMetafile(std::move(file->metafile), {scaled(std::abs(bounds.width()), screen.logPixelsX, file->unitsPerInch),
                                                      scaled(std::abs(bounds.height()), screen.logPixelsY, file->unitsPerInch)});
  picture.bounds = bounds;
  return picture;
}

Metafile metafileAround(const platform::Bitmap& bitmap) {
  const Rect whole{0, 0, bitmap.size().cx, bitmap.size().cy};
  platform::MetafileDc dc(bitmap.size());
  dc.bitBlt(whole, bitmap, whole);
  return dc.closeMetaFile();
}

platform::MetafilePict metafilePictOf(const Picture& picture) {
  const Metafile* const own = picture.image->metafile();
  Metafile metafile = own ? *own : metafileAround(picture.image->bitmap());
  const Size size = picture.natural.cx != 0 && picture.natural.cy != 0 ? picture.natural : metafile.windowExt();

  const platform::Device& screen = platform::screenDevice();
  return {.xExt = int(1LL * screen.horzSize() * std::abs(size.cx) * hundredthsPerMillimeter / screen.horzRes),
          .yExt = int(1LL * screen.vertSize() * std::abs(size.cy) * hundredthsPerMillimeter / screen.vertRes),
          .metafile = std::move(metafile)};
}

}  // namespace richtext
