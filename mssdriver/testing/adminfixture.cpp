#include "mssdriver/testing/adminfixture.h"

#include <string>

#include "include/kqmss80.h"
#include "mssdriver/connection.h"
#include "mssdriver/query.h"
#include "platform/controls/controls.h"
#include "platform/controls/messagebox.h"
#include "platform/files/library.h"

namespace mss {
namespace {

using platform::Param;

// This point lies within every button and within the first line of a list.
constexpr platform::Point nearTopLeft{6, 4};

template <auto exportedProc>
Param asDialogProc(platform::Dialog dialog, unsigned message, Param wParam, Param lParam) {
  return exportedProc(dialog.id(), message, wParam, lParam);
}

}  // namespace

void DialogUser::click(int id) {
  EXPECT_TRUE(isEnabled(id)) << "control " << id << " of " << title();
  person_.click(dialog_.getDlgItem(id), nearTopLeft);
}

void DialogUser::choose(int id, const std::string& line) {
  const platform::Window list = dialog_.getDlgItem(id);
  const Param index = list.sendMessage(platform::LB_FINDSTRINGEXACT, -1, platform::param(line.c_str()));
  ASSERT_NE(index, platform::LB_ERR) << line << " is not in " << lines(id);

  const Param top = (index - list.sendMessage(platform::LB_GETTOPINDEX)) * list.sendMessage(platform::LB_GETITEMHEIGHT);
  person_.click(list, {nearTopLeft.x, nearTopLeft.y + int(top)});
}

void DialogUser::pressMnemonic(char letter) { person_.press(letter, platform::MK_ALT); }

void DialogUser::open(int id, const Steps& steps) {
  bool hasOpened = false;
  person_.onNextModal([&](platform::Window modal) {
    hasOpened = true;
    steps({person_, modal});
  });
  click(id);
  ASSERT_TRUE(hasOpened) << "control " << id << " of " << title();
}

std::string DialogUser::clickForMessage(int id) {
  const std::size_t modalsBefore = person_.modals.size();
  person_.answer(platform::IDOK);
  click(id);
  return person_.modals.size() > modalsBefore ? person_.modals.back().text : "";
}

std::string DialogUser::lines(int id) const {
  const platform::Window list = dialog_.getDlgItem(id);
  std::string text;
  for (int index = 0; index < list.sendMessage(platform::LB_GETCOUNT); index++) {
    text += (index > 0 ? "|" : "") + platform::getListText(list, index) + (list.sendMessage(platform::LB_GETSEL, index) > 0 ? "*" : "");
  }
  return text;
}

std::string DialogUser::boxes(int firstId) const {
  std::string states;
  for (int id = firstId; id < firstId + 4; id++) states += "-x?"[dialog_.isDlgButtonChecked(id)];
  return states;
}

AdminFixture::AdminFixture() {
  platform::registerControls();
  block.dbParm = "secure=1";
  request(DbOperation::connect);
  run("create database shop create database other");
  block.database = "shop";
  request(DbOperation::prepareSession);
  request(DbOperation::findUserName);
  run("create table products (id int primary key, name varchar(20), price money) insert products values (1, 'bolt', 5) "
      "create table orders (id int)");
}

AdminOfEachVersion::AdminOfEachVersion() { block.connection->serverVersion = GetParam(); }

AdminFixture::~AdminFixture() {
  for (const platform::ModalRecord& modal : person.modals) EXPECT_TRUE(modal.expected) << modal.caption << ": " << modal.text;
  EXPECT_EQ(rows("select db_name(), user_name()"), "shop|" + block.userName);
}

int AdminFixture::request(DbOperation operation, DbArgument arg2) {
  block.operation = operation;
  block.arg2 = arg2;
  KQ_DB_Rout(&block);
  return block.returnCode;
}

void AdminFixture::run(const std::string& sql) { EXPECT_TRUE(query(block, sql)) << sql << ": " << block.messageText; }

std::string AdminFixture::rows(const std::string& sql) {
  const auto records = query(block, sql);
  if (!records) return block.messageText;

  std::string text;
  for (const Record& record : *records) {
    if (!text.empty()) text += ", ";
    for (int column = 1; column <= std::ssize(record.values); column++) text += (column > 1 ? "|" : "") + record.text(column);
  }
  return text;
}

bool AdminFixture::canLogIn(const std::string& login, const std::string& password) {
  DbTransaction other{.logId = login, .logPass = password, .operation = DbOperation::connect};
  KQ_DB_Rout(&other);
  return other.returnCode == dbSuccess;
}

void AdminFixture::plan(const DialogUser::Steps& steps) {
  person.onNextModal([this, steps](platform::Window modal) { steps({person, modal}); });
}

void AdminFixture::showDialog(int templateId, platform::DialogProc proc, const DialogUser::Steps& steps) {
  plan(steps);
  platform::dialogBox({*platform::Library::loadLibrary("kqmss80"), templateId}, {}, proc, platform::param(&block));
}

void AdminFixture::maintainLogins(const DialogUser::Steps& steps) { showDialog(MSS_DIALOG_LOGINS, asDialogProc<MSS_LoginBoxProc>, steps); }
void AdminFixture::maintainGroups(const DialogUser::Steps& steps) { showDialog(MSS_DIALOG_GROUPS, asDialogProc<MSS_GroupBoxProc>, steps); }
void AdminFixture::maintainUsers(const DialogUser::Steps& steps) { showDialog(MSS_DIALOG_USERS, asDialogProc<MSS_UserBoxProc>, steps); }

void AdminFixture::tableSecurity(const DialogUser::Steps& steps) {
  plan(steps);
  EXPECT_EQ(request(DbOperation::tableSecurityDialog), dbSuccess);
}

void AdminFixture::commandsSecurity(const DialogUser::Steps& steps) {
  plan(steps);
  EXPECT_EQ(request(DbOperation::commandSecurityDialog), dbSuccess);
}

}  // namespace mss
