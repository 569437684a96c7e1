#pragma once
// Changes that everybody sees; telling the watchers is their last step

#include <functional>
#include <string_view>

#include "hostapi/database/dbblock.h"
#include "vantile/record/instance.h"
#include "vantile/record/value.h"
#include "vantile/rows/store/rowslistener.h"

namespace vn {

enum ArrangeStep : unsigned { sortStep = 1, filterStep = 2, groupSortStep = 4, allArrangeSteps = 7 };
void arrangeRows(VnInstance& vantile, unsigned steps = allArrangeSteps);  // follows every replacement of rows
bool setSort(VnInstance& vantile, std::string_view text);                 // for the next `arrange`; false: wrong, and the old one stays
bool setFilter(VnInstance& vantile, std::string_view text);               // the same; tells the person what is wrong

// Filters and groups the rows that a retrieve as needed has added, without sending the windows back to the first row.
void arrangeAppendedRows(VnInstance& vantile);

// Reorders whole groups by their sort keys. The windows keep their current cell and scroll position.
void sortGroups(VnInstance& vantile);

// Calls `notification` for every listener of the Vantile's rows. Throws VantileGone if a listener destroyed the Vantile.
void notifyRowsListeners(VnInstance& vantile, const std::function<void(RowsListener&)>& notification);

void loadDataStatement(VnInstance& vantile);  // the rows of its data statement
void discardRows(VnInstance& vantile);        // all of them, as Reset does
void storeItem(VnInstance& vantile, long row, int column, const DbValue& value);
long insertRow(VnInstance& vantile, long before);  // with initial values; its index
void removeRow(VnInstance& vantile, long row);

}  // namespace vn
