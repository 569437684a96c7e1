#pragma once
// A menu as plain data: a list of commands, which a library can add to and its owner presents to the user.

#include <string>
#include <string_view>
#include <vector>

namespace platform {

struct MenuItem {
  // The command that the item stands for.
  int id = 0;

  // An "&" marks the mnemonic.
  std::string text{};

  bool enabled = true;
};

struct Menu {
  // Inserts an enabled item before the item at `position`, which counts from 0. Any other position appends it.
  void insertMenu(int position, int id, std::string_view text);

  // Enables or disables the items with this command.
  void enableMenuItem(int id, bool enable);

  std::vector<MenuItem> items{};
};

}  // namespace platform
