#pragma once
// Changes that everybody sees; telling the watchers is their last step

#include <string_view>

#include "hostapi/database/dbblock.h"
#include "vantile/record/instance.h"
#include "vantile/record/value.h"

namespace vn {

enum ArrangeStep : unsigned { sortStep = 1, filterStep = 2, groupSortStep = 4, allArrangeSteps = 7 };
void arrangeRows(VnInstance& vantile, unsigned steps = allArrangeSteps);  // follows every replacement of rows
bool setSort(VnInstance& vantile, std::string_view text);                 // for the next `arrange`; false: wrong, and the old one stays
bool setFilter(VnInstance& vantile, std::string_view text);               // the same; tells the person what is wrong

void loadDataStatement(VnInstance& vantile);  // the rows of its data statement
void discardRows(VnInstance& vantile);        // all of them, as Reset does
void storeItem(VnInstance& vantile, long row, int column, const DbValue& value);
long insertRow(VnInstance& vantile, long before);  // with initial values; its index
void removeRow(VnInstance& vantile, long row);

}  // namespace vn
