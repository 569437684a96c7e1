#pragma once
// The layout of a packed device-independent bitmap (DIB): a header, a color table and the rows of pixels in one block of bytes. This is the
// form in which BMP files, metafiles, documents and the clipboard hold a bitmap. Bitmap::fromDib decodes it.

#include <cstddef>
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

#include "platform/draw/geometry.h"

namespace platform {

// The sizes of the old and of the usual header. Later headers are longer, and begin like the usual one.
constexpr std::size_t dibCoreHeaderSize = 12;
constexpr std::size_t dibInfoHeaderSize = 40;

enum class DibCompression : std::uint32_t { none, rle8, rle4, bitFields };

struct DibLayout {
  // Parses the header at the start of `bytes`. Returns nullopt if it is cut short or invalid, or describes more pixels than a Bitmap may
  // take. Whether the color table and the pixels are present is for the caller to check, against totalSize.
  static std::optional<DibLayout> parse(std::string_view bytes);

  // Returns the usual header for this layout. Unlike some that are read, it states the number of colors and the size of the pixels.
  std::string infoHeader() const;

  // Rows are padded to a multiple of four bytes.
  std::size_t rowSize() const { return (std::size_t(size.cx) * bitsPerPixel + 31) / 32 * 4; }

  std::size_t colorEntrySize() const { return headerSize == dibCoreHeaderSize ? 3 : 4; }
  std::size_t pixelsOffset() const { return colorsOffset + colorCount * colorEntrySize(); }
  std::size_t totalSize() const { return pixelsOffset() + pixelsSize; }

  std::size_t headerSize = 0;
  Size size{};

  // Normally the bottom row comes first.
  bool isTopDown = false;

  int bitsPerPixel = 0;
  DibCompression compression = DibCompression::none;

  // The color table follows the header and, with DibCompression::bitFields, the three masks.
  std::size_t colorsOffset = 0;
  std::size_t colorCount = 0;

  // The number of bytes that the pixels take.
  std::size_t pixelsSize = 0;
};

}  // namespace platform
