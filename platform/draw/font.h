#pragma once

#include <array>
#include <cstdint>
#include <string>
#include <string_view>

#include "platform/draw/geometry.h"

namespace platform {

struct FontRecord;

struct LogFont {
  int height = 0, width = 0, escapement = 0, orientation = 0, weight = 400;
  std::uint8_t italic = 0, underline = 0, strikeOut = 0, charSet = 0, outPrecision = 0, clipPrecision = 0, quality = 0, pitchAndFamily = 0;
  std::string faceName{};
  bool operator==(const LogFont&) const = default;
};
struct TextMetrics {
  int height, ascent, descent, internalLeading, externalLeading, aveCharWidth, maxCharWidth;
  std::uint8_t pitchAndFamily;
};
class Font {  // one word, free to copy; equal descriptions are the same font
 public:
  Font();                                                             // SYSTEM_FONT
  explicit Font(const LogFont& description, int characterExtra = 0);  // extra pixels after every character
  const LogFont& logFont() const;                                     // GetObject, GetTextFace
  const TextMetrics& getTextMetrics() const;
  const std::array<std::int16_t, 256>& getCharWidth() const;  // of each byte, extra pixels included
  Size getTextExtent(std::string_view text) const;
  Size calcRect(std::string_view text, int width,
                unsigned format) const;  // DT_CALCRECT: widest line and height of what drawText would draw
  bool operator==(const Font&) const = default;
  Param handle() const;  // as WM_SETFONT and WM_GETFONT carry it; 0 is the system font
  static Font fromHandle(Param handle);

 private:
  friend class Dc;
  const FontRecord* record_;
};

}  // namespace platform
