#pragma once
// The width of a tab, which depends on where the tab stands, on its stop, and for some stops on the text behind it.

#include "richtext/layout/measure.h"
#include "richtext/layout/runwalker.h"

namespace richtext {

struct TabPlace {
  // The offset of the tab in its paragraph, and of the end of its line as far as that is known.
  int offset = 0;
  int lineEnd = 0;

  // The number of tabs before it on the line.
  int tabsBefore = 0;

  Both x{};
};

// Returns the width of a tab run. It is 0 if the text behind the tab does not fit before the stop.
Both tabWidth(const Document& document, const Options& options, RunWalker runs, const TabPlace& place);

}  // namespace richtext
