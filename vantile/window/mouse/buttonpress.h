#pragma once
// Pressing a button object with the mouse, which is a drag.

#include <optional>

#include "platform/draw/geometry.h"
#include "vantile/record/instance.h"
#include "vantile/render/painting/paintcontext.h"
#include "vantile/window/input/buttons.h"
#include "vantile/window/mouse/handle.h"

namespace vn {

// The HandleFinder for buttons. The button is clicked if the mouse is released over it.
std::optional<Handle> findButtonHandle(VnInstance& vantile, Point point);

struct PressedButton {
  // The object is null if no button is pressed. The owner may have destroyed it, so the pointer is only good for comparing.
  ObjectOnRow button{};

  // The button is painted pushed in only while this is true.
  bool isUnderPointer = false;
};

// Returns the button on which the user is holding the mouse button down.
PressedButton pressedButton(const VnInstance& vantile);

// Returns the button that is pressed or is performing its action. The result is empty if there is none.
ActiveButton activeButton(VnInstance& vantile);

}  // namespace vn
