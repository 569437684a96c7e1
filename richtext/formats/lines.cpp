#include "richtext/formats/lines.h"

#include <algorithm>

namespace richtext {
namespace {

constexpr int spacingShift = 8;

struct MarkFlag {
  bool Marks::*member;
  LineFlag flag;
};

constexpr MarkFlag markFlags[] = {{&Marks::pageBreak, pageBreakFlag},
                                  {&Marks::pageEnd, pageEndFlag},
                                  {&Marks::locked, lockedFlag},
                                  {&Marks::unprinted, unprintedFlag},
                                  {&Marks::hidden, hiddenFlag}};

unsigned flagsOf(const Line& line, const ParagraphFormat& format) {
  unsigned flags = displayLineFlag | unsigned(line.how) | (unsigned(format.alignment) & alignmentFlags);
  flags |= (unsigned(format.spacing) << spacingShift) & spacingFlags;
  if (format.tabs) flags |= tabListFlag;
  if (line.marks.attached) flags |= attachedTextFlag;
  for (const auto& [member, flag] : markFlags) {
    if (line.marks.*member) flags |= flag;
  }
  return flags;
}

// Hands out the runs of a paragraph, from front to back.
class RunCutter {
 public:
  explicit RunCutter(const Paragraph& paragraph) : run_(paragraph.runs.begin()) {}

  // Returns the runs of the bytes from `from` up to `to` in `runs`.
  void cut(int from, int to, std::vector<Run>& runs) {
    runs.clear();
    for (int offset = from; offset < to; offset += runs.back().length) {
      seek(offset);
      runs.push_back(*run_);
      runs.back().length = std::min(start_ + run_->length, to) - offset;
    }
    if (!runs.empty()) return;

    seek(from);
    runs.push_back({0, textRun, run_->format});
  }

 private:
  void seek(int offset) {
    while (start_ + run_->length <= offset) start_ += run_++->length;
  }

  std::vector<Run>::const_iterator run_;
  int start_ = 0;
};

void describeLine(const Line& line, const ParagraphFormat& format, StoredLine& stored) {
  stored.flags = flagsOf(line, format);
  stored.kind = line.marks.kind;
  stored.level = line.marks.level;
  stored.attached = line.marks.attached;
  stored.ascent = line.ascent;
  stored.descent = line.descent;
  stored.tabs = format.tabs;
}

}  // namespace

ParagraphFormat StoredLine::format() const {
  const Spacing spacing = Spacing((flags & spacingFlags) >> spacingShift);
  return {Alignment(flags & alignmentFlags), spacing > Spacing::twice ? Spacing::single : spacing, tabs};
}

Marks StoredLine::marks() const {
  Marks result{.kind = kind, .level = level, .attached = attached};
  for (const auto& [member, flag] : markFlags) result.*member = has(flag);
  return result;
}

void forEachLine(const Text& text, Range range, const std::function<void(const StoredLine&)>& visit) {
  const Position from = text.normalize(range.from);
  const Position to = std::max(from, text.normalize(range.to));

  StoredLine stored;
  for (int index = from.paragraph; index <= to.paragraph; index++) {
    const Paragraph& paragraph = text[index];
    const bool isFirst = index == from.paragraph;
    const bool isLast = index == to.paragraph;
    const int firstLine = isFirst ? paragraph.lineAt(from.offset, from.onNextLine) : 0;
    const int lastLine = isLast ? paragraph.lineAt(to.offset, to.onNextLine) : int(paragraph.lines.size()) - 1;

    RunCutter cutter(paragraph);
    for (int number = firstLine; number <= lastLine; number++) {
      const Line& line = paragraph.lines[number];
      stored.isWhole = !isLast || number < lastLine;
      const int start = isFirst && number == firstLine ? from.offset : paragraph.lineStart(number);
      const int end = stored.isWhole ? line.end - !line.isWrapped() : to.offset;

      describeLine(line, paragraph.format, stored);
      stored.text.assign(paragraph.bytes, start, end - start);
      cutter.cut(start, end, stored.runs);
      visit(stored);
    }
  }
}

}  // namespace richtext
