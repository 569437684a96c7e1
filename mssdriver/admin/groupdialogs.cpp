// The dialog "Maintain Groups" and the one that it opens, "Create Group".

#include <cstdint>
#include <optional>
#include <string>

#include "include/kqmss80.h"
#include "mssdriver/admin/accounts.h"
#include "mssdriver/admin/connecteddialog.h"
#include "mssdriver/catalog/objects.h"
#include "platform/controls/controls.h"
#include "platform/controls/messagebox.h"

namespace mss {
namespace {

class NewGroupDialog : public ConnectedDialog {
 public:
  using Parameter = EditedEntry;

  NewGroupDialog(platform::Dialog dialog, EditedEntry& group) : ConnectedDialog(dialog, group.block), group_(group.entry) {}

  bool start() override {
    dialog.setDlgItemText(databaseText, group_.database);
    return true;
  }

  void command(int id, int code) override {
    group_.name = dialog.getDlgItemText(nameEdit);
    if (id == nameEdit && code == platform::EN_CHANGE) enable(platform::IDOK, !group_.name.empty());
    if (id == platform::IDOK && check(addGroup(block, group_))) dialog.endDialog(dialogAccepted);
    if (id == platform::IDCANCEL) dialog.endDialog(dialogCancelled);
  }

 private:
  enum Control { nameEdit = 330, databaseText };

  DbAdminEntry& group_;
};

class GroupsDialog : public ConnectedDialog {
 public:
  using Parameter = DbTransaction;
  using ConnectedDialog::ConnectedDialog;

  bool start() override {
    fillList(databaseList, checked(readDatabaseNames(block)));
    return true;
  }

  void command(int id, int code) override {
    if (code == platform::LBN_SELCHANGE) {
      if (id == databaseList) showGroups();
      if (id == groupList) showMembers();

      // The list of members is only for reading.
      if (id == memberList) dialog.getDlgItem(memberList).sendMessage(platform::LB_SETCURSEL, platform::LB_ERR);
    }
    if (id == newButton) createGroup();
    if (id == deleteButton && check(dropGroup(block, selectedGroup()))) showGroups();
    if (id == platform::IDCANCEL) dialog.endDialog(dialogCancelled);
  }

 private:
  enum Control { groupList = 320, databaseList, newButton, deleteButton, memberList = 340 };

  std::string database() const { return selectedItem(databaseList).value_or(""); }
  DbAdminEntry selectedGroup() const { return {.name = selectedItem(groupList).value_or(""), .database = database()}; }

  void showGroups(const std::string& nameToSelect = "") {
    const std::optional<AdminEntries> groups = readGroups(block, database());
    users_ = checked(groups ? readOtherUsers(block, database()) : std::nullopt);

    fillList(groupList, namesOf(groups.value_or(AdminEntries())));
    selectItem(groupList, nameToSelect);
    enable(newButton, groups.has_value());
    showMembers();
  }

  void showMembers() {
    const std::string group = selectedGroup().name;
    const AdminEntries members = membersOf(users_, group);
    fillList(memberList, namesOf(members));
    enable(deleteButton, !group.empty() && group != publicGroup && members.empty());
  }

  void createGroup() {
    EditedEntry group{block, {.database = database()}};
    if (runDialog(MSS_DIALOG_NEWGROUP, dialog, dialogProc<NewGroupDialog>, &group) == dialogAccepted) showGroups(group.entry.name);
  }

  // The users of the selected database.
  AdminEntries users_;
};

}  // namespace
}  // namespace mss

intptr_t MSS_GroupBoxProc(intptr_t window, unsigned message, intptr_t wParam, intptr_t lParam) {
  return mss::exportedDialogProc<mss::GroupsDialog>(window, message, wParam, lParam);
}

intptr_t MSS_NewGroupBoxProc(intptr_t window, unsigned message, intptr_t wParam, intptr_t lParam) {
  return mss::exportedDialogProc<mss::NewGroupDialog>(window, message, wParam, lParam);
}
