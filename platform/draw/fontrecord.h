#pragma once
// What a `Font` points at: everything that measuring and drawing look up.

#include <array>
#include <unordered_map>

#include "platform/draw/font.h"
#include "platform/draw/fontface.h"
#include "platform/text/codepage.h"

struct _cairo_scaled_font;

namespace platform {

struct FontRecord {
  struct Character {
    int width = 0;
    std::uint32_t glyph = 0;  // a blank's where there is nothing to see
    int left = 0, right = 0;  // where its ink begins and ends
  };

  LogFont logFont;
  int characterExtra = 0;
  Param number = 0;  // among all records
  const FontFace& face;
  const CodePage& codePage;
  double emWidth = 0, emHeight = 0;          // in pixels
  _cairo_scaled_font* screenFont = nullptr;  // unturned, one unit a pixel
  TextMetrics metrics{};
  std::array<std::int16_t, 256> widths{};
  std::array<Character, 256> singleByteCharacters{};
  mutable std::unordered_map<unsigned, Character> doubleByteCharacters;
  int underlineTop = 0, strikeOutTop = 0, decorationThickness = 1;  // from the top of the cell

  FontRecord(const LogFont& description, int extra, Param number);
  Character character(char16_t unicode) const;
  const Character& doubleByteCharacter(unsigned leadAndTrail) const;

  // Calls use(const Character&, index of its first byte, count of its bytes) for each character of the text.
  template <typename Use>
  void forEachCharacter(std::string_view text, Use use) const {
    for (std::size_t i = 0; i < text.size(); i++) {
      const auto byte = static_cast<unsigned char>(text[i]);
      if (codePage.isLeadByte(byte) && i + 1 < text.size() && codePage.isTrailByte(static_cast<unsigned char>(text[i + 1]))) {
        use(doubleByteCharacter(byte << 8 | static_cast<unsigned char>(text[i + 1])), i, 2);
        i++;
      } else {
        use(singleByteCharacters[byte], i, 1);
      }
    }
  }
  int width(std::string_view text) const;
};

}  // namespace platform
