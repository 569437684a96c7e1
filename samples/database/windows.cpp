#include "samples/database/windows.h"

#include <deque>
#include <iterator>
#include <string>

#include "hostapi/database/dbadmin.h"
#include "hostapi/database/dbprofile.h"
#include "include/kqmss80.h"
#include "platform/controls/controls.h"
#include "platform/controls/messagebox.h"
#include "platform/controls/propertysheet.h"
#include "platform/window/menu.h"

namespace kqdb {
namespace {

using namespace platform;

const Library& driverLibrary() { return *Library::loadLibrary("kqmss80"); }

// ---- Administration ----

template <auto exportedProc>
void runDriverDialog(MssAdminDialog templateId, Window owner, Database& database) {
  const DialogProc proc = [](Dialog dialog, unsigned message, Param wParam, Param lParam) {
    return exportedProc(dialog.id(), message, wParam, lParam);
  };
  dialogBox({driverLibrary(), templateId}, owner, proc, param(&database.block));
}

// The dialog shows its failures itself, and an exception must not leave a dialog procedure, so this does not use Database::request.
void requestDialog(DbRequest<dbrequest::Arg2<std::intptr_t>> request, Window owner, Database& database) {
  setArguments(database.block, request, owner.id());
  KQ_DB_Rout(&database.block);
}

Param administrationProc(Dialog window, unsigned message, Param wParam, Param) {
  if (message != WM_COMMAND) return message == WM_INITDIALOG;

  auto& database = window.parameter<Database>();
  const int command = loWord(wParam);
  if (command == dbMaintainLogins) runDriverDialog<MSS_LoginBoxProc>(MSS_DIALOG_LOGINS, window, database);
  if (command == dbMaintainGroups) runDriverDialog<MSS_GroupBoxProc>(MSS_DIALOG_GROUPS, window, database);
  if (command == dbMaintainUsers) runDriverDialog<MSS_UserBoxProc>(MSS_DIALOG_USERS, window, database);
  if (command == dbTableSecurity) requestDialog(dbrequest::tableSecurityDialog, window, database);
  if (command == dbCommandSecurity) requestDialog(dbrequest::commandSecurityDialog, window, database);
  if (command == IDCANCEL) window.endDialog(0);
  return 1;
}

// ---- The profile ----

// The values of a check box. A setting that has none is edited as a text.
struct CheckValues {
  std::string off{};
  std::string on{};
};

CheckValues checkValuesOf(const ProfileControl& control) {
  switch (control.kind) {
    case ProfileControl::connectionFlag:
    case ProfileControl::parmFlag:
    case ProfileControl::parmBindFlag:
      return {"0", "1"};
    case ProfileControl::connectionTrueFalse:
      return {"False", "True"};
    case ProfileControl::parmYesNo:
      return {"No", "Yes"};
    default:
      return {};
  }
}

void showDefault(Dialog page, ProfileRequest& record) {
  const ProfileControl& control = record.controls[record.index];
  const CheckValues values = checkValuesOf(control);
  if (control.hasList) {
    ProfileControlInfo(profileFillList, &record);
  } else if (control.kind == ProfileControl::trace) {
    // Tracing is up to the host, and this one has none.
    page.getDlgItem(control.id).enableWindow(false);
  } else if (!values.on.empty()) {
    page.checkDlgButton(control.id, control.defaultValue == values.on);
  } else {
    page.setDlgItemText(control.id, control.defaultValue);
  }
}

void readValue(Dialog page, ProfileRequest& record) {
  ProfileControl& control = record.controls[record.index];
  if (control.hasList) {
    ProfileControlInfo(profileReadList, &record);
  } else if (control.kind != ProfileControl::trace) {
    const CheckValues values = checkValuesOf(control);
    control.value = values.on.empty() ? page.getDlgItemText(control.id) : page.isDlgButtonChecked(control.id) ? values.on : values.off;
    if (control.value == control.defaultValue) control.value.reset();
  }
}

Param profilePageProc(Dialog page, unsigned message, Param, Param lParam) {
  const bool isApply = message == WM_NOTIFY && object<Notify>(lParam).code == PSN_APPLY;
  if (message != WM_INITDIALOG && !isApply) return 0;

  auto& record = page.parameter<ProfileRequest>();
  record.dialog = page.id();
  for (record.index = 0; record.index < std::ssize(record.controls); record.index++) {
    isApply ? readValue(page, record) : showDefault(page, record);
  }
  return 1;
}

}  // namespace

void administer(Database& database) {
  Menu menu;
  database.request(dbrequest::administrationMenu, &menu);

  std::string layout = "dialog \"Database Administration\"\n  column\n";
  for (const MenuItem& item : menu.items) {
    layout += "    button " + std::to_string(item.id) + " \"" + item.text + "\" w=40" + (item.enabled ? "\n" : " disabled\n");
  }
  layout += "  row\n    button " + std::to_string(IDCANCEL) + " \"Close\"\n";
  registerControls();
  dialogBox(DialogTemplate(layout), {}, administrationProc, param(&database));
}

std::optional<std::vector<std::string>> editProfile() {
  ProfileRequest next;
  PropertySheet sheet{.caption = driverLibrary().loadString(ProfileControlInfo(profileCaption, &next)), .hasApply = false};

  // The pages point to their records, which a deque never moves.
  std::deque<ProfileRequest> records;
  for (; ProfileControlInfo(profileDescribePage, &next) >= 0; next.index++) {
    const DialogTemplate content(driverLibrary(), next.result);
    sheet.pages.push_back({content, content.caption(), profilePageProc, param(&records.emplace_back(next))});
  }

  registerControls();
  if (!propertySheet({}, sheet)) return std::nullopt;

  std::vector<std::string> lines;
  for (const ProfileRequest& record : records) {
    for (const ProfileControl& control : record.controls) {
      if (control.value && control.name != "LogPass") lines.push_back(control.name + "=" + *control.value);
    }
  }
  return lines;
}

}  // namespace kqdb
