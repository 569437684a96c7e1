#pragma once
// The RtcEventCode events that a control sends to its parent window, or to the handler that was set with rtcSetEventHandler.

#include <initializer_list>

#include "richtext/control/control.h"

namespace richtext::control {

// Returns what the owner returns. It may destroy the control's window.
Param sendEvent(Control& control, RtcEventCode event, std::initializer_list<Param> arguments = {});

}  // namespace richtext::control
