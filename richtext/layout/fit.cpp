#include "richtext/layout/fit.h"

#include <algorithm>
#include <optional>
#include <utility>

#include "mbcs/mbcs.h"
#include "richtext/layout/tabwidth.h"
#include "richtext/model/tabs.h"

namespace richtext {
namespace {

// Finds the line ends of a paragraph. It is greedy: a line ends at the last chance before its printer width reaches the right indent. Lines
// that are as wide as the window must also fit there, where the characters have other widths.
class LineBreaker {
 public:
  LineBreaker(const Document& document, const Options& options, const Paragraph& paragraph)
      : document_(document), options_(options), paragraph_(paragraph), runs_(paragraph) {
    const Indents indents = indentsOf(paragraph.format, document.tables.page);
    firstIndent_ = indents.first.device;
    leftIndent_ = indents.left.device;
    limit_ = indents.right.device;
    if (document.tables.page.ownWidth) screenLimit_ = document.tables.page.printer.toScreenX(limit_);
  }

  std::vector<Line> lines() {
    std::vector<Line> lines;
    lines.reserve(paragraph_.lines.size());
    for (int start = 0; start < paragraph_.size(); start = lines.back().end) {
      const Break end = endOfLine(start);
      lines.push_back({end.offset, end.how});
    }
    return lines;
  }

 private:
  struct Break {
    int offset = 0;
    End how = End::forced;
  };

  Break endOfLine(int start) {
    start_ = start;
    offset_ = start;
    x_ = start == 0 ? firstIndent_ : leftIndent_;
    screenX_ = document_.tables.page.printer.toScreenX(int(x_));
    tabs_ = 0;
    followsWrappedField_ = false;
    chance_ = {start};

    for (;;) {
      const Run& run = runs_.seek(offset_);
      if (run.endsLine()) return breakBehind(run, offset_);

      const bool isFull = run.isText() ? addText(run) : run.type == tabRun ? addTab() : addObject(run);
      if (!isFull) continue;

      // A blank or tab that hangs over does not push the paragraph mark onto a line of its own.
      const Break end = chance_.offset > start_ ? chance_ : Break{offset_};
      const Run& next = runs_.seek(end.offset);
      return next.endsLine() ? breakBehind(next, end.offset) : end;
    }
  }

  static Break breakBehind(const Run& run, int offset) { return {offset + 1, run.type == markRun ? End::paragraph : End::lineBreak}; }

  // Each of these three adds a run to the line and returns whether the line is full. If so, `offset_` is where the line ends if it has had
  // no chance to break.

  bool addText(const Run& run) {
    const FontEntry& font = document_.tables.fontOf(run.format);
    const CharacterWidths widths(font.printer, options_.showsSpaces);
    const CharacterWidths screenWidths(font.screen, options_.showsSpaces);
    const std::string_view text = runs_.bytes(offset_, paragraph_.size());

    long long x = x_;
    long long screenX = screenX_;
    std::size_t fitting = 0;
    while (fitting < text.size()) {
      const auto [size, width] = widths.at(text, fitting);
      x += width;
      if (screenLimit_) screenX += screenWidths.at(text, fitting).width;
      if ((x >= limit_ || isBeyondWindow(screenX)) && (isBlank(text[fitting]) || !mustStay(offset_ + static_cast<int>(fitting)))) break;
      fitting += size;
    }

    // A blank that does not fit still hangs at the end of the line. Neither a blank nor a hyphen can be the second byte of a character.
    const bool isFull = fitting < text.size();
    std::size_t chance = isFull && isBlank(text[fitting]) ? fitting + 1 : fitting;
    while (chance > 0 && !isBlank(text[chance - 1]) && text[chance - 1] != '-') --chance;
    if (chance > 0) chance_ = {offset_ + static_cast<int>(chance), End::word};

    x_ = x;
    screenX_ = screenX;
    offset_ += static_cast<int>(fitting);
    return isFull;
  }

  bool addTab() {
    const int x = static_cast<int>(std::min<long long>(x_, unlimitedWidth / 2));
    const int screenX = static_cast<int>(std::min<long long>(screenX_, unlimitedWidth / 2));
    const Both width = tabWidth(document_, options_, runs_, {offset_, paragraph_.size(), tabs_, {screenX, x}});
    x_ += width.printer;
    screenX_ += width.screen;
    if (paragraph_.bytes[offset_] == '\t') ++tabs_;
    chance_ = {++offset_, End::word};
    return x_ >= limit_;
  }

  bool addObject(const Run& run) {
    if (chance_.offset < offset_) chance_ = {offset_};
    const long long start = x_;
    const long long screenStart = screenX_;
    const Both width = objectWidth(document_, options_, paragraph_.format, run);
    x_ += width.printer;
    screenX_ += width.screen;

    // Unlike anything else, a field may end exactly at the limit.
    const bool fits =
        (run.field() ? x_ <= limit_ : x_ < limit_) && !isBeyondWindow(screenX_) && !(followsWrappedField_ && !isOneLineField(run));
    if (!fits && offset_ > start_) return true;

    if (const std::optional<LastFieldLine> last = lastWrappedLine(document_, options_, paragraph_.format, run)) {
      x_ = start + last->width.printer;
      screenX_ = screenStart + last->width.screen;
      followsWrappedField_ = true;
    }

    ++offset_;
    if (run.field() && !isPunctuationAt(offset_)) chance_ = {offset_};
    return false;
  }

  bool isBeyondWindow(long long screenX) const { return screenLimit_ && screenX > *screenLimit_; }

  bool isOneLineField(const Run& run) const {
    return run.field() && linesOfField(document_, options_, paragraph_.format, run, onPrinter).size() == 1;
  }

  // Control characters count as blanks, except for the zero byte.
  static bool isBlank(char byte) { return byte != 0 && static_cast<unsigned char>(byte) <= ' '; }

  bool isPunctuationAt(int offset) const { return paragraph_.bytes[offset] == ',' || paragraph_.bytes[offset] == '.'; }

  // A line keeps its first character however wide that is, and a field that begins the line keeps the comma or full stop behind it.
  bool mustStay(int offset) const {
    return offset == start_ || (offset == start_ + 1 && isPunctuationAt(offset) && RunWalker(runs_).seek(start_).field());
  }

  const Document& document_;
  const Options& options_;
  const Paragraph& paragraph_;
  RunWalker runs_;
  int firstIndent_ = 0;
  int leftIndent_ = 0;
  int limit_ = 0;
  std::optional<int> screenLimit_{};

  // The state of the current line. A chance at the start of the line stands for none.
  int start_ = 0;
  int offset_ = 0;
  long long x_ = 0;
  long long screenX_ = 0;
  int tabs_ = 0;
  Break chance_{};

  // What follows stands behind the last line of a wrapped field, where there is no room for anything higher.
  bool followsWrappedField_ = false;
};

// Returns the line ends, with further ones wherever a line would have more than maxLineLength bytes.
std::vector<Line> withoutOverlongLines(const Paragraph& paragraph, const std::vector<Line>& lines) {
  std::vector<Line> result;
  result.reserve(lines.size());
  int start = 0;
  for (const Line& line : lines) {
    const int textEnd = line.isWrapped() ? line.end : line.end - 1;
    while (textEnd - start > maxLineLength) {
      start += static_cast<int>(mbcs::charStart(std::string_view(paragraph.bytes).substr(start), maxLineLength));
      result.push_back({start, End::forced});
    }
    result.push_back({line.end, line.how});
    start = line.end;
  }
  return result;
}

bool opensItem(const Marks& marks) { return marks.kind == itemLine || marks.kind == itemFirstLine; }
bool closesItem(const Marks& marks) { return marks.kind == itemLine || marks.kind == itemLastLine; }

// Returns the marks of the new line that holds the bytes from `start` up to `end`. `previousStart` is where the new line above it starts,
// or -1. A line takes its marks from the former line of its first byte, but the end of a page or of an item goes with the last byte.
Marks inheritedMarks(const Paragraph& former, int previousStart, int start, int end) {
  const int first = former.lineAt(start);
  Marks marks = former.lines[first].marks;
  marks.pageBreak = false;
  marks.pageEnd = false;
  marks.innerPageEnds = 0;

  // A heading that is wrapped does not become two headings.
  const bool continuesLine = previousStart >= former.lineStart(first);
  if (continuesLine) marks.attached = nullptr;
  if (continuesLine || opensItem(marks) || closesItem(marks)) marks.kind = plainLine;

  bool opens = false;
  bool closes = false;
  for (int index = first; index < std::ssize(former.lines) && former.lineStart(index) < end; ++index) {
    const Line& line = former.lines[index];
    opens |= former.lineStart(index) >= start && opensItem(line.marks);
    if (line.end > end) break;

    closes |= closesItem(line.marks);
    marks.pageBreak |= line.marks.pageBreak;
    marks.pageEnd |= line.marks.pageEnd;
    marks.innerPageEnds += line.marks.innerPageEnds;
  }
  if (opens || closes) marks.kind = !closes ? itemFirstLine : opens ? itemLine : itemLastLine;
  return marks;
}

// Gives the paragraph new line ends, which take over the marks of the former ones. Returns whether any end differs.
bool adoptLines(Paragraph& paragraph, std::vector<Line> lines) {
  const bool hasMoved = !std::ranges::equal(lines, paragraph.lines, {}, &Line::end, &Line::end);
  const bool hasMarks = std::ranges::any_of(paragraph.lines, [](const Line& line) { return line.marks != Marks{}; });
  if (hasMarks) {
    int previousStart = -1;
    int start = 0;
    for (Line& line : lines) {
      line.marks = inheritedMarks(paragraph, previousStart, start, line.end);
      previousStart = std::exchange(start, line.end);
    }
  }
  paragraph.lines = std::move(lines);
  return hasMoved;
}

bool limitAndMeasure(const Document& document, const Options& options, Paragraph& paragraph, bool isLast) {
  const bool hasMoved = paragraph.size() > maxLineLength && adoptLines(paragraph, withoutOverlongLines(paragraph, paragraph.lines));
  measureLines(document, options, paragraph, isLast);
  return hasMoved;
}

}  // namespace

Fit wrappingFit(const Document& document, const Options& options) {
  return [&](Paragraph& paragraph, bool isLast) {
    const bool hasMoved = adoptLines(paragraph, LineBreaker(document, options, paragraph).lines());
    return limitAndMeasure(document, options, paragraph, isLast) || hasMoved;
  };
}

Fit measuringFit(const Document& document, const Options& options) {
  return [&](Paragraph& paragraph, bool isLast) { return limitAndMeasure(document, options, paragraph, isLast); };
}

Fit fitFor(const Document& document, const Options& options) {
  return options.wrapsLines() ? wrappingFit(document, options) : measuringFit(document, options);
}

bool fitAll(Document& document, const Fit& fit) { return document.text.alter(0, document.text.paragraphs() - 1, {}, fit); }

Document newDocument(const Options& options, Tables tables, ParagraphFormat format) {
  Document document{.tables = std::move(tables), .text = Text({}, std::move(format))};
  fitAll(document, measuringFit(document, options));
  return document;
}

}  // namespace richtext
