#pragma once
// Selected rows, and what follows the current one

#include "vantile/record/instance.h"
#include "vantile/record/value.h"

namespace vn {

long currentRow(VnInstance& vantile);  // that of the current cell where several stand side by side; -1: none
void selectRow(VnInstance& vantile, std::optional<long> row, bool on);  // nothing: all of them
long nextSelectedRow(VnInstance& vantile, long from);                   // the first one there or behind; -1: none
void onCurrentRowChanged(VnInstance& vantile, long before, long row);   // the current one is another

}  // namespace vn
