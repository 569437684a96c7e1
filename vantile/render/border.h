#pragma once
// The borders around objects, and the shaded edges that make a button of a rectangle.

#include "platform/draw/dc.h"
#include "platform/draw/geometry.h"
#include "vantile/record/units.h"
#include "vantile/record/value.h"

namespace vn {

enum Border {
  noBorder,
  shadowBoxBorder,
  boxBorder,
  resizeBorder,
  underlineBorder,
  loweredBorder,
  raisedBorder,
  raisedButtonBorder,
  loweredFlatBorder
};

Size scaledPixels(int length, const Scale& scale);            // of the screen at its usual size; at least 1
Rect borderWidths(int border, const Scale& scale);            // how far it reaches on each side
Rect withBorder(Rect place, int border, const Scale& scale);  // all that it covers
void drawBorder(Dc& dc, const Scale& scale, const Rect& place, int border, bool isGroupBox = false, const Rect& spared = {});

struct BevelColors {  // shades from outside to inside
  Color leftTop, leftTopInside, rightBottom, rightBottomInside;
};
void drawBevel(Dc& dc, const Rect& outside, int width, int step, const BevelColors& edge, const Rect& spared = {});

}  // namespace vn
