#pragma once
// Builds bitmaps, metafiles and their files byte by byte, for the tests of their readers.

#include <cstddef>
#include <cstdint>
#include <initializer_list>
#include <string>
#include <string_view>

#include "platform/draw/dib.h"
#include "platform/draw/metafilerecords.h"
#include "platform/files/bytes.h"

namespace platform {

inline std::string bytesOf(std::initializer_list<int> values) { return std::string(values.begin(), values.end()); }

inline std::string wordsOf(std::initializer_list<int> values) {
  std::string bytes;
  for (const int value : values) ByteWriter(bytes).put<std::uint16_t>(value);
  return bytes;
}

// Returns a packed bitmap with the usual header. `colors` holds the color table, or the masks.
inline std::string makeDib(Size size, int bitsPerPixel, std::string_view colors, std::string_view pixels,
                           DibCompression compression = DibCompression::none) {
  std::string dib;
  ByteWriter writer(dib);
  for (const int number : {int(dibInfoHeaderSize), size.cx, size.cy}) writer.put<std::int32_t>(number);
  writer.putBytes(wordsOf({1, bitsPerPixel}));
  writer.put(compression);
  const int colorCount = compression == DibCompression::bitFields ? 0 : int(colors.size() / 4);
  for (const int number : {int(pixels.size()), 0, 0, colorCount, 0}) writer.put<std::int32_t>(number);
  writer.putBytes(colors);
  writer.putBytes(pixels);
  return dib;
}

// Puts the header of a BMP file in front of a packed bitmap. `pixelsOffset` counts from the start of `dib`.
inline std::string makeBmpFile(const std::string& dib, std::size_t pixelsOffset) {
  constexpr int fileHeaderSize = 14;
  return "BM" + wordsOf({0, 0, 0, 0, int(pixelsOffset) + fileHeaderSize, 0}) + dib;
}

// Returns a color table with red, green and blue at the indexes 0, 1 and 2.
inline std::string redGreenBlueTable() { return bytesOf({0, 0, 255, 0, 0, 255, 0, 0, 255, 0, 0, 0}); }

// Returns a bitmap whose top row is red and green, and whose bottom row is blue and red.
inline std::string fourPixelDib() { return makeDib({2, 2}, 8, redGreenBlueTable(), bytesOf({2, 0, 0, 0, 0, 1, 0, 0})); }

inline std::string makeRecord(MetaFunction function, std::string_view arguments) {
  return wordsOf({int(recordHeaderWords + arguments.size() / metafileWordSize), 0, int(function)}) + std::string(arguments);
}

// Adds the header and the end record.
inline std::string makeMetafile(std::string records) {
  records += makeRecord(MetaFunction::end, "");
  const int words = int(metafileHeaderWords + records.size() / metafileWordSize);
  return wordsOf({1, int(metafileHeaderWords), 0x0300, words, words >> 16, 0, 0, 0, 0}) + records;
}

inline std::string makePlaceableFile(const Rect& bounds, int unitsPerInch, const std::string& metafile) {
  return wordsOf({0xCDD7, 0x9AC6, 0, bounds.left, bounds.top, bounds.right, bounds.bottom, unitsPerInch, 0, 0, 0}) + metafile;
}

}  // namespace platform
