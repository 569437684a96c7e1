#pragma once
// Says where each run of a line stands, on the screen and on paper at once. The caret, hit tests, painting and printing all use this one
// placement. Every x counts from the left edge of the text area, and includes the indent and the alignment.

#include <optional>
#include <string_view>
#include <vector>

#include "richtext/layout/measure.h"

namespace richtext {

// The part of a run that lies on one line. It is valid until the document changes.
struct Piece {
  const Paragraph* paragraph = nullptr;
  const Run* run = nullptr;

  // The bytes of the paragraph; a tab or an object has one. linesOfField returns what a field shows.
  std::string_view text{};

  int column = 0;
  Both x{};
  Both width{};

  // What follows a field that was wrapped stands behind the last of its lines: this is the width of that line, and how far below the
  // baseline of the line the following pieces are.
  std::optional<Both> lastLineWidth{};
  Both drop{};

  // The distance on the screen from the top of the line to that of the piece. It is 0 unless the piece follows a wrapped field.
  int top = 0;

  Both end() const { return x + lastLineWidth.value_or(width); }

  // For text, the width of each byte, with the blanks of a justified line stretched. A double-byte character has its width at its first
  // byte.
  std::vector<Both> advances{};
};

// Returns the pieces from left to right. Unless the line is wrapped, its last piece is the paragraph mark or line break, which has
// no width and no text. For printing, pass options in which `showsSpaces` is off.
std::vector<Piece> piecesOf(const Document& document, const Options& options, const LineView& line);

// Returns the x before a column. Columns beyond the text are as wide as a blank.
Both placeOfColumn(const Document& document, const Options& options, const LineView& line, int column);

// Returns the same in screen pixels only.
int xOfColumn(const Document& document, const Options& options, const LineView& line, int column);

// Returns the column nearest to an x in screen pixels. With `beyond` it may lie beyond the text, and it is the column in which x lies.
int columnAtX(const Document& document, const Options& options, const LineView& line, int x, bool beyond = false);

// Does the same for a point whose y counts from the top of the line. The lines of a wrapped field and what stands behind the last of them
// are told apart.
int columnAtPoint(const Document& document, const Options& options, const LineView& line, Point point, bool beyond = false);

// Returns how far below the top of its line the caret begins in front of a column.
int topOfColumn(const Document& document, const Options& options, const LineView& line, int column);

// Returns what the columns from `from` up to `to` cover on the screen, counted from the left edge of the text area and the top of the line.
std::vector<Rect> areaOfColumns(const Document& document, const Options& options, const LineView& line, int from, int to);

// Returns the width of a line's text without its indent, and without a blank at which the line is wrapped.
Both usedWidth(const Document& document, const Options& options, const LineView& line);

// Returns where the text of a line would end if the line were aligned left.
Both naturalEnd(const Document& document, const Options& options, const LineView& line);

// Returns the largest used width of all lines, in screen pixels.
int widestLine(const Document& document, const Options& options);

}  // namespace richtext
