#pragma once
// Reads from a recorded picture what a person reads on it.

#include <cstddef>
#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

#include "platform/draw/geometry.h"
#include "platform/draw/metafile.h"

namespace vn {

struct VisibleText {
  // Characters of which less than half is inside the clip rectangle are missing.
  std::string text{};

  // The left end of the baseline.
  platform::Point position{};
};

inline std::vector<VisibleText> visibleTextsOf(const platform::Metafile& picture) {
  constexpr std::size_t headerSize = 18;
  constexpr std::size_t wordSize = 2;
  constexpr std::size_t recordHeaderSize = 6;
  constexpr int extTextOut = 0x0A32;
  const std::string_view bits = picture.bits();
  const auto word = [&](std::size_t offset) { return std::int16_t(std::uint8_t(bits[offset]) | std::uint8_t(bits[offset + 1]) << 8); };

  std::vector<VisibleText> texts;
  std::size_t size = 0;
  for (std::size_t record = headerSize; record + recordHeaderSize <= bits.size(); record += size) {
    size = wordSize * (std::uint16_t(word(record)) + (std::size_t(std::uint16_t(word(record + 2))) << 16));
    if (size == 0) break;
    if (word(record + 4) != extTextOut) continue;

    // The arguments are y, x, the length, the options, the clip rectangle if there is one, the text and its advances.
    const std::size_t arguments = record + recordHeaderSize;
    const int length = word(arguments + 4);
    const bool isClipped = word(arguments + 6) != 0;
    const std::size_t text = arguments + (isClipped ? 16 : 8);
    const std::size_t advances = text + std::size_t(length + length % 2);

    VisibleText& visible = texts.emplace_back(VisibleText{.position = {word(arguments + 2), word(arguments)}});
    int x = visible.position.x;
    for (int index = 0; index < length; index++) {
      const int advance = word(advances + wordSize * std::size_t(index));
      const int middle = x + advance / 2;
      if (!isClipped || (middle >= word(arguments + 8) && middle < word(arguments + 12))) visible.text += bits[text + std::size_t(index)];
      x += advance;
    }
  }
  return texts;
}

}  // namespace vn
