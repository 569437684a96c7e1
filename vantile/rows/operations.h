#pragma once
// The operations that change a Vantile's rows and then notify every window that displays them: sort, filter, insert, remove and store.
//
// The listeners run application code, so each of these functions may throw VantileGone, and the rows may have changed again by the time it
// returns. Rows are indexes into the primary buffer, from 0; columns are numbered from 1. For a Vantile that shares another's rows, the
// sort order, filter and groups of the primary Vantile apply.

#include <string_view>

#include "hostapi/database/dbblock.h"
#include "vantile/expr/expression.h"
#include "vantile/record/instance.h"
#include "vantile/rows/store/rows.h"
#include "vantile/rows/store/rowslistener.h"

namespace vn {

class TrackedRow;
class View;

// ---- Sorting and filtering ----

// The steps of `arrangeRows`, which run in this order.
enum ArrangeStep : unsigned {
  sortStep = 1,
  // Hides the rows that fail the filter. If the filter has changed, the hidden rows come back first, and in that case the rows are sorted.
  filterStep = 2,
  // Reorders whole groups by the sort order of their group statement.
  groupSortStep = 4,
  allArrangeSteps = sortStep | filterStep | groupSortStep
};

// Returns the condition that hides rows, or null if there is none. A filter that did not compile is ignored.
ExpressionPtr filterOf(const VnTable& table);

// Fetches the rows that have not come yet, runs the steps, a combination of ArrangeStep values, and sends the windows back to the first
// row. Returns false if the database fails, or if a function of the host has inserted, removed or moved rows meanwhile, which ends the
// steps.
bool arrangeRows(VnInstance& vantile, unsigned steps = allArrangeSteps);

// Arranges rows that have come from a file or a full state. The filter runs only if it reads nothing but a row's own columns: one such as
// "price > average" would hide more rows each time. Otherwise rows that arrived hidden stay hidden.
void arrangeLoadedRows(VnInstance& vantile);

// Does the same after a partner's changes have been stored. The windows keep their current cell and scroll position. `mapping` dates from
// before the change. What somebody is typing is accepted before the filter runs; if it is refused, the filter does not run.
void arrangeChangedRows(VnInstance& vantile, const RowMapping& mapping);

// Does the same after new rows have joined those that were there. The filter tests all of them.
void arrangeReceivedRows(VnInstance& vantile, const RowMapping& mapping);

enum class RowSource { database, file };

// Runs all steps on the new rows of a child Vantile, which may have a view for each row of its parent. Those from a file are filtered as
// `arrangeLoadedRows` does it.
void arrangeChildRows(VnInstance& child, View& childView, RowSource source = RowSource::database);

// Filters and groups the rows that a retrieve as needed has added. The windows keep their current cell and scroll position.
void arrangeAppendedRows(VnInstance& vantile);

// Runs only the group sort. The windows keep their current cell and scroll position.
void sortGroups(VnInstance& vantile);

// These set the sort order or the filter for the next `arrangeRows`; a blank text removes it. They return false and change nothing if the
// text is invalid. An invalid filter is also reported in a message box.
bool setSort(VnInstance& vantile, std::string_view text);
bool setFilter(VnInstance& vantile, std::string_view text);

// ---- Adding, changing and removing rows ----

// Moves the rows of the definition's data statement into the buffers and arranges them.
void loadDataStatement(VnInstance& vantile);

// Ends a retrieve that has not brought all rows yet, and empties all three buffers.
void discardRows(VnInstance& vantile);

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
