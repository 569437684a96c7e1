#pragma once
// Objects that move and grow with what a row holds: into the room that a shorter text leaves, below a longer one.

#include <unordered_map>
#include <vector>

#include "platform/draw/geometry.h"
#include "vantile/expr/evaluation.h"
#include "vantile/record/instance.h"
#include "vantile/record/objects.h"
#include "vantile/record/value.h"
#include "vantile/render/appearance.h"
#include "vantile/render/target.h"

namespace vn {

long dataRowOf(const VnObject& object, long first);  // of those that stand side by side

class ObjectPlacer {  // of the objects of a band, on one line of rows after the other
 public:
  ObjectPlacer(const VnBand& band, BandAppearances& looks, const Target& target);
  void placeObjects(Evaluation& at, long end);                           // for the rows from where `at` stands to `end`, side by side
  Rect rectOf(const VnObject& object, const Appearance& usually) const;  // in the band
  int heightNeeded(Evaluation& at, long end);                            // by a band that grows
  int pageBreakAbove(Evaluation& at, int y);                             // the nearest place above that cuts no line of text and no picture

 private:
  struct Item {
    const VnObject* object;
    Rect designRect;                                       // where the definition has it
    std::vector<int> leftNeighbours{}, upperNeighbours{};  // the items that decide how far it slides
    bool isLeftNeighbour = false;                          // it stands in a `left`
    bool isVisible = true;                                 // the rest is of the row
    Rect unmovedRect{}, rect{};                            // before and after it slides or grows
    int contentRight = 0;                                  // of what it shows, from the left
  };
  void findNeighbours(Item& item);
  struct Line {
    long first, end;
  };
  static bool moveToRowOf(const Line& line, const VnObject& object, Evaluation& at);
  void placeVertically(Evaluation& at, const Line& line);
  void placeHorizontally(Evaluation& at, const Line& line);

  BandAppearances& appearances_;
  std::vector<Item> items_;                      // from top to bottom
  std::vector<int> movingByTop_, movingByLeft_;  // those whose place depends on the row, with those that move them; in both orders
  std::unordered_map<const VnObject*, int> movingIndexes_;  // of these
  int bandHeight_, bottomGap_;                              // of the band; below its lowest object
};

}  // namespace vn
