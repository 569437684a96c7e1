#pragma once
// How the styles and the font families of a document correspond to those of RTF. The import and the export read these tables in opposite
// directions.

#include <algorithm>
#include <cstdint>
#include <iterator>

#include "richtext/formats/rtf/events.h"

namespace richtext::rtf {

struct StyleFlag {
  Style style;
  CharFlag flag;
};

inline constexpr StyleFlag styleFlags[] = {{bold, boldFlag}, {italic, italicFlag}, {underline, underlineFlag}, {strikeOut, strikeFlag}};

struct FamilyBits {
  Family family;

  // The upper half of LogFont::pitchAndFamily.
  std::uint8_t bits;
};

inline constexpr FamilyBits familyBits[] = {
    {romanFamily, 0x10}, {swissFamily, 0x20}, {modernFamily, 0x30}, {scriptFamily, 0x40}, {decorativeFamily, 0x50}};

inline std::uint8_t familyBitsOf(int family) {
  const auto found = std::ranges::find(familyBits, family, &FamilyBits::family);
  return found == std::end(familyBits) ? 0 : found->bits;
}

inline Family familyOf(const platform::LogFont& font) {
  const auto found = std::ranges::find(familyBits, font.pitchAndFamily & 0xF0, &FamilyBits::bits);
  return found == std::end(familyBits) ? unknownFamily : found->family;
}

}  // namespace richtext::rtf
