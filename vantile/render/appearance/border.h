#pragma once
// Draws the borders around objects, and the shaded bevels that make a rectangle look raised or lowered.
// A border lies outside the rectangle of its object.

#include "include/kqvne80.h"
#include "platform/draw/dc.h"
#include "platform/draw/geometry.h"
#include "vantile/record/units.h"
#include "vantile/record/value.h"

namespace vn {

// The values of the "border" property, followed by the two states of a button. Functions that take an int ignore other values.
enum Border {
  noBorder = VNBS_NONE,
  shadowBoxBorder = VNBS_SHADOWBOX,
  boxBorder = VNBS_BOX,
  resizeBorder = VNBS_RESIZE,
  underlineBorder = VNBS_UNDERLINE,
  loweredBorder = VNBS_LOWERED,
  raisedBorder = VNBS_RAISED,
  raisedButtonBorder,
  loweredFlatBorder
};

// Converts a length in pixels of an unzoomed screen into horizontal and vertical pixels of the target. Each is at least 1.
Size scaledPixels(int length, const Scale& scale);

// The width of a border on each of the four sides.
Rect borderWidths(int border, const Scale& scale);

// The distances that a text keeps from the lines at the left and right of its cell.
struct TextPadding {
  int left = 0;
  int right = 0;

  bool operator==(const TextPadding&) const = default;
};

// A border without lines at the sides needs no distance. If `isBesideGridLine` is set, the border does not count, and the text only keeps
// its distance from the next line of a grid.
TextPadding textPaddingInside(int border, bool isBesideGridLine, const Scale& scale);

// Enlarges a rectangle by the widths of its border.
Rect withBorder(Rect rect, int border, const Scale& scale);

// The content of the object is painted before its border. On paper and in the preview it can cover a part of a pixel beyond its edge, and
// would hide a thin border.
void drawBorder(Dc& dc, const Scale& scale, const Rect& rect, int border);

// Like drawBorder, but the 3D styles look etched and the border is interrupted inside `title`.
void drawGroupBoxBorder(Dc& dc, const Scale& scale, const Rect& rect, int border, const Rect& title);

// The outermost and innermost shades of the two halves of a bevel.
struct BevelColors {
  Color leftTop;
  Color leftTopInside;
  Color rightBottom;
  Color rightBottomInside;
};

// Draws a bevel `width` pixels wide along the inside of `outer`, as rings of `ringWidth` pixels. Nothing is drawn inside `excluded`.
void drawBevel(Dc& dc, const Rect& outer, int width, int ringWidth, const BevelColors& colors, const Rect& excluded = {});

}  // namespace vn
