#pragma once
// Keys for cells without an edit window, and those that lead to an object by its mnemonic.

#include "vantile/record/instance.h"
#include "vantile/record/value.h"

namespace vn {

bool handleCellKey(VnInstance& vantile, int key);           // false: the key moves the cell instead
Param onChar(VnInstance& vantile, Param character, Param);  // WM_CHAR
bool jumpToMnemonic(VnInstance& vantile, Param character);  // false: it leads nowhere

}  // namespace vn
