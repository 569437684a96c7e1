// Tests the lists, drops and objects with which a host manages accounts in windows of its own.
#include <gtest/gtest.h>

#include <algorithm>
#include <memory>
#include <span>
#include <string>
#include <vector>

#include "hostapi/database/dbadmin.h"
#include "mssdriver/connection.h"
#include "mssdriver/testing/adminfixture.h"
#include "platform/controls/messagebox.h"

namespace mss {
namespace {

class AdminObjects : public AdminOfEachVersion {
 protected:
  using Texts = std::vector<std::string>;

  // An entry without a name stands for a new one in its database.
  void edit(DbAdminKind kind, const DbAdminEntry& entry) {
    request(DbOperation::createAdminObject, kind);
    object = *dbResult<std::shared_ptr<DbAdminObject>>(block);
    items = object->properties(!entry.name.empty(), entry);
  }

  PropItem& item(const std::string& key) { return *std::ranges::find(items, key, &PropItem::key); }

  // Applies values that must be refused, and returns the message.
  std::string refusal() {
    person.answer(ok);
    EXPECT_EQ(object->apply(made), dbAdminFailed);
    EXPECT_EQ(block.returnCode, dbSuccess);
    return person.modals.back().caption + ": " + person.modals.back().text;
  }

  int drop(DbOperation operation, const DbAdminEntry& entry, int answer) {
    person.answer(answer);
    block.arg5 = toDbArgument(&entry);
    return request(operation, toDbArgument(entry.name.c_str()));
  }

  std::shared_ptr<DbAdminObject> object;
  std::span<PropItem> items;
  DbAdminEntry made;
};

TEST_P(AdminObjects, CreateLoginGroupAndUser) {
  edit(dbAdminLogin, {});
  EXPECT_EQ(item("Password").descriptor, "DataType=String\tGroup=Properties\tOrder=0\tStyle=EditText\tPassword=true\tLabel=New Password:");
  EXPECT_EQ(refusal(), "Login: A name for the login is required.");
  item("Login").values = {"lena"};
  item("Password").values = {"it's"};
  EXPECT_EQ(refusal(), "Login: Invalid password specified.");
  item("Confirm").values = {"IT'S"};
  EXPECT_EQ(refusal(), "Login: Your passwords don't match. Please try again");
  item("Confirm").values = {"it's"};
  object->modified = true;
  EXPECT_EQ(object->apply(made), dbAdminApplied);
  EXPECT_FALSE(object->modified);
  EXPECT_EQ(object->caption(), "Login (%s) - lena");
  EXPECT_TRUE(canLogIn("lena", "it's"));

  edit(dbAdminGroup, {.database = "other"});
  item("Group").values = {"clerks"};
  EXPECT_EQ(object->apply(made), dbAdminApplied);

  edit(dbAdminUser, {.database = "other"});
  EXPECT_EQ(item("Group").choices, (Texts{"clerks", "public"}));
  item("User").values = {"lena"};
  item("Group").values = {"clerks"};
  EXPECT_EQ(refusal(), "User: A name for the login is required.");
  item("Logins").values = {"lena"};
  EXPECT_EQ(object->apply(made), dbAdminApplied);
  EXPECT_EQ(made.database + made.group + made.login, "otherclerkslena");

  request(DbOperation::listUsers, toDbArgument("other"));
  const DbAdminEntry listed = dbResult<std::vector<DbAdminEntry>>(block)->at(1);
  edit(dbAdminUser, listed);
  EXPECT_EQ(item("Group").values, Texts{"clerks"});
  item("Group").values = {"public"};
  EXPECT_EQ(object->apply(made), dbAdminApplied);
  EXPECT_EQ(rows("other..sp_helpuser"), "dbo|public|sa, lena|public|lena");

  edit(dbAdminLogin, {"lena"});
  item("OldPassword").values = item("Password").values = item("Confirm").values = {"new"};
  EXPECT_EQ(refusal(), "Login: The old password is wrong. The password has not been changed.");
  item("OldPassword").values = {""};
  EXPECT_EQ(object->apply(made), dbAdminApplied);
  EXPECT_TRUE(canLogIn("lena", "new"));
}

TEST_P(AdminObjects, GroupReportsMemberThatCannotBeMoved) {
  run("exec sp_addlogin a exec sp_addlogin b exec sp_addgroup clerks exec sp_adduser a, a, clerks exec sp_adduser b, 'b|c'");
  edit(dbAdminGroup, {"clerks", "shop"});
  EXPECT_EQ(item("Members").values, Texts{"a"});

  item("Members").values = {"b|c", "nobody"};
  EXPECT_EQ(refusal(), "Group: There is no user 'nobody' in this database.");
  item("Members").values = {"b|c"};
  EXPECT_EQ(object->apply(made), dbAdminApplied);
  EXPECT_EQ(rows("sp_helpuser"), "a|public|a, b|c|clerks|b, dbo|public|sa");
}

TEST_P(AdminObjects, DropsNeedConfirmation) {
  run("exec sp_addlogin lena exec other..sp_addgroup clerks exec other..sp_adduser lena, lena, clerks");

  EXPECT_EQ(drop(DbOperation::dropGroup, {"clerks", "other"}, platform::IDNO), dbAdminDeclined);
  EXPECT_EQ(person.modals.back().text, "You are about to delete group clerks. Are you sure?");
  EXPECT_EQ(drop(DbOperation::dropUser, {"lena", "other"}, platform::IDNO), dbAdminDeclined);
  EXPECT_EQ(rows("other..sp_helpuser"), "dbo|public|sa, lena|clerks|lena");

  EXPECT_EQ(drop(DbOperation::dropGroup, {"clerks", "other"}, platform::IDYES), dbSuccess);
  request(DbOperation::listGroups, toDbArgument("other"));
  EXPECT_EQ(dbResult<std::vector<DbAdminEntry>>(block)->size(), 1u);

  // The login still has its user, so the server's refusal follows the question.
  person.answer(platform::IDYES);
  EXPECT_NE(drop(DbOperation::dropLogin, {"lena"}, ok), dbSuccess);
  EXPECT_EQ(drop(DbOperation::dropUser, {"lena", "other"}, platform::IDYES), dbSuccess);
  EXPECT_EQ(drop(DbOperation::dropLogin, {"lena"}, platform::IDYES), dbSuccess);
  request(DbOperation::listLogins);
  EXPECT_EQ(dbResult<std::vector<DbAdminEntry>>(block)->size(), 1u);
}

INSTANTIATE_TEST_SUITE_P(Version, AdminObjects, testing::Values(serverVersion6, serverVersion8));

}  // namespace
}  // namespace mss
