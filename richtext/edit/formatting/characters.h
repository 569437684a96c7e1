#pragma once
// Changes the font, style and color of the selection, of the field that the caret holds, and of what is typed next.

#include <optional>

#include "richtext/edit/editor.h"

namespace richtext {

// What is not given stays as each character has it.
struct FormatChange {
  // The Style flags to change, and a style with their new values.
  std::uint8_t changedFlags = 0;
  std::uint8_t style = 0;

  // An index into the color table.
  std::optional<std::uint8_t> color{};

  // Everything of the font but its size and style.
  std::optional<platform::LogFont> face{};

  // The size is that of this description, whose height is in `sizeUnit` (screenPixels, printerPixels or quarterPoints).
  std::optional<FontDescription> size{};
  int sizeUnit = quarterPoints;
};

// Returns false, and leaves the text as it was, if the font table is full.
bool changeFormat(Editor& editor, const FormatChange& change);

// Replaces the first entry of the font table, and thereby the font of all text that has the default font. The selection gets that font
// too. `unit` says how the font's height is meant. The document does not count as modified.
void setDefaultFont(Editor& editor, const platform::LogFont& font, int unit);

}  // namespace richtext
