// Tests the dialogs that grant and revoke privileges, by what they show and by what the server has recorded afterwards.
#include <gtest/gtest.h>

#include <filesystem>
#include <fstream>
#include <string>
#include <utility>

#include "include/kqmss80.h"
#include "mssdriver/connection.h"
#include "mssdriver/query.h"
#include "mssdriver/testing/adminfixture.h"
#include "platform/controls/messagebox.h"
#include "platform/files/testing/fulldisk.h"
#include "platform/sqlserver/testing/testlistener.h"

namespace mss {
namespace {

class SecurityDialogs : public AdminFixture {
 protected:
  SecurityDialogs() {
    run("exec sp_addlogin lena exec sp_addlogin tom exec sp_addgroup clerks exec sp_adduser lena, lena, clerks exec sp_adduser tom");
  }

  std::string commandPrivileges() { return rows("select user_name(uid), action, protecttype from sysprotects where id = 0 order by 1, 2"); }
};

TEST_F(SecurityDialogs, BoxesShowOwnThenGroupsThenPublicPrivileges) {
  run("grant delete, insert, select on products to public revoke insert on products from clerks revoke delete on products from lena "
      "revoke select on products (price) from clerks grant update on products (name) to lena create table lena.notes (a int)");
  const std::string before = rows("sp_helprotect products");

  tableSecurity([&](DialogUser security) {
    EXPECT_EQ(security.lines(userList), "clerks|  lena|public|  tom");
    EXPECT_EQ(security.lines(tableList), "orders|products|lena.notes");
    EXPECT_FALSE(security.isEnabled(tableList));

    const struct {
      const char* line;
      const char* boxes;
      const char* selectedColumns;
    } cases[] = {{"  tom", "xxx-", "id*|name*|price*"}, {"clerks", "x-x-", "id*|name*|price"}, {"  lena", "--xx", "id*|name*|price"}};
    for (const auto& expected : cases) {
      security.choose(userList, expected.line);
      security.choose(tableList, "products");
      EXPECT_EQ(security.boxes(deleteBox), expected.boxes) << expected.line;
      security.open(selectColumnsButton, [&](DialogUser columns) {
        EXPECT_EQ(columns.title(), "Column Security - Select");
        EXPECT_EQ(columns.lines(columnList), expected.selectedColumns);
        columns.click(ok);
      });
      security.choose(userList, expected.line);
      EXPECT_EQ(security.boxes(deleteBox), "????");
    }

    security.choose(userList, "  lena");
    security.choose(tableList, "lena.notes");
    EXPECT_EQ(security.boxes(deleteBox), "xxxx");
    security.choose(tableList, "orders");
    security.click(deleteBox);
    security.click(cancel);
  });
  EXPECT_EQ(rows("sp_helprotect products"), before);
  EXPECT_EQ(rows("sp_helprotect orders"), "");
}

TEST_F(SecurityDialogs, ReadsPrivilegesAsNewerServersListThem) {
  run("create procedure sp_helprotect @name varchar(255) as "
      "select 'dbo', 'products', 'tom', 'dbo', 'Grant     ', 'Select', '(All+New)' "
      "select 'dbo', 'products', 'tom', 'dbo', 'Deny      ', 'Select', 'price' "
      "select 'dbo', 'products', 'tom', 'dbo', 'Grant_WGO ', 'Insert', '.'");
  block.connection->serverVersion = serverVersion7;

  tableSecurity([&](DialogUser security) {
    security.choose(userList, "  tom");
    security.choose(tableList, "products");
    EXPECT_EQ(security.boxes(deleteBox), "-xx-");
    security.open(selectColumnsButton, [&](DialogUser columns) {
      EXPECT_EQ(columns.lines(columnList), "id*|name*|price");
      columns.click(cancel);
    });
    security.click(cancel);
  });
}

// Such a server answers with an error if nobody has a right yet, and the owner of a table need not be a user in whose name rights could be
// granted.
TEST_F(SecurityDialogs, FirstRightOnATableOfANewerServer) {
  run("create table lena.notes (a int)");
  const std::string log = testing::TempDir() + "kqlistener.log";
  std::filesystem::remove(log);
  const platform::sqlserver::TestListener listener("(local)", {"--version", "16.0.1000.6", "--log", log});
  const auto login = listener.administrator();
  const DbTransaction direct =
      std::exchange(block, {.serverName = listener.address(), .logId = login.user, .logPass = login.password, .database = "shop"});
  ASSERT_EQ(request(DbOperation::connect), dbSuccess) << block.messageText;
  ASSERT_EQ(request(DbOperation::prepareSession), dbSuccess) << block.messageText;
  ASSERT_EQ(request(DbOperation::findUserName), dbSuccess) << block.messageText;

  tableSecurity([&](DialogUser security) {
    security.choose(userList, "  tom");
    security.choose(tableList, "lena.notes");
    EXPECT_EQ(security.boxes(deleteBox), "----");
    security.click(insertBox);
    security.click(ok);
  });
  block = direct;
  EXPECT_EQ(rows("sp_helprotect 'lena.notes'"), "Grant|Insert|tom|All|");
  std::ifstream file(log);
  for (std::string line; std::getline(file, line);) EXPECT_EQ(line.find("setuser"), line.npos) << line;
}

TEST_F(SecurityDialogs, ColumnNamedAllIsOneColumn) {
  run("create table totals ([All] int, part int) grant select on totals ([All]) to tom");
  tableSecurity([&](DialogUser security) {
    security.choose(userList, "  tom");
    security.choose(tableList, "totals");
    security.open(selectColumnsButton, [&](DialogUser columns) {
      EXPECT_EQ(columns.lines(columnList), "All*|part");
      columns.click(cancel);
    });
    security.click(cancel);
  });
}

TEST_F(SecurityDialogs, SeveralGranteesChangeOnlyWhatIsDecidedForAll) {
  run("grant insert, update on products to lena");

  tableSecurity([&](DialogUser security) {
    security.choose(userList, "  lena");
    security.choose(tableList, "products");

    // This change is dropped with the selection.
    security.click(deleteBox);
    security.choose(userList, "  tom");
    EXPECT_EQ(security.boxes(deleteBox), "????");

    for (const char letter : std::string("SIIUUU")) security.pressMnemonic(letter);
    EXPECT_EQ(security.boxes(deleteBox), "?-x?");
    security.click(ok);
  });
  EXPECT_EQ(rows("sp_helprotect products"),
            "Revoke|Insert|lena|All|, Grant|Select|lena|All|, Grant|Update|lena|All|, Revoke|Insert|tom|All|, Grant|Select|tom|All|");
}

TEST_F(SecurityDialogs, OddNamesAreQuotedAndRefusalIsShown) {
  run("exec sp_addgroup 'a], b' exec sp_addlogin x exec sp_adduser x, 'o\"w''ner' "
      "create table [o\"w'ner].[my ]] table] ([from] int, [b) c] int)");

  tableSecurity([&](DialogUser security) {
    security.choose(userList, "a], b");
    security.choose(tableList, "o\"w'ner.my ] table");
    security.open(updateColumnsButton, [&](DialogUser columns) {
      columns.choose(columnList, "b) c");
      columns.click(ok);
    });
    security.choose(tableList, "orders");
    security.choose(tableList, "o\"w'ner.my ] table");
    EXPECT_EQ(security.boxes(deleteBox), "---x");
    EXPECT_EQ(rows("sp_helprotect '[o\"w''ner].[my ]] table]'"), "Revoke|Update|a], b|from|1, Grant|Update|a], b|b) c|2");

    // The fixture checks at its end that the connection no longer acts as the table's owner.
    run("sp_dropgroup 'a], b'");
    security.click(deleteBox);
    EXPECT_EQ(security.clickForMessage(ok), "There is no user or group 'a], b'.");
    EXPECT_EQ(security.boxes(deleteBox), "x---");

    // Whoever takes the choice back can go on.
    security.click(deleteBox);
    security.choose(tableList, "orders");
    EXPECT_EQ(security.lines(tableList).find("products*"), std::string::npos);
    security.click(cancel);
  });
}

TEST_F(SecurityDialogs, ChoicesStayWhileAnotherSessionWrites) {
  DbTransaction writer{.database = "shop", .dbParm = "secure=1", .operation = DbOperation::connect};
  KQ_DB_Rout(&writer);
  ASSERT_TRUE(query(writer, "use shop begin tran update products set price = 6")) << writer.messageText;

  tableSecurity([&](DialogUser security) {
    security.choose(userList, "  lena");
    security.choose(tableList, "products");
    security.click(selectBox);
    EXPECT_NE(security.clickForMessage(ok).find("Another session is writing"), std::string::npos);
    EXPECT_EQ(security.boxes(deleteBox), "--x-");

    // Another table is chosen only when the changes to this one have been sent.
    person.answer(platform::IDOK);
    security.choose(tableList, "orders");
    EXPECT_EQ(security.lines(tableList), "orders|products*");
    EXPECT_EQ(security.boxes(deleteBox), "--x-");

    ASSERT_TRUE(query(writer, "commit tran")) << writer.messageText;
    security.click(ok);
  });
  EXPECT_EQ(rows("sp_helprotect products"), "Grant|Select|lena|All|");
}

TEST_F(SecurityDialogs, ChoicesStayWhileTheDiskIsFull) {
  tableSecurity([&](DialogUser security) {
    security.choose(userList, "  lena");
    security.choose(tableList, "products");
    security.click(selectBox);
    {
      const platform::ScopedFullDisk fullDisk(/*maxFileSize=*/0);
      person.answer(platform::IDOK);
      security.choose(tableList, "orders");
      EXPECT_EQ(security.lines(tableList), "orders|products*");
      EXPECT_EQ(security.boxes(deleteBox), "--x-");
    }
    security.click(ok);
  });
  EXPECT_EQ(rows("sp_helprotect products"), "Grant|Select|lena|All|");
}

TEST_F(SecurityDialogs, CommandsAreAppliedByUpdateAndByDone) {
  run("grant create view to public grant create rule to clerks");

  commandsSecurity([&](DialogUser security) {
    security.click(createTableBox);
    EXPECT_EQ(security.boxes(createTableBox), "????");
    security.choose(userList, "  lena");
    EXPECT_EQ(security.boxes(createTableBox), "-x-x");

    security.click(createTableBox);
    security.click(updateButton);
    EXPECT_EQ(commandPrivileges(), "clerks|236|205, lena|198|205, public|207|205");
    security.click(createTableBox);
    security.click(updateButton);
    EXPECT_EQ(commandPrivileges(), "clerks|236|205, lena|198|206, public|207|205");

    security.choose(userList, "  tom");
    for (const char letter : std::string("PVV")) security.pressMnemonic(letter);
    security.click(ok);
  });
  EXPECT_EQ(commandPrivileges(), "clerks|236|205, lena|198|206, lena|207|206, lena|222|205, public|207|205, tom|207|206, tom|222|205");
}

}  // namespace
}  // namespace mss
