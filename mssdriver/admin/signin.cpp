#include "mssdriver/admin/signin.h"

#include <algorithm>
#include <cstdint>
#include <string>
#include <string_view>
#include <utility>

#include "hostapi/database/dbadmin.h"
#include "hostapi/database/driver.h"
#include "hostapi/text.h"
#include "include/kqmss80.h"
#include "mssdriver/admin/dialog.h"
#include "mssdriver/catalog/attributetables.h"
#include "mssdriver/catalog/objects.h"
#include "mssdriver/connection.h"
#include "mssdriver/query.h"
#include "platform/controls/controls.h"
#include "platform/controls/messagebox.h"
#include "platform/window/cursor.h"
#include "platform/window/menu.h"

namespace mss {
namespace {

// Returns the record of the running request. A host that starts one of the dialogs itself may have none.
DbPainterConnect connectRequestOf(const DbTransaction& block) {
  const DbPainterConnect* const request = argumentOf(block, dbrequest::interactiveConnect);
  return request ? *request : DbPainterConnect();
}

// Shows the block's failure, if it has one, and clears it. Returns whether there was one.
bool showAndClearFailure(DbTransaction& block, platform::Window owner, std::string_view caption) {
  if (block.returnCode == dbSuccess) return false;

  block.returnCode = dbSuccess;
  platform::messageBox(owner, std::exchange(block.messageText, {}), caption, platform::MB_OK | platform::MB_ICONSTOP);
  return true;
}

// Makes the block's database the current one and gives it the attribute tables. Returns false, after showing why, if it cannot be used.
bool enterDatabase(DbTransaction& block, platform::Window owner, std::string_view caption) {
  const platform::WaitCursor waitCursor;
  prepareSession(block);
  if (showAndClearFailure(block, owner, caption)) return false;
  if (block.noCatalog) return true;

  ensureAttributeTables(block);
  if (block.returnCode != dbSuccess) block.messageText = driverMessage(DriverMessage::catalogNotCreated);
  showAndClearFailure(block, owner, caption);
  return true;
}

// The two dialogs have the block as their parameter, and Cancel makes its request fail without a message.
class SignInDialog : public AdminDialog {
 public:
  using Parameter = DbTransaction;
  SignInDialog(platform::Dialog dialog, DbTransaction& block) : AdminDialog(dialog), block(block), request(connectRequestOf(block)) {}

 protected:
  void cancel() {
    fail(block, "");
    dialog.endDialog(dialogCancelled);
  }

  DbTransaction& block;
  const DbPainterConnect request;
};

class ServerLoginDialog : public SignInDialog {
 public:
  using SignInDialog::SignInDialog;

  bool start() override {
    const bool isSameDriver = !request.previous || vm::equalsIgnoringAsciiCase(request.previous->dbms, block.dbms);
    if (!isSameDriver && request.mode != DbPainterConnect::alwaysAsk) return true;

    dialog.setDlgItemText(serverEdit, request.serverName);
    dialog.setDlgItemText(loginEdit, request.logId);
    dialog.setDlgItemText(passwordEdit, request.logPass);

    // Each driver defines DbConnection for itself, so that of another driver must not be read.
    if (!request.previous) {
      const vm::DbParm parm = vm::DbParm::parse(block.dbParm);
      for (const auto& [id, key] : parmEdits) {
        if (const vm::DbParm::Entry* entry = parm.find(key)) dialog.setDlgItemText(id, entry->text);
      }
    } else if (isSameDriver && request.previous->connection) {
      dialog.setDlgItemText(applicationEdit, request.previous->connection->appName);
      dialog.setDlgItemText(hostEdit, request.previous->connection->hostName);
    }
    return true;
  }

  void command(int id, int code) override {
    if (id == platform::IDOK) logIn();
    if (id == platform::IDCANCEL) cancel();
    if (code == platform::EN_CHANGE && id >= serverEdit && id <= passwordEdit) {
      enable(platform::IDOK, !dialog.getDlgItemText(serverEdit).empty() && !dialog.getDlgItemText(loginEdit).empty());
    }
  }

 private:
  enum ControlId { serverEdit = 311, loginEdit, passwordEdit, applicationEdit = 390, hostEdit };

  static constexpr struct {
    ControlId id;
    std::string_view key;
  } parmEdits[] = {{applicationEdit, "appname"}, {hostEdit, "host"}};

  void logIn() {
    if (dialog.getDlgItemText(serverEdit).empty()) return showError(driverMessage(DriverMessage::invalidServer), request.caption);
    if (dialog.getDlgItemText(loginEdit).empty()) return showError(driverMessage(DriverMessage::invalidLogin), request.caption);

    block.serverName = dialog.getDlgItemText(serverEdit);
    block.logId = dialog.getDlgItemText(loginEdit);
    block.logPass = dialog.getDlgItemText(passwordEdit);
    vm::DbParm parm = vm::DbParm::parse(block.dbParm);
    for (const auto& [id, key] : parmEdits) parm.set(key, dialog.getDlgItemText(id));
    block.dbParm = parm.text();

    const platform::WaitCursor waitCursor;
    connect(block);
    if (!showAndClearFailure(block, dialog, request.caption)) dialog.endDialog(dialogAccepted);
  }
};

class ChangeDatabaseDialog : public SignInDialog {
 public:
  using SignInDialog::SignInDialog;

  bool start() override {
    const auto names = requireConnection(block) ? readDatabaseNames(block) : std::nullopt;
    if (!names) {
      cancel();
      return true;
    }

    fillList(databaseList, *names);
    const auto current =
        std::ranges::find_if(*names, [&](const std::string& name) { return vm::equalsIgnoringAsciiCase(name, block.database); });
    enable(platform::IDOK, current != names->end() && selectItem(databaseList, *current));
    return true;
  }

  void command(int id, int code) override {
    if (id == databaseList && code == platform::LBN_SELCHANGE) enable(platform::IDOK, true);
    if (id == platform::IDOK || (id == databaseList && code == platform::LBN_DBLCLK)) choose();
    if (id == platform::IDCANCEL) cancel();
  }

 private:
  static constexpr int databaseList = 303;

  void choose() {
    const auto name = selectedItem(databaseList);
    if (!name) return;

    block.database = *name;
    if (enterDatabase(block, dialog, request.caption)) dialog.endDialog(dialogAccepted);
  }
};

}  // namespace

void interactiveConnect(DbTransaction& block) {
  if (!requiredArgument(block, dbrequest::interactiveConnect)) return;

  const DbPainterConnect request = connectRequestOf(block);
  const platform::Window parent(request.parent);
  const bool alwaysAsks = request.mode == DbPainterConnect::alwaysAsk;

  if (!request.serverName.empty() && !alwaysAsks) {
    connect(block);
  } else if (runDialog(MSS_DIALOG_LOGIN, parent, dialogProc<ServerLoginDialog>, &block) != dialogAccepted) {
    fail(block, "");
  }
  if (block.returnCode != dbSuccess) return;

  if (!block.database.empty() && !alwaysAsks && enterDatabase(block, parent, request.caption)) return;
  if (runDialog(MSS_DIALOG_DATABASE, parent, dialogProc<ChangeDatabaseDialog>, &block) == dialogAccepted) return;
  disconnect(block);
  fail(block, "");
}

void administrationMenu(DbTransaction& block) {
  auto* const menu = requiredArgument(block, dbrequest::administrationMenu);
  if (!menu) return;

  // Each entry goes to the top, and its command is also the id of its text. Any user may own tables and grant rights on them.
  const bool isOwner = vm::equalsIgnoringAsciiCase(block.userName, databaseOwner);
  for (const DbAdminCommand command : {dbMaintainLogins, dbMaintainGroups, dbMaintainUsers, dbTableSecurity, dbCommandSecurity}) {
    menu->insertMenu(0, command, driverString(command));
    menu->enableMenuItem(command, isOwner || command == dbTableSecurity);
  }
}

}  // namespace mss

std::intptr_t MSS_LoginProc(std::intptr_t window, unsigned message, std::intptr_t wParam, std::intptr_t lParam) {
  return mss::exportedDialogProc<mss::ServerLoginDialog>(window, message, wParam, lParam);
}

std::intptr_t MSS_DatabaseProc(std::intptr_t window, unsigned message, std::intptr_t wParam, std::intptr_t lParam) {
  return mss::exportedDialogProc<mss::ChangeDatabaseDialog>(window, message, wParam, lParam);
}
