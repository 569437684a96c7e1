#include "richtext/model/tabedits.h"

#include <algorithm>

namespace richtext {
namespace {

constexpr std::size_t maxTabStops = 255;

// A new stop comes after those at the same place.
void insertInOrder(TabList& tabs, TabStop::Kind kind, Length place) {
  tabs.insert(std::ranges::upper_bound(tabs, place.device, {}, &TabStop::device), {place.device, place.units, kind});
}

void relocate(TabList& tabs, TabList::iterator stop, Length place) {
  const TabStop::Kind kind = stop->kind;
  tabs.erase(stop);
  insertInOrder(tabs, kind, place);
}

TabList::iterator findStopAt(TabList& tabs, int device) {
  return std::ranges::find_if(tabs, [&](const TabStop& stop) { return stop.device == device && !isIndent(stop); });
}

TabList::iterator findKind(TabList& tabs, TabStop::Kind kind) { return std::ranges::find(tabs, kind, &TabStop::kind); }

bool canSharePlace(TabStop::Kind existing, TabStop::Kind added) {
  return existing == TabStop::rightIndent || (existing == TabStop::leftIndent && added == TabStop::firstIndent) ||
         (existing == TabStop::firstIndent && added == TabStop::leftIndent);
}

}  // namespace

std::optional<NumberingArea> numberingAreaOf(const TabList& tabs) {
  NumberingArea area;
  for (const TabStop& stop : tabs) {
    if (stop.kind == TabStop::areaStart) area.start = stop.device;
    if (stop.kind == TabStop::areaEnd) area.end = stop.device;
  }
  return area.end > area.start ? std::optional(area) : std::nullopt;
}

bool isIndent(const TabStop& stop) {
  return stop.kind == TabStop::leftIndent || stop.kind == TabStop::firstIndent || stop.kind == TabStop::rightIndent;
}

TabList sortedTabList(TabList tabs, const PageSetup& page) {
  tabs.resize(std::min(tabs.size(), maxTabStops));
  for (TabStop& stop : tabs) stop.device = page.xFromUnits(stop.position).device;
  std::ranges::stable_sort(tabs, {}, &TabStop::device);
  return tabs;
}

bool addTabStop(TabList& tabs, TabStop::Kind kind, Length place) {
  const std::optional<NumberingArea> area = numberingAreaOf(tabs);
  const bool isInArea = area && kind <= TabStop::centered && place.device > area->start && place.device < area->end;
  const auto takesPlace = [&](const TabStop& stop) { return stop.device == place.device && !canSharePlace(stop.kind, kind); };
  if (kind > TabStop::firstIndent || isInArea || tabs.size() >= maxTabStops || std::ranges::any_of(tabs, takesPlace)) return false;

  insertInOrder(tabs, kind, place);
  return true;
}

bool removeTabStop(TabList& tabs, int device) {
  const auto stop = findStopAt(tabs, device);
  if (stop == tabs.end()) return false;

  tabs.erase(stop);
  return true;
}

bool moveTabStop(TabList& tabs, int device, Length place) {
  const auto stop = findStopAt(tabs, device);
  if (stop == tabs.end()) return false;

  const auto isPassedOrdinal = [&](const TabStop& other) { return other.kind == TabStop::ordinal && other.device > place.device; };
  if (stop->kind == TabStop::ordinal && std::any_of(tabs.begin(), stop, isPassedOrdinal)) return false;

  relocate(tabs, stop, place);
  return true;
}

bool moveIndent(TabList& tabs, TabStop::Kind kind, Length place, const PageSetup& page) {
  const TabStop defaults[] = {{0, 0, TabStop::leftIndent},
                              {0, 0, TabStop::firstIndent},
                              {page.documentWidth().device, page.documentWidth().units, TabStop::rightIndent}};
  if (!isIndent({.kind = kind})) return false;

  for (const TabStop& indent : defaults) {
    if (findKind(tabs, indent.kind) == tabs.end()) insertInOrder(tabs, indent.kind, {indent.position, indent.device});
  }
  if (tabs.size() > maxTabStops) return false;

  const int distance = place.units - findKind(tabs, kind)->position;
  relocate(tabs, findKind(tabs, kind), place);
  if (kind == TabStop::leftIndent) {
    const auto first = findKind(tabs, TabStop::firstIndent);
    relocate(tabs, first, page.xFromUnits(first->position + distance));
  }
  return true;
}

}  // namespace richtext
