// Tests INSERT, UPDATE and DELETE, constraints and transactions.

#include <gtest/gtest.h>
#include <sqlite3.h>
#include <sys/wait.h>
#include <unistd.h>

#include <csignal>
#include <filesystem>
#include <string>

#include "platform/files/testing/fulldisk.h"
#include "platform/sqlserver/storage/server.h"
#include "platform/sqlserver/testing/testclient.h"
#include "platform/window/queue.h"
#include "platform/window/simulation.h"

namespace platform::sqlserver {
namespace {

TEST(SqlChanges, ValuesMustFitTheirColumns) {
  TestClient client;
  client.run("create table n(a int not null, b tinyint null, t varchar(3) null, d decimal(4,2) null, m money null, x binary(3) null)");

  client.expect({
      {"insert n(a) values (null)", "!515"},
      {"insert n(b) values (1)", "!515"},
      {"insert n(a) values ('x')", "!245"},
      {"insert n(a) values (3000000000)", "!220"},
      {"insert n(a, b) values (1, 256)", "!220"},
      {"insert n(a, t) values (1, 'abcd')", "!8152"},
      {"insert n(a, t) values (1, 'abc  ')", "(1)"},
      {"insert n(a, d) values (2, 99.995)", "!8115"},
      {"insert n(a, d) values (2, 99.994)", "(1)"},
      {"insert n(a, x) values (3, 'ab')", "!257"},
      {"insert n(a, x) values (3, 0x01)", "(1)"},
      {"insert n values (1, 2)", "!213"},
      {"update n set t = replicate('x', 4)", "!8152"},
      {"update n set b = a * 100 where a = 3", "!220"},
      {"select a, t, d, x from n", "1|abc|null|null, 2|null|99.99|null, 3|null|null|01"},
  });
}

TEST(SqlChanges, ChecksConstraintsWhenTheStatementEnds) {
  TestClient client;
  client.run(
      "create table city(id int not null constraint city_pk primary key, name varchar(20) null default 'none',"
      " size int null check (size > 0))"
      " create table emp(id int primary key, boss int null references emp, city int null,"
      " constraint lives foreign key (city) references city(id))"
      " create unique index city_name on city(name)");

  client.expect({
      {"insert city(id) values (1) insert city values (2, 'Rome', 5)", "(1) ; (1)"},
      {"insert city values (2, 'Oslo', 5)", "!2627"},
      {"insert city values (3, 'rome ', 5)", "!2601"},
      {"insert city values (3, 'Oslo', 0)", "!547"},
      {"insert city values (3, 'Oslo', null)", "(1)"},
      {"update city set size = -1", "!547"},
      {"update city set id = id + 1", "(3)"},  // Checked row by row, each new key would be a duplicate.
      {"update city set id = 4", "!2627"},
      {"select id, name from city order by id", "2|none, 3|Rome, 4|Oslo"},
      {"insert emp values (1, 2, null)", "!547"},
      {"insert emp values (1, 1, 3) insert emp values (2, 1, 3) insert emp values (3, 2, null)", "(1) ; (1) ; (1)"},
      {"delete city where id = 3", "!547"},
      {"update city set id = 9 where id = 3", "!547"},
      {"drop table city", "!3726"},
      {"delete emp where id = 1", "!547"},
      {"delete emp", "(3)"},  // The rows refer to each other.
      {"delete city where id = 3", "(1)"},
      {"drop table emp drop table city drop table city", "(-1) ; (-1) ; !3701"},
      {"select name from sysobjects where type <> 'S'", ""},
  });
  EXPECT_EQ(TestClient::lastMessage(), "Cannot drop 'city': it does not exist.");
}

TEST(SqlChanges, FillsInIdentityValuesTimestampsAndDefaults) {
  TestClient client;
  client.run(
      "create table t(id smallint identity(10, 5), k int not null, at datetime default getdate(), who varchar(30) default user_name(), "
      "timestamp)");

  client.expect({
      {"insert t(k) values (1) select @@identity insert t(k) select k + 1 from t select @@identity", "(1) ; 10 ; (1) ; 15"},
      {"insert t(id, k) values (1, 3)", "!544"},
      {"set identity_insert t on insert t(id, k) values (30, 3) set identity_insert t off insert t(k) values (4)", "(1) ; (1)"},
      {"select id, k, who, datediff(hour, at, getdate()), timestamp from t",
       "10|1|dbo|0|0000000000000001, 15|2|dbo|0|0000000000000002, 30|3|dbo|0|0000000000000003, 35|4|dbo|0|0000000000000004"},
      {"update t set k = 5 where id = 10 and tsequal(timestamp, 0x0000000000000001)", "(1)"},
  });
  EXPECT_EQ(client.process().newTimestamp(), std::string("\0\0\0\0\0\0\0\x05", 8));

  client.expect({
      {"update t set k = 6 where id = 10 and tsequal(timestamp, 0x0000000000000001)", "!532"},
      {"update t set k = 6 where id = 99 and tsequal(timestamp, 0x0000000000000001)", "(0)"},
      {"select k from t where id = 10", "5"},
      {"alter table t add note varchar(9) null, n int null default 7 insert t(k) values (8) select note, n from t where k in (4, 8)",
       "(-1) ; (1) ; null|null, null|7"},
      {"drop index t.no", "!3701"},
      {"create table t(a int)", "!2714"},
      {"create table u(a int, A int)", "!2705"},
  });
}

TEST(SqlTransactions, RollbackUndoesRowsAndTables) {
  TestClient client;
  client.run("create table n(a int not null) create table keys(a int primary key)");

  client.expect({
      {"begin tran insert n values (1) create table x(a int) insert x values (1) select @@trancount", "(-1) ; (1) ; (1) ; (1) ; 1"},
      {"select count(*) from x rollback tran", "1 ; (1)"},
      {"select count(*) from n select * from x", "0 ; !208"},
      {"commit tran", "!3902 ; (-1)"},
      {"rollback tran", "!3903 ; (-1)"},
      {"begin tran begin tran insert n values (2) commit tran rollback tran select count(*) from n", "(-1) ; (-1) ; (1) ; (1) ; (1) ; 0"},
      {"begin tran insert n values (3) save tran half insert n values (4) rollback tran half commit tran select a from n",
       "(-1) ; (1) ; (1) ; (1) ; (1) ; (1) ; 3"},
      {"begin tran save tran a save tran b rollback tran a rollback tran b commit tran", "(-1) ; (-1) ; (-1) ; (-1) ; !6401 ; (-1)"},
      // A failed statement undoes only its own changes.
      {"begin tran insert keys values (1) insert keys select 2 union all select 1 commit tran select a from keys",
       "(-1) ; (1) ; !2627 ; (1) ; 1"},
  });
}

TEST(SqlTransactions, KilledProcessLosesOnlyItsOpenTransaction) {
  { TestClient("sales").run("create table n(a int not null) insert n values (1)"); }

  // The child process signals through the pipe when its transaction is open.
  int ready[2];
  ASSERT_EQ(pipe(ready), 0);
  const pid_t child = fork();
  if (child == 0) {
    TestClient other;
    other.run("insert n values (2) begin tran insert n values (3) update n set a = 9");
    [[maybe_unused]] const auto written = write(ready[1], "x", 1);
    pause();
  }
  char byte = 0;
  ASSERT_EQ(read(ready[0], &byte, 1), 1);

  TestClient client;
  EXPECT_EQ(client.run("select a from n"), "1, 2");

  // The insert waits for the child's lock until the callback gives up.
  int callCount = 0;
  client.process().setWait([&] { return ++callCount < 2; });
  EXPECT_EQ(client.run("insert n values (4)"), "!10024");
  EXPECT_EQ(callCount, 2);
  client.process().setWait({});

  kill(child, SIGKILL);
  waitpid(child, nullptr, 0);
  EXPECT_EQ(client.run("insert n values (5) select a from n"), "(1) ; 1, 2, 5");
}

TEST(SqlTransactions, SecondWriterInTheSameProcessFailsAtOnce) {
  TestClient first;
  first.run("create table n(a int not null)");
  TestClient second;

  first.run("begin tran insert n values (1)");
  EXPECT_EQ(second.run("begin tran insert n values (2) insert n values (3)"), "(-1) ; !1205");
  EXPECT_EQ(second.run("select @@trancount"), "0");
  EXPECT_EQ(first.run("insert n values (4) commit tran"), "(1) ; (1)");
  EXPECT_EQ(second.run("insert n values (5) select a from n"), "(1) ; 1, 4, 5");

  // With repeatable reads, a transaction does not see what others commit after its first query.
  first.run("set transaction isolation level repeatable read begin tran select a from n");
  EXPECT_EQ(second.run("insert n values (6)"), "(1)");
  EXPECT_EQ(first.run("select count(*) from n commit tran select count(*) from n"), "3 ; (1) ; 4");

  EXPECT_EQ(first.run("drop database sales"), "!3702");
  first.run("use master");
  EXPECT_EQ(first.run("drop database sales"), "!3702");  // The second session still uses it.
}

TEST(SqlTransactions, OnlyChangesAndRequestedLocksKeepOthersFromWriting) {
  TestClient first;
  first.run("create table n(a int not null) insert n values (1)");
  TestClient second;

  const struct {
    const char* batch;
    bool locks;
  } cases[] = {
      {"update n set a = 2 where a = 99", false},
      {"insert n values (null)", false},
      {"save tran s update n set a = 2 where a = 99 select a from n", false},
      {"save tran s insert n values (2) rollback tran s", false},
      {"insert n values (2)", true},
      {"insert n values (2) update n set a = 3 where a = 99 insert n values (null)", true},
      {"insert n values (2) save tran s insert n values (3) rollback tran s", true},
      {"select a from n (holdlock)", true},
      {"select a from n (holdlock) update n set a = 2 where a = 99", true},
  };
  for (const auto& [batch, locks] : cases) {
    first.run("begin tran " + std::string(batch));
    EXPECT_EQ(second.run("update n set a = 1"), locks ? "!1205" : "(1)") << batch;
    EXPECT_EQ(first.run("select @@trancount rollback tran"), "1 ; (1)") << batch;
  }
  EXPECT_EQ(TestClient::lastMessage(), "Another session is writing to the database. The transaction has been rolled back; run it again.");

  // A savepoint is still there when the first change comes after it.
  first.expect({{"begin tran save tran s delete n where a = 99 insert n values (2) rollback tran s insert n values (3) commit tran",
                 "(-1) ; (-1) ; (0) ; (1) ; (1) ; (1) ; (1)"},
                {"select a from n", "1, 3"}});

  first.run("set transaction isolation level repeatable read begin tran select a from n");
  second.run("insert n values (4)");
  EXPECT_EQ(first.run("insert n values (5)"), "!1205");
  EXPECT_TRUE(TestClient::lastMessage().starts_with("Another session has changed the database since")) << TestClient::lastMessage();
}

TEST(SqlTransactions, HalfReadResultDoesNotMakeTheLogGrowForEver) {
  constexpr std::uintmax_t megabyte = 1 << 20;
  const std::filesystem::path log = Server::find("")->databaseFile("sales") += "-wal";
  TestClient writer;
  writer.run("create table n(a int not null, t text null) insert n(a) values (1) insert n(a) values (2)");
  TestClient reader;
  reader.process().command("select a from n");
  ASSERT_TRUE(reader.process().execute() && reader.process().results() == resultFound);
  ASSERT_EQ(reader.process().nextRow(), rowRead);

  for (const char letter : std::string("abcdefghijklmnopqrst")) {
    ASSERT_EQ(writer.run("update n set t = '" + std::string(megabyte, letter) + "'"), "(2)");
  }
  ASSERT_GT(std::filesystem::file_size(log), 30 * megabyte);

  // This is the time that the user spends with the first rows.
  stopClock();
  waitMessage(60'000);
  startClock();
  for (int i = 0; i < 2; i++) writer.run("insert n(a) values (3)");
  EXPECT_LE(std::filesystem::file_size(log), 20 * megabyte);
  EXPECT_EQ(reader.process().nextRow(), rowRead);
  EXPECT_EQ(reader.process().value(1), Value(2));
  EXPECT_EQ(reader.process().nextRow(), noMoreRows);
}

// A program has read the first of 32 rows, each of which has a megabyte. The others are copied when it changes something.
class HalfReadLargeResult : public testing::Test {
 protected:
  static constexpr int megabyte = 1 << 20;

  void SetUp() override {
    client.run("create table n(a int not null) insert n values (1) create table t(t text not null) insert t values ('" +
               std::string(megabyte, 'x') + "')");
    for (int i = 0; i < 5; i++) client.run("insert n select a from n");
    reader.process().command("select t from t, n");
    ASSERT_TRUE(reader.process().execute() && reader.process().results() == resultFound);
    ASSERT_EQ(reader.process().nextRow(), rowRead);
  }

  TestClient client;
  TestClient reader{"sales", &client.process()};
};

TEST_F(HalfReadLargeResult, TakesLittleMemory) {
  const sqlite3_int64 memoryBefore = sqlite3_memory_used();
  EXPECT_EQ(client.run("update n set a = 2"), "(32)");
  EXPECT_LE(sqlite3_memory_used() - memoryBefore, 10 * megabyte);
  for (int i = 1; i < 32; i++) ASSERT_EQ(reader.process().nextRow(), rowRead);
  EXPECT_EQ(reader.process().nextRow(), noMoreRows);
}

TEST_F(HalfReadLargeResult, FailsOnAFullDiskButDoesNotKeepTheProgramFromSaving) {
  {
    const ScopedFullDisk fullDisk(10 * megabyte);
    EXPECT_EQ(client.run("update n set a = 2"), "(32)");
  }
  EXPECT_EQ(reader.process().nextRow(), rowFailed);
  EXPECT_TRUE(TestClient::lastMessage().starts_with("Database engine: disk I/O error: File too large")) << TestClient::lastMessage();
  EXPECT_EQ(client.run("select distinct a from n"), "2");
}

TEST(SqlChanges, SubqueriesSeeTheTableAsItWasBeforeTheStatement) {
  TestClient client;
  client.run(
      "create table r(k int primary key, a int, timestamp)"
      " insert r(k, a) select 1, 10 union select 2, 20 union select 3, 30 union select 4, 40");

  client.expect({
      {"update r set a = (select sum(a) from r x where x.k <= r.k) select a from r order by k", "(4) ; 10, 30, 60, 100"},
      {"delete r where k = 1 or a <= (select min(a) from dbo.r) select k from r order by k", "(1) ; 2, 3, 4"},
      {"update r set k = k + (select count(*) - 2 from r) select k from r order by k", "(3) ; 3, 4, 5"},
      {"update r set a = 0 where k = (select max(k) from r) and tsequal(timestamp, 0x0000000000000001)", "!532"},
      {"select count(distinct timestamp) from r", "3"},
  });
}

}  // namespace
}  // namespace platform::sqlserver
