#pragma once
// Keys that reach the Vantile: the owner is asked first.

#include "vantile/record/instance.h"
#include "vantile/record/value.h"

namespace vn {

Param onKeyDown(VnInstance& vantile, Param key, Param);
Param onSysChar(VnInstance& vantile, Param character, Param keyData);  // WM_SYSCHAR
Param onSysCommand(VnInstance& vantile, Param command, Param where);   // that of a character which was dealt with is swallowed
int pendingSysChar(VnInstance& vantile);                               // while the owner is told of it; else 0

}  // namespace vn
