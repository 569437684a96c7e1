#include "mssdriver/admin/security.h"

#include <cstdint>
#include <optional>
#include <string>
#include <utility>
#include <vector>

#include "include/kqmss80.h"
#include "mssdriver/admin/securitydialog.h"
#include "mssdriver/catalog/tables.h"
#include "platform/controls/controls.h"
#include "platform/controls/messagebox.h"

namespace mss {
namespace {

// The parameter of "Column Security", which changes the marks when the user presses OK.
struct ColumnChoice {
  const DbTableInfo& table;
  std::string titleSuffix;
  std::vector<Mark>& marks;
};

class ColumnSecurityDialog : public AdminDialog {
 public:
  using Parameter = ColumnChoice;

  ColumnSecurityDialog(platform::Dialog dialog, ColumnChoice& choice) : AdminDialog(dialog), choice_(choice) {}

  bool start() override {
    dialog.setWindowText(dialog.getWindowText() + choice_.titleSuffix);
    dialog.setDlgItemText(ownerText, choice_.table.owner);
    dialog.setDlgItemText(tableText, choice_.table.name);

    std::vector<std::string> names;
    for (const DbColumnInfo& column : choice_.table.columns) names.push_back(column.name);
    fillList(columnList, names);

    for (int line = 0; line < std::ssize(names); line++)
      list().sendMessage(platform::LB_SETSEL, choice_.marks[line] == Mark::granted, line);
    list().sendMessage(platform::LB_SETTOPINDEX, 0);
    return true;
  }

  void command(int id, int /*code*/) override {
    if (id == platform::IDCANCEL) dialog.endDialog(dialogCancelled);
    if (id != platform::IDOK) return;

    for (int line = 0; line < std::ssize(choice_.marks); line++) {
      choice_.marks[line] = list().sendMessage(platform::LB_GETSEL, line) > 0 ? Mark::granted : Mark::revoked;
    }
    dialog.endDialog(dialogAccepted);
  }

 private:
  enum Control { ownerText = 350, columnList = 370, tableText };

  platform::Window list() const { return dialog.getDlgItem(columnList); }

  ColumnChoice& choice_;
};

class TableSecurityDialog : public SecurityDialog {
 public:
  TableSecurityDialog(platform::Dialog dialog, DbTransaction& block) : SecurityDialog(dialog, block, firstBox) {}

  bool start() override {
    tables_ = checked(readTables(block));
    std::erase_if(tables_, [](const DbTableInfo& table) { return table.system; });

    std::vector<std::string> lines;
    for (const DbTableInfo& table : tables_) lines.push_back(table.owner == block.userName ? table.name : table.owner + "." + table.name);
    fillList(tableList, lines);
    return SecurityDialog::start();
  }

  void command(int id, int code) override {
    if (id == tableList && code == platform::LBN_SELCHANGE) changeTable();
    if (id == selectColumnsButton) chooseColumns(selectPrivilege, " - Select");
    if (id == updateColumnsButton) chooseColumns(updatePrivilege, " - Update");
    SecurityDialog::command(id, code);

    enable(tableList, !selected.empty());
    enable(selectColumnsButton, !privileges.empty());
    enable(updateColumnsButton, !privileges.empty());
  }

 private:
  enum Control { firstBox = 361, tableList = 365, updateColumnsButton, selectColumnsButton };

  // The pending changes belong to the table that was selected until now. If they could not be sent, it stays selected.
  void changeTable() {
    const platform::Window list = dialog.getDlgItem(tableList);
    const platform::Param line = list.sendMessage(platform::LB_GETCURSEL);
    if (!apply() && hasChanges()) {
      list.sendMessage(platform::LB_SETCURSEL, table_ - tables_.data());
      return;
    }
    table_ = line == platform::LB_ERR ? nullptr : &tables_[line];
    load();
  }

  void chooseColumns(TablePrivilege privilege, const std::string& titleSuffix) {
    if (privileges.empty()) return;

    ColumnChoice choice{*table_, titleSuffix, privileges[privilege].wanted};
    runDialog(MSS_DIALOG_COLUMNSECURITY, dialog, dialogProc<ColumnSecurityDialog>, &choice);
    showPrivileges();
  }

  std::optional<Privileges> readPrivileges() override {
    if (selected.empty()) {
      dialog.getDlgItem(tableList).sendMessage(platform::LB_SETCURSEL, platform::LB_ERR);
      table_ = nullptr;
    }
    if (!table_) return Privileges();

    if (table_->columns.empty()) {
      auto columns = readColumns(block, *table_);
      if (!columns) return std::nullopt;
      table_->columns = std::move(*columns);
    }
    return readTablePrivileges(block, *table_, selected);
  }

  bool sendChanges() override { return runGrants(block, tableGrants(*table_, privileges, selected), table_->owner); }

  // One for each line of the list.
  std::vector<DbTableInfo> tables_;

  DbTableInfo* table_ = nullptr;
};

class CommandSecurityDialog : public SecurityDialog {
 public:
  CommandSecurityDialog(platform::Dialog dialog, DbTransaction& block) : SecurityDialog(dialog, block, firstBox) {}

  void command(int id, int code) override {
    if (id == updateButton) apply();
    SecurityDialog::command(id, code);
  }

 private:
  enum Control { firstBox = 380, updateButton = 384 };

  std::optional<Privileges> readPrivileges() override { return selected.empty() ? Privileges() : readCommandPrivileges(block, selected); }
  bool sendChanges() override { return runGrants(block, commandGrants(privileges, selected)); }
};

}  // namespace

void tableSecurityDialog(DbTransaction& block) {
  runDialog(MSS_DIALOG_TABLESECURITY, platform::Window(argumentOf(block, dbrequest::tableSecurityDialog)), dialogProc<TableSecurityDialog>,
            &block);
}

void commandSecurityDialog(DbTransaction& block) {
  runDialog(MSS_DIALOG_COMMANDSECURITY, platform::Window(argumentOf(block, dbrequest::commandSecurityDialog)),
            dialogProc<CommandSecurityDialog>, &block);
}

}  // namespace mss

intptr_t MSS_SecurityBoxProc(intptr_t window, unsigned message, intptr_t wParam, intptr_t lParam) {
  return mss::exportedDialogProc<mss::TableSecurityDialog>(window, message, wParam, lParam);
}

intptr_t MSS_ColumnBoxProc(intptr_t window, unsigned message, intptr_t wParam, intptr_t lParam) {
  return mss::exportedDialogProc<mss::ColumnSecurityDialog>(window, message, wParam, lParam);
}

intptr_t MSS_CommandBoxProc(intptr_t window, unsigned message, intptr_t wParam, intptr_t lParam) {
  return mss::exportedDialogProc<mss::CommandSecurityDialog>(window, message, wParam, lParam);
}
