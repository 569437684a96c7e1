#pragma once
// Handles the keyboard messages of a Vantile's own window. They arrive directly while the current cell has no edit window; otherwise the
// edit window forwards the keys that it does not use itself (see editwindowproc.h).

#include "platform/draw/geometry.h"
#include "vantile/record/instance.h"

namespace vn {

struct ModifierKeys {
  bool shift = false;
  bool control = false;
  bool alt = false;

  // Returns the modifiers that were held down with the message being handled.
  static ModifierKeys current();
};

// Returns whether the key leads to another cell or is a command. All others type or change something, or are held with another key.
bool isNavigationOrCommand(int key);

// Sends VNN_KEYDOWN. Returns whether the owner has consumed the key.
bool notifyKeyDown(VnInstance& vantile, int key);

// Handles WM_KEYDOWN. Returns 1 if the owner has consumed the key or if Tab has left the last or first cell, otherwise 0.
Param onKeyDown(VnInstance& vantile, Param key, Param);

// These handle WM_CHAR, WM_SYSCHAR and WM_SYSCOMMAND.
Param onChar(VnInstance& vantile, Param character, Param);
Param onSysChar(VnInstance& vantile, Param character, Param keyData);
Param onSysCommand(VnInstance& vantile, Param command, Param point);

// Returns the character during VNN_SYSCHAR, and 0 at other times.
int pendingSysChar(VnInstance& vantile);

}  // namespace vn
