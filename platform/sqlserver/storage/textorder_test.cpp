// Tests databases whose users have different code pages, and those from before all users had the same order.

#include "platform/sqlserver/storage/textorder.h"

#include <gtest/gtest.h>
#include <strings.h>
#include <sys/wait.h>
#include <unistd.h>

#include <algorithm>
#include <cstddef>
#include <string>
#include <vector>

#include "platform/files/testing/fulldisk.h"
#include "platform/sqlserver/storage/server.h"
#include "platform/sqlserver/storage/sqlite.h"
#include "platform/sqlserver/testing/disks.h"
#include "platform/sqlserver/testing/testclient.h"
#include "platform/text/testing/scopedcodepage.h"

namespace platform::sqlserver {
namespace {

constexpr int centralEuropeanCodePage = 1250;

TEST(TextOrder, UsersOfAllCodePagesFindTheSameRows) {
  TestClient().run(
      "create table k(code varchar(20) primary key, n int) create table a_2(x int) create table a2(x int) insert a2 values (2) "
      "insert k values ('A_1', 1) insert k values ('A1', 2) insert k values ('Mulder', 3) insert k values ('Mu\xF1oz', 4) "
      "insert k values ('M\xF6ller', 5) insert k values ('Mumm', 6) insert k values ('\xC9mile', 7) insert k values ('emile', 8)");

  for (const int codePage : {1252, centralEuropeanCodePage, 1251, japaneseCodePage}) {
    const ScopedCodePage page(codePage);
    TestClient("sales").expect({
        {"select n from k order by code", "1, 2, 8, 7, 5, 3, 6, 4"},
        {"select n from k where code = 'a1' select n from k where code = 'MULDER' select n from k where code = 'Mu?oz'", "2 ; 3 ; "},
        {"select n from k where code like 'mu_oz' select n from k where code like 'Mu?oz' select x from a2",
         "4 ; "
         " ; 2"},
        {"begin tran update k set code = code + '1' where n = 4 update k set code = stuff(code, 6, 1, '') where n = 4", "(-1) ; (1) ; (1)"},
        {"update k set code = replicate(code, 60) where n = 4 rollback tran", "!8152 ; (-1)"},
        {"begin tran update k set code = upper(code) select n from k where code in ('mumm', 'mulder') rollback tran",
         "(-1) ; (8) ; 3, 6 ; (2)"},
    });
  }
  TestClient().expect({{"select code from k where code = 'mu\xD1OZ'", "Mu\xF1oz"}});
}

// Makes `sales` a database from before, in which somebody has filled the indexes in an order that knows no letters beyond ASCII.
void makeFormerDatabase(const std::string& change = "") {
  Sqlite file(Server::find("")->databaseFile("sales").string());
  const auto compareAscii = [](void*, int sizeA, const void* a, int sizeB, const void* b) {
    const int order = strncasecmp(static_cast<const char*>(a), static_cast<const char*>(b), std::size_t(std::min(sizeA, sizeB)));
    return order != 0 ? order : sizeA - sizeB;
  };
  sqlite3_create_collation(file.handle(), "dictionary", SQLITE_UTF8, nullptr, compareAscii);
  file.run("REINDEX");
  if (!change.empty()) file.run(change);
  file.run("PRAGMA writable_schema = ON");
  file.run("UPDATE sqlite_schema SET sql = replace(sql, 'COLLATE dictionary', 'COLLATE tsql')");
}

constexpr char names[] =
    "select n from k where name = '\xC9mile' select n from k where name = 'Zoe' select count(*) from k where name > 'm'";

class FormerDatabase : public testing::Test {
 protected:
  FormerDatabase() {
    TestClient().run(
        "create table k(name varchar(20) constraint pk primary key, n int) create table d(name varchar(20) unique) insert d values "
        "('\xE9mile') "
        "insert k values ('Bert', 1) insert k values ('\xE9mile', 2) insert k values ('Zoe', 3) insert k values ('carl', 4)");
  }
};

TEST_F(FormerDatabase, IsSortedAgainByWhicheverProcessIsFirst) {
  makeFormerDatabase();
  constexpr int processCount = 6;
  std::vector<pid_t> processes;
  for (int i = 0; i < processCount; i++) {
    processes.push_back(fork());
    if (processes.back() == 0) _exit(TestClient().run(names) == "2 ; 3 ; 1" ? 0 : 1);
  }
  for (const pid_t process : processes) {
    int status = 0;
    waitpid(process, &status, 0);
    EXPECT_EQ(status, 0);
  }

  TestClient().expect({{names, "2 ; 3 ; 1"}, {"insert k values ('\xC9MILE', 5)", "!2627"}});
  Sqlite file(Server::find("")->databaseFile("sales").string());
  PreparedStatement integrity = file.query("PRAGMA integrity_check");
  EXPECT_TRUE(integrity.step() && integrity.text(0) == "ok");
}

TEST_F(FormerDatabase, InterruptedRebuildChangesNothing) {
  makeFormerDatabase();
  {
    constexpr int sizeOfPartOfTheLog = 33'000;
    const ScopedFullDisk fullDisk(sizeOfPartOfTheLog);
    EXPECT_EQ(TestClient("master").run("select n from sales..k"), "!50000") << TestClient::lastMessage();
  }
  TestClient().expect({{names, "2 ; 3 ; 1"}});
}

// Their index cannot be sorted, so a change may not find its entries there. The owner gets out of that without a backup.
TEST_F(FormerDatabase, OpensWithNamesThatAreEqualNow) {
  TestClient().run("insert d values ('Uli') insert d values ('Vera') insert d values ('Xaver') insert d values ('Zoe')");
  makeFormerDatabase("INSERT INTO d(name) VALUES ('Émile')");
  TestClient().expect({{"select count(*) from d", "6"}, {"delete d where ascii(name) = 201", "!50000"}});
  EXPECT_NE(TestClient::lastMessage().find("Drop it or its constraint"), std::string::npos) << TestClient::lastMessage();
  TestClient().expect(
      {{"alter table d drop constraint UQ__d__1 delete d where ascii(name) = 201 alter table d add unique (name)", "(-1) ; (1) ; (1)"}});
  TestClient().expect({{names, "2 ; 3 ; 1"}, {"insert d values ('\xC9mile')", "!2627"}});
}

TEST_F(FormerDatabase, OpensOnAReadOnlyMedium) {
  makeFormerDatabase();
  runOnReadOnlyMedium([] { EXPECT_EQ(TestClient("master").run("select count(*) from sales..k"), "4"); });
}

}  // namespace
}  // namespace platform::sqlserver
