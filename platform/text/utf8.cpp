#include "platform/text/utf8.h"

#include <cstdint>
#include <cstring>

namespace platform {

void appendUtf8(std::string& utf8, char16_t character) {
  const auto continuationByte = [](unsigned bits) { return char(0x80 | (bits & 0x3F)); };
  if (character < 0x80) {
    utf8 += char(character);
  } else if (character < 0x800) {
    utf8 += {char(0xC0 | character >> 6), continuationByte(character)};
  } else {
    utf8 += {char(0xE0 | character >> 12), continuationByte(character >> 6), continuationByte(character)};
  }
}

// Decodes the character at `offset` and advances past it. Invalid UTF-8 gives the replacement character and advances by one byte.
char32_t decodeUtf8(std::string_view utf8, std::size_t& offset) {
  const auto byteAt = [&](std::size_t index) { return index < utf8.size() ? static_cast<unsigned char>(utf8[index]) : 0u; };
  const unsigned first = byteAt(offset++);
  if (first < 0x80) return first;
  if (first < 0xC2 || first > 0xF4) return replacementCharacter;

  const int continuationCount = first >= 0xF0 ? 3 : first >= 0xE0 ? 2 : 1;
  char32_t character = first & (0x3F >> continuationCount);
  for (int i = 0; i < continuationCount; i++) {
    const unsigned next = byteAt(offset + i);
    if ((next & 0xC0) != 0x80) return replacementCharacter;
    character = character << 6 | (next & 0x3F);
  }

  constexpr char32_t smallestForLength[] = {0, 0x80, 0x800, 0x10000};
  const bool isOverlong = character < smallestForLength[continuationCount];
  const bool isSurrogate = character >= 0xD800 && character <= 0xDFFF;
  if (isOverlong || isSurrogate || character > 0x10FFFF) return replacementCharacter;

  offset += continuationCount;
  return character;
}

void appendAscii(std::string_view from, std::size_t& offset, std::string& to) {
  constexpr std::uint64_t highBits = 0x8080808080808080;
  const std::size_t start = offset;
  for (std::uint64_t bytes = 0; offset + sizeof bytes <= from.size(); offset += sizeof bytes) {
    std::memcpy(&bytes, from.data() + offset, sizeof bytes);
    if (bytes & highBits) break;
  }
  while (offset < from.size() && static_cast<unsigned char>(from[offset]) < 0x80) offset++;
  to.append(from, start, offset - start);
}

}  // namespace platform
