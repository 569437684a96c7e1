#pragma once
// Keeps a number or a date from being read as another one because a part of it lies outside its field. If it does not fit, "#" fills its
// place, as in a spreadsheet. Other texts are cut off at the edge of the field.

#include <string>
#include <string_view>

#include "platform/draw/font.h"
#include "platform/draw/geometry.h"

namespace vm {

// The space that a field has for its text.
struct TextSpace {
  platform::Font font;
  platform::Rect area;

  // The DT_ flags with which the text is drawn.
  unsigned flags = 0;
};

// Whether a text fits even if all its letters are as wide as the widest one. This is much faster than measuring it, and most texts do.
bool surelyFits(std::string_view text, const platform::Font& font, int width);

// Whether the edges of the field cut a text. Rotated text does not follow its rectangle.
bool isCutOff(const TextSpace& space);

// Whether the field shows the whole text. Only the blank beside its first or last character may be outside, because a digit without its
// edge can read as another one.
bool fitsOnOneLine(const TextSpace& space, std::string_view text);

// Whether the lines of a wrapped text are all visible, except for the descent of the last.
bool fitsWrapped(const TextSpace& space, std::string_view text);

// Returns as many "#" as the width holds, but at least one.
std::string filling(const platform::Font& font, int width);

}  // namespace vm
