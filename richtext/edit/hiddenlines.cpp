#include "richtext/edit/hiddenlines.h"

#include <optional>

namespace richtext {

Range betweenShownPlaces(const Text& text, Range range) {
  range = {text.normalize(range.from), text.normalize(range.to)};
  if (range == text.all()) return range;

  for (Position* const end : {&range.from, &range.to}) {
    for (LineView line = text.lineOf(*end); line.isHidden(); *end = line.start) line = *text.next(line);
  }
  return range;
}

std::vector<Range> hiddenLinesIn(const Text& text, Range range) {
  range = {text.normalize(range.from), text.normalize(range.to)};
  std::vector<Range> hidden;
  if (range == text.all()) return hidden;

  for (std::optional<LineView> line = text.lineOf(range.from); line && line->start < range.to; line = text.next(*line)) {
    const std::optional<LineView> next = text.next(*line);
    if (!line->isHidden() || line->start < range.from || !next || range.to < next->start) continue;

    const bool goesOn = !hidden.empty() && hidden.back().to == line->start;
    goesOn ? void(hidden.back().to = next->start) : hidden.push_back({line->start, next->start});
  }
  return hidden;
}

}  // namespace richtext
