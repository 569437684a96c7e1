#pragma once
// The markers of the tab bar, which stand for the tab stops and indents of a paragraph, and the rules for hitting, snapping and placing
// them. Nothing here needs a window. Positions are pixels from the left edge of the document.

#include <optional>
#include <vector>

#include "richtext/protocol.h"

namespace richtext::control {

// The size of a marker's bitmap, and the row at which it is drawn.
inline constexpr Size markerSize{9, 13};
inline constexpr int markerTop = 1;

struct Marker {
  TabStop::Kind kind = TabStop::left;

  // The position that the marker points at.
  int x = 0;

  // The engine's TabStop::device, or 0.
  int key = 0;

  bool operator==(const Marker&) const = default;
};

// A paragraph has at most one of each indent and of each end of a numbering area. They cannot be removed.
bool isFixedKind(TabStop::Kind kind);

// Returns whether dragging a marker off the bar removes it.
bool isRemovableKind(TabStop::Kind kind);

// Returns the kind of marker that moves along with this one, if there is one.
std::optional<TabStop::Kind> companionKind(TabStop::Kind kind);

// Returns the id of the bitmap resource, and the place at which that bitmap is drawn.
int markerBitmapId(TabStop::Kind kind);
Rect markerRect(const Marker& marker);

// Rounds a position in document units to a sixteenth of an inch or a quarter of a centimetre.
int snapToGrid(int position, int unitsPerInch);

class Markers {
 public:
  // The indents and the ends of the numbering area come first, and then the tab stops from left to right.
  const std::vector<Marker>& all() const { return markers_; }

  // Returns the first marker of this kind, or the one at this point.
  std::optional<Marker> find(TabStop::Kind kind) const;
  std::optional<Marker> hit(Point point) const;

  // Replaces the marker of a fixed kind, or inserts a tab stop. Returns false for a tab stop that is not between the two brackets.
  bool add(const Marker& marker);

  // Moves a marker together with its companion. Returns false, and changes nothing, if the place is taken by another marker.
  bool move(const Marker& marker, int x);

  // Returns whether a marker at this place would cover a part of another one.
  bool overlaps(const Marker& marker) const;

  // Sets the key of the marker that has this kind and position, if there is one, and the key of its companion.
  void setKeys(const Marker& marker, int key, int companionKey);

  void remove(const Marker& marker);
  void removeKind(TabStop::Kind kind);
  void removeTabStops();

 private:
  void insert(const Marker& marker);

  std::vector<Marker> markers_;
};

}  // namespace richtext::control
