#pragma once
// The operations with which users and applications change a Vantile's rows. Those that need all rows first fetch what has not come yet, and
// all notify every window that displays the rows.
//
// The listeners run application code, so each of these functions may throw VantileGone, and the rows may have changed again by the time it
// returns. Rows are indexes into the primary buffer, from 0; columns are numbered from 1.

#include "hostapi/database/dbblock.h"
#include "vantile/record/instance.h"
#include "vantile/record/value.h"
#include "vantile/rows/arranging/arrange.h"
#include "vantile/rows/store/trackedrow.h"

namespace vn {

// Fetches the rows that have not come yet, runs the steps, a combination of ArrangeStep values, and sends the windows back to the first
// row. Returns false if the database fails, or if a function of the host has inserted, removed or moved rows meanwhile, which ends the
// steps.
bool arrangeRows(VnInstance& vantile, unsigned steps = allArrangeSteps);

// Arranges rows that have come from a file or a full state. The filter runs only if it reads nothing but a row's own columns: one such as
// "price > average" would hide more rows each time. Otherwise rows that arrived hidden stay hidden.
void arrangeLoadedRows(VnInstance& vantile);

// Moves the rows of the definition's data statement into the buffers and arranges them.
void loadDataStatement(VnInstance& vantile);

// The next three functions work on the displayed rows, which in query mode are the criteria.

// Sets an item without validation. The row and the column must exist.
void storeItem(VnInstance& vantile, long row, int column, const DbValue& value);

// Does the same wherever the row has moved, also if a filter hides it now. Does nothing if the row has gone.
void storeItem(VnInstance& vantile, const TrackedRow& row, int column, const DbValue& value);

// Returns the items of the row wherever it has moved, or null if it has gone.
const Cell* findCells(VnInstance& vantile, const TrackedRow& row);

// Inserts a row with the columns' initial values in front of the row `before`, or at the end if there is no such row. Returns the index
// that it has after the listeners, which may have moved it, or -1 if they have removed it or the Vantile has no table.
long insertRow(VnInstance& vantile, long before);

// Removes a row as Rows::remove does. The row must exist.
void removeRow(VnInstance& vantile, long row);

}  // namespace vn
