// Implements DibLayout, and the functions of Bitmap that convert from and to rows of packed pixels.
#include "platform/draw/dib.h"

#include <algorithm>
#include <cstdint>
#include <cstdlib>
#include <span>
#include <string>
#include <vector>

#include "platform/draw/bitmap.h"
#include "platform/draw/packedpixels.h"
#include "platform/draw/picturefiles.h"
#include "platform/draw/pixels.h"
#include "platform/files/bytes.h"

namespace platform {
namespace {

// The size of the masks for red, green and blue. They follow the usual header, or are part of a longer one, which may also have a mask for
// alpha.
constexpr std::size_t colorMasksSize = 12;
constexpr std::size_t dibAlphaHeaderSize = 56;

// The header of a BMP file, in front of the packed bitmap. Its last member says where the pixels are.
constexpr std::size_t bmpFileHeaderSize = 14;
constexpr std::size_t bmpPixelsOffsetPosition = 10;

bool isValidDepth(int bitsPerPixel) {
  constexpr int depths[] = {1, 4, 8, 16, 24, 32};
  return std::ranges::count(depths, bitsPerPixel) > 0;
}

bool isRunLengthEncoded(const DibLayout& layout) {
  return layout.compression == DibCompression::rle4 || layout.compression == DibCompression::rle8;
}

bool hasValidCompression(const DibLayout& layout) {
  if (layout.compression == DibCompression::bitFields) return layout.bitsPerPixel == 16 || layout.bitsPerPixel == 32;
  if (!isRunLengthEncoded(layout)) return layout.compression == DibCompression::none;

  // Two bytes encode at most 255 pixels. The limit keeps a few bytes from claiming a huge bitmap by skipping nearly all of it.
  constexpr std::size_t pixelsPerByte = 128;
  constexpr std::size_t skippablePixels = 1 << 16;
  const bool isPlausible = std::size_t(layout.size.cx) * layout.size.cy <= layout.pixelsSize * pixelsPerByte + skippablePixels;
  return isPlausible && layout.bitsPerPixel == (layout.compression == DibCompression::rle8 ? 8 : 4);
}

PixelFormat pixelFormatOf(std::string_view dib, const DibLayout& layout) {
  PixelFormat format{layout.bitsPerPixel};
  if (layout.compression == DibCompression::bitFields) {
    ByteReader reader(dib.substr(dibInfoHeaderSize));
    for (std::uint32_t* mask : {&format.masks.red, &format.masks.green, &format.masks.blue}) *mask = reader.take<std::uint32_t>();
  }
  for (std::size_t i = 0; i < layout.colorCount; i++) {
    const std::string_view entry = dib.substr(layout.colorsOffset + i * layout.colorEntrySize());
    format.palette.push_back(makePixel(0xFF, std::uint8_t(entry[2]), std::uint8_t(entry[1]), std::uint8_t(entry[0])));
  }
  return format;
}

std::span<Pixel> rowInFileOrder(Bitmap& bitmap, const DibLayout& layout, int row) {
  return pixelRow(bitmap, layout.isTopDown ? row : layout.size.cy - 1 - row);
}

// The data consists of pairs: a count and the value to repeat, or 0 and an escape code. Pixels outside the bitmap are dropped.
void decodeRuns(std::string_view data, const DibLayout& layout, const PixelFormat& format, Bitmap& bitmap) {
  enum Escape { endOfLine, endOfBitmap, skip };
  ByteReader reader(data);
  std::size_t x = 0;
  int y = 0;
  const auto putPixels = [&](std::string_view values, std::size_t count) {
    const std::span<Pixel> row = rowInFileOrder(bitmap, layout, y);
    const std::size_t valueCount = values.size() * 8 / layout.bitsPerPixel;
    for (std::size_t i = 0; i < count && x < row.size() && valueCount > 0; i++)
      row[x++] = format.colorOf(format.valueAt(values, i % valueCount));
  };

  while (reader.left() >= 2 && y < layout.size.cy) {
    if (const auto count = reader.take<std::uint8_t>()) {
      putPixels(reader.take(1), count);
      continue;
    }
    const auto code = reader.take<std::uint8_t>();
    if (code == endOfBitmap) return;
    if (code == endOfLine) {
      x = 0;
      y++;
    } else if (code == skip) {
      x += reader.take<std::uint8_t>();
      y += reader.take<std::uint8_t>();
    } else {
      // Any other code is the number of literal pixels that follow, padded to 16 bits.
      putPixels(reader.take((code * layout.bitsPerPixel + 15) / 16 * 2), code);
    }
  }
}

// `data` may lack the padding of the last row.
Bitmap decodePixels(std::string_view data, const DibLayout& layout, const PixelFormat& format) {
  Bitmap bitmap(layout.size.cx, layout.size.cy);
  if (isRunLengthEncoded(layout)) {
    decodeRuns(data, layout, format, bitmap);
  } else {
    for (int y = 0; y < layout.size.cy; y++) format.decodeRow(data.substr(y * layout.rowSize()), rowInFileOrder(bitmap, layout, y));
  }
  cairo_surface_mark_dirty(bitmap.surface());
  return bitmap;
}

// Returns whether any pixel has one of the bits in `mask`.
bool hasBits(std::string_view data, const DibLayout& layout, const PixelFormat& format, std::uint32_t mask) {
  for (int y = 0; y < layout.size.cy; y++) {
    const std::string_view row = data.substr(y * layout.rowSize());
    for (int x = 0; x < layout.size.cx; x++) {
      if (format.valueAt(row, std::size_t(x)) & mask) return true;
    }
  }
  return false;
}

// A device-dependent bitmap has no color table, so it gets the usual colors of a display with that depth.
std::vector<Pixel> displayPalette(int bitsPerPixel) {
  if (bitsPerPixel == 1) return {opaquePixel(blackColor), opaquePixel(whiteColor)};

  std::vector<Pixel> palette;
  if (bitsPerPixel == 4) {
    for (const Color color : {0x000000, 0x000080, 0x008000, 0x008080, 0x800000, 0x800080, 0x808000, 0x808080, 0xC0C0C0, 0x0000FF, 0x00FF00,
                              0x00FFFF, 0xFF0000, 0xFF00FF, 0xFFFF00, 0xFFFFFF}) {
      palette.push_back(opaquePixel(color));
    }
    return palette;
  }

  // The color cube has three bits of red, three of green and two of blue.
  constexpr unsigned eightLevels[] = {0, 38, 75, 127, 147, 192, 219, 255};
  constexpr unsigned fourLevels[] = {0, 127, 192, 255};
  for (int i = 0; i < 256; i++) palette.push_back(makePixel(0xFF, eightLevels[i >> 5], eightLevels[i >> 2 & 7], fourLevels[i & 3]));
  return palette;
}

}  // namespace

std::optional<DibLayout> DibLayout::parse(std::string_view bytes) {
  ByteReader reader(bytes);
  DibLayout layout;
  layout.headerSize = reader.take<std::uint32_t>();
  const bool isCore = layout.headerSize == dibCoreHeaderSize;
  if (!isCore && layout.headerSize < dibInfoHeaderSize) return std::nullopt;

  const int width = isCore ? reader.take<std::uint16_t>() : reader.take<std::int32_t>();
  const int height = isCore ? reader.take<std::uint16_t>() : reader.take<std::int32_t>();
  reader.take<std::uint16_t>();  // The number of planes is always 1.
  layout.bitsPerPixel = reader.take<std::uint16_t>();
  if (!isCore) {
    layout.compression = reader.take<DibCompression>();
    layout.pixelsSize = reader.take<std::uint32_t>();
    reader.take(2 * sizeof(std::int32_t));  // The resolution is not used.
    layout.colorCount = std::uint16_t(reader.take<std::uint32_t>());
  }
  if (!reader || layout.headerSize > bytes.size() || height < -maxBitmapSide) return std::nullopt;

  layout.size = {width, std::abs(height)};
  layout.isTopDown = height < 0;
  if (!isValidBitmapSize(layout.size) || !isValidDepth(layout.bitsPerPixel) || !hasValidCompression(layout)) return std::nullopt;

  const bool hasMasks = layout.compression == DibCompression::bitFields;
  layout.colorsOffset = hasMasks ? std::max(layout.headerSize, dibInfoHeaderSize + colorMasksSize) : layout.headerSize;
  if (layout.colorCount == 0 && layout.bitsPerPixel <= 8) layout.colorCount = std::size_t(1) << layout.bitsPerPixel;
  if (!isRunLengthEncoded(layout)) layout.pixelsSize = layout.rowSize() * layout.size.cy;
  return layout;
}

std::string DibLayout::infoHeader() const {
  std::string header;
  ByteWriter writer(header);
  writer.put<std::uint32_t>(dibInfoHeaderSize);
  writer.put<std::int32_t>(size.cx);
  writer.put<std::int32_t>(isTopDown ? -size.cy : size.cy);
  writer.put<std::uint16_t>(/*planes=*/1);
  writer.put<std::uint16_t>(bitsPerPixel);
  writer.put(compression);
  writer.put<std::uint32_t>(pixelsSize);
  writer.putZeros(2 * sizeof(std::int32_t));  // The resolution is unknown.
  writer.put<std::uint32_t>(colorCount);
  writer.put<std::uint32_t>(/*importantColors=*/0);
  return header;
}

std::optional<Bitmap> Bitmap::fromDib(std::string_view packedDib) {
  const std::optional<DibLayout> layout = DibLayout::parse(packedDib);
  if (!layout || layout->totalSize() > packedDib.size()) return std::nullopt;

  return decodePixels(packedDib.substr(layout->pixelsOffset(), layout->pixelsSize), *layout, pixelFormatOf(packedDib, *layout));
}

std::optional<Bitmap> decodeBmpFile(std::string_view file) {
  ByteReader reader(file);
  reader.take(bmpPixelsOffsetPosition);
  const std::size_t pixelsOffset = reader.take<std::uint32_t>();
  const std::string_view dib = reader.take(reader.left());
  std::optional<DibLayout> layout = DibLayout::parse(dib);
  if (!layout || pixelsOffset < bmpFileHeaderSize + layout->colorsOffset || pixelsOffset > file.size()) return std::nullopt;

  // Some programs write fewer colors than the depth allows without saying so, and leave out the padding of the last row.
  const std::size_t colorsSize = pixelsOffset - bmpFileHeaderSize - layout->colorsOffset;
  layout->colorCount = std::min(layout->colorCount, colorsSize / layout->colorEntrySize());
  const std::string_view pixels = file.substr(pixelsOffset);
  const std::size_t lastRowPadding = layout->rowSize() - (std::size_t(layout->size.cx) * layout->bitsPerPixel + 7) / 8;
  if (!isRunLengthEncoded(*layout) && pixels.size() + lastRowPadding < layout->pixelsSize) return std::nullopt;

  PixelFormat format = pixelFormatOf(dib, *layout);
  if (layout->compression == DibCompression::bitFields && layout->headerSize >= dibAlphaHeaderSize) {
    format.masks.alpha = ByteReader(dib.substr(dibInfoHeaderSize + colorMasksSize)).take<std::uint32_t>();
    // A program that knows nothing of alpha leaves it 0 everywhere.
    if (!hasBits(pixels, *layout, format, format.masks.alpha)) format.masks.alpha = 0;
  }
  return decodePixels(pixels, *layout, format);
}

std::string Bitmap::toDib() const {
  const auto [width, height] = size();
  std::string dib = DibLayout{.size = size(), .bitsPerPixel = 32, .pixelsSize = std::size_t(width) * height * sizeof(Pixel)}.infoHeader();
  ByteWriter writer(dib);

  cairo_surface_flush(surface_);
  for (int y = height - 1; y >= 0; y--) {
    for (const Pixel pixel : std::span(pixels() + std::size_t(y) * width, width)) {
      // The channels are premultiplied, so adding the transparency to each of them puts the pixel on white.
      const unsigned white = 255 - channelOf(pixel, alphaShift);
      writer.put<std::uint32_t>((pixel & makePixel(0, 0xFF, 0xFF, 0xFF)) + makePixel(0, white, white, white));
    }
  }
  return dib;
}

std::optional<Bitmap> Bitmap::fromBits(Size size, int planes, int bitsPixel, int widthBytes, std::string_view bits) {
  const bool hasFourPlanes = planes == 4 && bitsPixel == 1;
  if (!isValidBitmapSize(size) || !isValidDepth(bitsPixel) || (planes != 1 && !hasFourPlanes)) return std::nullopt;
  const std::size_t rowSize = std::size_t(widthBytes) * planes;
  if (widthBytes < (size.cx * bitsPixel + 7) / 8 || rowSize * size.cy > bits.size()) return std::nullopt;

  const PixelFormat format{bitsPixel, displayPalette(planes * bitsPixel)};
  Bitmap bitmap(size.cx, size.cy);
  for (int y = 0; y < size.cy; y++) {
    const std::string_view row = bits.substr(y * rowSize);
    const std::span<Pixel> pixels = pixelRow(bitmap, y);
    for (std::size_t x = 0; x < pixels.size(); x++) {
      std::uint32_t value = 0;
      for (int plane = 0; plane < planes; plane++) value |= format.valueAt(row.substr(std::size_t(plane) * widthBytes), x) << plane;
      pixels[x] = format.colorOf(value);
    }
  }
  cairo_surface_mark_dirty(bitmap.surface());
  return bitmap;
}

}  // namespace platform
