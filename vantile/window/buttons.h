#pragma once
// Button objects carry out an action of their Vantile.

#include <memory>
#include <string>

#include "vantile/record/instance.h"
#include "vantile/record/value.h"
#include "vantile/render/painters.h"
#include "vantile/window/drag.h"

namespace vn {

void clickButton(VnInstance& vantile, const VnButton& button, long row);  // row: where it stands, from 0

std::shared_ptr<Drag> pressButton(VnInstance& vantile, Point point);  // null: there is none
struct PressedButton {
  ObjectOnRow button{};
  bool isDown = false;  // the pointer is still on it
};
PressedButton pressedButton(const VnInstance& vantile);

struct NamedButton {
  std::string name{};
  long row = -1;  // none
};
NamedButton buttonInUse(VnInstance& vantile);  // pressed, or carrying out its action

}  // namespace vn
