#pragma once
// What the dialogs "Table Security" and "Commands Security" share: a list of groups and users, of which several can be selected, and four
// check boxes for their privileges. With several selected the boxes start indeterminate, which leaves each grantee's privilege as it is.
// Changes are sent by `apply`, and dropped whenever the selection changes.

#include <optional>
#include <vector>

#include "mssdriver/admin/connecteddialog.h"
#include "mssdriver/admin/privileges.h"

namespace mss {

class SecurityDialog : public ConnectedDialog {
 public:
  using Parameter = DbTransaction;

  // The check boxes have consecutive ids, in the order of the privileges.
  SecurityDialog(platform::Dialog dialog, DbTransaction& block, int firstBoxId) : ConnectedDialog(dialog, block), firstBoxId_(firstBoxId) {}

  bool start() override;
  void command(int id, int code) override;

 protected:
  // Returns the privileges of `selected`, or an empty list if there is nothing to edit yet, or nullopt if they cannot be read.
  virtual std::optional<Privileges> readPrivileges() = 0;

  // Sends the changes in `privileges` for `selected`. Returns false if the server refuses one.
  virtual bool sendChanges() = 0;

  // Replaces `privileges` with those on the server and shows them.
  void load();

  void showPrivileges() const;

  // Whether the user has chosen anything that has not been sent.
  bool hasChanges() const;

  // Returns false after showing why the changes were refused. The boxes then keep the user's choices, which can be sent again or taken
  // back.
  bool apply();

  std::vector<Grantee> selected;
  Privileges privileges;

 private:
  static constexpr int granteeList = 340;
  static constexpr int boxCount = 4;

  void readSelection();
  void toggle(Privilege& privilege);
  void reloadKeepingChoices();

  int firstBoxId_;
  std::vector<Grantee> grantees_;
};

}  // namespace mss
