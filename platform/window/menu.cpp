#include "platform/window/menu.h"

#include <iterator>

namespace platform {

void Menu::insertMenu(int position, int id, std::string_view text) {
  const bool appends = position < 0 || position > std::ssize(items);
  items.insert(appends ? items.end() : items.begin() + position, {id, std::string(text)});
}

void Menu::enableMenuItem(int id, bool enable) {
  for (MenuItem& item : items) {
    if (item.id == id) item.enabled = enable;
  }
}

}  // namespace platform
