#pragma once
// The geometry of a drop-down cell, which consists of a text field and an arrow button. The painter, the edit window and the mouse
// handling all take it from here.

#include "platform/draw/geometry.h"
#include "vantile/record/objects.h"
#include "vantile/record/units.h"
#include "vantile/record/value.h"

namespace vn {

// The properties that drop-down lists and drop-down Vantiles have in common. For other edit styles all members are false.
struct DropDownOptions {
  bool isDropDown = false;
  bool showList = false;
  bool allowEdit = false;
  bool useAsBorder = false;
  bool autoHScroll = false;
};

DropDownOptions dropDownOptionsOf(const VnEditStyle& style);

struct DropDownRects {
  Rect field;

  // This is empty if the list is always open.
  Rect button;

  // The part of `button` inside its bevel, in which the arrow is drawn.
  Rect arrowArea;

  // The part of `field` in which the text is drawn.
  Rect textArea;
};

// Divides the rectangle of a cell. `style` is the drop-down style that the cell has, which in query mode may not be the column's.
DropDownRects dropDownRects(const VnColumnObject& column, const VnEditStyle& style, const Rect& cell, const Scale& scale);

}  // namespace vn
