#pragma once
// The text of a document: a list of paragraphs, with the sums of their lines, heights and pages. Every edit of the bytes is one call of
// `replace`, which returns what it took out; the same call with the two exchanged reverses the edit.

#include <cassert>
#include <compare>
#include <functional>
#include <memory>
#include <optional>
#include <string_view>
#include <vector>

#include "richtext/model/paragraph.h"

namespace richtext {

// A place between two bytes. The last place in a paragraph is the one before its mark.
struct Position {
  int paragraph = 0;
  int offset = 0;

  // Where a line is wrapped, one offset is two places: the end of the upper line (false) and the start of the lower one (true).
  bool onNextLine = true;

  auto operator<=>(const Position&) const = default;
};

// `from` is not behind `to`. A range from one side of a wrap to the other holds no bytes, only the wrap.
struct Range {
  Position from{};
  Position to{};

  bool hasBytes() const { return from.paragraph != to.paragraph || from.offset != to.offset; }
  bool operator==(const Range&) const = default;
};

// Sums over a number of lines.
struct Totals {
  int lines = 0;

  // The number of pages that end in or after these lines.
  int pages = 0;

  // In screen pixels and in printer pixels.
  long long height = 0;
  long long printedHeight = 0;

  bool operator==(const Totals&) const = default;
};

// One line of a text. It is valid until the text changes.
struct LineView {
  const Paragraph* paragraph = nullptr;
  const Line* line = nullptr;
  Position start{};

  // The number of the line in the whole text.
  int number = 0;

  // The number of bytes without the paragraph mark or line break, except that the last line of the text counts its mark.
  int length = 0;

  bool isLast = false;

  // The last column at which the caret can stand within the text, and the bytes before that column.
  int columns() const { return isLast ? length - 1 : length; }
  std::string_view text() const { return std::string_view(paragraph->bytes).substr(start.offset, columns()); }

  // The last line of a text is never hidden.
  bool isHidden() const { return line->height() == 0; }

  // Whether this is the last line of the text, and nothing stands on it on paper.
  bool isEmptyLastOnPaper() const { return isLast && (columns() == 0 || line->isEmptyOnPaper); }

  // Returns the position before a column, which is limited to the line's text.
  Position at(int column) const;

  // Returns the run that has the byte behind a column.
  const Run& runAt(int column) const { return paragraph->runAt(start.offset + column); }
};

// Makes the lines of a paragraph and their heights (see layout/fit.h). The paragraph arrives with its former lines. The result says
// whether words have moved to another line.
using Fit = std::function<bool(Paragraph&, bool isLast)>;

struct Change {
  Fragment removed{};
  Range inserted{};
  bool movedWords = false;
};

// Copies of a Text share their paragraphs, so copying is cheap.
class Text {
 public:
  // Makes a text of one empty paragraph, whose line has no height until it is fitted.
  explicit Text(CharFormat format = {}, ParagraphFormat paragraphFormat = {});

  // Replaces the range with the fragment and fits the paragraphs that this touches. The mark of the last paragraph cannot be removed.
  // If an exception is thrown, nothing has changed.
  Change replace(Range range, Fragment fragment, const Fit& fit);

  // Calls `change` for each paragraph from `first` to `last`, merges its runs and fits it. `change` may be empty. It may alter formats,
  // marks and objects, but not the number of bytes. Returns whether words have moved. If an exception is thrown, nothing has changed.
  bool alter(int first, int last, const std::function<void(Paragraph&)>& change, const Fit& fit);

  Fragment copy(Range range) const;

  int paragraphs() const { return static_cast<int>(entries_.size()); }
  const Paragraph& operator[](int index) const {
    assert(index >= 0 && index < paragraphs());
    return *entries_[index].paragraph;
  }

  // Returns the place before the last mark, and the range of everything before it.
  Position end() const;
  Range all() const { return {{}, end()}; }

  Totals totals() const;

  // Returns the sums over the lines above a line, which are its y and its page.
  Totals before(int line) const;

  // These return the first or last line for an argument outside the text. lineAtY passes over lines without height.
  LineView line(int number) const;
  LineView lineAtY(long long y) const;
  LineView lineOf(Position position) const;

  std::optional<LineView> next(const LineView& line) const;
  std::optional<LineView> previous(const LineView& line) const;

  // These convert between the two ways to name a place. A line or column outside the text is brought into it, and a column within a
  // double-byte character moves to the start of the character.
  LinePosition locate(Position position) const;
  Position position(LinePosition place) const;

  // Brings a position into the text that was found before it changed, and may now lie between the two bytes of a character.
  Position atCharacterStart(Position former) const { return position(locate(former)); }

  // Brings a position into the text, and sets `onNextLine` unless a line is wrapped there. Equal places then compare equal.
  Position normalize(Position position) const;

  // Returns a number that is different after every replace and alter, and for every new text.
  long version() const { return version_; }

 private:
  struct Entry {
    std::shared_ptr<const Paragraph> paragraph;
    Totals own;
  };

  static Entry makeEntry(Paragraph paragraph);
  Range normalize(Range range) const;
  void splice(int first, int count, std::vector<Entry> entries);
  const Totals& sumBefore(int paragraph) const;
  LineView viewOf(int paragraph, int index) const;

  std::vector<Entry> entries_;

  // The sums over the paragraphs before each one. The cache is cut off at the first changed paragraph, and extended on demand.
  mutable std::vector<Totals> sums_{Totals{}};

  long version_ = 0;
};

}  // namespace richtext
