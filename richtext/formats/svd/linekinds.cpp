#include "richtext/formats/svd/linekinds.h"

#include <algorithm>
#include <utility>

namespace richtext::svd {

void LineKinds::endLine(StoredLine& line, Marks* previous) {
  if (version_ < Version{2, 3}) divideIntoItems(line, previous);
  if (line.kind == plainLine) return;

  const bool endsBody = line.kind == groupEndLine || line.kind == itemFirstLine || line.kind == itemLastLine;
  carried = endsBody ? plainLine : bodyLine;
}

void LineKinds::divideIntoItems(StoredLine& line, Marks* previous) {
  // One version marked the lines that are no items with this field.
  constexpr int notAnItemField = 37;
  const auto isNoItem = [](const Run& run) { return run.type == notAnItemField; };

  switch (line.kind) {
    case headingLine:
    case altHeadingLine:
      closeItem(previous);
      isBelowHeading_ = true;
      break;
    case bodyLine:
      if (!isBelowHeading_ || line.text.empty()) break;
      line.kind = itemFirstLine;
      isInItem_ = true;
      break;
    case groupEndLine:
    case levelLine:
      closeItem(line.kind == groupEndLine && version_.precedes({1, 14}) ? nullptr : previous);
      isBelowHeading_ = false;
      break;
    case itemLine:
      if (version_ == Version{2, 2, 'a'} && std::ranges::any_of(line.runs, isNoItem)) line.kind = bodyLine;
      break;
    default:
      break;
  }
}

void LineKinds::closeItem(Marks* previous) {
  if (std::exchange(isInItem_, false) && previous) previous->kind = previous->kind == itemFirstLine ? itemLine : itemLastLine;
}

}  // namespace richtext::svd
