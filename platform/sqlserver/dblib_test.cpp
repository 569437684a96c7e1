// Tests the client interface: columns, bound values, batches, joined connections, waiting and logins.
#include "platform/sqlserver/dblib.h"

#include <gtest/gtest.h>

#include <chrono>
#include <cstdint>
#include <string>
#include <string_view>
#include <thread>
#include <variant>
#include <vector>

#include "platform/sqlserver/errorcode.h"
#include "platform/sqlserver/testing/testclient.h"

namespace platform::sqlserver {
namespace {

TEST(DbLib, DescribesColumnsAndReturnsValuesInTheirOwnTypes) {
  TestClient client;
  client.run(
      "create table t(i int not null, m money null, d decimal(10,2) null, f float null, w datetime null, s smalldatetime null,"
      " c char(3) not null, v varchar(5) null, b bit, x text null, id smallint identity)"
      " insert t values (7, -1.5, -0.5, 1.25, '12-31-1899 0:0:1', '1-2-1900 0:1', 'a', 'b', 1, 'long')");

  DbProcess& process = client.process();
  process.command("select * from t");
  process.setOption(textSizeOption, "2");  // This takes effect after the query.
  ASSERT_TRUE(process.execute());
  EXPECT_EQ(process.results(), resultFound);

  struct ColumnType {
    TypeToken token;
    int length;
  };
  const ColumnType types[] = {{intToken, 4},      {moneyToken, 8},         {decimalToken, 12}, {floatToken, 8},
                              {dateTimeToken, 8}, {smallDateTimeToken, 4}, {charToken, 3},     {varCharToken, 5},
                              {bitToken, 1},      {textToken, 2147483647}, {smallIntToken, 2}};
  for (std::size_t i = 0; i < std::size(types); i++) {
    const Column& column = process.columns()[i];
    EXPECT_EQ(column.token, types[i].token) << column.name;
    EXPECT_EQ(column.length, types[i].length) << column.name;
    EXPECT_EQ(column.identity, column.name == "id");
    EXPECT_TRUE(column.updatable);
  }

  ASSERT_EQ(process.nextRow(), rowRead);
  EXPECT_EQ(process.value(1), Value(std::int64_t(7)));
  EXPECT_EQ(process.value(2), Value(std::int64_t(-15000)));
  EXPECT_EQ(process.value(3), Value("-0.50"));
  EXPECT_EQ(process.value(4), Value(1.25));
  EXPECT_EQ(process.value(5), Value(ServerDate{-1, 300}));
  EXPECT_EQ(process.value(6), Value(ServerDate{1, 1}));
  EXPECT_EQ(process.value(7), Value("a  "));
  EXPECT_EQ(process.value(8), Value("b"));

  EXPECT_EQ(process.nextRow(), noMoreRows);
  EXPECT_EQ(process.count(), 1);
  EXPECT_EQ(process.results(), noMoreResults);
  EXPECT_EQ(client.run("select x from t set textsize 0"), "lo");
}

TEST(DbLib, ClampsNumberThatDoesNotFitItsBoundType) {
  TestClient client;
  DbProcess& process = client.process();
  process.command("select 70000, '12', 2.5");
  ASSERT_TRUE(process.execute());
  process.results();
  process.bind(1, Bind::smallInt);
  process.bind(2, Bind::integer);
  process.bind(3, Bind::float8);

  ASSERT_EQ(process.nextRow(), rowRead);
  EXPECT_EQ(process.value(1), Value(std::int64_t(32767)));
  EXPECT_EQ(process.value(2), Value(std::int64_t(12)));
  EXPECT_EQ(process.value(3), Value(2.5));
  EXPECT_EQ(TestClient::lastMessage(), "A value did not fit its variable; the nearest value was taken.");
}

TEST(DbLib, RunsOneBatchAtATimeAndOnlyAsFarAsAsked) {
  TestClient client;
  client.run("create table n(a int not null) insert n values (1)");
  DbProcess& process = client.process();
  process.command("select a from n insert n values (2)");
  ASSERT_TRUE(process.execute());

  process.command("select 1");
  EXPECT_FALSE(process.execute());
  EXPECT_EQ(TestClient::lastMessage(), "Results of the previous statement are pending.");
  process.cancel();

  client.expect({
      {"select a from n", "1"},  // The insert was never reached.
      {"set fmtonly on select a b from n delete n set fmtonly off select a from n", " ; (-1) ; 1"},
      {"set noexec on delete n select nosuch from n", "!207"},
      {"select a from n", ""},  // NOEXEC is still on.
      {"set noexec off select a from n", "1"},
  });
}

TEST(DbLib, JoinedConnectionsShareTheTransaction) {
  TestClient client;
  client.run("create table n(a int not null) insert n values (1) insert n values (2) insert n values (3)");
  TestClient joined("sales", &client.process());
  client.run("begin tran insert n values (4)");

  DbProcess& reader = client.process();
  reader.command("select a from n order by a");
  ASSERT_TRUE(reader.execute());
  reader.results();
  ASSERT_EQ(reader.nextRow(), rowRead);

  EXPECT_EQ(joined.run("select max(a) from n delete n where a < 4"), "4 ; (3)");
  EXPECT_EQ(reader.value(1), Value(std::int64_t(1)));

  // The reader continues with the rows as they were when its query started.
  std::string rest;
  while (reader.nextRow() == rowRead) rest += std::to_string(std::get<std::int64_t>(reader.value(1)));
  EXPECT_EQ(rest, "234");
  EXPECT_EQ(joined.run("rollback tran select count(*) from n"), "(-1) ; 3");

  // The insert buffers the query's rows, but the failure at the third row is still reported to the reader.
  reader.command("select 6 / (3 - a) from n");
  ASSERT_TRUE(reader.execute());
  reader.results();
  EXPECT_EQ(joined.run("insert n values (4)"), "(1)");
  EXPECT_EQ(reader.nextRow(), rowRead);
  EXPECT_EQ(reader.nextRow(), rowRead);
  EXPECT_EQ(reader.value(1), Value(std::int64_t(6)));
  EXPECT_EQ(reader.nextRow(), rowFailed);
  EXPECT_EQ(TestClient::lastMessage(), "Division by zero.");
}

TEST(DbLib, ChecksLogins) {
  // The first login becomes the administrator.
  { TestClient first; }

  std::vector<ErrorCode> errors;
  const auto record = [&](DbProcess* process, int number) {
    EXPECT_EQ(process, nullptr);
    errors.push_back(ErrorCode(number));
  };
  setMessageHandler([&](DbProcess* process, int number, int, int, std::string_view) { record(process, number); });
  setErrorHandler([&](DbProcess* process, int, int number, std::string_view) {
    record(process, number);
    return 0;
  });

  EXPECT_FALSE(DbProcess::open({"sa", "wrong"}, "(LOCAL)"));
  EXPECT_FALSE(DbProcess::open({"other", "secret"}, ""));
  EXPECT_FALSE(DbProcess::open({.user = "sa", .password = "secret", .language = "klingon"}, ""));
  EXPECT_FALSE(DbProcess::open({"sa", "secret"}, "nowhere"));
  using enum ErrorCode;
  EXPECT_EQ(errors, (std::vector{loginFailed, loginRefused, loginFailed, loginRefused, loginFailed, loginRefused, unknownServer}));

  EXPECT_TRUE(DbProcess::open({.user = "SA", .password = "secret", .language = "us_english"}, ""));
  EXPECT_TRUE(DbProcess::open({.integrated = true}, ""));
}

// Creates the table n with 256 rows.
void createManyRows(TestClient& client) {
  client.run("create table n(a int not null) insert n values (1)" + repeated(" insert n select a from n", 8));
}

TEST(DbLib, CancelledChangeReportsTheRollbackAndEndsTheBatch) {
  TestClient client;
  createManyRows(client);
  const std::string endlessQuery = "select count(*) from n a, n b, n c, n d, n e";
  client.run("begin tran insert n values (2)");
  client.process().setWait([] { return false; });

  EXPECT_EQ(client.run(endlessQuery), "!10024");
  EXPECT_EQ(client.process().transactionCount(), 1) << "a cancelled query leaves the transaction alone";

  EXPECT_EQ(client.run("update n set a = (" + endlessQuery + ") insert n values (3)"), "!10024");
  EXPECT_EQ(TestClient::lastMessage(), "The statement has timed out. The transaction has been rolled back.");
  EXPECT_TRUE(client.process().hasLostChanges());

  client.process().setWait({});
  EXPECT_EQ(client.run("select @@trancount, max(a) from n"), "0|1");
}

TEST(DbLib, ChangeThatIsCancelledWhileAnotherResultIsBufferedDoesNotRun) {
  TestClient client;
  createManyRows(client);
  TestClient reader("sales", &client.process());
  reader.process().command("select 1 union all select count(*) from n a, n b, n c, n d, n e");
  ASSERT_TRUE(reader.process().execute());

  client.process().setWait([] { return false; });
  EXPECT_EQ(client.run("insert n values (2)"), "!10024");
  EXPECT_EQ(client.run("select max(a) from n"), "1");
}

TEST(DbLib, QueriesSeeWhatOthersCommitWhileAnotherResultIsOpen) {
  TestClient client;
  createManyRows(client);
  client.run("create table parcel(state int) insert parcel values (0)");
  TestClient list("sales", &client.process());
  TestClient other;

  const BatchCase transactions[] = {
      {"", "1"},
      {"begin tran", "1"},
      {"set transaction isolation level repeatable read begin tran", "0"},
  };
  for (const auto& [begin, expected] : transactions) {
    client.run(begin);
    list.process().command("select x.a from n x, n y");
    ASSERT_TRUE(list.process().execute());
    list.process().results();
    EXPECT_EQ(client.run("select state from parcel"), "0");

    other.run("update parcel set state = 1");
    EXPECT_EQ(client.run("select state from parcel"), expected) << begin;
    while (list.process().nextRow() == rowRead) {}
    EXPECT_EQ(list.process().count(), 256 * 256);

    client.run("if @@trancount > 0 rollback tran");
    other.run("update parcel set state = 0");
  }
}

TEST(DbLib, QueryBuffersAnotherResultOnlyAfterAChange) {
  TestClient client;
  createManyRows(client);
  TestClient list("sales", &client.process());
  list.process().command("select 1 union all select count(*) from n a, n b, n c, n d, n e");
  ASSERT_TRUE(list.process().execute());

  client.process().setWait([] { return false; });
  EXPECT_EQ(client.run("select max(a) from n"), "1");

  TestClient().run("insert n values (2)");
  EXPECT_EQ(client.run("select max(a) from n"), "!10024") << "the endless result is being buffered";
  EXPECT_EQ(client.run("select max(a) from n"), "2");
}

TEST(DbLib, FetchesRowsAfterTheWaitCallbackIsRemoved) {
  TestClient client;
  createManyRows(client);
  DbProcess& process = client.process();
  process.setWait([] { return true; });
  process.command("select x.a from n x, n y");
  ASSERT_TRUE(process.execute());
  process.results();

  // By the end of this pause the callback would be due.
  process.setWait({});
  std::this_thread::sleep_for(std::chrono::milliseconds(110));
  while (process.nextRow() == rowRead) {}
  EXPECT_EQ(process.count(), 256 * 256);
}

}  // namespace
}  // namespace platform::sqlserver
