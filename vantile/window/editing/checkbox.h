#pragma once
// Changes the value of a current cell that is a check box or a group of radio buttons. Such a cell has no edit window: it is painted like
// any other, and each click or key is accepted at once. Every function does nothing if the current cell has another edit style.

#include "platform/draw/geometry.h"
#include "vantile/record/instance.h"

namespace vn {

// Gives the check box its next state: on, off, and "other" if it has a third.
void toggleCheckBox(VnInstance& vantile);

// Selects the radio button with this index in the column's code table, counted from 0.
void selectRadioButton(VnInstance& vantile, int index);

enum class RadioStep { previous, next };

// Selects the neighbour of the selected radio button, or the first button if none is selected. It does not wrap around.
void stepRadioButton(VnInstance& vantile, RadioStep step);

// Toggles the check box, or selects the radio button at `point`, if the point is inside the cell. It is in client pixels.
void clickCheckBoxOrRadio(VnInstance& vantile, Point point);

}  // namespace vn
