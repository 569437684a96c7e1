#pragma once
// Installed font files: which one stands for a description, and what it says in its own units.

#include <cstdint>
#include <unordered_map>

struct _cairo_font_face;
struct FT_FaceRec_;

namespace platform {

struct LogFont;

struct FontFace {
  _cairo_font_face* cairo = nullptr;
  FT_FaceRec_* file = nullptr;
  int unitsPerEm = 0, ascent = 0, descent = 0;      // of the Windows cell
  int lineGap = 0;                                  // more room that lines should have between their cells
  int underline = 0, strikeOut = 0, thickness = 0;  // how far the middle of the line is above the baseline
  int syntheticOverhang = 0;                        // how far ink reaches beyond the outlines of a style that the file lacks
  bool isSymbolFont = false;                        // its characters are numbered by byte
  std::uint32_t glyph(char16_t character) const;    // 0: it has none
  struct GlyphMetrics {
    int advance = 0, left = 0, right = 0;  // the ink lies between left and right
  };
  const GlyphMetrics& glyphMetrics(std::uint32_t glyph) const;

 private:
  mutable std::unordered_map<std::uint32_t, GlyphMetrics> glyphMetrics_;
};

// Made once a file and kept until the process ends. Throws when the fonts that everything is measured with are missing.
const FontFace& fontFaceFor(const LogFont& description);

}  // namespace platform
