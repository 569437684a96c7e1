// The timers of a window. One of them repaints the objects whose expressions depend on the time of day.
#pragma once

#include "vantile/record/instance.h"
#include "vantile/record/value.h"

namespace vn {

// Starts the timer with the definition's "timer_interval", or stops it if no object depends on the time.
void startClockTimer(VnInstance& vantile);

// Handles WM_TIMER.
Param onTimer(VnInstance& vantile, Param timerId, Param);

}  // namespace vn
