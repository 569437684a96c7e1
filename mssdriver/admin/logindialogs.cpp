// The dialog "Maintain Logins" and the two that it opens, "Create Login" and "Change Password". None of them reads or keeps a password.

#include <cstdint>
#include <optional>
#include <string>

#include "include/kqmss80.h"
#include "mssdriver/admin/accounts.h"
#include "mssdriver/admin/connecteddialog.h"
#include "mssdriver/messages.h"
#include "platform/controls/controls.h"
#include "platform/controls/messagebox.h"

namespace mss {
namespace {

// The parameter of the two small dialogs. "Create Login" stores the new name in it.
struct EditedLogin {
  DbTransaction& block;
  std::string name{};
};

// A dialog in which a password is typed twice.
class PasswordDialog : public ConnectedDialog {
 public:
  using Parameter = EditedLogin;

  PasswordDialog(platform::Dialog dialog, EditedLogin& login) : ConnectedDialog(dialog, login.block), login(login) {}

  void command(int id, int /*code*/) override {
    if (id == platform::IDCANCEL) dialog.endDialog(dialogCancelled);
    if (id != platform::IDOK) return;

    const std::string password = dialog.getDlgItemText(passwordEdit);
    if (password != dialog.getDlgItemText(repeatedPasswordEdit)) return askAgain();
    if (check(send(password))) dialog.endDialog(dialogAccepted);
  }

 protected:
  enum Control { loginName = 312, passwordEdit, repeatedPasswordEdit };

  virtual bool send(const std::string& password) = 0;

  EditedLogin& login;

 private:
  void askAgain() {
    showError(driverMessage(DriverMessage::typedPasswordsDiffer), errorCaption);
    dialog.setDlgItemText(passwordEdit, "");
    dialog.setDlgItemText(repeatedPasswordEdit, "");
    dialog.getDlgItem(passwordEdit).setFocus();
  }
};

class NewLoginDialog : public PasswordDialog {
 public:
  using PasswordDialog::PasswordDialog;

  bool start() override { return true; }

  void command(int id, int code) override {
    if (id == loginName && code == platform::EN_CHANGE) enable(platform::IDOK, !dialog.getDlgItemText(loginName).empty());
    PasswordDialog::command(id, code);
  }

 private:
  bool send(const std::string& password) override {
    login.name = dialog.getDlgItemText(loginName);
    return addLogin(block, login.name, password);
  }
};

class ChangePasswordDialog : public PasswordDialog {
 public:
  using PasswordDialog::PasswordDialog;

  bool start() override {
    dialog.setDlgItemText(loginName, login.name);
    return true;
  }

 private:
  bool send(const std::string& password) override { return changePassword(block, {.login = login.name, .newPassword = password}); }
};

class LoginsDialog : public ConnectedDialog {
 public:
  using Parameter = DbTransaction;
  using ConnectedDialog::ConnectedDialog;

  bool start() override {
    showLogins();
    return true;
  }

  void command(int id, int code) override {
    if (id == loginList && code == platform::LBN_SELCHANGE) enableButtons();
    if (id == newButton) createLogin();
    if (id == platform::IDCANCEL) dialog.endDialog(dialogCancelled);

    const std::optional<std::string> selected = selectedItem(loginList);
    if (!selected) return;
    if (id == deleteButton && check(dropLogin(block, *selected))) showLogins();
    if (id == passwordButton) {
      EditedLogin login{block, *selected};
      runDialog(MSS_DIALOG_CHANGEPASSWORD, dialog, dialogProc<ChangePasswordDialog>, &login);
    }
  }

 private:
  enum Control { passwordButton = 310, loginList = 315, deleteButton, newButton };

  void showLogins(const std::string& nameToSelect = "") {
    fillList(loginList, namesOf(checked(readLogins(block))));
    selectItem(loginList, nameToSelect);
    enableButtons();
  }

  void enableButtons() {
    const std::optional<std::string> selected = selectedItem(loginList);
    enable(deleteButton, selected && selected != "sa" && selected != "probe");
    enable(passwordButton, selected.has_value());
  }

  void createLogin() {
    EditedLogin login{block};
    if (runDialog(MSS_DIALOG_NEWLOGIN, dialog, dialogProc<NewLoginDialog>, &login) == dialogAccepted) showLogins(login.name);
  }
};

}  // namespace
}  // namespace mss

intptr_t MSS_LoginBoxProc(intptr_t window, unsigned message, intptr_t wParam, intptr_t lParam) {
  return mss::exportedDialogProc<mss::LoginsDialog>(window, message, wParam, lParam);
}

intptr_t MSS_NewLoginBoxProc(intptr_t window, unsigned message, intptr_t wParam, intptr_t lParam) {
  return mss::exportedDialogProc<mss::NewLoginDialog>(window, message, wParam, lParam);
}

intptr_t MSS_ChangePasswordBoxProc(intptr_t window, unsigned message, intptr_t wParam, intptr_t lParam) {
  return mss::exportedDialogProc<mss::ChangePasswordDialog>(window, message, wParam, lParam);
}
