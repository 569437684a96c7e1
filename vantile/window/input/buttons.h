#pragma once
// Button objects. The "action" property of a button names something that the Vantile does by itself when the button is clicked, such as
// retrieving, inserting a row or printing. Rows are counted from 0.

#include <optional>
#include <string>

#include "platform/draw/geometry.h"
#include "vantile/record/instance.h"
#include "vantile/render/painters.h"
#include "vantile/window/dragging/handles.h"
#include "vantile/window/editing/cellposition.h"

namespace vn {

enum class ClickedBy { key, mouse };

// Call this when the user presses a button, before anybody is notified. One that he presses with a key, or that stands outside of the
// detail band, acts on the current row. If that has become so without him, he is first taken back to his own.
void beginClick(VnInstance& vantile, const VnButton& button, ClickedBy device);

// Performs the button's action between the notifications VNN_BUTTONCLICKING and VNN_BUTTONCLICKED. `line` is the first row of the line on
// which the button was clicked. Of several quick clicks with the mouse, only the first adds or deletes a row.
void clickButton(VnInstance& vantile, const VnButton& button, long line, ClickedBy device);

// Returns whether a click at `point` turns a page by means of a button. Of several quick clicks there, each turns one.
bool isOnPageButton(VnInstance& vantile, Point point);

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
