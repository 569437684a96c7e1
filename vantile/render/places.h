#pragma once
// Objects that move and grow with what a row holds: into the room that a shorter text leaves, below a longer one.

#include <unordered_map>
#include <vector>

#include "platform/draw/geometry.h"
#include "vantile/expr/evaluation.h"
#include "vantile/record/instance.h"
#include "vantile/record/objects.h"
#include "vantile/record/value.h"
#include "vantile/render/look.h"
#include "vantile/render/target.h"

namespace vn {

long rowShownBy(const VnObject& object, long first);  // of those that stand side by side

class Places {  // of the objects of a band, on one line of rows after the other
 public:
  Places(const VnBand& band, Looks& looks, const Target& target);
  void workOut(Evaluation& at, long end);                      // for the rows from where `at` stands to `end`, side by side
  Rect of(const VnObject& object, const Look& usually) const;  // in the band
  int heightNeeded(Evaluation& at, long end);                  // by a band that grows
  int betweenLines(Evaluation& at, int y);                     // the nearest place above that cuts no line of text and no picture

 private:
  struct Item {
    const VnObject* object;
    Rect design;                       // where the definition has it
    std::vector<int> left{}, above{};  // the items that decide how far it slides
    bool decidesAcross = false;        // it stands in a `left`
    bool isShown = true;               // the rest is of the row
    Rect usual{}, place{};             // before and after it slides or grows
    int end = 0;                       // of what it shows, from the left
  };
  void findNeighbours(Item& item);
  struct Line {
    long first, end;
  };
  static bool standOn(const Line& line, const VnObject& object, Evaluation& at);
  void placeDown(Evaluation& at, const Line& line);
  void placeAcross(Evaluation& at, const Line& line);

  Looks& looks_;
  std::vector<Item> items_;                           // from top to bottom
  std::vector<int> moving_, fromLeft_;                // those whose place depends on the row, with those that move them; in both orders
  std::unordered_map<const VnObject*, int> numbers_;  // of these
  int height_, gap_;                                  // of the band; below its lowest object
};

}  // namespace vn
