#pragma once
// Button objects carry out an action of their Vantile.

#include <memory>
#include <string>

#include "vantile/record/instance.h"
#include "vantile/record/value.h"
#include "vantile/render/painters.h"
#include "vantile/window/input/drag.h"

namespace vn {

void clickButton(VnInstance& vantile, const VnButton& button, long row);  // row: where it stands, from 0

std::shared_ptr<Drag> beginButtonPress(VnInstance& vantile, Point point);  // null: there is none
struct PressedButton {
  ObjectOnRow button{};
  bool isUnderPointer = false;  // the pointer is still on it
};
PressedButton pressedButton(const VnInstance& vantile);

struct ActiveButton {
  std::string name{};
  long row = -1;  // none
};
ActiveButton activeButton(VnInstance& vantile);  // pressed, or carrying out its action

}  // namespace vn
