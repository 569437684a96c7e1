#include "richtext/control/tools/markers.h"

#include <algorithm>
#include <iterator>
#include <tuple>

namespace richtext::control {
namespace {

struct MarkerShape {
  TabStop::Kind kind;
  int bitmapId;

  // The column of the bitmap that lies on the marker's position.
  int anchor;
};

constexpr int markerCenter = markerSize.cx / 2;

// This is also the order in which the fixed markers are hit.
constexpr MarkerShape markerShapes[] = {
    {TabStop::leftIndent, 37, 0},
    {TabStop::rightIndent, 38, markerSize.cx},
    {TabStop::areaStart, 35, markerSize.cx},
    {TabStop::areaEnd, 36, 0},
    {TabStop::firstIndent, 39, 0},
    {TabStop::left, 30, markerCenter},
    {TabStop::right, 31, markerCenter},
    {TabStop::decimal, 32, markerCenter},
    {TabStop::centered, 33, markerCenter},
    {TabStop::ordinal, 34, markerCenter},
};

// An unknown kind looks like the last one.
const MarkerShape* shapeOf(TabStop::Kind kind) {
  return std::min(std::ranges::find(markerShapes, kind, &MarkerShape::kind), std::end(markerShapes) - 1);
}

// The left and the first-line indent share the height of the bar, so that both can be grabbed at the same position.
Rect markerHitRect(const Marker& marker) {
  Rect rect = markerRect(marker);
  const int middle = markerTop + markerSize.cy / 2;
  if (marker.kind == TabStop::leftIndent) rect.top = middle;
  if (marker.kind == TabStop::firstIndent) rect.bottom = middle;
  rect.right++;
  return rect;
}

bool isListedBefore(const Marker& a, const Marker& b) {
  const auto rank = [](const Marker& marker) { return shapeOf(isFixedKind(marker.kind) ? marker.kind : TabStop::left); };
  return std::tuple(rank(a), a.x) < std::tuple(rank(b), b.x);
}

}  // namespace

bool isFixedKind(TabStop::Kind kind) { return shapeOf(kind) < shapeOf(TabStop::left); }

bool isRemovableKind(TabStop::Kind kind) { return kind <= TabStop::centered; }

std::optional<TabStop::Kind> companionKind(TabStop::Kind kind) {
  if (kind == TabStop::leftIndent) return TabStop::firstIndent;
  if (kind == TabStop::areaStart) return TabStop::areaEnd;
  return std::nullopt;
}

int markerBitmapId(TabStop::Kind kind) { return shapeOf(kind)->bitmapId; }

Rect markerRect(const Marker& marker) {
  return Rect{0, 0, markerSize.cx, markerSize.cy}.offsetRect(marker.x - shapeOf(marker.kind)->anchor, markerTop);
}

int snapToGrid(int position, int unitsPerInch) {
  // A sixteenth of an inch is no whole number of units, so the grid is given in tenths of a unit.
  constexpr int wholeUnit = 1000;
  const int grid = unitsPerInch == wholeUnit ? 625 : 2500;
  const int rest = position % wholeUnit;
  return position - rest + (grid / 2 + rest * 10) / grid * grid / 10;
}

std::optional<Marker> Markers::find(TabStop::Kind kind) const {
  const auto found = std::ranges::find(markers_, kind, &Marker::kind);
  return found == markers_.end() ? std::nullopt : std::optional(*found);
}

std::optional<Marker> Markers::hit(Point point) const {
  const auto found = std::ranges::find_if(markers_, [&](const Marker& marker) { return markerHitRect(marker).ptInRect(point); });
  return found == markers_.end() ? std::nullopt : std::optional(*found);
}

bool Markers::add(const Marker& marker) {
  const std::optional<Marker> start = find(TabStop::areaStart);
  const std::optional<Marker> end = find(TabStop::areaEnd);
  const bool isBetweenBrackets = (!start || marker.x >= start->x) && (!end || marker.x <= end->x);
  if (!isFixedKind(marker.kind) && !isBetweenBrackets) return false;

  insert(marker);
  return true;
}

bool Markers::move(const Marker& marker, int x) {
  const Marker moved{marker.kind, x, marker.key};
  const std::optional<TabStop::Kind> follower = companionKind(marker.kind);
  remove(marker);
  if (!follower && overlaps(moved)) {
    insert(marker);
    return false;
  }

  insert(moved);
  if (std::optional<Marker> companion = follower ? find(*follower) : std::nullopt) {
    companion->x += x - marker.x;
    insert(*companion);
  }
  return true;
}

bool Markers::overlaps(const Marker& marker) const {
  const Rect rect = markerHitRect(marker);
  return std::ranges::any_of(markers_, [&](const Marker& other) { return !markerHitRect(other).intersectRect(rect).isRectEmpty(); });
}

void Markers::setKeys(const Marker& marker, int key, int companionKey) {
  const auto found = std::ranges::find_if(markers_, [&](const Marker& other) { return other.kind == marker.kind && other.x == marker.x; });
  if (found == markers_.end()) return;

  found->key = key;
  for (Marker& other : markers_) {
    if (other.kind == companionKind(marker.kind)) other.key = companionKey;
  }
}

void Markers::remove(const Marker& marker) { std::erase(markers_, marker); }

void Markers::removeKind(TabStop::Kind kind) {
  std::erase_if(markers_, [&](const Marker& marker) { return marker.kind == kind; });
}

void Markers::removeTabStops() {
  std::erase_if(markers_, [](const Marker& marker) { return !isFixedKind(marker.kind); });
}

void Markers::insert(const Marker& marker) {
  if (isFixedKind(marker.kind)) removeKind(marker.kind);
  markers_.insert(std::ranges::upper_bound(markers_, marker, isListedBefore), marker);
}

}  // namespace richtext::control
