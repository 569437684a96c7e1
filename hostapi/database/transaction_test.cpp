// Checks which requests a Transaction makes, with a driver that only records them.
#include "hostapi/database/transaction.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <set>
#include <string>
#include <utility>
#include <vector>

#include "hostapi/database/driver.h"
#include "platform/sqlserver/errorcode.h"

namespace {

using Op = DbOperation;
using Requests = std::vector<DbOperation>;

class TransactionRequests : public testing::Test {
 protected:
  static constexpr int refusalCode = int(platform::sqlserver::ErrorCode::constraintConflict);

  // The driver is a plain function, so its state is static.
  static inline Requests recorded;
  static inline std::set<DbOperation> refusedOperations;
  static inline int rowsLeft = 0;

  // What the server reports after each request; -1 if it does not.
  static inline int openTransactions = -1;

  TransactionRequests() {
    vm::dbInterfaceRegister("RECORDER", "Recording driver", recordingDriver);
    recorded.clear();
    refusedOperations.clear();
    openTransactions = -1;
  }
  ~TransactionRequests() override { vm::dbInterfaceUnregister("recorder"); }

  // Returns the requests that were made since the last call.
  static Requests takeRequests() { return std::exchange(recorded, {}); }

 private:
  static int recordingDriver(DbTransaction* block) {
    const DbOperation operation = block->operation;
    recorded.push_back(operation);

    const bool isRefused = refusedOperations.contains(operation);
    block->result = operation == Op::isVersion7OrLater ? 1 : 0;
    block->openTransactions = openTransactions;
    block->returnCode = isRefused ? refusalCode : int(dbSuccess);
    block->messageText = isRefused ? "refused" : "";

    if (operation == Op::connect) block->connected = true;
    if (operation == Op::disconnect) block->connected = false;
    if (operation == Op::fetch && rowsLeft-- <= 0) block->returnCode = dbNoMoreRows;
    if (operation == Op::fetchOrAdvance) block->returnCode = dbNoMoreResults;
    return 0;
  }
};

TEST_F(TransactionRequests, FirstStatementBeginsATransaction) {
  vm::Transaction database({.dbms = "recorder of a test", .database = "shop"});
  EXPECT_TRUE(database.connect());
  EXPECT_EQ(takeRequests(), (Requests{Op::connect, Op::prepareSession, Op::findUserName, Op::catalogOwner, Op::findObjectId}));

  EXPECT_TRUE(database.commit() && database.rollback());
  EXPECT_EQ(takeRequests(), Requests{}) << "no transaction is open";

  rowsLeft = 1;
  EXPECT_TRUE(database.prepare("select 1") && database.describe() && database.execute());
  EXPECT_TRUE(database.fetch());
  EXPECT_FALSE(database.fetch());
  EXPECT_EQ(database.returnCode(), dbNoMoreRows);

  // The columns are described twice only because this driver never sets DbTransaction::description.
  EXPECT_EQ(takeRequests(),
            (Requests{Op::begin, Op::execute, Op::describeColumns, Op::describeColumns, Op::bindColumns, Op::fetch, Op::fetch}));

  EXPECT_TRUE(database.run("delete t") && database.rowsAffected() == 0 && database.commit());
  EXPECT_EQ(takeRequests(), (Requests{Op::execute, Op::fetchOrAdvance, Op::countRows, Op::commit}));
}

TEST_F(TransactionRequests, StatementsThatServersRefuseInATransactionBeginNone) {
  struct Case {
    std::string sql;
    bool begins;
  };
  const Case cases[] = {
      {"-- 1. the database\nif db_id('shop') is null create /* new */ database shop", false},
      {"select 1 backup database shop to disk = 'shop.bak'", false},
      {"ALTER DATABASE shop SET recovery simple", false},
      {"/* plans */ set showplan_text on", false},
      {"set showplan_text on select 1", true},
      {"select 'create database', [restore] from backup_files -- drop database shop", true},
      {"grant create table, create database to lena", true},
      {"revoke grant option for backup database from lena", true},
      {"create table backups (n int)", true},
  };
  vm::Transaction database({.dbms = "RECORDER"});
  EXPECT_TRUE(database.connect());
  for (const auto& [sql, begins] : cases) {
    takeRequests();
    EXPECT_TRUE(database.run(sql) && database.commit());
    EXPECT_EQ(std::ranges::count(takeRequests(), Op::begin), begins ? 1 : 0) << sql;
  }
}

TEST_F(TransactionRequests, FailedStatementIsNotSentAgainAndFailedCommitStaysOpen) {
  vm::Transaction database({.dbms = "RECORDER"});
  EXPECT_TRUE(database.connect());
  takeRequests();

  refusedOperations = {Op::execute};
  EXPECT_FALSE(database.prepare("delete t") && database.describe());
  EXPECT_FALSE(database.execute());
  EXPECT_EQ(database.message(), "refused");
  EXPECT_EQ(takeRequests(), (Requests{Op::begin, Op::execute}));

  refusedOperations = {Op::commit};
  EXPECT_FALSE(database.commit());
  EXPECT_FALSE(database.commit());
  EXPECT_EQ(takeRequests(), (Requests{Op::commit, Op::commit}));

  database.disconnect();
  EXPECT_EQ(takeRequests(), (Requests{Op::cancel, Op::commit, Op::disconnect}));
  EXPECT_EQ(database.message(), "refused") << "the caller learns that the changes are lost";
}

// SET NOEXEC keeps the server from running COMMIT and ROLLBACK, which succeed all the same.
TEST_F(TransactionRequests, EndThatHasNoEffectFails) {
  vm::Transaction database({.dbms = "RECORDER"});
  EXPECT_TRUE(database.connect());
  openTransactions = 1;
  EXPECT_TRUE(database.run("delete t set noexec on"));
  EXPECT_FALSE(database.commit());
  EXPECT_FALSE(database.rollback());
  takeRequests();

  // The caller has given the changes up.
  openTransactions = 0;
  EXPECT_FALSE(database.commit());
  EXPECT_EQ(takeRequests(), Requests{Op::rollback});
}

TEST_F(TransactionRequests, FailedConnectClosesTheConnection) {
  vm::Transaction database({.dbms = "RECORDER", .database = "shop"});
  refusedOperations = {Op::prepareSession};
  EXPECT_FALSE(database.connect());
  EXPECT_EQ(takeRequests(), (Requests{Op::connect, Op::prepareSession, Op::disconnect}));
  EXPECT_EQ(database.returnCode(), refusalCode);
  EXPECT_FALSE(database.connected());
}

TEST_F(TransactionRequests, UnknownDriverFailsEveryCall) {
  vm::Transaction database({.dbms = "XYZ 9"});
  EXPECT_FALSE(database.connect());
  EXPECT_EQ(database.returnCode(), dbFailed);
  EXPECT_EQ(database.message(), "Database interface XYZ 9 is not available.");
  EXPECT_FALSE(database.run("delete t"));
}

TEST(DbParm, ParsesAndWritesSettings) {
  const vm::DbParm parm = vm::DbParm::parse("Async=1, Host='Desk 4, O''Neill' ,secure=Yes,DbGetTime=20 s,empty=,=x,alone");
  EXPECT_TRUE(parm.find("ASYNC")->isTrue());
  EXPECT_TRUE(parm.find("secure")->isTrue());
  EXPECT_EQ(parm.find("host")->text, "Desk 4, O'Neill");
  EXPECT_EQ(parm.find("DbGetTime")->number, 20);
  EXPECT_EQ(parm.find("empty")->text, "");
  EXPECT_EQ(parm.find("alone"), nullptr);
  EXPECT_EQ(vm::DbParm::parse(parm.text()).text(), parm.text());
}

}  // namespace
