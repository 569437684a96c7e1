#include "vantile/window/painting/timer.h"

#include <algorithm>

#include "platform/window/queue.h"
#include "vantile/rows/owner.h"
#include "vantile/window/dragging/drag.h"
#include "vantile/window/scrolling/refresh.h"
#include "vantile/window/scrolling/windowviewport.h"

namespace vn {

namespace {

constexpr int clockTimerId = 1;

// The timer fires at least this often, in milliseconds. For a longer interval some of its ticks are skipped.
constexpr unsigned longestTick = 60000;

unsigned clockInterval(const VnInstance& vantile) { return unsigned(std::max(vantile.timerInterval, 0)); }

void onClockTick(VnInstance& vantile) {
  WindowViewport& viewport = viewportOf(vantile);
  const unsigned now = platform::getTickCount();
  if (now - viewport.lastClockUpdate < clockInterval(vantile)) return;

  viewport.lastClockUpdate = now;
  invalidateObjects(vantile, dependentsOf(vantile).ofClock());
}

}  // namespace

void startClockTimer(VnInstance& vantile) {
  const Window window = windowOf(vantile);
  if (dependentsOf(vantile).ofClock().empty()) {
    window.killTimer(clockTimerId);
    return;
  }

  const unsigned interval = clockInterval(vantile);
  window.setTimer(clockTimerId, interval > 0 ? std::min(interval, longestTick) : longestTick);
  viewportOf(vantile).lastClockUpdate = platform::getTickCount();
}

Param onTimer(VnInstance& vantile, Param timerId, Param) {
  if (timerId == clockTimerId) onClockTick(vantile);
  if (timerId == dragTimerId) onDragTimer(vantile);
  return 0;
}

}  // namespace vn
