#pragma once
// Check boxes and radio buttons: cells without a window of their own.

#include "vantile/record/instance.h"
#include "vantile/record/value.h"

namespace vn {

void toggleCheckBox(VnInstance& vantile);  // of the current cell, if it has one

enum { previousRadio = -1, nextRadio = -2 };
bool isRadioCell(VnInstance& vantile);
bool selectRadioButton(VnInstance& vantile, int which);  // from 0, or one of the two above; true: the value is another one

std::optional<Rect> checkLabelRect(VnInstance& vantile);      // of the box, or of the button that is chosen
void clickCheckBoxOrRadio(VnInstance& vantile, Point point);  // whichever of them stands there

}  // namespace vn
