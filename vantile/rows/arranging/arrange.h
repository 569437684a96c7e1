#pragma once
// Sorts, filters and groups a Vantile's rows, and then notifies every window that displays them. No rows are fetched here; see
// operations/rowoperations.h.
//
// The listeners run application code, so each of these functions may throw VantileGone, and the rows may have changed again by the time it
// returns. For a Vantile that shares another's rows, the sort order, filter and groups of the primary Vantile apply.

#include <string_view>

#include "vantile/expr/expression.h"
#include "vantile/record/instance.h"
#include "vantile/record/table.h"
#include "vantile/rows/store/view.h"

namespace vn {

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

// Runs the steps, a combination of ArrangeStep values, and sends the windows back to the first row. All rows must have come; `arrangeRows`
// sees to that. Returns false if a function of the host has inserted, removed or moved rows meanwhile, which ends the steps.
bool arrangeCompleteRows(VnInstance& vantile, unsigned steps = allArrangeSteps);

// Returns the steps for rows that have come from a file or a full state. The filter is one only if it reads nothing but a row's own
// columns: one such as "price > average" would hide more rows each time. Otherwise rows that arrived hidden stay hidden.
unsigned stepsForLoadedRows(VnInstance& vantile);

// Runs these steps after a partner's changes have been stored. The windows keep their current cell and scroll position. `mapping` dates
// from before the change. What somebody is typing is accepted before the filter runs; if it is refused, the filter does not run.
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

}  // namespace vn
