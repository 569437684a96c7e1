#pragma once
// Objects that show the time

#include "vantile/record/instance.h"
#include "vantile/record/value.h"

namespace vn {

void startClockTimer(VnInstance& vantile);
Param onTimer(VnInstance& vantile, Param id, Param);  // WM_TIMER

}  // namespace vn
