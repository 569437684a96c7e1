#include "richtext/edit/hiddenlines.h"

#include <optional>

namespace richtext {

std::vector<Range> hiddenLinesIn(const Text& text, Range range) {
  range = {text.normalize(range.from), text.normalize(range.to)};
  std::vector<Range> hidden;
  if (range == text.all()) return hidden;

  for (std::optional<LineView> line = text.lineOf(range.from); line && line->start < range.to; line = text.next(*line)) {
    const std::optional<LineView> next = text.next(*line);
    if (line->line->height() > 0 || line->start < range.from || !next || range.to < next->start) continue;

    const bool goesOn = !hidden.empty() && hidden.back().to == line->start;
    goesOn ? void(hidden.back().to = next->start) : hidden.push_back({line->start, next->start});
  }
  return hidden;
}

}  // namespace richtext
