#pragma once
// The mouse pointer over the text of a control.

#include <string_view>

#include "richtext/control/control.h"

namespace richtext::control {

// Sets its shape by a name such as "IBeam!". An unknown name gives the arrow.
void setPointer(Control& control, std::string_view name);

}  // namespace richtext::control
