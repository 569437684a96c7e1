#pragma once
// Fills and reads the combo boxes in which a design environment lets the user choose the data type of a column. These requests need no
// connection.

#include "hostapi/database/dbblock.h"

namespace mss {

// ---- Request handlers; see the DbOperation of the same name ----

void typeBoxFill(DbTransaction& block);
void typeBoxSelect(DbTransaction& block);
void typeBoxSelection(DbTransaction& block);

}  // namespace mss
