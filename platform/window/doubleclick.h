#pragma once
// The rule by which two presses of a mouse button make a double click.

#include <cstdlib>

#include "platform/draw/geometry.h"
#include "platform/window/input.h"

namespace platform {

// The furthest that the pointer may move between the two presses, in pixels.
inline constexpr int doubleClickDistance = 2;

struct PressMoment {
  Point screen{};
  unsigned time = 0;  // As from getMessageTime

  // How many keys had been pressed and turns of the wheel made until then. Either may bring something else under the pointer.
  unsigned keysAndTurns = 0;
};

// Describes the press of a mouse button that is being handled.
PressMoment currentPress();

inline bool isDoubleClick(const PressMoment& first, const PressMoment& second) {
  if (second.keysAndTurns != first.keysAndTurns) return false;

  const bool isNear = std::abs(second.screen.x - first.screen.x) <= doubleClickDistance &&
                      std::abs(second.screen.y - first.screen.y) <= doubleClickDistance;
  return isNear && second.time - first.time <= doubleClickTime;
}

}  // namespace platform
