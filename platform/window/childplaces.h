#pragma once
// An index of a window's children by their place. It finds those in an area without looking at all the others.

#include <algorithm>
#include <cstdint>
#include <set>
#include <unordered_map>

#include "platform/draw/geometry.h"

namespace platform {

// Window ids only ever grow, so such a set is in order of creation, and a parent comes before its children.
using WindowIds = std::set<Param>;

class ChildPlaces {
 public:
  // `bounds` must be the same in both calls for a child.
  void add(Param child, const Rect& bounds) {
    forEachCell(bounds, [&](std::int64_t cell) { cells_[cell].insert(child); });
  }
  void remove(Param child, const Rect& bounds) {
    forEachCell(bounds, [&](std::int64_t cell) {
      const auto found = cells_.find(cell);
      if (found != cells_.end() && found->second.erase(child) && found->second.empty()) cells_.erase(found);
    });
  }

  // Returns the children near the area, among which are all those that overlap it.
  WindowIds near(const Rect& area) const {
    WindowIds children;
    forEachCell(area, [&](std::int64_t cell) {
      if (const auto found = cells_.find(cell); found != cells_.end()) children.insert(found->second.begin(), found->second.end());
    });
    return children;
  }

 private:
  // The plane is divided into square cells. What lies beyond the limits counts as being in the outermost cells.
  static constexpr int cellSize = 64;
  static constexpr int limit = 8192;

  static int cellAt(int coordinate) { return std::clamp(coordinate, 0, limit) / cellSize; }

  template <class Use>
  static void forEachCell(const Rect& area, Use use) {
    if (area.isRectEmpty()) return;
    for (int row = cellAt(area.top); row <= cellAt(area.bottom - 1); row++) {
      for (int column = cellAt(area.left); column <= cellAt(area.right - 1); column++) use(std::int64_t(row) * limit + column);
    }
  }

  std::unordered_map<std::int64_t, WindowIds> cells_;
};

}  // namespace platform
