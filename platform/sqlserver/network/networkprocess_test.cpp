// Tests the client for servers on the network against the embedded server behind a test listener.
#include <gtest/gtest.h>

#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <optional>
#include <string>
#include <variant>
#include <vector>

#include "platform/sqlserver/testing/testclient.h"
#include "platform/sqlserver/testing/testlistener.h"

namespace platform::sqlserver {
namespace {

struct NetworkServer : testing::Test {
  TestClient embedded;
  TestListener listener;
  TestClient client{listener.administrator(), "sales", listener.address()};
};

TEST_F(NetworkServer, ReadsTheTypesOfNewerServers) {
  const std::string longText = repeated("0123456789", 1000);
  client.expect({
      {"select '2024-05-06' [a:date], '0:20:30.1234567' [a:time], '2024-05-06 10:20:30.1234567' [a:datetime2]",
       "May  6 2024 12:00AM|Jan  1 1900 12:20AM|May  6 2024 10:20AM"},
      {"select '2026-12-31 22:59:59.5 02:00' [a:datetimeoffset], '2026-01-01 1:00:00.0 -03:30' [a:datetimeoffset], convert(real, 19.99)",
       "2027-01-01 00:59:59.5 +02:00|2025-12-31 21:30:00 -03:30|19.99"},
      {"select 9223372036854775807 [a:bigint], '6F9619FF-8B86-D011-B42D-00C04FC964FF' [a:uniqueidentifier], '<a/>' [a:xml]",
       "9223372036854775807|6F9619FF-8B86-D011-B42D-00C04FC964FF|<a/>"},
      {"select 'it''s \xE9' [a:nvarchar], '" + longText + "' [a:varchar(max)], 'x\xE9' [a:nvarchar(max)], 0x0102 [a:varbinary(max)]",
       "it's \xE9|" + longText + "|x\xE9|0102"},
      {"select '128512' [a:character]", "??"},
      {"select '' [a:varchar(max)], '' [a:nvarchar], null [a:nvarchar(max)], convert(decimal(38,4), "
       "'-1234567890123456789012345678901234.5')",
       "||null|-1234567890123456789012345678901234.5000"},
  });
}

// A rounded time could be in the next year, and would not be found again as a part of a key.
TEST_F(NetworkServer, CutsTheTimesOfNewerServersToMilliseconds) {
  DbProcess& process = client.process();
  process.command("select '2026-12-31 23:59:59.9999999' [a:datetime2], '23:59:59.1239' [a:time], '0001-01-01' [a:date]");
  ASSERT_TRUE(process.execute() && process.results() == resultFound && process.nextRow() == rowRead);
  constexpr int lastDayOf2026 = 46385;
  constexpr int firstDayOfAll = -693595;
  EXPECT_EQ(process.value(1), Value(PreciseDate{lastDayOf2026, 86'399'999}));
  EXPECT_EQ(process.value(2), Value(PreciseDate{0, 86'399'123}));
  EXPECT_EQ(process.value(3), Value(PreciseDate{firstDayOfAll, 0}));
  EXPECT_EQ(process.columns()[1].token, timeOfDayToken);
  process.cancel();
}

TEST_F(NetworkServer, PendingRowsSurviveTheOtherUsesOfTheirConnection) {
  client.expect({{"create table docs (id int primary key, body text null) insert docs values (1, 'a') insert docs values (2, 'b')",
                  "(-1) ; (1) ; (1)"},
                 {"begin tran", "(-1)"}});
  DbProcess& process = client.process();
  process.command("select id from docs order by id select 'end'");
  ASSERT_TRUE(process.execute() && process.results() == resultFound && process.nextRow() == rowRead);

  TestClient sibling("sales", &process);
  sibling.expect({{"update docs set body = 'c' where id = 2", "(1)"}, {"select @@trancount", "1"}});
  EXPECT_EQ(process.writeLargeValue({"docs", "body", "where id = 1"}, "it's\\\n long"), rowRead);
  const auto cursor = process.openCursor("select id, body from docs order by id", {});
  ASSERT_TRUE(cursor && cursor->fetch(Fetch::last) == rowRead);
  EXPECT_TRUE(cursor->update("update docs set body = 'd'")) << TestClient::lastMessage();

  EXPECT_TRUE(process.nextRow() == rowRead && std::get<std::int64_t>(process.value(1)) == 2);
  EXPECT_TRUE(process.nextRow() == noMoreRows && process.results() == resultFound && process.nextRow() == rowRead);
  EXPECT_EQ(std::get<std::string>(process.value(1)), "end");
  EXPECT_EQ(process.results(), noMoreResults);
  client.expect({{"select id, body from docs order by id", "1|it's\\\n long, 2|d"}, {"rollback tran", "(-1)"}});
  embedded.expect({{"select id, body from docs order by id", "1|a, 2|b"}});
}

// The embedded server refuses SET ROWCOUNT, so the batch fails and its last statement does not run.
TEST(NetworkLargeValue, FailedWriteLeavesNoLimitOnTheRowsOfLaterQueries) {
  const TestClient embedded;
  const std::string log = testing::TempDir() + "kqlistener.log";
  std::filesystem::remove(log);
  const TestListener listener("(local)", {"--log", log});
  TestClient client(listener.administrator(), "sales", listener.address());
  client.run("create table docs (id int, body text null) insert docs values (1, 'a') insert docs values (1, 'b')");
  EXPECT_EQ(client.process().writeLargeValue({"docs", "body", "where id = 1"}, "c"), rowFailed);

  std::string last;
  std::ifstream file(log);
  for (std::string line; std::getline(file, line);) last = line;
  EXPECT_EQ(last, "batch set rowcount 0");
}

// The result is too long for the buffers of the connection, so the server is still sending it and keeps its lock.
TEST_F(NetworkServer, ChangeDoesNotWaitForRowsThatTheSameProgramHasNotRead) {
  const std::string lockFile = std::string(std::getenv("VANTILE_DATA")) + "/locks";
  const TestListener locking("(local)", {"--row-locks", lockFile});
  TestClient reader(locking.administrator(), "sales", locking.address());
  TestClient writer(locking.administrator(), "sales", locking.address());
  writer.run("create table docs (id int, body text) insert docs values (1, '" + std::string(1 << 20, 'x') + "')");
  for (int i = 0; i < 3; i++) writer.run("insert docs select id + 1, body from docs");

  DbProcess& process = reader.process();
  process.command("select a.id, a.body from docs a, docs b");
  ASSERT_TRUE(process.execute() && process.results() == resultFound && process.nextRow() == rowRead);
  writer.expect({{"UPDATE docs SET id = 0", "(8)"}});
  int rowCount = 1;
  while (process.nextRow() == rowRead) rowCount++;
  EXPECT_EQ(rowCount, 64);
}

// The first query sends enough rows for the client to begin reading. Each of the last ones would run for hours.
TEST_F(NetworkServer, EndedWaitLeavesTheConnectionUsable) {
  client.run("create table w (a int) insert w values (1)");
  for (int i = 0; i < 7; i++) client.run("insert w select a from w");
  for (const std::string begin : {"", "select a.a from w a, w b "}) {
    client.run("begin tran insert w values (2)");
    client.process().setWait([] { return false; });
    client.process().command(begin + "update w set a = (select count(*) from w a, w b, w c, w d, w e, w f)");
    client.process().execute();
    while (client.process().results() != noMoreResults) {
      while (client.process().nextRow() == rowRead) continue;
    }
    EXPECT_EQ(TestClient::lastMessage(), "The statement has timed out.");
    client.process().setWait(nullptr);
    EXPECT_TRUE(client.process().hasLostChanges());
    EXPECT_EQ(client.process().transactionCount(), 0);
    client.expect({{"select count(*) from w", "128"}});
  }
}

TEST_F(NetworkServer, CallPassesEmptyAndLongTexts) {
  client.run("create table notes (id int identity, text text null)");
  client.run(
      "create proc note @text text, @id int output, @price decimal(9,2) output as insert notes values (@text) "
      "select @id = @@identity, @price = @price / 2 return 7");
  const std::string longText = repeated("'\xE9\\\n", 2000);
  for (int id = 1; const std::optional<std::string>& text : {std::optional<std::string>(""), {longText}, {}}) {
    const std::vector<CallArgument> arguments = {
        text ? CallArgument{*text} : CallArgument{}, {.isOutput = true}, {"12.5", decimalToken, /*scale=*/2, /*isOutput=*/true}};
    DbProcess& process = client.process();
    ASSERT_TRUE(process.call("dbo.note", arguments)) << TestClient::lastMessage();
    while (process.results() != noMoreResults) continue;
    EXPECT_EQ(process.count(), 1);
    EXPECT_EQ(process.returnStatus(), 7);
    ASSERT_TRUE(process.openOutputs() && process.nextRow() == rowRead);
    EXPECT_EQ(std::get<std::int64_t>(process.value(1)), id);
    EXPECT_EQ(std::get<std::string>(process.value(2)), "6.25");
    process.cancel();
    embedded.expect({{"select text from notes where id = " + std::to_string(id++), text.value_or("null")}});
  }
}

TEST_F(NetworkServer, CountsTheRowsOfTheLastChange) {
  client.run("create table w (a int, try int null) insert w (a) values (1) insert w (a) values (2) insert w (a) values (3)");
  client.process().setOption(askForCountOption);
  const struct {
    const char* batch;
    long count;
    long countAfterNoCount;
  } cases[] = {
      {"update w set a = a", 3, 3},
      {"insert w (a) values (4) delete w where a = 4", 1, 1},
      {"delete w where a = 9", 0, 0},
      {"update w set a = a where try is null", 3, 3},
  };
  const auto countOf = [&](const char* batch) {
    client.run(batch);
    return client.process().count();
  };
  for (const auto& [batch, count, countAfterNoCount] : cases) {
    EXPECT_EQ(countOf(batch), count) << batch;
    client.run("set nocount on");
    EXPECT_EQ(countOf(batch), countAfterNoCount) << batch;
    client.run("set nocount off");
  }
}

// The library does not say what it counts. In a procedure, it can be an assignment behind the UPDATE that has found no row.
TEST_F(NetworkServer, CountsTheFewestRowsOfAProcedure) {
  client.run("create table w (a int) insert w values (1) insert w values (2)");
  const struct {
    const char* body;
    long count;
  } cases[] = {
      {"update w set a = a", 2},
      {"update w set a = a set nocount on delete w where a = 9 set nocount off", 2},
      {"update w set a = a declare @a int select @a = 1", 1},
      {"declare @n int set @n = 0 while @n < 10000 begin update w set a = a set @n = @n + 1 end", 1},
      {"update w set a = a where a = 9", 0},
      {"update w set a = a where a = 9 insert w values (3)", 0},
      {"update w set a = a select a from w", -1},
      {"set nocount on update w set a = a", -1},
      {"if 1 = 2 update w set a = a", -1},
  };
  client.run("set nocount on");
  for (const auto& [body, count] : cases) {
    client.run(std::string("create proc change as ") + body);
    ASSERT_TRUE(client.process().call("change", {})) << TestClient::lastMessage();
    while (client.process().results() != noMoreResults) continue;
    EXPECT_EQ(client.process().count(), count) << body;
    client.run("drop proc change");
  }
}

// Scripts look at these before they commit.
TEST_F(NetworkServer, ChangeLeavesItsCountAndIdentityToTheNextBatch) {
  client.run("create table w (id int identity, a int) insert w values (1) insert w values (2)");
  client.expect({
      {"update w set a = a", "(2)"},
      {"select @@rowcount", "2"},
      {"insert w select a from w", "(2)"},
      {"select @@rowcount", "2"},
      {"delete w where a = 9", "(0)"},
      {"if @@rowcount = 0 select 'none'", "none"},
      {"insert w values (5)", "(1)"},
  });
  EXPECT_EQ(client.process().newIdentity(), 5);
}

TEST(NetworkLargeValue, IsNotWrittenIfItsRowIsDeletedMeanwhile) {
  const TestClient embedded;
  const TestListener listener("(local)", {"--rival-after", "select count(*) from docs", "--rival", "delete sales..docs where id = 1"});
  TestClient client(listener.administrator(), "sales", listener.address());
  client.run("create table docs (id int, body text null, photo image null)");
  for (const std::string column : {"body", "photo"}) {
    client.run("insert docs (id) values (1)");
    EXPECT_EQ(client.process().writeLargeValue({"docs", column, "where id = 1"}, "new"), noMoreRows) << column;
  }
}

TEST(NewerNetworkServer, ConvertsVariantsToTexts) {
  const TestClient embedded;
  const TestListener listener("(local)", {"--version", "16.0.1000.6"});
  TestClient client(listener.administrator(), "sales", listener.address());
  client.expect({
      {"select '16.0.1000.6' [a:sql_variant], 42 [b:sql_variant], null [c:sql_variant], 7 d", "16.0.1000.6|42|null|7"},
      {"select 'x' [a:sql_variant] union select 'y'", " ; !40000"},
  });
  EXPECT_NE(TestClient::lastMessage().find("convert(nvarchar(4000), a)"), std::string::npos) << TestClient::lastMessage();
}

TEST(NewerNetworkServer, GetsTheStatementsThatItKnows) {
  const TestClient embedded;
  const TestListener listener("(local)", {"--version", "16.0.1000.6"});
  TestClient client(listener.administrator(), "sales", listener.address());
  client.expect({{"select 1 vantile", "1"},
                 {"create table notes (id int identity, text varchar(40))", "(-1)"},
                 {"insert notes values ('6\" pipe \xE9')", "(1)"},
                 {"select * from notes", "1|6\" pipe \xE9"},

                 // Double quotes stand around names, as in every other tool for these servers.
                 {"delete notes where \"text\" = 'open' select \"id\" from notes", "(0) ; 1"},
                 {"select id from notes where text = \"open\"", "!207"},
                 {"set showplan_text on", "(-1)"}});
  const std::string plan = client.run("insert notes values ('a')");
  EXPECT_EQ(plan.find("identity"), plan.npos) << plan;
  client.run("set showplan_text off");

  // The outputs have the types of the parameters.
  client.run("create proc code @code char(5) output, @price decimal(9,3) output as select @code = 'x', @price = 1.5");
  const std::vector<CallArgument> arguments(2, CallArgument{.isOutput = true});
  DbProcess& process = client.process();
  ASSERT_TRUE(process.call("code", arguments)) << TestClient::lastMessage();
  while (process.results() != noMoreResults) continue;
  ASSERT_TRUE(process.openOutputs() && process.nextRow() == rowRead);
  EXPECT_EQ(std::get<std::string>(process.value(1)), "x    ");
  EXPECT_EQ(std::get<std::string>(process.value(2)), "1.500");
}

}  // namespace
}  // namespace platform::sqlserver
