#pragma once
// Keeps a number, a date or a code from being read as another one because a part of it lies outside its field. If it does not fit, "#"
// fills its place, as in a spreadsheet. Other texts are cut off at the edge of the field.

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

// Returns by how many pixels a line may be too wide for its field and can still be read, because it lacks only a part of its last letter.
int readableExcess(const platform::Font& font, std::string_view line);

// Returns how many lines of text can be read in a field, but at least one. A line without its descent can be read.
int readableLinesIn(const platform::Font& font, int height);

// Whether the lines of a wrapped text are all visible, except for the descent of the last.
bool fitsWrapped(const TextSpace& space, std::string_view text);

// Returns as many "#" as the width holds, but at least one.
std::string filling(const platform::Font& font, int width);

// Returns the text with no-break spaces in those numbers that have blanks between their thousands, so that no line ends within them. What
// may be a telephone number can be divided if no line has space for it.
std::string withWholeNumbers(std::string_view text, const TextSpace& space);

// Returns the text with "#" in place of a word with digits that the edge of the field would cut, such as the number in "room 112". Where
// words are divided, only numbers that are too wide for a line are replaced, and nothing else gets lost.
std::string fittingText(std::string_view text, const TextSpace& space);

// Returns a line as it is if it fits into the width. Otherwise dots replace its end, if there is space for them, and the whole number that
// would be cut. If nothing else would be left, "#" fills the place of the number.
std::string withDotsAtEnd(std::string_view line, const platform::Font& font, int width);

// Returns a text as it is if its field shows all of it. Otherwise dots replace the ends of the lines that are too wide, and the lines for
// which the field is not high enough. "#" fills the place of a number that would be cut.
std::string withDotsWhereCut(std::string_view text, const TextSpace& space);

// Returns a wrapped text with dots behind the last line for which its field is high enough, if more lines follow and that line has space
// for the dots. Unlike withDotsWhereCut(), this replaces nothing that the field shows.
std::string withDotsForMissingLines(std::string_view text, const TextSpace& space);

}  // namespace vm
