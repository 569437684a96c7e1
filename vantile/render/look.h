#pragma once

#include "platform/draw/font.h"
#include "platform/draw/geometry.h"
#include "platform/draw/style.h"
#include "vantile/expr/evaluation.h"
#include "vantile/record/instance.h"
#include "vantile/record/objects.h"
#include "vantile/record/value.h"
#include "vantile/render/target.h"

namespace vn {

struct Look {
  Rect place;
  Font font;
  Color color = 0, background = 0;
  bool opaque = false;
  int alignment = 0, border = 0;
  Pen pen;
  Brush brush = Brush(0);
};
class Looks {  // of the objects of a band: made once a target, and for every row only where an expression says so
 public:
  Looks(const VnInstance& vantile, const VnBand& band, const Target& target);
  const Look& of(const VnObject& object, Evaluation& at);  // place: in its band, before anything slides or grows
  bool moves() const;                                      // something slides or grows: ask `Places`
};

}  // namespace vn
