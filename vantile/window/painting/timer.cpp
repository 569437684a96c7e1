#include "vantile/window/painting/timer.h"

#include "platform/window/queue.h"
#include "vantile/rows/owner.h"
#include "vantile/window/input/drag.h"
#include "vantile/window/scrolling/refresh.h"

namespace vn {

using namespace platform;

namespace {

constexpr unsigned minute = 60000;
constexpr int clockTimer = 1;

struct Clock {
  unsigned last = 0;
};

}  // namespace

void startClockTimer(VnInstance& vantile) {
  if (dependentsOf(vantile).ofClock().empty()) return;
  const unsigned interval = unsigned(std::max(vantile.timerInterval, 0));
  windowOf(vantile).setTimer(clockTimer, interval ? std::min(interval, minute) : minute);
  vantile.state.get<Clock>().last = getTickCount();
}

Param onTimer(VnInstance& vantile, Param id, Param) {
  if (id == dragTimerId) onDragTimer(vantile);
  if (id != clockTimer) return 0;
  unsigned& last = vantile.state.get<Clock>().last;
  const unsigned now = getTickCount();
  if (now - last < unsigned(std::max(vantile.timerInterval, 0))) return 0;  // longer than a minute: of several ticks one counts
  last = now;
  invalidateObjects(vantile, dependentsOf(vantile).ofClock());
  return 0;
}

}  // namespace vn
