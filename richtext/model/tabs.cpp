#include "richtext/model/tabs.h"

#include <algorithm>

namespace richtext {

namespace {

// However narrow the window is, the text keeps half of it, or its own width if that is less.
Length shownRightIndent(Length stored, const PageSetup& page) {
  const Length shift = page.rightIndentShift;
  if (shift == Length{}) return stored;

  const Length shown{stored.units + shift.units, stored.device + shift.device};
  const Length half{page.width.units / 2, page.width.device / 2};
  const Length least = stored.device < half.device ? stored : half;
  return shown.device < least.device ? least : shown;
}

}  // namespace

Length storedRightIndent(Length shown, const PageSetup& page) { return shown - page.rightIndentShift; }

Indents indentsOf(const ParagraphFormat& format, const PageSetup& page) {
  Indents indents{.right = page.width};
  if (!format.tabs) return indents;

  for (const TabStop& stop : *format.tabs) {
    const Length length{stop.position, stop.device};
    if (stop.kind == TabStop::leftIndent) indents.left = length;
    if (stop.kind == TabStop::rightIndent) indents.right = shownRightIndent(length, page);
    if (stop.kind == TabStop::firstIndent) indents.first = length;
  }
  return indents;
}

TabList tabsWithIndents(const ParagraphFormat& format, const PageSetup& page) {
  const TabList own = format.tabs ? *format.tabs : TabList();
  const Length right = indentsOf(format, page).right;
  TabList tabs{{0, 0, TabStop::leftIndent}, {0, 0, TabStop::firstIndent}, {right.device, right.units, TabStop::rightIndent}};
  std::erase_if(tabs, [&](const TabStop& indent) { return std::ranges::count(own, indent.kind, &TabStop::kind) > 0; });
  for (const TabStop& stop : own) {
    tabs.push_back(stop.kind == TabStop::rightIndent ? TabStop{right.device, right.units, stop.kind} : stop);
  }
  return tabs;
}

const TabStop* findTabStop(const ParagraphFormat& format, int x, char byte, int tabsBefore) {
  if (!format.tabs) return nullptr;

  int ordinalsPassed = 0;
  const auto serves = [&](const TabStop& stop) {
    switch (stop.kind) {
      case TabStop::left:
      case TabStop::leftIndent:
        return stop.device > x;
      case TabStop::right:
      case TabStop::decimal:
      case TabStop::centered:
        return byte == '\t' && stop.device > x;
      case TabStop::ordinal:
        return byte == '\t' && ordinalsPassed++ == tabsBefore;
      case TabStop::areaStart:
        return byte == fillInStartByte;
      case TabStop::areaEnd:
        return byte == fillInEndByte;
      default:
        return false;
    }
  };
  for (const TabStop& stop : *format.tabs) {
    if (serves(stop)) return &stop;
  }
  return nullptr;
}

}  // namespace richtext
