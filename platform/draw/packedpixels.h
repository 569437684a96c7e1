#pragma once
// Decodes rows of packed pixels, as bitmaps and picture files without a modern compression hold them. This header is private to
// platform/draw.

#include <cstddef>
#include <cstdint>
#include <span>
#include <string_view>
#include <vector>

#include "platform/draw/bitmap.h"
#include "platform/draw/pixels.h"

namespace platform {

// The bits of each channel in a pixel that is not an index.
struct ChannelMasks {
  std::uint32_t red = 0;
  std::uint32_t green = 0;
  std::uint32_t blue = 0;

  // If this is 0, the pixels are opaque.
  std::uint32_t alpha = 0;

  bool operator==(const ChannelMasks&) const = default;
};
constexpr ChannelMasks fiveBitMasks{.red = 0x7C00, .green = 0x03E0, .blue = 0x001F};
constexpr ChannelMasks eightBitMasks{.red = 0xFF0000, .green = 0x00FF00, .blue = 0x0000FF};

// Turns the values in a row of packed pixels into colors.
struct PixelFormat {
  int bitsPerPixel;

  // Up to 8 bits a value is an index into the palette; above that the masks apply.
  std::vector<Pixel> palette{};
  ChannelMasks masks = bitsPerPixel == 16 ? fiveBitMasks : eightBitMasks;

  std::uint32_t valueAt(std::string_view row, std::size_t x) const {
    const std::size_t firstBit = x * bitsPerPixel;
    if (bitsPerPixel < 8) return std::uint8_t(row[firstBit / 8]) >> (8 - bitsPerPixel - firstBit % 8) & ((1 << bitsPerPixel) - 1);

    std::uint32_t value = 0;
    for (int byte = 0; byte < bitsPerPixel / 8; byte++) value |= std::uint32_t(std::uint8_t(row[firstBit / 8 + byte])) << 8 * byte;
    return value;
  }

  Pixel colorOf(std::uint32_t value) const {
    if (bitsPerPixel <= 8) return value < palette.size() ? palette[value] : opaquePixel(blackColor);
    if (masks == eightBitMasks) return value | opaquePixel(blackColor);

    const auto channel = [&](std::uint64_t mask) { return mask == 0 ? 0 : unsigned(((value & mask) * 255 + mask / 2) / mask); };
    const unsigned alpha = masks.alpha == 0 ? 0xFF : channel(masks.alpha);
    return premultipliedPixel(alpha, channel(masks.red), channel(masks.green), channel(masks.blue));
  }

  void decodeRow(std::string_view row, std::span<Pixel> pixels) const {
    for (std::size_t x = 0; x < pixels.size(); x++) pixels[x] = colorOf(valueAt(row, x));
  }
};

inline std::span<Pixel> pixelRow(Bitmap& bitmap, int y) {
  const auto width = std::size_t(bitmap.size().cx);
  return pixelsOf(bitmap.surface()).subspan(y * width, width);
}

}  // namespace platform
