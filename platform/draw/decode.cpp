// Implements Bitmap::decode with SDL_image.
#include <SDL_image.h>

#include <algorithm>
#include <climits>
#include <cstddef>
#include <cstdint>
#include <optional>
#include <span>
#include <string_view>
#include <utility>
#include <vector>

#include "platform/draw/bitmap.h"
#include "platform/draw/cairohandles.h"
#include "platform/draw/pixels.h"
#include "platform/files/bytes.h"

namespace platform {
namespace {

using SdlSurface = Owned<SDL_Surface, SDL_FreeSurface>;
using ImageLoader = SDL_Surface* (*)(SDL_RWops*);

// The formats that have a signature. SDL_image knows more, such as SVG, but those are too complex to be decoded from untrusted files.
struct ImageFormat {
  int (*hasSignature)(SDL_RWops*);
  ImageLoader load;
};
constexpr ImageFormat imageFormats[] = {
    {IMG_isPNG, IMG_LoadPNG_RW}, {IMG_isBMP, IMG_LoadBMP_RW}, {IMG_isJPG, IMG_LoadJPG_RW}, {IMG_isTIF, IMG_LoadTIF_RW},
    {IMG_isPCX, IMG_LoadPCX_RW}, {IMG_isICO, IMG_LoadICO_RW}, {IMG_isCUR, IMG_LoadCUR_RW},
};

// A TGA file has no signature, so it is recognized by a plausible header.
bool looksLikeTga(std::string_view contents) {
  constexpr std::size_t headerSize = 18;
  if (contents.size() < headerSize) return false;

  const auto byteAt = [&](std::size_t offset) { return static_cast<unsigned char>(contents[offset]); };
  const int colorMapType = byteAt(1);
  const int imageType = byteAt(2);
  const int width = byteAt(12) | byteAt(13) << 8;
  const int height = byteAt(14) | byteAt(15) << 8;
  const int bitsPerPixel = byteAt(16);

  // The types are color-mapped, true color and grayscale, each uncompressed or run-length encoded.
  constexpr int imageTypes[] = {1, 2, 3, 9, 10, 11};
  constexpr int depths[] = {8, 15, 16, 24, 32};
  return colorMapType <= 1 && width > 0 && height > 0 && std::ranges::count(imageTypes, imageType) > 0 &&
         std::ranges::count(depths, bitsPerPixel) > 0;
}

// SDL_image reads on beyond the end of a PNG file, for a very long time if a damaged chunk claims to be large.
bool hasCompletePngChunks(std::string_view contents) {
  constexpr std::size_t signatureSize = 8;
  constexpr std::size_t checksumSize = 4;
  ByteReader reader(contents, ByteOrder::big);
  reader.take(signatureSize);
  while (reader) {
    const std::size_t size = reader.take<std::uint32_t>();
    const std::string_view type = reader.take(4);
    reader.take(size);
    reader.take(checksumSize);
    if (reader && type == "IEND") return true;
  }
  return false;
}

// Returns null for an unknown format.
ImageLoader findLoader(SDL_RWops* stream, std::string_view contents) {
  for (const ImageFormat& format : imageFormats) {
    if (format.hasSignature(stream)) return format.load;
  }
  return looksLikeTga(contents) ? IMG_LoadTGA_RW : nullptr;
}

Pixel premultiplyAlpha(Pixel pixel) {
  const unsigned alpha = channelOf(pixel, alphaShift);
  const auto scaled = [&](int shift) { return (channelOf(pixel, shift) * alpha + 127) / 255; };
  return makePixel(alpha, scaled(redShift), scaled(greenShift), scaled(blueShift));
}

// Returns nullopt if the image is null, empty or too large.
std::optional<Bitmap> toBitmap(SDL_Surface* image) {
  if (!image || image->w < 1 || image->h < 1 || image->w > maxBitmapSide || image->h > maxBitmapSide) return std::nullopt;

  const SdlSurface argb(SDL_ConvertSurfaceFormat(image, SDL_PIXELFORMAT_ARGB8888, /*flags=*/0));
  if (!argb) return std::nullopt;

  Bitmap bitmap(image->w, image->h);
  Pixel* output = pixelsOf(bitmap.surface()).data();
  for (int y = 0; y < image->h; y++) {
    const auto* row = reinterpret_cast<const Pixel*>(static_cast<const char*>(argb->pixels) + std::ptrdiff_t(y) * argb->pitch);
    output = std::transform(row, row + image->w, output, premultiplyAlpha);
  }
  cairo_surface_mark_dirty(bitmap.surface());
  return bitmap;
}

std::vector<ImageFrame> decodeGif(SDL_RWops* stream) {
  const Owned<IMG_Animation, IMG_FreeAnimation> animation(IMG_LoadGIFAnimation_RW(stream));
  if (!animation) return {};

  std::vector<ImageFrame> frames;
  for (int i = 0; i < animation->count; i++) {
    if (auto bitmap = toBitmap(animation->frames[i])) frames.push_back({std::move(*bitmap), animation->delays[i]});
  }
  return frames;
}

}  // namespace

std::vector<ImageFrame> Bitmap::decode(std::string_view fileContents) {
  const int size = int(std::min<std::size_t>(fileContents.size(), INT_MAX));
  const Owned<SDL_RWops, SDL_RWclose> stream(SDL_RWFromConstMem(fileContents.data(), size));
  if (!stream) return {};
  if (IMG_isGIF(stream.get())) return decodeGif(stream.get());

  const ImageLoader load = findLoader(stream.get(), fileContents);
  if (!load || (load == IMG_LoadPNG_RW && !hasCompletePngChunks(fileContents))) return {};

  std::vector<ImageFrame> frames;
  const SdlSurface image(load(stream.get()));
  if (auto bitmap = toBitmap(image.get())) frames.push_back({.bitmap = std::move(*bitmap), .delay = 0});
  return frames;
}

}  // namespace platform
