#pragma once
// The button that opens a drop-down.

#include "platform/draw/dc.h"
#include "vantile/record/objects.h"
#include "vantile/record/units.h"
#include "vantile/record/value.h"

namespace vn {

void drawArrowButton(Dc& dc, const Scale& scale, const Rect& place);

struct DropDownRects {
  Rect field, button;  // no button where the list is always open
  Rect textArea;       // of `text`: where its letters stand
};
DropDownRects dropDownRects(const VnColumnObject& column, const Rect& place, const Scale& scale);

}  // namespace vn
