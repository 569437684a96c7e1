#pragma once
// What an owner may change of the columns while they are shown. Columns by number; -2: no object shows it

#include "vantile/record/instance.h"

namespace vn {

int setTabOrder(VnInstance& vantile, int column, int sequence);    // the one before; 0 takes it out
int columnBorder(VnInstance& vantile, int column);                 // 0 to 6
int setColumnBorder(VnInstance& vantile, int column, int border);  // 1; -1: no such border

bool isReadOnly(const VnInstance& vantile);      // then no cell can become the current one
bool setReadOnly(VnInstance& vantile, bool on);  // false: what is being typed was refused

}  // namespace vn
