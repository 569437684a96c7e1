#pragma once
// Button objects. The "action" property of a button names something that the Vantile does by itself when the button is clicked, such as
// retrieving, inserting a row or printing. Rows are counted from 0.

#include <optional>
#include <string>

#include "platform/draw/geometry.h"
#include "vantile/record/instance.h"
#include "vantile/render/painting/paintcontext.h"
#include "vantile/rows/store/trackedrow.h"
#include "vantile/window/dragging/handles.h"
#include "vantile/window/editing/cellposition.h"

namespace vn {

// Performs the button's action between the notifications VNN_BUTTONCLICKING and VNN_BUTTONCLICKED. `line` is the first row of the line on
// which the button was clicked. `currentRowAtClick` was the current row when the user pressed the key or the mouse button. If it has gone,
// nothing is deleted in its place.
void clickButton(VnInstance& vantile, const VnButton& button, long line, TrackedRow currentRowAtClick);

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

struct ActiveButton {
  std::string name{};
  long row = noRow;
};

// Returns the button that is pressed or is performing its action. The result is empty if there is none.
ActiveButton activeButton(VnInstance& vantile);

}  // namespace vn
