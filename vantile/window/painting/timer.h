#pragma once
// The timers of a window. One of them repaints the objects whose expressions depend on the time of day, and others move pictures.

#include "vantile/record/instance.h"
#include "vantile/record/value.h"

namespace vn {

// Starts the timer with the definition's "timer_interval" in milliseconds, or stops it if no object depends on the time.
void startClockTimer(VnInstance& vantile);

// Sets the timers of the animations that a paint has begun, or has drawn with a new frame.
void startAnimationTimers(VnInstance& vantile);

// Handles WM_TIMER for these timers and for the timer of a drag (drag.h). Returns 0.
Param onTimer(VnInstance& vantile, Param timerId, Param);

}  // namespace vn
