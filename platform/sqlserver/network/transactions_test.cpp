#include "platform/sqlserver/network/transactions.h"

#include <gtest/gtest.h>

#include <string>

namespace platform::sqlserver {
namespace {

// Runs a batch as a server would that reports no error.
void run(Transactions& transactions, const std::string& sql) {
  transactions.start(readBatchText(sql));
  transactions.accept();
  transactions.finish();
}

TEST(NetworkTransactions, LevelFollowsFromTheText) {
  const struct {
    const char* sql;
    int level;
    bool isInDoubt;
  } cases[] = {
      {"select 'begin tran' -- begin tran", 0, false},
      {"begin tran begin transaction inner_one", 2, false},
      {"begin tran commit work", 0, false},
      {"begin tran begin tran rollback", 0, false},
      {"begin distributed tran save tran a rollback tran a", 1, false},
      {"commit tran", 0, false},
      {"create proc p as begin tran", 0, false},
      {"if 1 = 1 begin tran", 0, true},
      {"if 1 = 1 begin select 1 end", 0, false},
      {"begin tran 'unclosed", 0, false},
  };
  for (const auto& [sql, level, isInDoubt] : cases) {
    Transactions transactions;
    run(transactions, sql);
    EXPECT_EQ(transactions.level(), level) << sql;
    EXPECT_EQ(transactions.isInDoubt(), isInDoubt) << sql;
  }
}

TEST(NetworkTransactions, ChangesCountAsSavedOnlyIfTheyAre) {
  using enum TransactionOutcome;
  const auto commit = [](Transactions& transactions) { run(transactions, "commit tran"); };
  const auto commitWithoutTransaction = [](Transactions& transactions) {
    transactions.start(readBatchText("commit tran"));
    transactions.noteMissingTransaction();
    transactions.finish();
  };
  const auto failure = [](Transactions& transactions) {
    transactions.start(readBatchText("insert t values (1)"));
    transactions.doubt();
    transactions.setLevel(0);
  };
  const auto failedCommit = [](Transactions& transactions) {
    transactions.start(readBatchText("commit"));
    transactions.doubt();
    transactions.setLevel(0);
  };
  const auto condition = [](Transactions& transactions) {
    run(transactions, "if @@error = 0 commit tran else rollback tran");
    transactions.setLevel(0);
  };
  const auto lostConnection = [](Transactions& transactions) { transactions.loseConnection(); };
  const auto lostDuringCommit = [](Transactions& transactions) {
    transactions.start(readBatchText("commit tran"));
    transactions.loseConnection();
  };
  const struct {
    const char* name;
    void (*end)(Transactions&);
    TransactionOutcome outcome;
    bool hasLostChanges;
  } cases[] = {
      {"commit", commit, committed, false},
      {"the transaction had gone", commitWithoutTransaction, rolledBack, true},
      {"a failure", failure, rolledBack, true},
      {"a failed commit", failedCommit, rolledBack, true},
      {"commit under a condition", condition, unknown, false},
      {"lost connection", lostConnection, rolledBack, true},
      {"connection lost during the commit", lostDuringCommit, unknown, true},
  };
  for (const auto& [name, end, expected, hasLostChanges] : cases) {
    Transactions transactions;
    run(transactions, "begin tran");
    const auto outcome = transactions.outcome();
    ASSERT_TRUE(outcome && *outcome == open);
    end(transactions);
    EXPECT_EQ(*outcome, expected) << name;
    EXPECT_EQ(transactions.hasLostChanges(), hasLostChanges) << name;
    EXPECT_EQ(transactions.level(), 0) << name;
    EXPECT_FALSE(transactions.outcome()) << name;
  }
}

TEST(NetworkTransactions, RollbackToASavepointLosesOnlyWhatFollowsIt) {
  Transactions transactions;
  run(transactions, "begin tran");
  const auto before = transactions.outcome();
  run(transactions, "save tran Step");
  const auto after = transactions.outcome();
  run(transactions, "rollback tran step");
  EXPECT_EQ(*after, TransactionOutcome::rolledBack);
  EXPECT_EQ(transactions.level(), 1);

  const auto later = transactions.outcome();
  run(transactions, "commit tran");
  EXPECT_EQ(*before, TransactionOutcome::committed);
  EXPECT_EQ(*later, TransactionOutcome::committed);
}

}  // namespace
}  // namespace platform::sqlserver
