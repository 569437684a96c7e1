#include "vantile/window/keyboard.h"

#include "platform/window/messages.h"
#include "vantile/rows/notices.h"
#include "vantile/window/cellkeys.h"
#include "vantile/window/dropdown.h"
#include "vantile/window/navigate.h"

namespace vn {

namespace {

struct SystemKey {
  int character = 0;
  bool isDone = false;
};

}  // namespace

Param onKeyDown(VnInstance& vantile, Param key, Param) {
  const Held held = Held::now();
  if (notify(vantile, keyDown, key, held.shift + 2 * held.ctrl)) return 1;
  if (const VnDropDownList* const list = dropDownOf(vantile); list && !list->showList)
    closeDropDown(vantile);  // whether the cell changes or not
  if (keyInCell(vantile, int(key))) return 0;
  if (key == VK_RETURN && notify(vantile, enterPressed)) return 1;
  const bool hasLeft = isNavigationKey(int(key)) && navigate(vantile, int(key), held);
  outside(vantile, [&] { windowOf(vantile).updateWindow(); });
  return hasLeft;
}

Param onSystemCharacter(VnInstance& vantile, Param character, Param keyData) {
  SystemKey& key = vantile.state.get<SystemKey>();
  if (followMnemonic(vantile, character)) {
    key.isDone = true;
    return 1;
  }
  key.character = int(character);
  key.isDone = notify(vantile, systemCharacter) != 0;
  const Param answer = key.isDone ? 0 : outside(vantile, [&] { return defWindowProc(windowOf(vantile), WM_SYSCHAR, character, keyData); });
  key.character = 0;
  return answer;
}

Param onSystemCommand(VnInstance& vantile, Param command, Param where) {
  if (std::exchange(vantile.state.get<SystemKey>().isDone, false)) return 0;
  return outside(vantile, [&] { return defWindowProc(windowOf(vantile), WM_SYSCOMMAND, command, where); });
}

int systemCharacterOf(VnInstance& vantile) { return vantile.state.get<SystemKey>().character; }

}  // namespace vn
