#pragma once
// Some objects move or grow depending on the row: a text with "height.autosize" is as tall as its content, an object with "slideup"
// follows the objects above it, and an object with "slideleft" moves into the space that a short text leaves free.
// ObjectPlacer computes the resulting rectangles, for one line of rows at a time.

#include <memory>
#include <unordered_map>
#include <vector>

#include "platform/draw/geometry.h"
#include "vantile/expr/evaluation.h"
#include "vantile/record/instance.h"
#include "vantile/record/objects.h"
#include "vantile/record/value.h"
#include "vantile/render/appearance/appearance.h"
#include "vantile/render/layout/pageposition.h"
#include "vantile/render/target.h"

namespace vn {

// The row whose value an object displays in the line that begins with `firstRow`. It differs from `firstRow` only where rows are displayed
// side by side, and it may lie beyond the last row.
long dataRowOf(const VnObject& object, long firstRow);

// Whether several texts of a band grow, so that their lines need not be at the same heights.
bool hasSeveralGrowingTexts(const VnBand& band);

// A line is passed as an evaluation positioned on its first row, and the row `endRow` that follows its last.
// Coordinates are pixels relative to the band.
class ObjectPlacer {
 public:
  // `appearances` must belong to the same band and outlive the placer.
  ObjectPlacer(const VnInstance& vantile, const VnBand& band, BandAppearances& appearances, const Target& target);

  // Computes the rectangles for a line. The functions rectOf and pageBreakAbove then refer to that line.
  // With a `position` on pages, each object avoids their edges for itself: texts and nested reports break there, and others move below.
  void placeObjects(Evaluation& evaluation, long endRow, PagePosition position = {});

  // Changes whenever the rectangles are computed anew. Until then, a caller that has placed a line need not do so again.
  long placementNumber() const { return placementNumber_; }

  // The rectangle of an object after sliding and growing. `appearance` is the object's appearance on the same line.
  Rect rectOf(const VnObject& object, const Appearance& appearance) const;

  // Evaluates "visible" on the evaluation's row. Labels ignore that property, because saved label definitions may hide every object.
  bool isVisible(const VnObject& object, Evaluation& evaluation) const;

  // The height that a band with "height.autosize" needs for all visible objects of a line. It is at least the height of the band.
  int heightNeeded(Evaluation& evaluation, long endRow, PagePosition position = {});

  // The nearest position at or above `y` at which a page break cuts neither a line of text nor a picture.
  int pageBreakAbove(Evaluation& evaluation, int y);

 private:
  struct Item {
    const VnObject* object;

    // The place that the definition gives the object, in pixels and in units of the definition.
    Rect designRect;
    Rect definedRect;

    bool grows;

    // Whether the height of the row determines where the item is. Then it neither moves other items nor makes the row higher.
    bool followsRowHeight;

    // This is set for a nested report that begins a page of its own.
    bool startsPage = false;

    // The indexes of the items that determine how far this item slides.
    std::vector<int> leftNeighbours{};
    std::vector<int> upperNeighbours{};

    // Whether another item has this item among its left neighbours.
    bool isLeftNeighbour = false;

    // Whether the item varies by row or is the neighbour of one that does. The others are placed only on pages.
    bool moves = false;

    // The remaining members describe the current line.
    bool isVisible = true;
    Rect unmovedRect{};
    Rect rect{};
    int contentRight = 0;  // Where the displayed text ends
  };

  struct Line {
    long firstRow;
    long endRow;
    PagePosition position;
  };

  bool isLeftOf(const Item& other, const Item& item) const;
  bool isAbove(const Item& other, const Item& item) const;
  void findNeighbours(Item& item);
  bool variesByRow(const Item& item) const;

  // Returns false, and does not move, if the line is too short to have a row for the object.
  static bool moveToRowOf(const VnObject& object, const Line& line, Evaluation& evaluation);

  void slideUp(Item& item) const;
  void slideLeft(Item& item) const;
  void moveToNewPage(Item& item, PagePosition position) const;
  void placeReport(Item& item, const Evaluation& evaluation, PagePosition position) const;
  static void stayBelow(const std::vector<const Item*>& pushed, Item& item);
  static void avoidPageEdge(Item& item, const Appearance& appearance, PagePosition position);
  void placeVertically(Evaluation& evaluation, const Line& line);
  void placeHorizontally(Evaluation& evaluation, const Line& line);

  BandAppearances& appearances_;
  const Target target_;
  const Scale unzoomedScreen_;

  const bool isLabel_;

  // All objects of the band, from top to bottom.
  std::vector<Item> items_;

  std::unordered_map<const VnObject*, int> indexes_;

  // The indexes of those that move, from left to right.
  std::vector<int> movingByLeft_;

  long placementNumber_ = 0;

  // Whether the objects of the current line avoid the edges of pages.
  bool isOnPages_ = false;

  // The height needed on every row, by the band itself and by the items that never move.
  int minimumHeight_;

  // The free space below the lowest object of the definition, which is preserved when the band grows.
  int bottomGap_ = 0;
};

// Everything that is needed to position and paint the objects of one band on one target.
struct BandObjects {
  BandObjects(const VnInstance& vantile, const VnBand& band, const Target& target)
      : appearances(vantile, band, target), placer(vantile, band, appearances, target) {}
  BandObjects(const BandObjects&) = delete;

  BandAppearances appearances;
  ObjectPlacer placer;
};

// Returns the BandObjects of a band, which are cached until the definition or the target changes.
std::shared_ptr<BandObjects> bandObjectsOf(const VnInstance& vantile, const VnBand& band, const Target& target);

}  // namespace vn
