#pragma once
// Prepares a text for Dc::drawText by removing mnemonic marks and breaking it into lines. Font::calcRect uses the same code, so that
// measuring and drawing always agree. `format` is a combination of DT_ flags.

#include <cstddef>
#include <string>
#include <string_view>
#include <vector>

namespace platform {

struct FontRecord;

// A text as its characters are drawn. The source text must outlive this object.
//   - "&" marks the next character, which is drawn underlined, and "&&" stands for one "&". With DT_NOPREFIX it is an ordinary character.
//   - With DT_SINGLELINE a blank takes the place of each line break, so that the words beside it stay apart.
struct DrawnText {
  DrawnText(std::string_view source, unsigned format);
  DrawnText(const DrawnText&) = delete;

  std::string_view text;

  // The addresses within `text` of the marked characters.
  std::vector<const char*> mnemonics;

 private:
  // `text` refers to this copy if anything had to be replaced.
  std::string storage_;
};

// Returns the end of the line break at `position`, which is a CR, an LF or a CR LF, or `position` if there is none.
std::size_t endOfLineBreak(std::string_view text, std::size_t position);

// Returns the line break for a new line of the text: LF or CR if all its lines end with that alone, and otherwise CR LF.
std::string_view lineBreakOf(std::string_view text);

// Returns the text with `lineBreak` in place of each line break.
std::string withLineBreaks(std::string_view text, std::string_view lineBreak);

struct TextLine {
  // A part of the original text, without the line break. Word wrapping also drops the blanks at its end.
  std::string_view text;

  // In pixels.
  int width = 0;

  // Whether the paragraph continues on the next line.
  bool isWrapped = false;
};

// Where Dc::drawText paints a line between the edges of its rectangle. A line that is too wide can begin outside.
struct PlacedLine {
  int left = 0;
  int right = 0;

  // The blanks of the line, and the width that is added to them all so that a justified line reaches both edges.
  int blankCount = 0;
  int addedWidth = 0;

  int width() const { return right - left; }

  // Returns how much of the added width belongs to the first blanks of the line.
  int addedToBlanks(int count) const;
};

// `left` and `right` are the edges of the rectangle. With DT_JUSTIFY the last line of a paragraph keeps its own width.
PlacedLine placeLine(const TextLine& line, int left, int right, unsigned format);

// Breaks the text at CR, LF and CR LF, and with DT_WORDBREAK also between words so that the lines fit into `maxWidth` pixels. An empty
// text has no lines.
std::vector<TextLine> breakIntoLines(const FontRecord& font, std::string_view text, int maxWidth, unsigned format);

}  // namespace platform
