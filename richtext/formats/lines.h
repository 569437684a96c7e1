#pragma once
// Files and clipboard blocks store a text line by line: each line has a word of flags, its characters, its runs and a tab list. A writer
// gets such lines from forEachLine, and a reader hands them to a Builder (builder.h).

#include <functional>
#include <memory>
#include <string>
#include <vector>

#include "richtext/model/text.h"

namespace richtext {

enum LineFlag : unsigned {
  alignmentFlags = 0x0003,

  // Every line has this flag.
  displayLineFlag = 0x0004,

  // Together, these two are the line's End.
  wordEndFlag = 0x0008,
  breakFlag = 0x0010,

  pageBreakFlag = 0x0020,
  tabListFlag = 0x0080,
  spacingFlags = 0x0300,
  hiddenFlag = 0x0400,
  pageEndFlag = 0x0800,
  lockedFlag = 0x1000,
  unprintedFlag = 0x2000,
  attachedTextFlag = 0x4000,
};

struct StoredLine {
  // LineFlag values.
  unsigned flags = 0;

  // These are the parts of the line's Marks that the flags do not hold.
  std::uint8_t kind = plainLine;
  std::uint8_t level = 0;
  std::shared_ptr<const std::string> attached{};

  int ascent = 0;
  int descent = 0;

  // It has one byte for each object, and neither a paragraph mark nor a line break.
  std::string text{};

  // A line without text has one run of length 0, which carries its format.
  std::vector<Run> runs{};

  std::shared_ptr<const TabList> tabs{};

  // This is false for the last line of a range, whose end lies outside the range. The flags describe that end all the same.
  bool isWhole = true;

  bool has(LineFlag flag) const { return flags & flag; }
  End end() const { return End(flags & (wordEndFlag | breakFlag)); }
  ParagraphFormat format() const;
  Marks marks() const;
};

// Calls `visit` for the part of each line that lies in the range. The StoredLine is valid only during the call.
void forEachLine(const Text& text, Range range, const std::function<void(const StoredLine&)>& visit);

}  // namespace richtext
