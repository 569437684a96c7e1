#include "richtext/layout/pieces.h"

#include <algorithm>
#include <functional>
#include <numeric>
#include <optional>

#include "mbcs/mbcs.h"
#include "richtext/layout/tabwidth.h"
#include "richtext/model/tabs.h"

namespace richtext {
namespace {

void measureText(Piece& piece, const FontEntry& font, const Options& options) {
  const CharacterWidths screen(font.screen, options.showsSpaces);
  const CharacterWidths printer(font.printer, options.showsSpaces);
  piece.advances.resize(piece.text.size());
  for (std::size_t offset = 0; offset < piece.text.size();) {
    const auto [size, width] = screen.at(piece.text, offset);
    piece.advances[offset] = {width, printer.at(piece.text, offset).width};
    piece.width += piece.advances[offset];
    offset += size;
  }
}

// Returns the pieces as they would stand in a paragraph that is aligned left. There is at least one.
std::vector<Piece> leftAlignedPieces(const Document& document, const Options& options, const LineView& line) {
  const Indents indents = indentsOf(line.paragraph->format, document.tables.page);
  Both x = fromPrinterX(document.tables.page, line.start.offset == 0 ? indents.first.device : indents.left.device);
  int tabs = 0;
  Both drop;
  int top = 0;

  std::vector<Piece> pieces;
  RunWalker runs(*line.paragraph);
  runs.forEach(line.start.offset, line.line->end, [&](const Run& run, int offset, std::string_view bytes) {
    Piece& piece =
        pieces.emplace_back(Piece{.paragraph = line.paragraph, .run = &run, .text = bytes, .column = offset - line.start.offset, .x = x});
    if (run.isText()) {
      measureText(piece, document.tables.fontOf(run.format), options);
    } else if (run.type == tabRun) {
      piece.width = tabWidth(document, options, runs, {offset, line.line->end, tabs, x});
      if (bytes.front() == '\t') ++tabs;
    } else if (run.endsLine()) {
      piece.text = {};
    } else {
      piece.width = objectWidth(document, options, line.paragraph->format, run);
    }
    piece.drop = drop;
    piece.top = top;
    if (const std::optional<LastFieldLine> last = lastWrappedLine(document, options, line.paragraph->format, run)) {
      piece.lastLineWidth = last->width;
      drop += last->drop;
      top = std::max(line.line->ascent + drop.screen - metricsOn(onScreen, document.tables.fontOf(run.format)).ascent, top);
    }
    x = piece.end();
  });
  return pieces;
}

Both endOfPieces(const std::vector<Piece>& pieces) { return pieces.back().end(); }

// The last piece of a line that is not wrapped is its mark, so only a wrapped line can end with a blank.
bool endsWithBlank(const std::vector<Piece>& pieces) { return pieces.back().run->isText() && pieces.back().text.back() == ' '; }

Both usedWidthOfPieces(const std::vector<Piece>& pieces) {
  Both end = endOfPieces(pieces) - (endsWithBlank(pieces) ? pieces.back().advances.back() : Both{});
  for (const Piece& piece : pieces) {
    if (!piece.lastLineWidth) continue;
    end = {std::max(end.screen, (piece.x + piece.width).screen), std::max(end.printer, (piece.x + piece.width).printer)};
  }
  return end - pieces.front().x;
}

// Returns the advances of the blanks that justifying stretches: those behind the last tab, except one at the end of the line.
std::vector<Both*> stretchableBlanks(std::vector<Piece>& pieces) {
  std::vector<Both*> blanks;
  for (Piece& piece : pieces) {
    if (piece.run->type == tabRun) blanks.clear();
    for (std::size_t index = 0; index < piece.advances.size(); ++index) {
      if (piece.text[index] == ' ') blanks.push_back(&piece.advances[index]);
    }
  }
  if (endsWithBlank(pieces)) blanks.pop_back();
  return blanks;
}

// Widens the blanks by `extra` altogether, each in proportion to its own width.
void stretchBlanks(const std::vector<Both*>& blanks, int extra, Medium medium) {
  long long total = 0;
  for (const Both* blank : blanks) total += blank->*medium;
  if (total <= 0) return;

  const long long target = std::max(total + extra, 0LL);
  const auto share = [&](long long width) { return static_cast<int>((10 * target * width / total + 5) / 10); };

  // Each share is rounded by itself, and the last blank gets the remainder. The running sum is rounded instead if that would make two words
  // run together, or would leave a hole before the last word, as the coarse pixels of the screen can.
  long long remainder = target;
  for (std::size_t index = 0; index + 1 < blanks.size(); ++index) remainder -= share(blanks[index]->*medium);
  const int lastWidth = blanks.back()->*medium;
  const bool leavesHole = medium == onScreen && remainder > share(lastWidth) + 1;
  const bool roundsSum = remainder < lastWidth || leavesHole;

  long long before = 0;
  for (Both* blank : blanks) {
    const long long upTo = before + blank->*medium;
    blank->*medium = roundsSum ? share(upTo) - share(before) : share(upTo - before);
    before = upTo;
  }
  if (!roundsSum) blanks.back()->*medium = static_cast<int>(remainder);
}

void justify(std::vector<Piece>& pieces, Both spare) {
  const std::vector<Both*> blanks = stretchableBlanks(pieces);
  stretchBlanks(blanks, std::max(spare.screen, 0), onScreen);
  stretchBlanks(blanks, spare.printer, onPrinter);

  Both x = pieces.front().x;
  for (Piece& piece : pieces) {
    if (piece.run->isText()) piece.width = {};
    for (const Both advance : piece.advances) piece.width += advance;
    piece.x = x;
    x = piece.end();
  }
}

// A line that is too wide is not shifted.
int alignmentShift(Alignment alignment, int spare) { return std::max(alignment == Alignment::right ? spare - 1 : spare / 2, 0); }

// Returns the width of a column beyond the text, which is that of a blank in the font of the last character.
Both widthBeyondText(const Document& document, const std::vector<Piece>& pieces) {
  const bool hasTextBeforeMark = pieces.size() > 1 && pieces.back().run->endsLine();
  const FontEntry& font = document.tables.fontOf(pieces[pieces.size() - (hasTextBeforeMark ? 2 : 1)].run->format);
  return {std::max<int>(font.screen.getCharWidth()[' '], 1), font.printer.getCharWidth()[' ']};
}

// Returns the column for an x that lies before the right edge of the piece.
int columnInPiece(const Piece& piece, int x, bool roundsToNearest) {
  int left = piece.x.screen;
  for (std::size_t offset = 0; offset < piece.text.size(); offset += mbcs::charSize(piece.text, offset)) {
    const int width = piece.advances.empty() ? piece.width.screen : piece.advances[offset].screen;
    const int right = left + width;

    // The caret belongs inside a fill-in stretch, not before the byte that opens it.
    const bool opensFillIn = piece.run->type == tabRun && piece.text[offset] == fillInStartByte;
    const bool isBehind = x >= right || opensFillIn || (roundsToNearest && right - x <= width / 2);
    if (x <= left || !isBehind) return piece.column + static_cast<int>(offset);
    left = right;
  }
  return piece.column + static_cast<int>(piece.text.size());
}

// Returns the column nearest to an x, or with `beyond` that in which it lies, which may be behind the line. The pieces are the last ones of
// the line, or do not end before the x.
int columnAmong(const Document& document, const std::vector<Piece>& pieces, const LineView& line, int x, bool beyond) {
  if (x <= pieces.front().x.screen) return pieces.front().column;
  for (const Piece& piece : pieces) {
    if (x < piece.x.screen + piece.width.screen) return columnInPiece(piece, x, !beyond);
  }

  if (!beyond) return line.columns();
  const long long blanks = (1LL * x - endOfPieces(pieces).screen) / widthBeyondText(document, pieces).screen;
  return static_cast<int>(std::min<long long>(line.columns() + blanks, maxLineLength));
}

}  // namespace

std::vector<Piece> piecesOf(const Document& document, const Options& options, const LineView& line) {
  std::vector<Piece> pieces = leftAlignedPieces(document, options, line);
  const ParagraphFormat& format = line.paragraph->format;
  if (format.alignment == Alignment::left) return pieces;

  const PageSetup& page = document.tables.page;
  const Both spare = fromPrinterX(page, indentsOf(format, page).right.device - pieces.front().x.printer) - usedWidthOfPieces(pieces);
  if (format.alignment != Alignment::justified) {
    const Both shift{alignmentShift(format.alignment, spare.screen), alignmentShift(format.alignment, spare.printer)};
    for (Piece& piece : pieces) piece.x += shift;
  } else if (line.line->isWrapped()) {
    justify(pieces, spare);
  }
  return pieces;
}

Both placeOfColumn(const Document& document, const Options& options, const LineView& line, int column) {
  const std::vector<Piece> pieces = piecesOf(document, options, line);
  for (const Piece& piece : pieces) {
    if (column >= piece.column + std::ssize(piece.text)) continue;

    Both x = piece.x;
    for (int index = 0; index < column - piece.column; ++index) x += piece.advances[index];
    return x;
  }

  const int beyond = std::clamp(column, line.columns(), std::max(line.columns(), maxLineLength)) - line.columns();
  const Both blank = widthBeyondText(document, pieces);
  return endOfPieces(pieces) + Both{beyond * blank.screen, beyond * blank.printer};
}

int xOfColumn(const Document& document, const Options& options, const LineView& line, int column) {
  return placeOfColumn(document, options, line, column).screen;
}

int columnAtX(const Document& document, const Options& options, const LineView& line, int x, bool beyond) {
  return columnAmong(document, piecesOf(document, options, line), line, x, beyond);
}

int columnAtPoint(const Document& document, const Options& options, const LineView& line, Point point, bool beyond) {
  std::vector<Piece> pieces = piecesOf(document, options, line);
  const auto below = std::ranges::find_if(pieces, [&](const Piece& piece) { return piece.top > std::max(point.y, 0); });
  const std::optional<int> columnBelow = below == pieces.end() ? std::nullopt : std::optional(below->column);
  pieces.erase(below, pieces.end());

  // Of what begins above the remaining pieces, only the wrapped field before them reaches down to the point, with its last line.
  const auto first = std::ranges::find(pieces, pieces.back().top, &Piece::top);
  if (first != pieces.begin()) {
    const auto field = first - 1;
    field->width = *field->lastLineWidth;
    pieces.erase(pieces.begin(), field);
  }

  const bool isBehind = point.x >= pieces.back().x.screen + pieces.back().width.screen;
  return columnBelow && isBehind ? *columnBelow : columnAmong(document, pieces, line, point.x, beyond);
}

int topOfColumn(const Document& document, const Options& options, const LineView& line, int column) {
  const std::vector<Piece> pieces = piecesOf(document, options, line);
  const auto piece = std::ranges::find_if(pieces, [&](const Piece& each) { return column < each.column + std::ssize(each.text); });
  return piece == pieces.end() ? pieces.back().top : piece->top;
}

std::vector<Rect> areaOfColumns(const Document& document, const Options& options, const LineView& line, int from, int to) {
  const std::vector<Piece> pieces = piecesOf(document, options, line);
  const int bottom = line.line->height();
  std::vector<Rect> area;
  for (std::size_t index = 0; index < pieces.size(); index++) {
    const Piece& piece = pieces[index];
    const int first = std::max(from - piece.column, 0);
    const int last = std::min(to - piece.column, static_cast<int>(piece.text.size()));
    if (first >= last) continue;

    Rect rect{piece.x.screen, piece.top, piece.x.screen + piece.width.screen, bottom};
    if (!piece.advances.empty()) {
      const auto widthUpTo = [&](int end) {
        return std::accumulate(piece.advances.begin(), piece.advances.begin() + end, Both{}, std::plus()).screen;
      };
      rect.right = rect.left + widthUpTo(last);
      rect.left += widthUpTo(first);
    }

    // What stands behind the last line of a wrapped field is not part of it.
    if (piece.lastLineWidth && index + 1 < pieces.size()) {
      rect.bottom = pieces[index + 1].top;
      area.push_back({rect.left, rect.bottom, rect.left + piece.lastLineWidth->screen, bottom});
    }
    area.push_back(rect);
  }
  return area;
}

Both usedWidth(const Document& document, const Options& options, const LineView& line) {
  return usedWidthOfPieces(leftAlignedPieces(document, options, line));
}

Both naturalEnd(const Document& document, const Options& options, const LineView& line) {
  return endOfPieces(leftAlignedPieces(document, options, line));
}

int widestLine(const Document& document, const Options& options) {
  int widest = 0;
  for (std::optional<LineView> line = document.text.line(0); line; line = document.text.next(*line)) {
    widest = std::max(widest, usedWidth(document, options, *line).screen);
  }
  return widest;
}

}  // namespace richtext
