#include "richtext/formats/joining.h"

#include <utility>

namespace richtext {

void keepFormatBeforeCaret(Section& section, const Target& target) {
  const ParagraphFormat& atCaret = target.body.text.back().format;
  Paragraph& first = section.text.front();
  if (target.hasTextBefore && section.text.size() > 1) {
    first.format = {atCaret.alignment, atCaret.spacing, first.format.tabs ? first.format.tabs : atCaret.tabs};
  }
  if (!target.isWithinLine || first.lines.empty()) return;

  // The end of a page stays with the second part of the caret's line.
  Marks& marks = first.lines.front().marks;
  const Marks inserted = std::exchange(marks, target.marks);
  marks.pageBreak = inserted.pageBreak;
  marks.pageEnd = inserted.pageEnd;
}

void keepFormatBehindCaret(Section& section, const Target& target) {
  const ParagraphFormat& atCaret = target.body.text.back().format;
  Paragraph& last = section.text.back();
  const bool joinsText = target.hasTextBehind || (target.hasTextBefore && section.text.size() == 1);
  if (joinsText || last.bytes.empty()) last.format = atCaret;
  last.format.tabs = atCaret.tabs;
}

}  // namespace richtext
