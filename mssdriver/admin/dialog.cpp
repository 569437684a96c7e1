#include "mssdriver/admin/dialog.h"

#include <unordered_map>
#include <utility>

#include "platform/controls/controls.h"
#include "platform/controls/messagebox.h"
#include "platform/files/library.h"

namespace mss {
namespace {

// Returns the objects of the open dialogs by window id.
std::unordered_map<platform::Param, std::shared_ptr<AdminDialog>>& openDialogs() {
  static std::unordered_map<platform::Param, std::shared_ptr<AdminDialog>> dialogs;
  return dialogs;
}

}  // namespace

void AdminDialog::showError(std::string_view text, std::string_view caption) const {
  platform::messageBox(dialog, text, caption, platform::MB_OK | platform::MB_ICONSTOP);
}

void AdminDialog::fillList(int id, std::span<const std::string> items) const {
  const platform::Window list = dialog.getDlgItem(id);
  list.sendMessage(platform::LB_RESETCONTENT);
  for (const std::string& item : items) list.sendMessage(platform::LB_ADDSTRING, 0, platform::param(item.c_str()));
}

// The list box's own search ignores case, but two names may differ only in case.
bool AdminDialog::selectItem(int id, std::string_view text) const {
  const platform::Window list = dialog.getDlgItem(id);
  for (int index = 0; index < list.sendMessage(platform::LB_GETCOUNT); index++) {
    if (platform::getListText(list, index) == text) return list.sendMessage(platform::LB_SETCURSEL, index) == index;
  }
  return false;
}

std::optional<std::string> AdminDialog::selectedItem(int id) const {
  const platform::Window list = dialog.getDlgItem(id);
  const platform::Param index = list.sendMessage(platform::LB_GETCURSEL);
  if (index == platform::LB_ERR) return std::nullopt;
  return platform::getListText(list, int(index));
}

platform::Param runDialog(int templateId, platform::Window owner, platform::DialogProc proc, const void* parameter) {
  const platform::DialogTemplate content(*platform::Library::loadLibrary("kqmss80"), templateId);
  return platform::dialogBox(content, owner, proc, platform::param(parameter));
}

void attachToDialog(platform::Dialog dialog, std::shared_ptr<AdminDialog> object) { openDialogs()[dialog.id()] = std::move(object); }

platform::Param forwardToObject(platform::Dialog dialog, unsigned message, platform::Param wParam) {
  const auto found = openDialogs().find(dialog.id());
  if (found == openDialogs().end()) return 0;

  // This copy keeps the object alive if the window is destroyed while one of its handlers runs.
  const std::shared_ptr<AdminDialog> object = found->second;
  switch (message) {
    case platform::WM_INITDIALOG:
      return object->start();
    case platform::WM_COMMAND:
      object->command(platform::loWord(wParam), platform::hiWord(wParam));
      return 1;
    case platform::WM_DESTROY:
      openDialogs().erase(found);
      return 0;
    default:
      return 0;
  }
}

}  // namespace mss
