#pragma once
// Gives expressions access to what only a window knows, such as the current row, the text being typed and the properties.

#include "vantile/record/instance.h"

namespace vn {

// Makes the window the LayoutInfo of the Vantile's expressions.
void installWindowInfo(VnInstance& vantile);

}  // namespace vn
