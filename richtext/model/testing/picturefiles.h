#pragma once
// Puts the headers of their files in front of bitmaps and metafiles.

#include <cstddef>
#include <string>

#include "platform/draw/testing/samplepictures.h"

namespace richtext {

// `pixelsOffset` counts from the start of `dib`.
inline std::string makeBmpFile(const std::string& dib, std::size_t pixelsOffset) {
  constexpr int fileHeaderSize = 14;
  return "BM" + platform::wordsOf({0, 0, 0, 0, int(pixelsOffset) + fileHeaderSize, 0}) + dib;
}

inline std::string makePlaceableFile(const platform::Rect& bounds, int unitsPerInch, const std::string& metafile) {
  return platform::wordsOf({0xCDD7, 0x9AC6, 0, bounds.left, bounds.top, bounds.right, bounds.bottom, unitsPerInch, 0, 0, 0}) + metafile;
}

}  // namespace richtext
