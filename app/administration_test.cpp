// An administrator's day: accounts and privileges are set up in the driver's dialogs, and then bind kqrun when it runs under that login.
#include <gtest/gtest.h>

#include <cstdio>
#include <cstdlib>
#include <filesystem>
#include <string>

#include "mssdriver/testing/adminfixture.h"

namespace {

using mss::DialogUser;

// Returns the output of kqrun with its messages. Without a terminal, which setsid takes away, it reads the password from its input.
std::string runAsLena(const std::string& database, const std::string& sql) {
  const std::filesystem::path kqrun = std::filesystem::read_symlink("/proc/self/exe").parent_path() / "kqrun";
  setenv("KQRUN", kqrun.c_str(), /*overwrite=*/1);
  const std::string command = "echo secret | setsid -w \"$KQRUN\" --login lena --database " + database + " --sql '" + sql + "' 2>&1";

  std::string output;
  FILE* pipe = popen(command.c_str(), "r");
  for (int c = std::fgetc(pipe); c != EOF; c = std::fgetc(pipe)) output += char(c);
  pclose(pipe);
  return output;
}

void expectOutput(const std::string& sql, const std::string& part, const std::string& database = "shop") {
  const std::string output = runAsLena(database, sql);
  EXPECT_NE(output.find(part), std::string::npos) << sql << " gave " << output;
}

using AdministratorsDay = mss::AdminFixture;

TEST_F(AdministratorsDay, PrivilegesFromTheDialogsBindKqrun) {
  run("create view prices as select name, price from products");

  maintainLogins([&](DialogUser logins) {
    logins.open(newLoginButton, [&](DialogUser) { person.type("lena\tsecret\tsecret\r"); });
    logins.click(done);
  });
  maintainGroups([&](DialogUser groups) {
    groups.choose(databaseList, "shop");
    groups.open(newGroupButton, [&](DialogUser) { person.type("clerks\r"); });
    groups.click(done);
  });
  maintainUsers([&](DialogUser users) {
    users.choose(databaseList, "shop");
    users.open(addUserButton, [&](DialogUser user) {
      user.choose(loginList, "lena");
      user.choose(groupList, "clerks");
      user.click(ok);
    });
    users.click(done);
  });
  tableSecurity([&](DialogUser security) {
    security.choose(userList, "clerks");
    security.choose(tableList, "prices");
    security.click(selectBox);
    security.choose(tableList, "products");
    security.click(selectBox);
    security.open(selectColumnsButton, [&](DialogUser columns) {
      columns.choose(columnList, "price");
      columns.click(ok);
    });
    security.click(ok);
  });

  expectOutput("select name from products", "name\nbolt\n");
  expectOutput("select price from products", "Select permission denied on column 'price'");
  expectOutput("select * from products", "Select permission denied on column 'price'");
  expectOutput("update products set id = 2", "Update permission denied");
  expectOutput("select price from prices", "price\n5.0000\n");
  expectOutput("select 1", "The login has no user in database 'other'", "other");
  expectOutput("create table notes (a int)", "Create Table permission denied");

  commandsSecurity([&](DialogUser security) {
    security.choose(userList, "  lena");
    security.click(createTableBox);
    security.click(ok);
  });
  expectOutput("create table notes (a int) insert notes values (7) select a from notes", "a\n7\n");
  EXPECT_EQ(rows("select a from lena.notes"), "7");
}

}  // namespace
