#include "mssdriver/admin/securitydialog.h"

#include <algorithm>
#include <cstddef>
#include <string>
#include <utility>

#include "platform/controls/controls.h"
#include "platform/controls/messagebox.h"
#include "platform/window/cursor.h"

namespace mss {
namespace {

// A privilege counts as granted if it is granted for any column.
Mark overallMark(const Privilege& privilege) {
  if (std::ranges::count(privilege.wanted, Mark::granted) > 0) return Mark::granted;
  return std::ranges::count(privilege.wanted, Mark::revoked) > 0 ? Mark::revoked : Mark::unknown;
}

int checkStateOf(Mark mark) {
  if (mark == Mark::unknown) return platform::BST_INDETERMINATE;
  return mark == Mark::granted ? platform::BST_CHECKED : platform::BST_UNCHECKED;
}

}  // namespace

bool SecurityDialog::start() {
  grantees_ = checked(readGrantees(block));

  std::vector<std::string> lines;
  for (const Grantee& grantee : grantees_) lines.push_back(grantee.group.empty() ? grantee.name : "  " + grantee.name);
  fillList(granteeList, lines);

  showPrivileges();
  dialog.getDlgItem(platform::IDOK).setFocus();
  return false;
}

void SecurityDialog::command(int id, int code) {
  if (id == granteeList && code == platform::LBN_SELCHANGE) {
    readSelection();
    load();
  }
  if (id >= firstBoxId_ && id - firstBoxId_ < std::ssize(privileges)) toggle(privileges[id - firstBoxId_]);
  if (id == platform::IDOK && apply()) dialog.endDialog(platform::IDOK);
  if (id == platform::IDCANCEL) dialog.endDialog(platform::IDCANCEL);
}

void SecurityDialog::readSelection() {
  selected.clear();
  for (std::size_t line = 0; line < grantees_.size(); line++) {
    if (dialog.getDlgItem(granteeList).sendMessage(platform::LB_GETSEL, platform::Param(line)) > 0) selected.push_back(grantees_[line]);
  }
}

void SecurityDialog::load() {
  const platform::WaitCursor waitCursor;
  privileges = checked(readPrivileges());
  showPrivileges();
}

void SecurityDialog::showPrivileges() const {
  for (int box = 0; box < boxCount; box++) {
    dialog.checkDlgButton(firstBoxId_ + box, checkStateOf(privileges.empty() ? Mark::unknown : overallMark(privileges[box])));
  }
}

void SecurityDialog::toggle(Privilege& privilege) {
  const Mark current = overallMark(privilege);
  Mark next = current == Mark::granted ? Mark::revoked : Mark::granted;
  if (current == Mark::revoked && selected.size() > 1) next = Mark::unknown;

  std::ranges::fill(privilege.wanted, next);
  showPrivileges();
}

// The server may have accepted some of the changes. If it cannot say so either, all of them are sent again.
void SecurityDialog::reloadKeepingChoices() {
  std::optional<Privileges> present = readPrivileges();
  if (!check(present.has_value())) return;

  for (std::size_t i = 0; i < std::min(present->size(), privileges.size()); i++) {
    if (privileges[i].isChanged()) (*present)[i].wanted = privileges[i].wanted;
  }
  privileges = std::move(*present);
  showPrivileges();
}

bool SecurityDialog::hasChanges() const { return std::ranges::any_of(privileges, &Privilege::isChanged); }

bool SecurityDialog::apply() {
  if (!hasChanges()) return true;

  const platform::WaitCursor waitCursor;
  if (!check(sendChanges())) {
    reloadKeepingChoices();
    return false;
  }

  for (Privilege& privilege : privileges) {
    if (privilege.isChanged()) privilege.loaded = privilege.wanted;
  }
  return true;
}

}  // namespace mss
