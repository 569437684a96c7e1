#include "richtext/edit/fillin.h"

#include <algorithm>
#include <functional>
#include <string_view>
#include <utility>

namespace richtext {
namespace {

std::string selectedTextFrom(const Editor& editor, const std::function<std::string(Range)>& textOf) {
  const Range range = editor.selection().range();
  if (editor.runTypeAtCaret() != fillInRun) return textOf(range);

  const LinePosition from = editor.text().locate(range.from);
  const LinePosition to = editor.text().locate(range.to);
  std::string result;
  for (int number = from.line; number <= to.line; number++) {
    const LineView line = editor.text().line(number);
    const int first = number == from.line ? from.column : 0;
    result += textOf(narrowedToStretch(line, first, number == to.line ? to.column : line.columns()));
    if (number < to.line && !line.line->isWrapped()) result += "\r\n";
  }
  return result;
}

}  // namespace

Range narrowedToStretch(const LineView& line, int first, int end) {
  const std::string_view text = line.text();
  const std::size_t startMark = text.find(fillInStartByte);
  if (startMark != text.npos) first = std::clamp(int(startMark), first, end);

  const std::size_t endMark = text.find(fillInEndByte, first);
  if (endMark != text.npos && int(endMark) + 1 < end) end = int(endMark);
  return {line.at(first), line.at(end)};
}

Outcome joinFillInStretches(Editor& editor, int upperLine, CaretAfterJoin caret) {
  const Text& text = editor.text();
  const LineView upper = text.line(upperLine);
  const LineView lower = text.line(upperLine + 1);
  const std::size_t upperEnd = upper.text().find(fillInEndByte);
  const std::size_t lowerStart = lower.text().find(fillInStartByte);
  if (upperEnd == std::string_view::npos || lowerStart == std::string_view::npos) return Outcome::nothing;

  const int lowerEnd = int(std::min(lower.text().find(fillInEndByte, lowerStart), lower.text().size()));
  const Position gap = upper.at(int(upperEnd));
  const Range moved{lower.at(int(lowerStart) + 1), lower.at(lowerEnd)};
  const bool removesLower = lowerStart == 0 && lowerEnd + 1 >= lower.columns();

  // Everything from the gap to the moved text follows that text now.
  Fragment reordered = text.copy(moved);
  append(reordered, text.copy({gap, removesLower ? upper.at(upper.columns()) : moved.from}));
  editor.change({gap, removesLower ? lower.at(lower.columns()) : moved.to}, std::move(reordered), UndoKind::none);

  // Within one paragraph the number of bytes may stay, yet the older steps no longer find their text.
  editor.undoList.clear();

  const int movedLength = caret == CaretAfterJoin::afterMovedText ? moved.to.offset - moved.from.offset : 0;
  editor.moveCaret(Position{gap.paragraph, gap.offset + movedLength});
  return Outcome::done;
}

std::string selectedPlainText(const Editor& editor) {
  return selectedTextFrom(editor, [&](Range range) { return plainText(editor.document, range); });
}

std::string selectedShownText(const Editor& editor) {
  return selectedTextFrom(editor, [&](Range range) { return shownPlainText(editor.document, editor.options, range); });
}

}  // namespace richtext
