#pragma once
// Cursor mode, and the requests that deliver rows in the host's slots (DbTransaction::describedColumns).
// A connection is in cursor mode after DbOperation::shareConnection. There a SELECT opens a cursor, UPDATE and DELETE change the cursor's
// current row, and the slots receive the cursor's rows. On any other connection the slots receive the rows of the pending result set.

#include "hostapi/database/dbblock.h"

namespace mss {

// Carries out the statement in the block on a connection that is in cursor mode.
void executeOnCursor(DbTransaction& block);

// ---- Request handlers; see the DbOperation of the same name ----

void cursorColumnCount(DbTransaction& block);
void cursorDescribe(DbTransaction& block);
void cursorBind(DbTransaction& block);

// This handles all the operations from cursorFetchNext to cursorFetchLast.
void cursorFetch(DbTransaction& block);

}  // namespace mss
