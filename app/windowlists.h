#pragma once
// Questions to any window of a Vantile, and its lists, which hold copies of other rows. The programs share this.

#include <string>

#include "include/kqvne80.h"

namespace app {

// Returns what vnDescribe returns, in the active code page.
std::string describeWindow(VnWindow window, const std::string& request);

// Returns whether there is something to retrieve: the rows of a SELECT or a procedure, or the reports of a composite.
bool hasSource(VnWindow window);

// Retrieves the lists of the drop-down columns again, so that they have the rows that others have added meanwhile. The engine itself
// retrieves only lists that are empty.
void refreshLists(VnWindow window);

}  // namespace app
