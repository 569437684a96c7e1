// ProfileControlInfo: the five property pages of a database profile, the setting behind each control, and the choices of the combo boxes.
#include <algorithm>
#include <iterator>
#include <span>
#include <string>
#include <string_view>

#include "hostapi/database/dbprofile.h"
#include "hostapi/text.h"
#include "include/kqmss80.h"
#include "mssdriver/messages.h"
#include "platform/controls/controls.h"
#include "platform/window/messages.h"

namespace mss {
namespace {

constexpr int profileRefused = -1;

// The ids of two strings.
constexpr int driverNameString = 7028;
constexpr int sheetCaptionString = 7029;

// The hosts expect this value with every page.
constexpr int pageHostCode = 546;

struct ProfileChoice {
  unsigned stringId;
  std::string_view value;
};

constexpr ProfileChoice scrollChoices[] = {{6000, "Forward"}, {6001, "Insensitive"}, {6002, "KeySet"}, {6003, "Dynamic"}};
constexpr ProfileChoice lockChoices[] = {{6004, "Lock"}, {6005, "Opt"}, {6006, "OptVal"}, {6007, "ReadOnly"}};
constexpr ProfileChoice isolationChoices[] = {{6008, "RU"}, {6009, "RC"}, {6010, "RR"}, {6011, "TS"}, {6012, "Def"}};

// The templates of the pages, whose ids are consecutive.
enum ProfilePage { connectionPage = 7030, systemPage, transactionPage, syntaxPage, networkPage };

struct ProfileSetting {
  ProfilePage page;
  int id;
  std::string_view name;
  ProfileControl::Kind kind;
  std::string_view defaultValue{};
  std::span<const ProfileChoice> choices{};
};

using Kind = ProfileControl::Kind;
constexpr ProfileSetting profileSettings[] = {
    {connectionPage, 8000, "Profile", Kind::profileName},
    {connectionPage, 8001, "ServerName", Kind::connectionText},
    {connectionPage, 8002, "LogId", Kind::connectionText},
    {connectionPage, 8003, "LogPass", Kind::connectionText},
    {connectionPage, 8004, "Database", Kind::connectionText},
    {connectionPage, 8005, "Language", Kind::parmText},
    {connectionPage, 8006, "Lock", Kind::connectionText, "Def", isolationChoices},
    {connectionPage, 8007, "AutoCommit", Kind::connectionTrueFalse, "False"},
    {connectionPage, 8008, "CommitOnDisconnect", Kind::parmYesNo, "Yes"},
    {connectionPage, 8009, "Prompt", Kind::connectionFlag, "0"},
    {connectionPage, 8010, "DBMS", Kind::trace, "MSS"},
    {systemPage, 8101, "KQCatalogOwner", Kind::parmText, "dbo"},
    {systemPage, 8102, "Log", Kind::parmFlag, "1"},
    {systemPage, 8103, "SystemProcs", Kind::parmFlag, "1"},
    {transactionPage, 8150, "Async", Kind::parmFlag, "0"},
    {transactionPage, 8151, "DBGetTime", Kind::parmNumber, "0"},
    {transactionPage, 8152, "CursorLock", Kind::parmText, "Opt", lockChoices},
    {transactionPage, 8153, "CursorScroll", Kind::parmTextOrNumber, "Dynamic", scrollChoices},
    {transactionPage, 8154, "StaticBind", Kind::parmBindFlag, "1"},
    {transactionPage, 8155, "MaxConnect", Kind::parmNumber, "25"},
    {syntaxPage, 8200, "DBTextLimit", Kind::parmText},
    {syntaxPage, 8201, "DateTimeAllowed", Kind::parmYesNo, "No"},
    {syntaxPage, 8202, "OptSelectBlob", Kind::parmFlag, "0"},
    {syntaxPage, 8203, "AtAtIdentity", Kind::parmFlag, "0"},
    {networkPage, 8050, "AppName", Kind::parmText},
    {networkPage, 8051, "Host", Kind::parmText},
    {networkPage, 8052, "PacketSize", Kind::parmNumber, "512"},
    {networkPage, 8053, "Secure", Kind::parmFlag, "0"},
};

// ---- Combo boxes ----

bool acceptsTyping(platform::Window combo) {
  return (combo.getWindowLong(platform::GWL_STYLE) & platform::CBS_DROPDOWNLIST) == platform::CBS_DROPDOWN;
}

void showChoice(platform::Window combo, const ProfileSetting& setting, std::string_view value) {
  for (const ProfileChoice& choice : setting.choices) {
    if (!vm::equalsIgnoringAsciiCase(choice.value, value)) continue;
    const std::string text = driverString(choice.stringId);
    combo.sendMessage(platform::CB_SETCURSEL, combo.sendMessage(platform::CB_FINDSTRINGEXACT, -1, platform::param(text.c_str())));
    return;
  }

  if (!acceptsTyping(combo)) return;
  combo.sendMessage(platform::CB_SETCURSEL, platform::CB_ERR);
  combo.setWindowText(value);
}

void fillChoices(platform::Window combo, const ProfileSetting& setting) {
  for (const ProfileChoice& choice : setting.choices) {
    combo.sendMessage(platform::CB_ADDSTRING, 0, platform::param(driverString(choice.stringId).c_str()));
  }
  showChoice(combo, setting, setting.defaultValue);
}

// Returns whether the control now has a value that the host has to store.
bool readChoice(platform::Window combo, const ProfileSetting& setting, ProfileControl& control) {
  const std::string text = combo.getWindowText();
  const auto choice = std::ranges::find(setting.choices, text, [](const ProfileChoice& each) { return driverString(each.stringId); });
  const bool isChoice = choice != setting.choices.end();

  control.value = isChoice ? std::string(choice->value) : text;
  if (vm::equalsIgnoringAsciiCase(*control.value, setting.defaultValue)) control.value.reset();
  return control.value && (isChoice || acceptsTyping(combo));
}

int handleListRequest(int request, ProfileRequest& record) {
  if (record.index < 0 || record.index >= std::ssize(record.controls)) return profileRefused;
  ProfileControl& control = record.controls[record.index];
  const auto setting = std::ranges::find(profileSettings, control.id, &ProfileSetting::id);
  if (setting == std::end(profileSettings) || setting->choices.empty()) return profileRefused;

  const platform::Window combo = platform::Window(record.dialog).getDlgItem(control.id);
  if (request == profileReadList) return readChoice(combo, *setting, control);
  if (request == profileFillList) {
    fillChoices(combo, *setting);
  } else {
    showChoice(combo, *setting, control.value.value_or(control.defaultValue));
  }
  return 0;
}

// ---- Pages and controls ----

// Sets everything that the host does not own: all but the name and the values.
void locateControl(ProfileControl& control, const ProfileSetting& setting) {
  control.page = setting.page;
  control.id = setting.id;
  control.kind = setting.kind;
  control.hasList = !setting.choices.empty();
}

int describePage(ProfileRequest& record) {
  if (record.index < 0 || record.index > networkPage - connectionPage) return profileRefused;

  record.result = connectionPage + record.index;
  record.secondResult = pageHostCode;
  record.controls.clear();
  for (const ProfileSetting& setting : profileSettings) {
    if (setting.page != record.result) continue;
    record.controls.push_back({.name = std::string(setting.name), .defaultValue = std::string(setting.defaultValue)});
    locateControl(record.controls.back(), setting);
  }
  record.firstId = record.controls.front().id;
  return record.index;
}

int findProfileControl(ProfileRequest& record) {
  constexpr int noId = -1;
  record.result = noId;
  if (record.controls.empty()) return profileFindControl;

  ProfileControl& control = record.controls.front();
  control.id = noId;
  control.hasList = false;
  for (const ProfileSetting& setting : profileSettings) {
    if (!vm::equalsIgnoringAsciiCase(setting.name, control.name)) continue;
    locateControl(control, setting);
    return record.result;
  }
  return profileFindControl;
}

}  // namespace
}  // namespace mss

int ProfileControlInfo(int request, ProfileRequest* record) {
  if (request == profileDriverName) return mss::driverNameString;
  if (!record) return mss::profileRefused;

  switch (request) {
    case profileFillList:
    case profileShowList:
    case profileReadList:
      return mss::handleListRequest(request, *record);
    case profileDescribePage:
      return mss::describePage(*record);
    case profileCaption:
      record->result = mss::sheetCaptionString;
      return record->result;
    case profileFindControl:
      return mss::findProfileControl(*record);
    default:
      return mss::profileRefused;
  }
}
