#pragma once
// Decides where pages end. Pagination, printing and the preview all use this one rule, so they agree on the lines of every page.

#include <functional>

#include "richtext/model/text.h"

namespace richtext {

inline bool isHeading(const Marks& marks) { return marks.kind == headingLine || marks.kind == altHeadingLine; }

// Returns the first line of the page after the one that begins at `firstLine`, or the number of lines if the text ends on this page.
// `height` is the room on a page in printer pixels.
//
// A page ends at a page break, or before the first line that does not fit. A heading with a level then goes to the next page together
// with the lines below it, unless it is at the top. A line that is taller than a page stays where it is, and so does an empty last line.
//
// `breaksBefore` is called for each printed heading that is reached, and returns whether the heading is to begin a page. It may change the
// text.
int endOfPage(const Text& text, int firstLine, int height, const std::function<bool(int line)>& breaksBefore);

// Returns the first line of a page according to the marks of the last pagination. Pages count from 0, and one beyond the text stands for
// the page of the last line.
int firstLineOfPage(const Text& text, int page);

}  // namespace richtext
