#include "vantile/window/input/keyboard.h"

#include "platform/window/messages.h"
#include "vantile/rows/notifications.h"
#include "vantile/window/editing/dropdown.h"
#include "vantile/window/input/cellkeys.h"
#include "vantile/window/input/navigation.h"

namespace vn {

using namespace platform;

namespace {

struct SystemKey {
  int character = 0;
  bool isDone = false;
};

}  // namespace

Param onKeyDown(VnInstance& vantile, Param key, Param) {
  const ModifierKeys held = ModifierKeys::current();
  if (notify(vantile, keyDown, key, held.shift + 2 * held.ctrl)) return 1;
  if (const VnDropDownList* const list = currentDropDownStyle(vantile); list && !list->showList)
    closeDropDown(vantile);  // whether the cell changes or not
  if (handleCellKey(vantile, int(key))) return 0;
  if (key == VK_RETURN && notify(vantile, enterPressed)) return 1;
  const bool hasLeft = isNavigationKey(int(key)) && navigateByKey(vantile, int(key), held);
  callForeign(vantile, [&] { windowOf(vantile).updateWindow(); });
  return hasLeft;
}

Param onSysChar(VnInstance& vantile, Param character, Param keyData) {
  SystemKey& key = vantile.state.get<SystemKey>();
  if (jumpToMnemonic(vantile, character)) {
    key.isDone = true;
    return 1;
  }
  key.character = int(character);
  key.isDone = notify(vantile, systemCharacter) != 0;
  const Param answer =
      key.isDone ? 0 : callForeign(vantile, [&] { return defWindowProc(windowOf(vantile), WM_SYSCHAR, character, keyData); });
  key.character = 0;
  return answer;
}

Param onSysCommand(VnInstance& vantile, Param command, Param where) {
  if (std::exchange(vantile.state.get<SystemKey>().isDone, false)) return 0;
  return callForeign(vantile, [&] { return defWindowProc(windowOf(vantile), WM_SYSCOMMAND, command, where); });
}

int pendingSysChar(VnInstance& vantile) { return vantile.state.get<SystemKey>().character; }

}  // namespace vn
