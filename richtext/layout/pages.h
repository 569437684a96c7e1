#pragma once
// Decides where pages end. Pagination, printing and the preview all use this one rule, so they agree on the lines of every page.

#include <functional>

#include "richtext/model/text.h"

namespace richtext {

inline bool isHeading(const Marks& marks) { return marks.kind == headingLine || marks.kind == altHeadingLine; }

// Where a page begins. If that is within a line, `done` is the height of the part that is on earlier pages, in printer pixels.
struct PageStart {
  int line = 0;
  int done = 0;

  bool operator==(const PageStart&) const = default;
};

// Returns where the page after the one that begins at `start` begins. If the text ends on this page, that is behind the last line. `height`
// is the room on a page in printer pixels.
//
// A page ends at a page break, or before the first line that does not fit. A heading with a level then goes to the next page together
// with the lines below it, unless it is at the top. A line that is taller than a page stays where it is, and so does an empty last line. If
// a field with several lines makes it that tall, the rest of the field is on the following pages.
//
// `breaksBefore` is called for each printed heading that is reached, and returns whether the heading is to begin a page. It may change the
// text.
PageStart endOfPage(const Text& text, PageStart start, int height, const std::function<bool(int line)>& breaksBefore);

// These use the marks of the last pagination. Pages count from 0.

// Returns the line in which or with which a page begins. A page beyond the text stands for that of the last line.
int firstLineOfPage(const Text& text, int page);

int pageCountOf(const Text& text);

// Whether the text ends with a page break behind which there is another, empty page. A break goes with its line if that is not printed.
bool endsWithPageBreak(const Text& text);

}  // namespace richtext
