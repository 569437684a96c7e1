// Writes a text that is wider than the paper as if the sheets lay beside each other: line by line, with every word whole on one of them.
#pragma once

#include <optional>
#include <string>

#include "hostapi/fittingtext.h"
#include "vantile/render/painters.h"

namespace vn {

// What one sheet shows of such a text. `space` is where the lines stand.
struct TextOnSheet {
  std::string text;
  vm::TextSpace space;
};

// Returns what the sheet being painted shows of a static text, a computed field or a column, or nullopt if the object has no text that
// continues on other sheets. Each sheet goes on with the word before which the previous one has ended, be it at its edge or before
// something that covers the text. Dots or "#" stand at the end if the field has no space for all of it.
std::optional<TextOnSheet> textOnSheet(PaintContext& context, const VnObject& object, const Appearance& appearance, const Rect& rect);

// Returns the space of a text that has to end at the two edges. Above and below it may still leave its field.
vm::TextSpace cutBetween(Span edges, vm::TextSpace space);

}  // namespace vn
