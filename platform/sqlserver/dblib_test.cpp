#include "platform/sqlserver/dblib.h"

#include "platform/sqlserver/testing/testclient.h"

namespace platform::sqlserver {
namespace {

TEST(DbLib, ColumnsAreDescribedAndValuesComeInTheirOwnType) {
  TestClient client;
  client.run(
      "create table t(i int not null, m money null, d decimal(10,2) null, f float null, w datetime null, s smalldatetime null, c char(3) "
      "not null, v varchar(5) "
      "null, b bit, x text null, id smallint identity)"
      " insert t values (7, -1.5, -0.5, 1.25, '12-31-1899 0:0:1', '1-2-1900 0:1', 'a', 'b', 1, 'long')");
  DbProcess& process = client.process();
  process.command("select * from t");
  process.setOption(5, "2");
  ASSERT_TRUE(process.execute());
  EXPECT_EQ(process.results(), resultFound);
  EXPECT_TRUE(process.hasRows());
  const std::pair<int, int> types[] = {{56, 4}, {60, 8}, {106, 12}, {62, 8},          {61, 8}, {58, 4},
                                       {47, 3}, {39, 5}, {50, 1},   {35, 2147483647}, {52, 2}};
  for (std::size_t i = 0; i < std::size(types); i++) {
    const Column& column = process.columns()[i];
    EXPECT_EQ(std::pair(column.token, column.length), types[i]) << column.name;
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

TEST(DbLib, AValueThatDoesNotFitItsVariableGivesTheNearestOne) {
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
  EXPECT_EQ(TestClient::lastText(), "A value did not fit its variable; the nearest value was taken.");
}

TEST(DbLib, OneBatchAtATimeAndOnlyWhatIsAskedForRuns) {
  TestClient client;
  client.run("create table n(a int not null) insert n values (1)");
  DbProcess& process = client.process();
  process.command("select a from n insert n values (2)");
  ASSERT_TRUE(process.execute());
  process.command("select 1");
  EXPECT_FALSE(process.execute());
  EXPECT_EQ(TestClient::lastText(), "Results of the statement before are pending.");
  process.cancel();
  client.expect({
      {"select a from n", "1"},  // the insert was never reached
      {"set fmtonly on select a b from n delete n set fmtonly off select a from n", " ; (-1) ; 1"},
      {"set noexec on delete n select nosuch from n", "!207"},
      {"select a from n", ""},  // still in force
      {"set noexec off select a from n", "1"},
  });
}

TEST(DbLib, ConnectionsOfOneSessionShareItsTransaction) {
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
  std::string rest;
  while (reader.nextRow() == rowRead) rest += std::to_string(std::get<std::int64_t>(reader.value(1)));
  EXPECT_EQ(rest, "234");  // as they were when the query ran
  EXPECT_EQ(joined.run("rollback tran select count(*) from n"), "(-1) ; 3");

  // A query that fails at its third row does so for its own reader, though another statement has read it to the end.
  reader.command("select 6 / (3 - a) from n");
  ASSERT_TRUE(reader.execute());
  reader.results();
  EXPECT_EQ(joined.run("insert n values (4)"), "(1)");
  EXPECT_EQ(reader.nextRow(), rowRead);
  EXPECT_EQ(reader.nextRow(), rowRead);
  EXPECT_EQ(reader.value(1), Value(std::int64_t(6)));
  EXPECT_EQ(reader.nextRow(), rowFailed);
  EXPECT_EQ(TestClient::lastText(), "Division by zero.");
}

TEST(DbLib, LoginsAreChecked) {
  std::vector<int> told;
  { TestClient first; }
  setMessageHandler([&](DbProcess* process, int number, int, int, std::string_view) { told.push_back(process ? 0 : number); });
  setErrorHandler([&](DbProcess* process, int, int number, std::string_view) {
    told.push_back(process ? 0 : number);
    return 2;
  });
  EXPECT_FALSE(DbProcess::open({"sa", "wrong"}, "(LOCAL)"));
  EXPECT_FALSE(DbProcess::open({"other", "secret"}, ""));
  EXPECT_FALSE(DbProcess::open({"sa", "secret", "", "", "klingon"}, ""));
  EXPECT_FALSE(DbProcess::open({"sa", "secret"}, "nowhere"));
  EXPECT_EQ(told, (std::vector<int>{4002, 10003, 4002, 10003, 4002, 10003, 10004}));
  EXPECT_TRUE(DbProcess::open({"SA", "secret", "", "", "us_english"}, ""));
  Login owner;
  owner.integrated = true;
  EXPECT_TRUE(DbProcess::open(owner, ""));
}

}  // namespace
}  // namespace platform::sqlserver
