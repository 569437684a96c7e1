#pragma once
// What the objects of a band look like on a target.

#include <unordered_map>
#include <vector>

#include "platform/draw/font.h"
#include "platform/draw/geometry.h"
#include "platform/draw/style.h"
#include "vantile/expr/evaluation.h"
#include "vantile/record/instance.h"
#include "vantile/record/objects.h"
#include "vantile/record/value.h"
#include "vantile/render/target.h"

namespace vn {

constexpr int transparentColor = 0x20000000, windowColor = 0x40000000;  // marks of a colour as definitions give it
Color resolveColor(int given);                                          // marks and numbers of system colours lead to what these are now

struct Appearance {
  Rect rect;  // of a line from its left to its right end, both inside
  Font font;
  Color color = 0, background = 0;
  bool opaque = false;
  int alignment = 0, border = 0;
  Pen pen;
  Brush brush = Brush::null();
  bool isHidden = false;                               // with its column of a grid
  Size cornerEllipse{};                                // the ellipse that rounds those of a rectangle
  bool startsAtRight = false, startsAtBottom = false;  // where a line starts
};
class BandAppearances {  // of the objects of a band: made once a target, and for every row only where an expression says so
 public:
  BandAppearances(const VnInstance& vantile, const VnBand& band, const Target& target);
  const Appearance& of(const VnObject& object, Evaluation& at);       // place: in its band, before anything slides or grows
  const Appearance& frameOf(const VnObject& object, Evaluation& at);  // only place and border are those of the row

  class Reader;

 private:
  using Part = void (*)(Reader& from, const VnObject& object, Appearance& look);
  struct Entry {
    Appearance appearance;
    std::vector<Part> varyingFrame, varyingRest;
    std::optional<std::pair<int, int>> gridSpan{};  // from where to where it reaches there
  };
  void placeInGrid(const VnBand& band);
  const Appearance& update(Entry& entry, const std::vector<Part>& parts, const VnObject& object, Evaluation& at) const;
  const VnInstance& vantile_;
  Target target_;
  std::unordered_map<const VnObject*, Entry> entries_;
};

}  // namespace vn
