#include "richtext/edit/fillin.h"

#include <algorithm>
#include <string_view>
#include <utility>

namespace richtext {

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

  const int movedLength = caret == CaretAfterJoin::afterMovedText ? moved.to.offset - moved.from.offset : 0;
  editor.moveCaret(Position{gap.paragraph, gap.offset + movedLength});
  return Outcome::done;
}

}  // namespace richtext
