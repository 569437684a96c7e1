#include "richtext/model/tabs.h"

#include <algorithm>

namespace richtext {

Indents indentsOf(const ParagraphFormat& format, const PageSetup& page) {
  Indents indents{.right = page.width};
  if (!format.tabs) return indents;

  for (const TabStop& stop : *format.tabs) {
    const Length length{stop.position, stop.device};
    if (stop.kind == TabStop::leftIndent) indents.left = length;
    if (stop.kind == TabStop::rightIndent) indents.right = length;
    if (stop.kind == TabStop::firstIndent) indents.first = length;
  }
  return indents;
}

TabList tabsWithIndents(const ParagraphFormat& format, const PageSetup& page) {
  const TabList own = format.tabs ? *format.tabs : TabList();
  TabList tabs{{0, 0, TabStop::leftIndent}, {0, 0, TabStop::firstIndent}, {page.width.device, page.width.units, TabStop::rightIndent}};
  std::erase_if(tabs, [&](const TabStop& indent) { return std::ranges::count(own, indent.kind, &TabStop::kind) > 0; });
  tabs.insert(tabs.end(), own.begin(), own.end());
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
