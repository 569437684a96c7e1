// What a transaction asks of its driver, told by one that only takes notes.
#include "hostapi/database/transaction.h"

#include "hostapi/database/driver.h"

namespace {

std::string asked;      // the operations, in order
std::set<int> refused;  // these fail
int rowsLeft = 0;

int takeNotes(DbTransaction* block) {
  asked += std::to_string(block->operation) + " ";
  block->result = 0;
  block->returnCode = refused.contains(block->operation) ? 547 : 0;
  block->messageText = block->returnCode ? "refused" : "";
  if (block->operation == 35) block->connected = true;
  if (block->operation == 4) block->connected = false;
  if (block->operation == 23 && rowsLeft-- <= 0) block->returnCode = 1;
  if (block->operation == 117) block->returnCode = 3;
  return 0;
}

std::string note(const std::function<void()>& calls) {
  asked.clear();
  calls();
  return asked;
}

struct Notes : testing::Test {
  Notes() {
    vm::dbInterfaceRegister("NOTES", "Notes", takeNotes);
    refused.clear();
  }
  ~Notes() override { vm::dbInterfaceUnregister("notes"); }
};

}  // namespace

TEST_F(Notes, AStatementIsSentOnceAndEndsWithItsTransaction) {
  vm::Transaction database({.dbms = "notes of a test", .database = "shop"});
  EXPECT_EQ(note([&] { EXPECT_TRUE(database.connect()); }), "35 3 171 ");
  EXPECT_EQ(note([&] { EXPECT_TRUE(database.commit() && database.rollback()); }), "") << "nothing is open";

  rowsLeft = 1;
  EXPECT_EQ(note([&] {
              EXPECT_TRUE(database.prepare("select 1") && database.describe() && database.execute());
              EXPECT_TRUE(database.fetch());
              EXPECT_FALSE(database.fetch());
              EXPECT_EQ(database.returnCode(), 1);
            }),
            "58 5 22 22 25 23 23 ");
  EXPECT_EQ(note([&] { EXPECT_TRUE(database.run("delete t") && database.rowsAffected() == 0 && database.commit()); }), "5 117 38 1 ");
  EXPECT_EQ(note([&] { EXPECT_TRUE(database.run(" Create  Database x")); }), "5 117 38 ") << "never inside a transaction";

  refused = {5};
  EXPECT_EQ(note([&] {
              EXPECT_FALSE(database.prepare("delete t") && database.describe());
              EXPECT_FALSE(database.execute());
              EXPECT_EQ(database.message(), "refused");
            }),
            "58 5 ");
  refused = {1};
  EXPECT_EQ(note([&] {
              EXPECT_FALSE(database.commit());
              EXPECT_FALSE(database.commit()) << "still open";
            }),
            "1 1 ");
  EXPECT_EQ(note([&] { database.disconnect(); }), "71 1 4 ");
  EXPECT_EQ(database.message(), "refused") << "what was not kept is told";
}

TEST_F(Notes, AFailedConnectIsClosedAgain) {
  vm::Transaction database({.dbms = "NOTES", .database = "shop"});
  refused = {3};
  EXPECT_EQ(note([&] { EXPECT_FALSE(database.connect()); }), "35 3 4 ");
  EXPECT_EQ(database.returnCode(), 547);
  EXPECT_FALSE(database.connected());

  vm::Transaction unknown({.dbms = "XYZ 9"});
  EXPECT_FALSE(unknown.connect());
  EXPECT_EQ(unknown.returnCode(), 999);
  EXPECT_EQ(unknown.message(), "Database interface XYZ 9 is not available.");
  EXPECT_FALSE(unknown.run("delete t")) << "never a silent success";
}

TEST(DbParm, ReadsAndWritesItsText) {
  const vm::DbParm parm = vm::DbParm::parse("Async=1, Host='Desk 4, O''Neill' ,secure=Yes,DbGetTime=20 s,empty=,=x,alone");
  EXPECT_TRUE(parm.find("ASYNC")->isTrue());
  EXPECT_TRUE(parm.find("secure")->isTrue());
  EXPECT_EQ(parm.find("host")->text, "Desk 4, O'Neill");
  EXPECT_EQ(parm.find("DbGetTime")->number, 20);
  EXPECT_EQ(parm.find("empty")->text, "");
  EXPECT_EQ(parm.find("alone"), nullptr);
  EXPECT_EQ(vm::DbParm::parse(parm.text()).text(), parm.text());
}
