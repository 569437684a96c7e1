// Some objects move or grow depending on the row: a text with "height.autosize" is as tall as its content, an object with "slideup"
// follows the objects above it, and an object with "slideleft" moves into the space that a short text leaves free.
// ObjectPlacer computes the resulting rectangles, for one line of rows at a time.
#pragma once

#include <memory>
#include <unordered_map>
#include <vector>

#include "platform/draw/geometry.h"
#include "vantile/expr/evaluation.h"
#include "vantile/record/instance.h"
#include "vantile/record/objects.h"
#include "vantile/record/value.h"
#include "vantile/render/appearance.h"
#include "vantile/render/layout.h"
#include "vantile/render/target.h"

namespace vn {

// The row whose value an object displays in the line that begins with `firstRow`. It differs from `firstRow` only where rows are displayed
// side by side, and it may lie beyond the last row.
long dataRowOf(const VnObject& object, long firstRow);

// Returns whether several objects of the band grow with their texts. In a row that is higher than a page, each object of such a band avoids
// the edges of the pages for itself, because the texts need not have lines at the same heights.
bool hasSeveralGrowingTexts(const VnBand& band);

// Reaches from the top of the highest to the bottom of the lowest object or line of text that an edge cuts. If there is none, both are the
// position of the edge.
struct CutContent {
  int top = 0;
  int bottom = 0;
};

// A line is passed as an evaluation positioned on its first row, and the row `endRow` that follows its last.
// Coordinates are pixels relative to the band.
class ObjectPlacer {
 public:
  // `appearances` must belong to the same band and outlive the placer.
  ObjectPlacer(const VnInstance& vantile, const VnBand& band, BandAppearances& appearances, const Target& target);

  // Computes the rectangles for a line. The functions rectOf, pageBreakAbove and contentCutAt then refer to that line.
  // With a `position` on pages, nested reports break at their edges and other objects move below them.
  void placeObjects(Evaluation& evaluation, long endRow, PagePosition position = {});

  // The rectangle of an object after sliding and growing. `appearance` is the object's appearance on the same line.
  Rect rectOf(const VnObject& object, const Appearance& appearance) const;

  // Evaluates "visible" on the evaluation's row. Labels ignore that property, because saved label definitions may hide every object.
  bool isVisible(const VnObject& object, Evaluation& evaluation) const;

  // The height that a band with "height.autosize" needs for all visible objects of a line. It is at least the height of the band.
  int heightNeeded(Evaluation& evaluation, long endRow, PagePosition position = {});

  // The height that a line needs on pages if its band has the fixed height `height`. It is higher if objects have moved to the next page.
  int heightOnPages(Evaluation& evaluation, long endRow, PagePosition position, int height);

  // The nearest position at or above `y` at which a page break cuts neither a line of text nor a picture.
  int pageBreakAbove(Evaluation& evaluation, int y);

  // The lines of text and the pictures that the edge of a window or a page at `y` cuts. What is higher than `maxHeight` does not count.
  CutContent contentCutAt(Evaluation& evaluation, int y, int maxHeight);

  // The height that a page must have so that it can show the highest line of text whole.
  int heightOfHighestText(Evaluation& evaluation);

  // Whether a visible object of the line reaches below `y`.
  bool hasObjectBelow(Evaluation& evaluation, int y);

 private:
  struct Item {
    const VnObject* object;
    Rect designRect;

    // The same in the units of the definition. It decides which objects slide, so that they slide on every target.
    Rect definedRect;

    bool grows;

    // This is set for a nested report that begins a page of its own.
    bool startsPage = false;

    // The indexes of the items that determine how far this item slides.
    std::vector<int> leftNeighbours{};
    std::vector<int> upperNeighbours{};

    // Whether another item has this item among its left neighbours.
    bool isLeftNeighbour = false;

    // Whether the item varies by row, or has such a neighbour. On pages every item can move.
    bool moves = false;

    // The remaining members describe the current line.
    bool isVisible = true;
    Rect unmovedRect{};
    Rect rect{};

    // The place that an item which does not slide would have without pages.
    Rect endlessRect{};
    int contentRight = 0;  // Where the displayed text ends
  };

  struct Line {
    long firstRow;
    long endRow;
    PagePosition position;
  };

  void findNeighbours(Item& item, Size pixel);
  bool variesByRow(const Item& item) const;

  // Returns false, and does not move, if the line is too short to have a row for the object.
  static bool moveToRowOf(const VnObject& object, const Line& line, Evaluation& evaluation);

  void slideUp(Item& item) const;
  void slideLeft(Item& item) const;
  void moveToNewPage(Item& item, PagePosition position) const;
  void placeReport(Item& item, const Evaluation& evaluation, PagePosition position) const;
  static void stayBelow(const std::vector<const Item*>& pushed, Item& item);
  void avoidPageEdge(Item& item, const Appearance& appearance, Evaluation& evaluation, PagePosition position) const;
  void placeVertically(Evaluation& evaluation, const Line& line);
  void followHeadings();
  void placeHorizontally(Evaluation& evaluation, const Line& line);

  BandAppearances& appearances_;
  const Target target_;

  const bool isLabel_;

  // Whether the band is as high as its highest heading, which is so in the last header band of a crosstab.
  bool growsWithHeadings_ = false;

  // All objects of the band, from top to bottom.
  std::vector<Item> items_;

  std::unordered_map<const VnObject*, int> indexes_;

  // The indexes of the items that move without pages, from left to right.
  std::vector<int> movingByLeft_;

  // Whether the current line was placed on pages.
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
