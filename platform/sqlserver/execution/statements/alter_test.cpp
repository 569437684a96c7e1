// Tests ALTER TABLE with constraints, sp_rename, and the system procedures that describe tables.

#include <gtest/gtest.h>

#include <string>

#include "platform/sqlserver/storage/server.h"
#include "platform/sqlserver/storage/sqlite.h"
#include "platform/sqlserver/testing/testclient.h"

namespace platform::sqlserver {
namespace {

std::string integrityOfSales() {
  Sqlite file(Server::find("")->databaseFile("sales").string());
  PreparedStatement row = file.query("PRAGMA integrity_check");
  return row.step() ? row.text(0) : "";
}

TEST(SqlAlter, NewConstraintsAreTriedOnTheExistingRows) {
  TestClient client;
  client.run("create table p(a int not null, b int not null) create table c(x int null, y int null)");
  client.run("insert p values (1, 2) insert p values (1, 3) insert c values (2, 1) insert c values (null, 9) insert c values (4, 1)");

  client.expect({
      {"alter table p add constraint pk primary key (a)", "!2627"},
      {"alter table p add constraint pk primary key (a, b)", "(-1)"},
      {"alter table c add constraint fk foreign key (y, x) references p", "!547"},
      {"alter table c add constraint small check (x < 4)", "!547"},
      {"alter table c add z int null, constraint small check (x < 4)", "!547"},
      {"select count(*) from sysconstraints select count(*) from syscolumns where name = 'z'", "1 ; 0"},
      {"delete c where x = 4", "(1)"},
      {"alter table c add constraint fk foreign key (y, x) references p, constraint small check (x < 4)", "(-1)"},
      {"insert c values (1, 1) insert c values (5, null) delete p", "!547 ; !547 ; !547"},
      {"alter table p drop constraint pk alter table p drop constraint fk", "!3725 ; !3728"},
      {"alter table c drop constraint fk, small alter table p drop constraint pk", "(-1) ; (-1)"},
      {"insert c values (5, 5) insert p values (1, 2) delete p", "(1) ; (1) ; (3)"},
      {"select indid, name from sysindexes where id = object_id('p') select count(*) from sysconstraints", "0|p ; 0"},
  });
  EXPECT_EQ(integrityOfSales(), "ok");
}

TEST(SqlAlter, PrimaryKeyIsClusteredUnlessAnotherIndexIs) {
  TestClient client;
  client.run("create table p(a int not null) create table c(a int not null, b int) create clustered index i on c(b)");

  client.expect({
      {"alter table c add primary key clustered (a)", "!40000"},
      {"alter table p add constraint pp primary key (a) alter table c add constraint cp primary key (a)", "(-1) ; (-1)"},
      {"select name, indid from sysindexes where name in ('cp', 'pp') order by name", "cp|2, pp|1"},
  });
}

TEST(SqlAlter, RenameDoesNotIgnoreSurplusPartsOfAName) {
  TestClient client;
  client.run("create table p(a int)");
  client.expect({{"sp_rename 'elsewhere.dbo.p.a', b", "!208"}, {"select object_id('elsewhere.sales.dbo.p')", "!911"}});
}

TEST(SqlAlter, DamagedCatalogIsReported) {
  const struct {
    const char* damage;
    const char* systemTable;
  } cases[] = {
      {"UPDATE sysreferences SET rkeyid = 9999", "sysreferences"},
      {"UPDATE sysreferences SET fkeyid = 9999", "sysreferences"},
      {"UPDATE sysreferences SET rkey1 = 99", "sysreferences"},
      {"UPDATE sysreferences SET fkey1 = NULL", "sysreferences"},
      {"UPDATE sysreferences SET keycnt = 99", "sysreferences"},
      {"UPDATE syscolumns SET prec = 99, scale = 99 WHERE name = 'price'", "syscolumns"},
      {"UPDATE syscolumns SET usertype = 99 WHERE name = 'price'", "syscolumns"},
      {"DELETE FROM syscolumns WHERE id > 1000", "syscolumns"},
      {"DELETE FROM syscomments", "syscomments"},
      {"DELETE FROM sysindexes", "sysindexes"},
  };
  constexpr const char* batches[] = {
      "delete part",
      "insert line values (7)",
      "select price + 1 from part",
      "select * from cheap",
      "sp_fkeys part",
      "drop table line",
      "alter table part drop constraint part_pk",
      "sp_rename part, item",
  };

  for (int i = 0; const auto& [damage, systemTable] : cases) {
    const std::string database = "damaged" + std::to_string(++i);
    TestClient client(database);
    client.run(
        "create table part(id int constraint part_pk primary key, price decimal(9, 2)) create table line(part int references part)"
        " insert part values (1, 2.5) insert line values (1)");
    client.run("create view cheap as select id from part");
    Sqlite(Server::find("")->databaseFile(database).string()).run(damage);

    TestClient other(database);
    std::string reports;
    for (const char* batch : batches) {
      if (other.run(batch).find("!925") != std::string::npos) reports += TestClient::lastMessage();
    }
    EXPECT_NE(reports.find(systemTable), std::string::npos) << damage << ": " << reports;
  }
}

// A default changes nothing that SQLite knows of, so only the catalog's own version can make the other session notice it.
TEST(SqlAlter, OtherSessionsSeeAChangedDefault) {
  TestClient designer;
  TestClient clerk;
  designer.run("create table t(k int not null, n int null constraint seven default 7)");
  clerk.run("insert t(k) values (1)");

  designer.expect({{"alter table t add default 8 for n", "!40000"}, {"alter table t drop constraint seven", "(-1)"}});
  clerk.run("insert t(k) values (2)");
  designer.expect({{"alter table t add default 'x' for n", "!245"}, {"alter table t add default 8 for n", "(-1)"}});
  clerk.expect({{"insert t(k) values (3) select n from t order by k", "(1) ; 7, null, 8"}});
}

TEST(SqlAlter, WellKnownDefaultsHaveOneStoredText) {
  TestClient().expect({
      {"create table t(a sysname default USER, b sysname default system_user, c int default (USER_ID()), d sysname default db_name(),"
       " e datetime default CURRENT_TIMESTAMP, f int null default NULL, g sysname default user_name(0))",
       "(-1)"},
      {"select text from syscomments order by id",
       "(user_name(null)), (suser_name(null)), (user_id(null)), (db_name(null)), (getdate()), (null), (user_name(0))"},
      {"insert t default values select a, b, c, d, f, g, user_name(f) from t", "(1) ; dbo|sa|1|sales|null|public|null"},
  });
}

TEST(SqlAlter, RenamingCarriesConstraintsAlong) {
  TestClient client;
  client.run("create table p(a int primary key, n int null default 3 check (n > 0)) create table c(x int references p)");
  client.run("insert p values (1, 1) insert c values (1)");
  client.run("create view v as select a from p");

  for (const char* call : {"sp_rename 'p.a', id", "sp_rename 'dbo.p.n', [the n]", "sp_rename 'dbo.p', part", "sp_rename part, Part",
                           "sp_rename 'c.x', X", "sp_rename c, [order lines]"}) {
    EXPECT_FALSE(client.run(call).starts_with('!')) << call << ": " << TestClient::lastMessage();
  }
  client.expect({
      {"select name from sysobjects where type = 'U' order by id", "Part, order lines"},
      {"insert part(id) values (2) select id, [the n] from part", "(1) ; 1|1, 2|3"},
      {"insert part values (2, 1) insert part values (3, 0) insert [order lines] values (9) delete part", "!2627 ; !547 ; !547 ; !547"},
      {"select * from v", "!208"},
      {"sp_rename part, [order lines]", "!2714"},
      {"sp_rename 'part.id', [the n]", "!2705"},
      {"sp_rename 'part.nosuch', a", "!207"},
      {"sp_rename nosuch, a", "!208"},
      {"sp_rename sysobjects, a", "!259"},
      {"sp_rename v, w", "!40000"},
      {"sp_rename part, 'a.b'", "!40000"},
  });
  EXPECT_EQ(integrityOfSales(), "ok");
}

TEST(SqlCatalogProcedures, DescribeTablesAndKeys) {
  TestClient client;
  client.run(
      "create table p(a int identity, b char(2), primary key nonclustered (b, a))"
      " create table c_1(x int null default 5, y char(2), constraint fk foreign key (x, y) references p(a, b))"
      " create table cx1(x int) create index by_y on c_1(y, x)");

  client.expect({
      {"sp_tables 'c_1'", "sales|dbo|c_1|TABLE|null, sales|dbo|cx1|TABLE|null"},
      {"sp_tables @table_name = 'sysobj%', @table_owner = dbo", "sales|dbo|sysobjects|SYSTEM TABLE|null"},
      {"sp_tables p, nobody", ""},
      {"sp_columns c_1",
       "sales|dbo|c_1|x|4|int|10|4|0|10|1|null|(5)|4|null|null|1|YES|38, "
       "sales|dbo|c_1|y|1|char|2|2|null|null|0|null|null|1|null|2|2|NO|47"},
      {"sp_statistics c_1",
       "sales|dbo|c_1|null|null|null|0|null|null|null|null|null|null, sales|dbo|c_1|1|c_1|by_y|3|1|y|A|null|null|null, "
       "sales|dbo|c_1|1|c_1|by_y|3|2|x|A|null|null|null"},
      {"sp_pkeys p, dbo", "sales|dbo|p|b|1|PK__p__1, sales|dbo|p|a|2|PK__p__1"},
      {"sp_fkeys p", "sales|dbo|p|b|sales|dbo|c_1|y|1|1|1|fk|PK__p__1, sales|dbo|p|a|sales|dbo|c_1|x|2|1|1|fk|PK__p__1"},
      {"sp_fkeys @fktable_name = p", ""},
      {"sp_fkeys nosuch", ""},
      {"sp_fkeys", "!201"},
  });
}

}  // namespace
}  // namespace platform::sqlserver
