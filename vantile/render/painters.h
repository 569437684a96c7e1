#pragma once

#include "platform/draw/dc.h"
#include "platform/draw/geometry.h"
#include "platform/draw/region.h"
#include "vantile/expr/evaluation.h"
#include "vantile/record/instance.h"
#include "vantile/record/objects.h"
#include "vantile/record/value.h"
#include "vantile/render/look.h"
#include "vantile/render/target.h"
#include "vantile/rows/view.h"

namespace vn {

struct Painting {
  Dc& dc;
  VnInstance& vantile;
  View& view;
  const Target& target;
  Evaluation& at;
  Region due;
  bool hasFocus = false;
};
using Painter = void (*)(Painting& painting, const VnObject& object, const Look& look, const Rect& place);
extern const Painter painters[15];  // by VnObjectType
void drawBorder(Painting& painting, const Rect& place, int border, bool groupBox = false, const Rect& spared = {});
Rect withBorder(const Rect& place, int border, const Target& target);

}  // namespace vn
