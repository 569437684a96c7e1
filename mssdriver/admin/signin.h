#pragma once
// The connect of a design environment, which asks the user for what is missing in the dialogs Login and Change Database, and the entries
// of its administration menu.

#include "hostapi/database/dbblock.h"

namespace mss {

// ---- Request handlers; see the DbOperation of the same name ----

void interactiveConnect(DbTransaction& block);
void administrationMenu(DbTransaction& block);

}  // namespace mss
