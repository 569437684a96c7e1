#pragma once
// Cuts the WHERE or HAVING clause of a statement into the conditions that a design environment shows as the rows of a grid.
// This works on the text alone and needs no connection.

#include "hostapi/database/dbblock.h"

namespace mss {

// The handler of DbOperation::parseConditions.
void parseConditions(DbTransaction& block);

}  // namespace mss
