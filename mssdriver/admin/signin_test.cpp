#include <gtest/gtest.h>

#include <string>

#include "hostapi/database/dbadmin.h"
#include "hostapi/database/driver.h"
#include "hostapi/database/transaction.h"
#include "include/kqmss80.h"
#include "platform/controls/controls.h"
#include "platform/controls/dialog.h"
#include "platform/controls/messagebox.h"
#include "platform/window/menu.h"
#include "platform/window/testing/person.h"

namespace {

// The server has the administrator "sa" and the database "shop", in which the login "lena" has a user without rights.
struct SignIn : testing::Test {
  static constexpr int serverEdit = 311;
  static constexpr int applicationEdit = 390;
  static constexpr int databaseList = 303;

  SignIn() {
    EXPECT_TRUE(administrator.connect() && administrator.run("create database shop use shop"));
    EXPECT_TRUE(administrator.run("exec sp_addlogin 'lena', 'pw' exec sp_adduser 'lena'")) << administrator.message();
  }

  static vm::Transaction::Settings asking(const char* server, const char* database, const char* login = "sa",
                                          const char* password = "key") {
    return {.dbms = "MSS", .serverName = server, .logId = login, .logPass = password, .database = database, .asks = true};
  }

  // Returns the captions of the dialogs and the texts of the message boxes in the order in which they ended.
  std::string seen() const {
    std::string text;
    for (const platform::ModalRecord& modal : person.modals) {
      text += (modal.caption == "Database" ? modal.text : modal.caption) + (modal.expected ? ";" : "?;");
    }
    return text;
  }

  static std::string menuOf(vm::Transaction& database) {
    platform::Menu menu{{{1, "Own"}}};
    database.block().arg1 = toDbArgument(&menu);
    database.request(DbOperation::administrationMenu);

    std::string text;
    for (const platform::MenuItem& item : menu.items) text += item.enabled ? item.text + " " : "- ";
    return text;
  }

  vm::Transaction administrator{{.dbms = "MSS", .logId = "sa", .logPass = "key", .dbParm = "AppName=Planner", .autoCommit = true}};
  platform::Person person;
};

TEST_F(SignIn, AsksUntilLoginAndDatabaseWork) {
  vm::Transaction database(asking("", "", "", ""));
  person.onNextModal([&](platform::Dialog login) {
    person.type("(local)");
    EXPECT_FALSE(login.getDlgItem(platform::IDOK).isWindowEnabled());
    person.type("\tsa\twrong\tit's',secure='1");
    person.answer(platform::IDOK);
    person.type("\r");
    person.press('P', platform::MK_ALT);
    person.type("key\r");
    person.onNextModal([&](platform::Dialog databases) {
      EXPECT_FALSE(databases.getDlgItem(platform::IDOK).isWindowEnabled());
      person.type("s\r");
    });
  });
  ASSERT_TRUE(database.connect()) << database.message();
  EXPECT_EQ(seen(), "Login failed.;Login;Change Database;");

  const vm::DbParm parm = vm::DbParm::parse(database.block().dbParm);
  EXPECT_EQ(parm.find("appname")->text, "it's',secure='1");
  EXPECT_EQ(parm.find("secure"), nullptr);
  EXPECT_FALSE(database.block().noCatalog);
  EXPECT_TRUE(database.sibling()->run("select * from shop.dbo.kqcattbl"));
  EXPECT_EQ(menuOf(database), "&Commands Security... Table S&ecurity... Maintain &Users... Maintain &Groups... Maintain &Logins... Own ");
}

TEST_F(SignIn, CancelledOrUnansweredDialogLeavesNoConnection) {
  vm::Transaction withoutServer(asking("", "shop"));
  vm::Transaction wrongDatabase(asking("(local)", "nosuch"));
  for (vm::Transaction* database : {&withoutServer, &wrongDatabase}) {
    EXPECT_FALSE(database->connect() || database->connected());
    EXPECT_EQ(database->returnCode(), dbFailed);
    EXPECT_EQ(database->message(), "");
  }
  EXPECT_EQ(seen(), "Login?;There is no database 'nosuch' in " + std::string(std::getenv("VANTILE_DATA")) + "/local.?;Change Database?;");
}

TEST_F(SignIn, UserWhoCannotCreateTheCatalogIsConnectedWithoutIt) {
  vm::Transaction database(asking("(local)", "shop", "lena", "pw"));
  person.answer(platform::IDOK);
  ASSERT_TRUE(database.connect());
  EXPECT_EQ(seen(), "Catalog tables could not be created and are not available for use.;");
  EXPECT_TRUE(database.block().noCatalog);
  EXPECT_EQ(menuOf(database), "- Table S&ecurity... - - - Own ");
}

TEST_F(SignIn, PreviousConnectionDecidesWhatIsProposed) {
  const DbTransaction otherDriver{.dbms = "ODBC"};
  DbTransaction block{.dbms = "mss", .database = "SHOP", .operation = DbOperation::interactiveConnect};
  DbPainterConnect request{.previous = &otherDriver, .logId = "sa", .logPass = "key", .caption = "Database"};
  block.arg2 = toDbArgument(&request);

  person.answer(platform::IDOK);
  person.answer(platform::IDOK);
  person.answer(platform::IDCANCEL);
  KQ_DB_Rout(&block);
  EXPECT_EQ(seen(), "Invalid server name entered;Login;");

  request.previous = &administrator.block();
  request.serverName = "(local)";
  request.mode = DbPainterConnect::alwaysAsk;
  person.onNextModal([&](platform::Dialog login) {
    EXPECT_EQ(login.getDlgItemText(serverEdit), "(local)");
    EXPECT_EQ(login.getDlgItemText(applicationEdit), "Planner");
    person.type("\r");
  });
  person.onNextModal([&](platform::Dialog databases) {
    EXPECT_TRUE(databases.getDlgItem(platform::IDOK).isWindowEnabled());
    person.doubleClick(databases.getDlgItem(databaseList), {5, 5});
  });
  KQ_DB_Rout(&block);
  EXPECT_EQ(block.returnCode, dbSuccess);
  EXPECT_EQ(block.database, "master");
}

}  // namespace
