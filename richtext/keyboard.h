#pragma once
// Tells the text engine and the control around it where the user is typing.

#include "platform/window/focus.h"
#include "platform/window/input.h"

namespace richtext {

// Returns whether `inner` is `outer`, a window inside it, or a pop-up that belongs to one of these.
inline bool isWithin(platform::Window inner, platform::Window outer) {
  while (inner && inner != outer) inner = inner.getParent();
  return bool(inner);
}

// Returns whether the keyboard is in a window that neither lies within `window` nor contains it. Somebody may be typing there, or go on
// there after a look at another program.
inline bool isKeyboardElsewhere(platform::Window window) {
  const platform::Window focus = platform::getFocusOnReturn();
  return focus && !isWithin(focus, window) && !isWithin(window, focus);
}

}  // namespace richtext
