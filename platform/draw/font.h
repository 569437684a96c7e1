#pragma once
// Fonts and the measuring of text. Measuring needs no Dc, and gives the same result for the screen and for paper: the width of a text is
// the sum of the widths of its characters, without kerning or ligatures. All lengths are in pixels.

#include <array>
#include <cstddef>
#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

#include "platform/draw/constants.h"
#include "platform/draw/geometry.h"

namespace platform {

class CodePage;
struct FontRecord;

// Describes a font, like LOGFONT in Windows.
struct LogFont {
  // A positive value is the height of a line, a negative one that of the characters (the em size). 0 stands for 16.
  int height = 0;

  // The average width of a character, or 0 for the font's natural proportions.
  int width = 0;

  // The counterclockwise rotation of the text in tenths of a degree. `orientation` is stored but has no effect.
  int escapement = 0;
  int orientation = 0;

  int weight = FW_NORMAL;

  // These three are flags.
  std::uint8_t italic = 0;
  std::uint8_t underline = 0;
  std::uint8_t strikeOut = 0;

  // The Greek, Turkish, Russian and East European character sets decode text with their own code page instead of the active one.
  std::uint8_t charSet = 0;

  // These three are stored but have no effect.
  std::uint8_t outPrecision = 0;
  std::uint8_t clipPrecision = 0;
  std::uint8_t quality = 0;

  // If `faceName` is not installed, this value helps to choose the Liberation font that replaces it.
  std::uint8_t pitchAndFamily = 0;

  std::string faceName{};

  // These convert from and to the form that files store: five numbers of 32 bits, eight single bytes, and 32 bytes for the face name, of
  // which 31 are kept. Missing bytes count as zeros.
  static constexpr std::size_t byteSize = 60;
  static LogFont fromBytes(std::string_view bytes);
  std::string toBytes() const;

  bool operator==(const LogFont&) const = default;
};

// The measurements of a font, like TEXTMETRIC in Windows.
struct TextMetrics {
  // The height of a line, which is `ascent` above the baseline plus `descent` below it.
  int height;
  int ascent;
  int descent;

  // The difference between the height and the em size.
  int internalLeading;

  // The additional space between lines that the font's designer recommends.
  int externalLeading;

  // The widths of "x" and of the widest single-byte character.
  int aveCharWidth;
  int maxCharWidth;

  // The family is in the upper four bits. The lowest bit is set if the characters differ in width.
  std::uint8_t pitchAndFamily;
};

// A horizontal extent in pixels.
struct HorizontalExtent {
  int left = 0;
  int right = 0;
};

// A Font is as cheap to copy as a pointer and needs no cleanup. Equal descriptions give the same font.
class Font {
 public:
  // Returns the system font.
  Font();

  // `characterExtra` is added to the width of every character. Throws std::runtime_error if the Liberation fonts are needed and missing.
  explicit Font(const LogFont& description, int characterExtra = 0);

  // Returns the description as it was given, even if another face is used instead.
  const LogFont& logFont() const;

  // Returns the code page in which texts for this font are encoded. It says which bytes form one character.
  const CodePage& codePage() const;

  const TextMetrics& getTextMetrics() const;

  // Returns the width of each single-byte character, including `characterExtra`.
  const std::array<std::int16_t, 256>& getCharWidth() const;

  // Whether each character of the text has a glyph. An empty box is drawn in place of the others.
  bool canDraw(std::string_view text) const;

  // Returns the size of the text as a single line.
  Size getTextExtent(std::string_view text) const;

  // Returns where the visible part of a text begins and ends that is drawn as a single line at the position 0. Most characters have a small
  // blank on both sides.
  HorizontalExtent getInkExtent(std::string_view text) const;

  // Returns the width of the widest line and the total height of what Dc::drawText would draw in a rectangle of this width.
  Size calcRect(std::string_view text, int width, unsigned format) const;

  // These convert to and from the number that represents the font in WM_SETFONT and WM_GETFONT. The handle 0, and any invalid handle,
  // stands for the system font.
  Param handle() const;
  static Font fromHandle(Param handle);

  // Describes each face that a user can choose, sorted by name: the installed scalable families, and in any case Arial, Courier New and
  // Times New Roman. Only `faceName` and `pitchAndFamily` are set.
  static std::vector<LogFont> enumFonts();

  bool operator==(const Font&) const = default;

 private:
  friend class Dc;

  const FontRecord* record_;
};

}  // namespace platform
