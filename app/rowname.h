#pragma once
// Names a row in a message by what the user sees of it, because neither windows nor pages show the numbers of rows. The programs share
// this.

#include <string>

#include "include/kqvne80.h"

namespace app {

// Returns the first texts of a row in quotes, such as "12, Claw hammer, Hand tools", in UTF-8, and as many more as tell it from the rows
// near it. Those of key columns come first. Returns an empty text if the user sees none of them.
std::string nameRow(VnWindow window, int row);

}  // namespace app
