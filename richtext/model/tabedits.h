#pragma once
// The edits of a tab list that a ruler makes. Each returns whether it was accepted, and keeps the list in ascending order.

#include <optional>

#include "richtext/model/page.h"
#include "richtext/protocol.h"

namespace richtext {

// The stretch between an areaStart and an areaEnd stop, in printer pixels.
struct NumberingArea {
  int start = 0;
  int end = 0;
};

std::optional<NumberingArea> numberingAreaOf(const TabList& tabs);

bool isIndent(const TabStop& stop);

// Completes a list whose stops have only their `position`, and sorts it. Stops beyond the largest possible number are dropped.
TabList sortedTabList(TabList tabs, const PageSetup& page);

// Refuses a place that is taken, and an ordinary stop within the numbering area.
bool addTabStop(TabList& tabs, TabStop::Kind kind, Length place);

// These find a stop by its position in printer pixels, and ignore indents. An ordinal stop cannot move left past another one.
bool removeTabStop(TabList& tabs, int device);
bool moveTabStop(TabList& tabs, int device, Length place);

// Moves an indent, and adds all three indents to a list that has none. The first-line indent moves along with the left one.
bool moveIndent(TabList& tabs, TabStop::Kind kind, Length place, const PageSetup& page);

}  // namespace richtext
