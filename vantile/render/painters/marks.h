#pragma once
// Where check boxes and radio buttons stand in their cell. Who takes a click or shows the focus there asks here too.

#include "vantile/record/objects.h"
#include "vantile/record/value.h"
#include "vantile/render/look.h"
#include "vantile/render/target.h"

namespace vn {

struct MarkPlace {
  Rect mark, label;
};
MarkPlace placeOfCheckBox(const VnColumnObject& column, const Look& look, const Rect& place, const Target& target);
std::vector<MarkPlace> placesOfRadioButtons(const VnColumnObject& column, int count, const Look& look, const Rect& place,
                                            const Target& target);  // fewer than `count` where the cell has no room for more

}  // namespace vn
