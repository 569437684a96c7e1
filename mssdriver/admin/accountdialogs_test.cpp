// Tests the dialogs that maintain logins, groups and users.
#include <gtest/gtest.h>

#include <string>

#include "mssdriver/connection.h"
#include "mssdriver/testing/adminfixture.h"

namespace mss {
namespace {

class AccountDialogs : public AdminOfEachVersion {};

TEST_P(AccountDialogs, LoginIsCreatedChangedAndDeleted) {
  // Neither the name nor the password may become SQL.
  const std::string name = "o'hara] \"&--";
  const std::string password = "'; drop [x] --";

  maintainLogins([&](DialogUser logins) {
    logins.open(newLoginButton, [&](DialogUser login) {
      EXPECT_FALSE(login.isEnabled(ok));
      person.type(name + "\tone\ttwo");
      EXPECT_EQ(login.clickForMessage(ok), "Your passwords don't match. PLease try again");
      person.type(password + "\t" + password + "\r");
    });
    EXPECT_EQ(logins.lines(loginList), name + "*|sa");
    EXPECT_TRUE(canLogIn(name, password));

    // The new password is empty, which must be sent like any other.
    logins.open(changePasswordButton, [&](DialogUser change) {
      EXPECT_EQ(change.text(loginName), name);
      change.click(ok);
    });
    EXPECT_FALSE(canLogIn(name, password));
    EXPECT_TRUE(canLogIn(name, ""));

    logins.open(newLoginButton, [&](DialogUser login) {
      person.type("SA\thidden\thidden");
      EXPECT_EQ(login.clickForMessage(ok), "There is already a login named 'SA'.");
      login.click(cancel);
    });

    logins.pressMnemonic('D');
    EXPECT_EQ(logins.lines(loginList), "sa");
    EXPECT_FALSE(logins.isEnabled(changePasswordButton));
    logins.choose(loginList, "sa");
    EXPECT_FALSE(logins.isEnabled(deleteLoginButton));
    logins.pressMnemonic('O');
  });
}

TEST_P(AccountDialogs, OnlyEmptyGroupsCanBeDeleted) {
  run("exec sp_addlogin lena exec other..sp_addgroup clerks exec other..sp_adduser lena, lena, clerks create database gone");

  maintainGroups([&](DialogUser groups) {
    EXPECT_FALSE(groups.isEnabled(newGroupButton));
    groups.choose(databaseList, "other");
    groups.choose(groupList, "public");
    EXPECT_FALSE(groups.isEnabled(deleteGroupButton));
    groups.choose(groupList, "clerks");
    groups.choose(userList, "lena");
    EXPECT_EQ(groups.lines(userList), "lena");
    EXPECT_FALSE(groups.isEnabled(deleteGroupButton));

    groups.open(newGroupButton, [&](DialogUser group) {
      person.type("it's [new]");
      group.click(ok);
    });
    EXPECT_EQ(groups.lines(groupList), "clerks|it's [new]*|public");
    groups.click(deleteGroupButton);
    EXPECT_EQ(groups.lines(groupList), "clerks|public");

    // After a database has been refused, New must not make the group in the one before.
    run("drop database gone");
    person.answer(ok);
    groups.choose(databaseList, "gone");
    EXPECT_TRUE(person.modals.back().text.starts_with("There is no database 'gone' in /"));
    EXPECT_FALSE(groups.isEnabled(newGroupButton));
    EXPECT_EQ(groups.lines(groupList), "");
    groups.click(done);
  });
}

TEST_P(AccountDialogs, UserIsAddedMovedAndDeleted) {
  run("exec sp_addlogin lena exec sp_addlogin tom exec other..sp_adduser tom exec other..sp_addgroup clerks");

  maintainUsers([&](DialogUser users) {
    users.choose(databaseList, "other");
    users.choose(userList, "dbo");
    EXPECT_FALSE(users.isEnabled(deleteUserButton));

    users.open(addUserButton, [&](DialogUser user) {
      EXPECT_EQ(user.lines(loginList), "lena");
      EXPECT_EQ(user.lines(groupList), "clerks|public*");
      EXPECT_FALSE(user.isEnabled(ok));
      user.choose(loginList, "lena");
      person.type("Lena K");
      user.click(ok);
    });
    EXPECT_EQ(users.lines(userList), "dbo|Lena K*|tom");

    users.open(changeGroupButton, [&](DialogUser change) {
      EXPECT_EQ(change.lines(groupList), "clerks");
      change.choose(groupList, "clerks");
      change.click(ok);
    });
    EXPECT_EQ(users.text(groupText), "clerks");

    run("create table other.tom.notes (a int)");
    users.choose(userList, "tom");
    EXPECT_EQ(users.clickForMessage(deleteUserButton), "Cannot drop user 'tom', who owns 'notes'.");
    run("drop table other.tom.notes");
    users.click(deleteUserButton);
    users.click(done);
  });
  EXPECT_EQ(rows("other..sp_helpuser"), "dbo|public|sa, Lena K|clerks|lena");
}

INSTANTIATE_TEST_SUITE_P(Version, AccountDialogs, testing::Values(serverVersion6, serverVersion8));

}  // namespace
}  // namespace mss
