#pragma once
// Chooses the installed font file for a font description and reads its metrics, independently of any size. All lengths are in the face's
// design units, of which `unitsPerEm` make up the em square. FontRecord scales them to pixels.

#include <cstdint>
#include <string>
#include <unordered_map>
#include <vector>

struct _cairo_font_face;
struct FT_FaceRec_;

namespace platform {

class CodePage;
struct LogFont;

// The bits of LogFont::pitchAndFamily that hold the family.
constexpr int fontFamilyMask = 0xF0;

struct FontFace {
  struct GlyphMetrics {
    // The distance to the next glyph.
    int advance = 0;

    // The horizontal extent of the visible part of the glyph.
    int inkLeft = 0;
    int inkRight = 0;
  };

  // Returns the index of the character's glyph, or 0 if the face has none.
  std::uint32_t glyph(char16_t character) const;

  const GlyphMetrics& glyphMetrics(std::uint32_t glyph) const;

  _cairo_font_face* cairoFace = nullptr;
  FT_FaceRec_* freeTypeFace = nullptr;

  int unitsPerEm = 0;

  // The extent of a line above and below the baseline, as Windows would measure it.
  int ascent = 0;
  int descent = 0;

  // The recommended additional space between lines.
  int lineGap = 0;

  // The heights of the middle of these lines above the baseline, and the thickness of both.
  int underlinePosition = 0;
  int strikeOutPosition = 0;
  int decorationThickness = 0;

  // How far the top of a glyph leans to the right, relative to its height, because the family has no italic. Cairo could do this itself,
  // but leans to the left in PDF files.
  double syntheticSlant = 0;

  // How far glyphs can extend beyond their outlines because bold or italic has to be simulated.
  int syntheticOverhang = 0;

  // In a symbol font, characters are identified by their byte instead of their Unicode value.
  bool isSymbolFont = false;

 private:
  mutable std::unordered_map<std::uint32_t, GlyphMetrics> glyphMetricsCache_;
};

// Returns the face with the described name if it is installed, and otherwise the font that is used in its place. The result lives
// until the process ends. Throws std::runtime_error if that font is missing too, because any other would change the layout.
const FontFace& fontFaceFor(const LogFont& description);

// Most faces lack the characters of double-byte code pages. Returns the names of the installed faces in which to look for them, in this
// order. The list is empty for a single-byte code page.
const std::vector<std::string>& facesForMissingCharacters(const CodePage& codePage);

}  // namespace platform
