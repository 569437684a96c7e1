#pragma once
// The data behind a Font: a font face scaled to one size, with tables that make measuring and drawing a matter of lookups. A record is
// created once for each description and lives until the process ends. All lengths are in pixels.

#include <array>
#include <cstddef>
#include <cstdint>
#include <memory>
#include <numbers>
#include <optional>
#include <string_view>
#include <unordered_map>
#include <vector>

#include "platform/draw/font.h"
#include "platform/draw/fontface.h"
#include "platform/text/codepage.h"

struct _cairo_matrix;
struct _cairo_scaled_font;

namespace platform {

// An escapement is the counterclockwise rotation of a text, in tenths of a degree.
constexpr int fullTurnEscapement = 3600;

constexpr double escapementToRadians(int escapement) { return escapement * std::numbers::pi / (fullTurnEscapement / 2); }

struct FontRecord {
  struct Character {
    // The distance to the next character, including `characterExtra`.
    int width = 0;

    // The index of the glyph in the face. A control character has the glyph of the blank.
    std::uint32_t glyph = 0;

    // The horizontal extent of the visible part of the glyph, relative to the character's position.
    int inkLeft = 0;
    int inkRight = 0;

    // The font that has the glyph, or null if it is the one that was asked.
    const FontRecord* otherFont = nullptr;
  };

  // What happens to the characters that the face lacks.
  enum class MissingCharacters { comeFromOtherFonts, stayMissing };

  FontRecord(const LogFont& description, int characterExtra, Param index,
             MissingCharacters missingCharacters = MissingCharacters::comeFromOtherFonts);

  // Calls visit(character, offset, size) for each character of the text, with its offset and size in bytes.
  template <typename Visit>
  void forEachCharacter(std::string_view text, Visit visit) const {
    for (std::size_t offset = 0; offset < text.size();) {
      const std::size_t size = codePage.charSize(text, offset);
      const auto firstByte = static_cast<unsigned char>(text[offset]);
      visit(size == 1 ? singleByteCharacters_[firstByte] : doubleByteCharacter(codePage.charAt(text, offset)), offset, size);
      offset += size;
    }
  }

  int width(std::string_view text) const;

  // See Font::getInkExtent.
  HorizontalExtent inkExtent(std::string_view text) const;

  // Returns the rotation without any full turns, so that 0 means upright text.
  int escapement() const { return logFont.escapement % fullTurnEscapement; }

  LogFont logFont;

  // The space that is added to the width of every character.
  int characterExtra = 0;

  // The position of this record among all records, from which Font::handle is made.
  Param index = 0;

  const FontFace& face;

  // The code page in which texts for this font are encoded.
  const CodePage& codePage;

  // The size of the em square. It is not square if LogFont::width stretches the font.
  double emWidth = 0;
  double emHeight = 0;

  // Returns the size and the slant of the glyphs for cairo.
  _cairo_matrix glyphMatrix() const;

  // The hinted cairo font for upright text in a bitmap.
  _cairo_scaled_font* screenFont = nullptr;

  TextMetrics metrics{};

  // The width of each single-byte character.
  std::array<std::int16_t, 256> widths{};

  // The distances of the underline and the strikeout line from the top of the text, and the thickness of both.
  int underlineTop = 0;
  int strikeOutTop = 0;
  int decorationThickness = 1;

 private:
  // These are the steps of the constructor.
  void computeSize();
  void buildCharacterTable();
  void computeWidthMetrics();
  void computeDecorations();

  // These convert a vertical length from the face's design units to pixels.
  int scaleRounded(int designUnits) const;
  int scaleRoundedUp(int designUnits) const;

  Character makeCharacter(char16_t unicode) const;

  // Returns the character in the first of the further fonts that has it, or nullopt.
  std::optional<Character> findInOtherFonts(char16_t unicode) const;
  const Character& doubleByteCharacter(unsigned code) const;

  std::array<Character, 256> singleByteCharacters_{};

  // Double-byte characters are added when they are first used.
  mutable std::unordered_map<unsigned, Character> doubleByteCharacters_;

  const MissingCharacters missingCharacters_;

  // Fonts of the same size for facesForMissingCharacters(), of which each is added when it is first needed.
  mutable std::vector<std::unique_ptr<const FontRecord>> otherFonts_;
};

}  // namespace platform
