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

// The horizontal extent of an object, in pixels or in the units of the definition.
struct GridSpan {
  int left;
  int width;

  int right() const { return left + width; }
  bool operator==(const GridSpan&) const = default;
};

// The extent of neighbouring columns, in the units of the definition, and the first of them.
struct ColumnRun {
  const VnObject* first;
  int left;
  int right;
};

class GridTable {
 public:
  struct Entry {
    // A column object or computed field of the detail band.
    VnObject* column;

    // The objects of all bands but the background and the foreground that belong to the column, including `column`.
    std::vector<VnObject*> members{};
  };

  // The columns that a shape, picture, heading or the like covers, and how far it reaches over the first and the last of those that are
  // open.
  struct Covered {
    std::vector<const VnObject*> columns;
    int before;
    int behind;

    bool operator==(const Covered&) const = default;
  };

  // A shape or heading whose own place does not say what it covers, because others stand between its columns, or some of them are closed.
  struct Spread {
    VnObject* object;
    Covered covered;

    // The place that it was given. If the application has changed that, the object covers what is there.
    GridSpan place;

    // The objects that show a shape over the further runs of its columns.
    std::vector<VnObject*> parts{};
  };

  // What the places of the objects do not say: closed columns all have the same one, and the pieces of a bar look like several bars.
  struct Arrangement {
    std::vector<Entry> entries{};
    std::vector<const VnObject*> closedByProgram{};
    std::vector<Spread> spread{};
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

  // Returns where those of the columns that are neither hidden nor closed stand side by side, from left to right. Other columns in between
  // divide them, and with `areDividedByClosed` even closed ones do.
  std::vector<ColumnRun> runsOf(std::span<const VnObject* const> columns, bool areDividedByClosed = false) const;

  // Returns the shape of which the object is a further part, or else the object itself.
  VnObject& wholeOf(VnObject& object) const;

  // Takes in new objects, and follows changes to the x, width and visibility of the columns. A column keeps its members, and the parts of a
  // shape get the properties that the shape has now. Returns false, and places nothing, if there was no change that concerns places since
  // the last placement.
  bool update();

  // Returns nullopt if a program has moved a heading since the last placement. Its place then says more than this table.
  std::optional<Arrangement> arrangement() const;

  // Arranges a table that has just been built like the one with which its definition was written. The objects that were parts of a shape
  // become parts again. Returns false, and changes nothing, if the arrangement does not belong to these objects.
  bool arrange(Arrangement arrangement);

  // Takes out an object that is leaving its band. The members of a removed column join other columns at the next update.
  void remove(const VnObject& object);

  // Moves a visible column in front of the one at `before`, which may be visibleCount(). Returns false if the order stays the same. Shapes,
  // pictures and headings move with the columns that they cover. If other columns come in between, a shape gets a part over each run of its
  // columns, and a heading stands over the widest.
  bool move(std::size_t from, std::size_t before);

  // Gives a column a constant width, in the units of the definition. Its members grow with it, and so do headings and bars over several
  // columns. The later columns shift with theirs.
  void resize(std::size_t index, int width);

 private:
  enum class Side { before, behind };

  // The closed columns between an open one and the next, or the edge of the table, and the width of the gap there.
  struct ClosedColumns {
    std::size_t count = 0;
    int gap = 0;
  };

  struct Follower {
    VnObject* object;
    Covered covered;

    // Whether the object gets wider with the columns. Otherwise there is only one, from which it keeps its distance.
    bool hasExtentOfColumns;
  };

  // The attributes that an object had after the last placement.
  struct Placed {
    VnAttr x{};
    VnAttr width{};
    VnAttr visible{};

    // While a member is hidden with its column, this is the "visible" that it gets back afterwards.
    std::optional<IntAttr> ownVisible{};

    // The position of a column among the entries.
    std::size_t index = 0;

    // The shapes over a column do not follow it when a program closes it.
    bool isClosedByProgram = false;
  };

  bool isUpToDate(const VnObject& object) const;
  void sortByX();
  void assignMembers(std::span<VnObject* const> objects);
  bool canStandOverColumns(const VnObject& object) const;
  bool standsOver(const VnObject& object, std::size_t index) const;
  std::span<const Entry> entriesUnder(const VnObject& object) const;
  Covered coveredBy(const VnObject& object) const;
  ClosedColumns closedBeside(std::size_t index, Side side) const;
  std::vector<Follower> followers() const;
  void placeWith(std::span<const Follower> followers);
  bool joinColumn(const VnObject& column, VnObject& object);
  std::vector<ColumnRun> placesOver(const Covered& covered, bool isText) const;
  void follow(const Follower& follower);
  bool isArrangementOfTheseObjects(const Arrangement& arrangement) const;
  void placeWithSpread();
  void forgetSpread(const VnObject& object);
  bool updateSpread();
  void place();
  void placeMember(VnObject& member, const VnObject& column, int x);
  void followVisibility(VnObject& member, const VnObject& column);
  void renumberTabOrder();

  VnInstance& vantile_;
  const Scale scale_;
  std::vector<Entry> entries_;
  std::size_t visibleCount_ = 0;
  std::unordered_map<const VnObject*, Placed> placed_;
  std::vector<Spread> spread_;
  bool hasLostObject_ = false;
};

// Returns the extent that the constants of the definition give to an object, in its units.
GridSpan gridSpanOf(const VnObject& object);

// Makes a member wider or narrower. The right end of a line moves, and a vertical line stays vertical. A line without length is horizontal.
void widenGridMember(VnObject& object, long delta);

// Gives a shape or a heading the extent from `left` to `right`. A sloping line keeps at least a width of 1, and so its direction.
void placeBetween(int left, int right, VnObject& object);

// Adds a copy without a name that reaches from `left` to `right`. It is painted directly after the object.
VnObject& repeatBetween(int left, int right, const VnObject& object, VnInstance& vantile);

// A shape or heading has this in its state if a crosstab places it over the columns of its keys. The GridTable does not move it with them.
struct StandsOverKeys {};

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
