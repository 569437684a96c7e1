#pragma once
// The tab list of a paragraph, which holds its tab stops and its three indents. All positions count from the left edge of the text area.

#include "richtext/model/page.h"
#include "richtext/model/paragraph.h"

namespace richtext {

struct Indents {
  Length left{};
  Length right{};

  // Where the first line of the paragraph starts.
  Length first{};
};

// Returns the indents of a paragraph. Those that its list lacks are at the edges of the text area.
Indents indentsOf(const ParagraphFormat& format, const PageSetup& page);

// Returns what the tab list of a paragraph has to hold for a right indent that is to be at this place of the lines as they are laid out.
Length storedRightIndent(Length shown, const PageSetup& page);

// Returns the tab list of a paragraph as its parent sees it: the indents that the list lacks come first.
TabList tabsWithIndents(const ParagraphFormat& format, const PageSetup& page);

// Returns the stop to which a tab at `x` (in printer pixels) advances, or null if it advances to the next default stop. `byte` is a tab
// or one of the bytes around a fill-in stretch, and `tabsBefore` is the number of tabs before it on the line. An ordinal stop and the two
// ends of a numbering area may lie to the left of `x`.
const TabStop* findTabStop(const ParagraphFormat& format, int x, char byte, int tabsBefore);

}  // namespace richtext
