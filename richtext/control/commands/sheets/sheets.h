#pragma once
// The five property sheets of a control. Each function shows one modally, and returns whether it was applied.

#include <string>

#include "richtext/control/control.h"

namespace richtext::control {

bool showControlSheet(Control& control);

// Shows the sheet of an input field or of a computed field. The field is at the caret and has this name.
bool showFieldSheet(Control& control, const std::string& name);

// Shows the sheet of a computed field that is to be inserted at the caret.
bool showNewComputeSheet(Control& control);

bool showSelectedTextSheet(Control& control);
bool showPictureSheet(Control& control);

}  // namespace richtext::control
