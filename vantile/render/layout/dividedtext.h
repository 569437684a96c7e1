#pragma once
// A text that no page can hold is divided between its lines. In a row with nested reports the pages are a fixed distance apart (see
// PagePosition), and so the rest of each page below the last line that fits stays empty. This "gap" is part of the object's rectangle.

#include <vector>

#include "vantile/render/layout/pageposition.h"

namespace vn {

// Whether an object with a text of this height is divided. `lineHeight` must be positive.
bool isDividedBetweenPages(int height, int lineHeight, PagePosition position);

// Returns the height of a text that begins at `top`, with its gaps. `height` is the height without them.
int heightWithGaps(int top, int height, int lineHeight, PagePosition position);

// What one page shows of the text.
struct TextPart {
  int top = 0;
  int bottom = 0;

  // Where the first line of the text has to be for the lines of this part to be in their places.
  int textTop = 0;
};

// Returns the parts of a text between `top` and `bottom`, which include its gaps.
std::vector<TextPart> dividedText(int top, int bottom, int lineHeight, PagePosition position);

}  // namespace vn
