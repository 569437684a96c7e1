#pragma once
// Turns a new window into a control: makes its record, its engine and its bars, and applies the initial attributes and texts.

#include "richtext/control/control.h"

namespace richtext::control {

// Returns false if the control cannot be used, because its engine could not be created or the owner has destroyed the window.
bool createControl(Window window, const RtcCreateParams& params);

}  // namespace richtext::control
