// The dialog "Maintain Users" and the two that it opens, "Create User" and "Change Group".

#include <algorithm>
#include <cstdint>
#include <optional>
#include <string>
#include <vector>

#include "include/kqmss80.h"
#include "mssdriver/admin/accounts.h"
#include "mssdriver/admin/connecteddialog.h"
#include "mssdriver/catalog/objects.h"
#include "mssdriver/connection.h"
#include "platform/controls/controls.h"
#include "platform/controls/messagebox.h"

namespace mss {
namespace {

class NewUserDialog : public ConnectedDialog {
 public:
  using Parameter = EditedEntry;

  NewUserDialog(platform::Dialog dialog, EditedEntry& user) : ConnectedDialog(dialog, user.block), user_(user.entry) {}

  bool start() override {
    dialog.setDlgItemText(databaseText, user_.database);
    fillList(loginList, namesOf(checked(readLoginsWithoutUser(block, user_.database))));
    fillList(groupList, namesOf(checked(readGroups(block, user_.database))));
    selectItem(groupList, publicGroup);
    return true;
  }

  void command(int id, int code) override {
    user_.login = selectedItem(loginList).value_or("");
    user_.group = selectedItem(groupList).value_or(publicGroup);
    user_.name = dialog.getDlgItemText(nameEdit);

    if (id == loginList && code == platform::LBN_SELCHANGE) proposeName();
    if (id == nameEdit && code == platform::EN_CHANGE) enable(platform::IDOK, !user_.name.empty());
    if (id == platform::IDOK && check(addUser(block, user_))) dialog.endDialog(dialogAccepted);
    if (id == platform::IDCANCEL) dialog.endDialog(dialogCancelled);
  }

 private:
  enum Control { loginList = 315, groupList = 320, databaseText = 331, nameEdit = 350 };

  void proposeName() {
    const platform::Window edit = dialog.getDlgItem(nameEdit);
    edit.enableWindow(true);
    edit.setFocus();
    dialog.setDlgItemText(nameEdit, std::string(user_.login));
    edit.sendMessage(platform::EM_SETSEL, 0, -1);
  }

  DbAdminEntry& user_;
};

class ChangeGroupDialog : public ConnectedDialog {
 public:
  using Parameter = EditedEntry;

  ChangeGroupDialog(platform::Dialog dialog, EditedEntry& user) : ConnectedDialog(dialog, user.block), user_(user.entry) {}

  bool start() override {
    dialog.setDlgItemText(databaseText, user_.database);
    dialog.setDlgItemText(nameText, user_.name);
    dialog.setDlgItemText(groupText, user_.group);

    std::vector<std::string> groups = namesOf(checked(readGroups(block, user_.database)));
    std::erase(groups, user_.group);
    fillList(groupList, groups);
    return true;
  }

  void command(int id, int code) override {
    if (id == groupList && code == platform::LBN_SELCHANGE) {
      newGroup_ = selectedItem(groupList).value_or("");
      enable(platform::IDOK, !newGroup_.empty());
    }
    if (id == platform::IDOK && check(moveToGroup(block, user_, newGroup_))) dialog.endDialog(dialogAccepted);
    if (id == platform::IDCANCEL) dialog.endDialog(dialogCancelled);
  }

 private:
  enum Control { groupList = 320, groupText = 330, databaseText, nameText = 350 };

  DbAdminEntry& user_;
  std::string newGroup_;
};

class UsersDialog : public ConnectedDialog {
 public:
  using Parameter = DbTransaction;
  using ConnectedDialog::ConnectedDialog;

  bool start() override {
    fillList(databaseList, checked(readDatabaseNames(block)));
    return true;
  }

  void command(int id, int code) override {
    if (id == databaseList && code == platform::LBN_SELCHANGE) showUsers();
    if (id == userList && code == platform::LBN_SELCHANGE) showSelectedUser();
    if (id == addButton) edit(MSS_DIALOG_NEWUSER, dialogProc<NewUserDialog>, {.database = database()});
    if (id == platform::IDCANCEL) dialog.endDialog(dialogCancelled);

    const DbAdminEntry* user = selectedUser();
    if (id == groupButton && user) edit(MSS_DIALOG_CHANGEGROUP, dialogProc<ChangeGroupDialog>, *user);
    if (id == deleteButton && user && check(dropUser(block, *user))) showUsers();
  }

 private:
  enum Control { databaseList = 321, groupText = 330, userList = 340, addButton, deleteButton, groupButton };

  std::string database() const { return selectedItem(databaseList).value_or(""); }

  const DbAdminEntry* selectedUser() const {
    const auto found = std::ranges::find(users_, selectedItem(userList).value_or(""), &DbAdminEntry::name);
    return found == users_.end() ? nullptr : &*found;
  }

  void showUsers(const std::string& nameToSelect = "") {
    const std::optional<AdminEntries> users = readUsers(block, database());
    users_ = checked(users);

    fillList(userList, namesOf(users_));
    selectItem(userList, nameToSelect);
    enable(addButton, users.has_value());
    showSelectedUser();
  }

  void showSelectedUser() {
    const DbAdminEntry* user = selectedUser();
    dialog.setDlgItemText(groupText, user ? user->group : "");
    enable(deleteButton, user && user->name != databaseOwner && user->name != "guest");
    enable(groupButton, user != nullptr);
  }

  void edit(int templateId, platform::DialogProc proc, const DbAdminEntry& entry) {
    EditedEntry user{block, entry};
    if (runDialog(templateId, dialog, proc, &user) == dialogAccepted) showUsers(user.entry.name);
  }

  // The users of the selected database.
  AdminEntries users_;
};

}  // namespace
}  // namespace mss

intptr_t MSS_UserBoxProc(intptr_t window, unsigned message, intptr_t wParam, intptr_t lParam) {
  return mss::exportedDialogProc<mss::UsersDialog>(window, message, wParam, lParam);
}

intptr_t MSS_NewUserBoxProc(intptr_t window, unsigned message, intptr_t wParam, intptr_t lParam) {
  return mss::exportedDialogProc<mss::NewUserDialog>(window, message, wParam, lParam);
}

intptr_t MSS_ChangeGroupBoxProc(intptr_t window, unsigned message, intptr_t wParam, intptr_t lParam) {
  return mss::exportedDialogProc<mss::ChangeGroupDialog>(window, message, wParam, lParam);
}
