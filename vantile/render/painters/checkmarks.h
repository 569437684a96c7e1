#pragma once
// Where check boxes and radio buttons stand in their cell. Who takes a click or shows the focus there asks here too.

#include "vantile/record/objects.h"
#include "vantile/record/value.h"
#include "vantile/render/appearance.h"
#include "vantile/render/target.h"

namespace vn {

struct MarkRects {
  Rect mark, label;
};
MarkRects checkBoxRects(const VnColumnObject& column, const Appearance& look, const Rect& place, const Target& target);
std::vector<MarkRects> radioButtonRects(const VnColumnObject& column, int count, const Appearance& look, const Rect& place,
                                        const Target& target);  // fewer than `count` where the cell has no room for more

}  // namespace vn
