#pragma once
// How each type of object is drawn.

#include "platform/draw/dc.h"
#include "platform/draw/geometry.h"
#include "platform/draw/region.h"
#include "vantile/expr/evaluation.h"
#include "vantile/record/instance.h"
#include "vantile/record/objects.h"
#include "vantile/record/value.h"
#include "vantile/render/appearance.h"
#include "vantile/render/target.h"
#include "vantile/rows/store/view.h"

namespace vn {

struct ObjectOnRow {
  const VnObject* object = nullptr;
  long row = -1;
  bool operator==(const ObjectOnRow&) const = default;
};
struct PaintContext {
  Dc& dc;
  VnInstance& vantile;
  View& view;
  const Target& target;
  Evaluation& evaluation;
  Region dirtyRegion;
  ObjectOnRow focusedCell{}, pressedButton{};  // the cell that has the focus, the button that was pressed
  bool isButtonDown = false;                   // the mouse still holds it
};
using Painter = void (*)(PaintContext& painting, const VnObject& object, const Appearance& look, const Rect& place);
extern const Painter painters[15];  // by VnObjectType; null: it draws nothing

}  // namespace vn
