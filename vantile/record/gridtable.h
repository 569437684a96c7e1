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
#include <utility>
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

  // Returns the columns below a bar or another shape, or below an upper heading, that are neither hidden nor closed.
  std::vector<const VnObject*> openColumnsUnder(const VnObject& object) const;

  // Takes in new objects, and follows changes to the x, width and visibility of the columns. A column keeps its members. Returns false,
  // and leaves the definition alone, if there was no such change since the last placement.
  bool update();

  // Takes out an object that is leaving its band. The members of a removed column join other columns at the next update.
  void remove(const VnObject& object);

  // Moves a visible column in front of the one at `before`, which may be visibleCount(). Returns false if the order stays the same. A
  // heading over several columns of a grid stays where it is if the column stays below it. Shapes and pictures move with the column that
  // they cover, and a bar over several columns moves with these if they stay together.
  bool move(std::size_t from, std::size_t before);

  // Gives a column a constant width, in the units of the definition. Its members grow with it, and so do headings and bars over several
  // columns. The later columns shift with theirs.
  void resize(std::size_t index, int width);

 private:
  // The columns that a shape, picture or the like covers, and its distance from the left edge of the first.
  struct Covered {
    std::vector<const VnObject*> columns;
    int distance;
  };

  // The attributes that an object had after the last placement.
  struct Placed {
    VnAttr x{};
    VnAttr width{};
    VnAttr visible{};

    // While a member is hidden with its column, this is the "visible" that it gets back afterwards.
    std::optional<IntAttr> ownVisible{};

    // For a column that the user has closed, the headings and bars that stood over it and others. They get wider again when it is opened.
    std::optional<std::vector<VnObject*>> objectsOverClosed{};

    // For a bar whose columns the user has dragged apart, what it covered before. It follows them again when they are back together.
    std::optional<Covered> draggedApart{};
  };

  bool isUpToDate(const VnObject& object) const;
  void sortByX();
  void assignMembers(std::span<VnObject* const> objects);
  bool standsOver(const VnObject& object, std::size_t index) const;
  std::vector<VnObject*> objectsOfOthersOver(std::size_t index) const;
  std::vector<std::pair<VnObject*, Covered>> objectsThatFollow() const;
  void follow(VnObject& object, const Covered& covered);
  void joinColumnUnder(VnObject& bar);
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

// The horizontal extent of an object, in pixels or in the units of the definition.
struct GridSpan {
  int left;
  int width;

  int right() const { return left + width; }
  bool operator==(const GridSpan&) const = default;
};

// Returns the extent that the constants of the definition give to an object, in its units.
GridSpan gridSpanOf(const VnObject& object);

// Makes a member wider or narrower. The right end of a line moves, and a vertical line stays vertical.
void widenGridMember(VnObject& object, long delta);

// Returns the scale in which a grid is placed: that of the unzoomed screen.
Scale gridScaleOf(const VnInstance& vantile);

// Whether the Vantile has the grid or the crosstab style.
bool isGrid(const VnInstance& vantile);

// Returns null if the Vantile is not a grid.
GridTable* gridTableOf(const VnInstance& vantile);

// Builds the table of a grid, or updates it after objects were created, destroyed or changed. Returns whether it has placed the columns.
bool updateGridTable(VnInstance& vantile);

// A heading over several columns stands over those whose middle is below it, because its own edges can be off by rounding errors.
inline int middleOfColumn(const VnObject& column) { return column.x.integer() + column.width.integer() / 2; }

// Whether the object is a text in any header band of a grid but the last, where it may stand over several columns.
bool isUpperHeading(const VnInstance& vantile, const VnObject& object);

// Whether a member takes the position of its column. Other members, such as lines and pictures, change in the definition only when a column
// is resized or moved. The module render/coveredcolumns.h says where they are displayed.
bool movesWithGridColumn(const VnObject& object);

}  // namespace vn
