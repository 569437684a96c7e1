#pragma once
// Calls a stored procedure with typed values instead of a text, and stores its outputs and its return status in the host's records.

#include "hostapi/database/dbblock.h"

namespace mss {

// ---- Request handlers; see the DbOperation of the same name ----

void callProcedure(DbTransaction& block);
void nextProcedureResult(DbTransaction& block);

}  // namespace mss
