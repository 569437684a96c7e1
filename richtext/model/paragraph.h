#pragma once
// A paragraph is a string of bytes, the runs that say what those bytes are, and the offsets at which its lines end. Breaking the lines anew
// moves no text, so offsets stay valid. A Fragment is a stretch of text outside a document, and the functions below build, cut and join
// such stretches for Text::replace.

#include <cstdint>
#include <memory>
#include <string>
#include <string_view>
#include <variant>
#include <vector>

#include "richtext/protocol.h"

namespace richtext {

// `style` holds Style flags. `color` and `font` are indexes into the tables of the document.
struct CharFormat {
  std::uint8_t style = 0;
  std::uint8_t color = 0;
  std::uint16_t font = 0;

  bool operator==(const CharFormat&) const = default;
};

// ---- Objects, which take one byte of the text each

// The room that an object takes on its line, in screen pixels. It stands on the baseline.
struct Box {
  int width = 0;
  int ascent = 0;
  int descent = 0;

  bool operator==(const Box&) const = default;
};

class Image;

struct Picture {
  Box box{};

  // The image's own size, and its position in the box, in screen pixels. A negative offset crops the image.
  Size natural{};
  Point offset{};

  Scaling scaling = Scaling::natural;

  // The bounding box of a placeable metafile; it is empty for other images.
  Rect bounds{};

  std::shared_ptr<const Image> image{};

  // A picture whose box is empty lies behind the text of its page, which runs over it. The offset then counts from the corner of the sheet.
  // Only paper and the preview show it.
  bool isBehindText() const { return box == Box{} && natural != Size{}; }
};

// An input field. Its id is the type of its run, and its value is in the document's field table.
struct Field {
  // FieldFlag values.
  int flags = 0;

  // In printer pixels. It counts only if the field has a fixed width.
  int width = 1;

  int number = 0;

  // The field's own text, which is the name under which it was inserted.
  std::string text{};

  bool hasFixedWidth() const { return !(flags & showsValue) || (flags & fixedWidth); }
};

// A line drawing or an embedded window. Only files contain them.
struct Drawing {
  // The coordinates are printer pixels from the top left corner of the box.
  struct Segment {
    Point from{};
    Point to{};
  };

  Box box{};
  std::vector<Segment> segments{};

  // These are kept as they were read, so that a copy has them too. The segments come from the elements.
  int spareWord = 0;
  std::vector<std::string> elements{};
};

using Object = std::variant<Picture, Field, Drawing>;

// ---- Runs

// Two run types besides those of RunType. Each covers one byte, and neither takes a column.
inline constexpr int lineBreakRun = -1;
inline constexpr int markRun = -2;

// The bytes that stand for something other than a character. The run says what a byte is, for a text run may hold these values too.
inline constexpr char fieldByte = 1;
inline constexpr char fillInStartByte = 2;
inline constexpr char fillInEndByte = 3;
inline constexpr char pictureByte = 4;
inline constexpr char drawingByte = 5;
inline constexpr char embeddedByte = 6;
inline constexpr char lineBreakByte = '\n';
inline constexpr char markByte = '\r';

// The longest line that a document can hold, in bytes.
inline constexpr int maxLineLength = 16367;

// No run is empty. Only text runs are longer than one byte; a tab, and each of the two bytes around a fill-in stretch, is a tabRun.
struct Run {
  int length = 0;
  int type = textRun;
  CharFormat format{};

  // Objects are immutable; to change one, give the run a changed copy.
  std::shared_ptr<const Object> object{};

  bool isText() const { return type == textRun || type == fillInRun; }
  bool endsLine() const { return type == markRun || type == lineBreakRun; }

  // These return null if the run is of another kind.
  const Picture* picture() const { return std::get_if<Picture>(object.get()); }
  const Field* field() const { return std::get_if<Field>(object.get()); }
  const Drawing* drawing() const { return std::get_if<Drawing>(object.get()); }

  bool operator==(const Run&) const = default;
};

// Returns the byte that stands for an object in the text.
char byteOfObject(int runType);

// Appends a run, or lengthens the last one if both are text of the same type and format.
void appendRun(std::vector<Run>& runs, Run run);

// ---- Lines

// How a line ends. The first two are wraps: in the middle of a word or at an object, and after a blank or hyphen. The values are those of
// the line's flags in files.
enum class End { forced = 0, word = 8, paragraph = 16, lineBreak = 24 };

// The kinds of line that the engine treats specially. A numbered item is one line of the kind `itemLine`, or it runs from an
// `itemFirstLine` over plain lines to an `itemLastLine`. A heading is kept on one page with the lines below it, up to the next
// heading or `groupEndLine`.
enum LineKind : std::uint8_t {
  plainLine = 0,
  headingLine = 1,
  bodyLine = 2,
  groupEndLine = 3,
  levelLine = 4,
  itemLine = 5,
  altHeadingLine = 6,
  itemFirstLine = 7,
  itemLastLine = 8
};

// The properties of a single line.
struct Marks {
  // A page ends after the line, because the user wants it or because pagination has found the page full.
  bool pageBreak = false;
  bool pageEnd = false;

  // The number of pages that end within the line, because a field in it is higher than a page.
  std::uint16_t innerPageEnds = 0;

  bool locked = false;
  bool unprinted = false;
  bool hidden = false;

  // A LineKind, and the outline level that goes with it.
  std::uint8_t kind = plainLine;
  std::uint8_t level = 0;

  // A text that is passed to the parent when a heading is paginated or printed.
  std::shared_ptr<const std::string> attached{};

  bool endsPage() const { return pageBreak || pageEnd; }
  int pageEnds() const { return innerPageEnds + (endsPage() ? 1 : 0); }
  bool operator==(const Marks&) const = default;
};

struct Line {
  // The offset in the paragraph behind the line's last byte, which may be its line break or the paragraph mark.
  int end = 0;
  End how = End::paragraph;
  Marks marks{};

  // In screen pixels, including the line spacing. Both are 0 for a hidden line, unless hidden lines are shown.
  int ascent = 0;
  int descent = 0;

  // In printer pixels, including the line spacing. It is 0 for a line that is not printed.
  int printedHeight = 0;

  // If a field with several lines makes the line this high, the height of each of them on paper, and otherwise 0. Measured from the bottom
  // of the line, a page may end at any multiple of it.
  int printedStep = 0;

  // An invisible field removes the line, which is the last one of its text. The caret needs that line, so only paper does not show it.
  bool isEmptyOnPaper = false;

  int height() const { return ascent + descent; }
  bool isWrapped() const { return how == End::forced || how == End::word; }
  bool operator==(const Line&) const = default;
};

// ---- Paragraphs

// The format belongs to the paragraph mark: when two paragraphs are joined, that of the second remains.
struct ParagraphFormat {
  Alignment alignment = Alignment::left;
  Spacing spacing = Spacing::single;

  // The tab stops and indents, or null if there are none.
  std::shared_ptr<const TabList> tabs{};

  // Compares the tab lists by value.
  bool operator==(const ParagraphFormat& other) const;
};

// In a document, the last byte of a paragraph is its mark, so no paragraph is empty, and the runs and the lines both cover all bytes.
struct Paragraph {
  std::string bytes{};
  std::vector<Run> runs{};
  std::vector<Line> lines{};
  ParagraphFormat format{};

  int size() const { return static_cast<int>(bytes.size()); }
  int lineStart(int index) const { return index == 0 ? 0 : lines[index - 1].end; }

  // Returns the index of the line that holds the offset. Where a line is wrapped, `onNextLine` chooses between the two lines.
  int lineAt(int offset, bool onNextLine = true) const;

  // Returns the run that holds the byte at `offset`, or the last run if the offset is beyond the end.
  const Run& runAt(int offset) const;

  bool operator==(const Paragraph&) const = default;
};

// Makes a run begin at `offset`, and returns its index; at the end of the paragraph that is the number of runs.
int splitRunAt(Paragraph& paragraph, int offset);

// Merges neighbouring text runs of the same type and format.
void mergeRuns(Paragraph& paragraph);

// Removes everything from `offset` on and returns it. A wrap at that very offset stays behind if `onNextLine` is true; otherwise the
// result begins with it, as an empty line.
Paragraph cutOff(Paragraph& paragraph, int offset, bool onNextLine);

// Appends `tail` to a paragraph that has no mark. A wrapped line that would be empty is dropped.
void join(Paragraph& paragraph, Paragraph tail);

// ---- Fragments

// All paragraphs but the last are complete. The last one has no mark, and no Line for the bytes behind its last line end. An empty vector
// is a valid fragment too. The heights of the lines do not matter.
using Fragment = std::vector<Paragraph>;

// Returns characters in one format. Tabs and the bytes around a fill-in stretch get runs of their own; line ends are not recognized.
Fragment textFragment(std::string_view text, CharFormat format, int runType = textRun);

// Returns a picture, a drawing or a field. For a field, `runType` is its id.
Fragment objectFragment(Object object, int runType, CharFormat format);

// These return the end of a paragraph and a line break within one. The line that ends there gets `marks`.
Fragment paragraphEndFragment(CharFormat format, ParagraphFormat paragraphFormat, Marks marks = {});
Fragment lineBreakFragment(CharFormat format, Marks marks = {});

void append(Fragment& fragment, Fragment tail);

// Returns the number of bytes, including marks and line breaks.
long long byteCount(const Fragment& fragment);

}  // namespace richtext
