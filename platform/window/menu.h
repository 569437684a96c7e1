#pragma once
// A menu as plain data: a list of commands, which a library can add to and its owner presents to the user.

#include <string>
#include <string_view>
#include <vector>

#include "platform/window/window.h"

namespace platform {

struct MenuItem {
  // The command that the item stands for.
  int id = 0;

  // An "&" marks the mnemonic.
  std::string text{};

  bool enabled = true;

  // An item without a text is a line between groups of items.
  bool isSeparator() const { return text.empty(); }
};

struct Menu {
  // Inserts an enabled item before the item at `position`, which counts from 0. Any other position appends it.
  void insertMenu(int position, int id, std::string_view text);

  // Enables or disables the items with this command.
  void enableMenuItem(int id, bool enable);

  std::vector<MenuItem> items{};
};

// Runs a modal loop for the window of a menu, which endModal ends. The window is shown without being activated, and receives all keyboard
// and mouse input; it receives WM_CANCELMODE if the user turns to another window. Returns what runModal would.
Param runMenuLoop(Window menu);

}  // namespace platform
