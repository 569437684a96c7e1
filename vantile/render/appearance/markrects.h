#pragma once
// The geometry of check boxes and radio buttons inside their cell. The painters, the mouse handling and the focus rectangle all take it
// from here.

#include <vector>

#include "vantile/record/objects.h"
#include "vantile/record/value.h"
#include "vantile/render/appearance/appearance.h"
#include "vantile/render/target.h"

namespace vn {

// Whether an object is a column with the check box or radio buttons style.
bool hasMarks(const VnObject& object);

// The distance from a radio button's circle to the edge of its cell and to its dot, in pixels of an unzoomed screen.
inline constexpr int radioButtonInset = 3;

struct MarkRects {
  // The square of a check box or the circle of a radio button.
  Rect mark;
  Rect label;
};

// The column must have the check box style.
MarkRects checkBoxRects(const VnColumnObject& column, const Appearance& appearance, const Rect& cell, const Target& target);

// Arranges `count` buttons from top to bottom, one column after the other. Buttons for which the cell has no space are left out.
// The column must have the radio buttons style.
std::vector<MarkRects> radioButtonRects(const VnColumnObject& column, int count, const Appearance& appearance, const Rect& cell,
                                        const Target& target);

}  // namespace vn
