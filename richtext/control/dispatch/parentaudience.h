#pragma once
// The audience of a control that an application has placed in a window of its own: the parent window, which gets the events.

#include <memory>

#include "richtext/control/control.h"

namespace richtext::control {

std::shared_ptr<Audience> makeParentAudience(Control& control);

}  // namespace richtext::control
