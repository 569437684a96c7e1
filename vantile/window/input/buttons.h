#pragma once
// Button objects. The "action" property of a button names something that the Vantile does by itself when the button is clicked, such as
// retrieving, inserting a row or printing. Rows are counted from 0.

#include <string>

#include "vantile/record/instance.h"
#include "vantile/rows/store/trackedrow.h"
#include "vantile/window/cellposition.h"

namespace vn {

// Performs the button's action between the notifications VNN_BUTTONCLICKING and VNN_BUTTONCLICKED. `line` is the first row of the line on
// which the button was clicked. `currentRowAtClick` was the current row when the user pressed the key or the mouse button. If another row
// is current by now, that one is not deleted.
void clickButton(VnInstance& vantile, const VnButton& button, long line, TrackedRow currentRowAtClick);

struct ActiveButton {
  std::string name{};
  long row = noRow;
};

// Returns the button that is performing its action. The result is empty if there is none.
ActiveButton buttonInAction(VnInstance& vantile);

}  // namespace vn
