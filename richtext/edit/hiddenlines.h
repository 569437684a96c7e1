#pragma once
// The lines of a selection that nobody sees selected, because they are hidden.

#include <vector>

#include "richtext/model/text.h"

namespace richtext {

// Moves the ends of a range out of hidden lines, in which they are if a line has been hidden since it was selected. The result is empty if
// there is nothing else in the range.
Range betweenShownPlaces(const Text& text, Range range);

// Returns the hidden lines of a range with their ends; neighbouring ones are a single element. Whoever selects the whole text means its
// hidden lines, too, so then the result is empty.
std::vector<Range> hiddenLinesIn(const Text& text, Range range);

}  // namespace richtext
