#pragma once
// A fixture for tests of the administration: the administrator's connection to a small database named shop, and a simulated user who
// works the driver's dialogs with mouse and keyboard.

#include <gtest/gtest.h>

#include <functional>
#include <string>

#include "hostapi/database/dbblock.h"
#include "platform/controls/dialog.h"
#include "platform/window/testing/person.h"

namespace mss {

// What a test can do with an open dialog. `id` is that of a control.
class DialogUser {
 public:
  using Steps = std::function<void(DialogUser)>;

  DialogUser(platform::Person& person, platform::Dialog dialog) : person_(person), dialog_(dialog) {}

  void click(int id);

  // Clicks the line of a list box that has this text.
  void choose(int id, const std::string& line);

  // Presses Alt and the letter.
  void pressMnemonic(char letter);

  // Clicks a button that opens another dialog, and runs `steps` in that one.
  void open(int id, const Steps& steps);

  // Clicks a button that must lead to a message box, closes that and returns its text.
  std::string clickForMessage(int id);

  std::string title() const { return dialog_.getWindowText(); }
  std::string text(int id) const { return dialog_.getDlgItemText(id); }
  bool isEnabled(int id) const { return dialog_.getDlgItem(id).isWindowEnabled(); }

  // The lines of a list box, separated by "|". A star follows those that are selected.
  std::string lines(int id) const;

  // The four check boxes from `firstId` on: "x" for checked, "-" for unchecked and "?" for indeterminate.
  std::string boxes(int firstId) const;

 private:
  platform::Person& person_;
  platform::Dialog dialog_;
};

class AdminFixture : public testing::Test {
 protected:
  // The controls of the dialogs.
  enum Common { ok = 1, cancel = 2, done = 2, databaseList = 321, groupList = 320, userList = 340, groupText = 330 };
  enum Logins { changePasswordButton = 310, loginName = 312, loginList = 315, deleteLoginButton, newLoginButton };
  enum GroupsAndUsers { newGroupButton = 322, deleteGroupButton, addUserButton = 341, deleteUserButton, changeGroupButton };
  enum Tables { deleteBox = 361, insertBox, selectBox, updateBox, tableList, updateColumnsButton, selectColumnsButton, columnList = 370 };
  enum Commands { createTableBox = 380, createViewBox, createProcedureBox, createRuleBox, updateButton };

  AdminFixture();
  ~AdminFixture() override;

  // Makes a request and returns its return code.
  int request(DbOperation operation, DbArgument arg2 = 0);

  // Runs a batch that must succeed.
  void run(const std::string& sql);

  // Returns the rows of the administrator's query, separated by ", ", with "|" between their values.
  std::string rows(const std::string& sql);

  bool canLogIn(const std::string& login, const std::string& password);

  // Each shows a dialog as a host does, and runs `steps` in it, which must close it.
  void maintainLogins(const DialogUser::Steps& steps);
  void maintainGroups(const DialogUser::Steps& steps);
  void maintainUsers(const DialogUser::Steps& steps);
  void tableSecurity(const DialogUser::Steps& steps);
  void commandsSecurity(const DialogUser::Steps& steps);

  platform::Person person;
  DbTransaction block;

 private:
  void plan(const DialogUser::Steps& steps);
  void showDialog(int templateId, platform::DialogProc proc, const DialogUser::Steps& steps);
};

// Runs each test twice: for the embedded server, and with the statements that the driver sends to newer servers.
class AdminOfEachVersion : public AdminFixture, public testing::WithParamInterface<int> {
 protected:
  AdminOfEachVersion();
};

}  // namespace mss
