#pragma once
// A grid displays its columns side by side, whatever space the definition leaves between them. The GridTable holds their order and, for
// each column, the objects of other bands that belong to it, such as its heading and its total. Every change ends with a placement, which
// writes the positions on the unzoomed screen back into the definition and renumbers the tab order.
//
// The compiler builds the table. Whoever changes it afterwards must call markDefinitionChanged.

#include <cstddef>
#include <optional>
#include <span>
#include <unordered_map>
#include <vector>

#include "vantile/record/attr.h"
#include "vantile/record/instance.h"
#include "vantile/record/objects.h"
#include "vantile/record/units.h"

namespace vn {

// The space between two columns on the screen, in pixels. The grid line is drawn in it.
inline constexpr int gridColumnGap = 2;

class GridTable {
 public:
  struct Entry {
    // A column object or computed field of the detail band.
    VnObject* column;

    // The objects of all bands but the background and the foreground that belong to the column, including `column`.
    std::vector<VnObject*> members{};
  };

  // The table is empty until `update` is called.
  explicit GridTable(VnInstance& vantile);

  // The columns from left to right, followed by the hidden ones.
  std::span<const Entry> entries() const { return entries_; }
  std::size_t visibleCount() const { return visibleCount_; }

  // Returns the index of the entry whose column is this object.
  std::optional<std::size_t> indexOf(const VnObject* column) const;

  // Takes in new objects, and follows changes to the x, width and visibility of the columns. A column keeps its members. Returns false,
  // and leaves the definition alone, if there was no such change since the last placement.
  bool update();

  // Takes out an object that is leaving its band. The members of a removed column join other columns at the next update.
  void remove(const VnObject& object);

  // Moves a visible column in front of the one at `before`, which may be visibleCount(). Returns false if the order stays the same.
  bool move(std::size_t from, std::size_t before);

  // Gives a column a constant width, in the units of the definition. Its members grow with it, and the later columns shift with theirs.
  void resize(std::size_t index, int width);

 private:
  // The attributes that an object had after the last placement.
  struct Placed {
    VnAttr x{};
    VnAttr width{};
    VnAttr visible{};

    // While a member is hidden with its column, this is the "visible" that it gets back afterwards.
    std::optional<IntAttr> ownVisible{};
  };

  bool isUpToDate(const VnObject& object) const;
  void sortByX();
  void assignMembers(std::span<VnObject* const> objects);
  void widenSpanningHeadings(std::size_t index, int delta);
  void place();
  void placeMember(VnObject& member, const VnObject& column, int x);
  void followVisibility(VnObject& member, const VnObject& column);
  void renumberTabOrder();

  VnInstance& vantile_;
  const Scale scale_;
  std::vector<Entry> entries_;
  std::size_t visibleCount_ = 0;
  std::unordered_map<const VnObject*, Placed> placed_;
  bool hasLostObject_ = false;
};

// Returns the scale in which a grid is placed: that of the unzoomed screen.
Scale gridScaleOf(const VnInstance& vantile);

// Whether the Vantile has the grid or the crosstab style.
bool isGrid(const VnInstance& vantile);

// Returns null if the Vantile is not a grid.
GridTable* gridTableOf(const VnInstance& vantile);

// Builds the table of a grid, or updates it after objects were created, destroyed or changed. Returns whether it has placed the columns.
bool updateGridTable(VnInstance& vantile);

// Whether a member takes the position of its column. Other members, such as lines and pictures, follow only when a column is resized.
bool movesWithGridColumn(const VnObject& object);

}  // namespace vn
