#pragma once
// Brings everything in a window up to date after its rows have changed or have taken other places.

#include "vantile/record/instance.h"

namespace vn {

// Makes the window follow all later changes to its rows, including those made through other windows that share them, and makes the editor,
// the nested reports and the parent follow each refresh.
void listenToChanges(VnInstance& vantile);

}  // namespace vn
