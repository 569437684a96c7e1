#include "vantile/window/painting/timer.h"

#include <algorithm>

#include "platform/window/queue.h"
#include "vantile/render/painting/animations.h"
#include "vantile/rows/owner.h"
#include "vantile/rows/store/view.h"
#include "vantile/window/drag.h"
#include "vantile/window/scrolling/invalidate.h"

namespace vn {

namespace {

constexpr int clockTimerId = 1;

// The timer fires at least this often, in milliseconds. For a longer interval some of its ticks are skipped.
constexpr unsigned longestTick = 60000;

// The time, as from getTickCount, at which the objects that display the time were last repainted.
struct LastClockUpdate {
  unsigned time = 0;
};

unsigned clockInterval(const VnInstance& vantile) { return unsigned(std::max(vantile.timerInterval, 0)); }

void onClockTick(VnInstance& vantile) {
  unsigned& lastUpdate = vantile.state.get<LastClockUpdate>().time;
  const unsigned now = platform::getTickCount();
  if (now - lastUpdate < clockInterval(vantile)) return;

  lastUpdate = now;
  viewOf(vantile).invalidateClockAggregates();
  invalidateObjects(vantile, dependentsOf(vantile).ofClock());
}

// The timer goes on until the next paint sets it anew, so that an animation which is not painted again gets freed.
void onAnimationTick(VnInstance& vantile, Param timerId) {
  const Window window = windowOf(vantile);
  const std::optional<Region> area = animationsOf(vantile).advance(timerId);
  if (!area) return window.killTimer(timerId);
  for (const Rect& rect : area->rects()) window.invalidateRect(rect);
}

}  // namespace

void startAnimationTimers(VnInstance& vantile) {
  for (const auto& [id, delay] : animationsOf(vantile).takeTimersToStart()) windowOf(vantile).setTimer(id, delay);
}

void startClockTimer(VnInstance& vantile) {
  const Window window = windowOf(vantile);
  if (dependentsOf(vantile).ofClock().empty()) {
    window.killTimer(clockTimerId);
    return;
  }

  const unsigned interval = clockInterval(vantile);
  window.setTimer(clockTimerId, interval > 0 ? std::min(interval, longestTick) : longestTick);
  vantile.state.get<LastClockUpdate>().time = platform::getTickCount();
}

Param onTimer(VnInstance& vantile, Param timerId, Param) {
  if (timerId == clockTimerId) onClockTick(vantile);
  if (timerId == dragTimerId) onDragTimer(vantile);
  if (timerId >= Animations::firstTimerId) onAnimationTick(vantile, timerId);
  return 0;
}

}  // namespace vn
