#pragma once
// Lets tests compare small bitmaps with pictures that are written as text.

#include <map>
#include <string>

#include "platform/draw/bitmap.h"

namespace platform {

constexpr Color red = makeColor(255, 0, 0);
constexpr Color green = makeColor(0, 255, 0);
constexpr Color blue = makeColor(0, 0, 255);

// Returns one line for each row of the bitmap and one letter for each pixel. A color without a letter gives "?".
inline std::string toAsciiArt(const Bitmap& bitmap) {
  const std::map<Color, char> letters{{whiteColor, '.'}, {blackColor, '#'}, {red, 'r'}, {green, 'g'}, {blue, 'b'}};
  std::string rows;
  for (int y = 0; y < bitmap.size().cy; y++) {
    for (int x = 0; x < bitmap.size().cx; x++) {
      const auto letter = letters.find(bitmap.getPixel({x, y}));
      rows += letter == letters.end() ? '?' : letter->second;
    }
    rows += '\n';
  }
  return rows;
}

}  // namespace platform
