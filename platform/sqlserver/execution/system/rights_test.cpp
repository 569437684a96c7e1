// Tests accounts and privileges with two connections: the administrator's, and that of the clerk lena.
#include <gtest/gtest.h>

#include <fstream>
#include <iterator>
#include <string>

#include "platform/sqlserver/storage/server.h"
#include "platform/sqlserver/testing/testclient.h"

namespace platform::sqlserver {
namespace {

bool canLogIn(const std::string& login, const std::string& password) {
  return DbProcess::open({.user = login, .password = password}, "(local)") != nullptr;
}

// Runs a batch whose statements must all succeed.
void prepare(TestClient& client, const std::string& batch) {
  EXPECT_EQ(client.run(batch).find('!'), std::string::npos) << batch << ": " << TestClient::lastMessage();
}

TestClient administratorOfShop() {
  TestClient dbo;
  prepare(dbo,
          "create table part (id int primary key, name varchar(9), price int) insert part values (1, 'bolt', 5) "
          "exec sp_addlogin lena, 'pw' exec sp_addgroup clerks exec sp_adduser lena, lena, clerks");
  return dbo;
}

class Privileges : public testing::Test {
 protected:
  TestClient dbo = administratorOfShop();
  TestClient lena{{.user = "lena", .password = "pw"}, "sales"};
};

TEST_F(Privileges, ForbiddenColumnCannotBeReadInAnyClause) {
  lena.expect({{"select count(*) from part", "!229"}, {"select count(*) from sysusers", "4"}});
  prepare(dbo, "grant all on part to clerks revoke select, update on part (price) from clerks");
  lena.expect({{"select name from part", "bolt"}, {"select count(*) from part", "1"}});

  for (const char* statement :
       {"select price from part", "select * from part", "select name from part where price > 1", "select name from part order by price",
        "select max(price) from part", "select count(*) from part group by price", "select 1 union select price from part",
        "select a.name from part a join part b on a.id = b.price", "select name from part p where exists (select 1 where p.price = 5)",
        "select a.name from part a, part b where a.id *= b.price", "update part set id = price", "update part set price = 1",
        "delete part where price = 5", "insert part select 2, 'x', price from part", "declare @p int select @p = price from part",
        "if exists (select 1 from part where price = 5) select 1", "set fmtonly on select price from part"}) {
    EXPECT_EQ(lena.run(statement), "!229") << statement;
  }
  EXPECT_EQ(TestClient::lastMessage(), "Select permission denied on column 'price' of 'dbo.part' in database 'sales'.");
  lena.expect({{"set fmtonly off update part set name = 'nut' where id = 1", "(1)"}, {"delete part", "(1)"}});
}

TEST_F(Privileges, CursorsAndLargeValuesNeedTheSameRights) {
  prepare(dbo, "alter table part add note text null");
  prepare(dbo, "grant select on part (name, note) to lena grant update on part (name) to lena");
  const auto wasDenied = [](bool succeeded) {
    return !succeeded && TestClient::lastMessage().find("permission denied") != std::string::npos;
  };
  for (const char* select : {"select price from part", "select name from part where price = 5", "select name from part order by price"}) {
    EXPECT_TRUE(wasDenied(lena.process().openCursor(select, {}) != nullptr)) << select;
  }

  const auto cursor = lena.process().openCursor("select note as name from part", {});
  ASSERT_TRUE(cursor && cursor->fetch(Fetch::first) == rowRead);
  const LargeValuePlace note{"part", "note", ""};
  EXPECT_TRUE(wasDenied(lena.process().writeLargeValue(note, "x") == rowRead));
  EXPECT_TRUE(wasDenied(cursor->remove("")));
  EXPECT_TRUE(wasDenied(cursor->update("update part set price = 1")));
  EXPECT_TRUE(wasDenied(cursor->update("update part set name = convert(char(9), price)")));
  EXPECT_TRUE(cursor->update("update part set name = 'nut'"));

  prepare(dbo, "grant update on part (note) to lena");
  EXPECT_EQ(lena.process().writeLargeValue(note, "hers"), rowRead);

  // An open cursor follows the rights as they change.
  prepare(dbo, "revoke select on part from lena");
  EXPECT_TRUE(wasDenied(cursor->fetch(Fetch::first) == rowRead));
  dbo.expect({{"select * from part", "1|nut|5|hers"}});
}

TEST_F(Privileges, UserOverridesGroupAndGroupOverridesPublic) {
  const BatchCase steps[] = {
      {"grant select on part to public", "5"},
      {"revoke select on part from clerks", "!229"},
      {"grant select on part (price) to clerks", "5"},
      {"revoke select on part from lena", "!229"},
      {"grant select on part (price) to lena", "5"},
      {"revoke select on part from lena", "!229"},
      {"begin tran grant select on part to lena rollback tran", "!229"},
      {"exec sp_dropuser lena", "!916"},
      {"exec sp_adduser lena", "5"},
  };
  for (const auto& [batch, outcome] : steps) {
    prepare(dbo, batch);
    EXPECT_EQ(lena.run("select price from part"), outcome) << batch;
  }
  dbo.expect({{"sp_helprotect 'dbo.[part]'", "Revoke|Select|clerks|All|null, Grant|Select|clerks|price|3, Grant|Select|public|All|null"},
              {"grant select on part to lena, nobody", "!4604"},
              {"grant insert on part (price) to lena", "!4606"},
              {"grant execute on part to lena", "!4606"},
              {"grant select to lena", "!4606"},
              {"revoke select on sysusers from lena", "!259"},
              {"select count(*) from sysprotects", "3"}});
}

TEST_F(Privileges, OrdinaryLoginCannotAdministrate) {
  prepare(dbo, "grant select on part to lena create database other");
  lena.expect({{"insert part values (2, 'x', 1)", "!229"},
               {"delete part", "!229"},
               {"drop table part", "!229"},
               {"alter table part add x int null", "!229"},
               {"create index i on part (name)", "!229"},
               {"alter table part add constraint c check (price > 9)", "!229"},
               {"sp_rename 'part.price', cost", "!229"},
               {"set identity_insert part on", "!229"},
               {"grant all on part to lena", "!229"},
               {"use other", "!916"},
               {"select * from other..sysusers", "!916"},
               {"exec other..sp_helpuser", "!916"},
               {"select object_id('other..sysusers')", "!916"}});
  for (const char* statement :
       {"create table t (a int)", "create view v as select 1 a", "create proc p as return", "grant all to lena", "create database x",
        "drop database other", "setuser 'dbo'", "sp_addlogin x", "sp_droplogin sa", "sp_password pw, x, sa", "sp_addgroup x",
        "sp_dropgroup clerks", "sp_adduser guest", "sp_dropuser lena", "sp_changegroup 'public', lena"}) {
    EXPECT_EQ(lena.run(statement), "!262") << statement;
  }

  prepare(dbo, "exec other..sp_adduser guest");
  for (const char* database : {"other", "master"}) {
    prepare(lena, std::string("use ") + database);
    lena.expect({{"select user_name(), user_id(), suser_name()", "guest|2|lena"}});
  }
}

TEST_F(Privileges, ObjectsBelongToTheirMaker) {
  prepare(dbo, "grant create table to clerks");
  lena.expect({{"create table dbo.t (a int)", "!262"}, {"create table t (a int references part)", "!229"}});
  prepare(lena, "create table part (id int primary key) create table line (id int references part) insert part values (7)");
  lena.expect({{"select * from part", "7"},
               {"select id from dbo.part", "!229"},
               {"insert line values (1)", "!547"},
               {"insert line values (7)", "(1)"},
               {"insert part values (7)", "!2627"},
               {"select user_name(uid) from sysobjects where id = object_id('part')", "lena"}});
  dbo.expect(
      {{"select id from part", "1"}, {"select id from lena.part", "7"}, {"select * from line", "!208"}, {"sp_dropuser lena", "!15183"}});

  prepare(lena, "exec sp_rename line, item exec sp_rename item, line");
  prepare(dbo, "setuser 'lena'");
  dbo.expect({{"select user_name(), id from part", "lena|7"}, {"select id from dbo.part", "!229"}, {"sp_addlogin x", "!262"}});
  prepare(dbo, "setuser drop table lena.line, lena.part");
  dbo.expect({{"select id from part", "1"}, {"setuser 'clerks'", "!15008"}});
}

TEST_F(Privileges, ViewsAndProceduresReachOnlyTheirOwnersObjects) {
  for (const char* batch : {"create view prices as select price from part", "create proc mark_up as update part set price = price + 1",
                            "grant create table, create view, create procedure to lena"}) {
    prepare(dbo, batch);
  }
  lena.expect({{"select * from prices", "!229"}, {"mark_up", "!229"}, {"create view mine as select price from part", "!229"}});

  // Her own table of the same name must not take the place of dbo's inside dbo's view and procedure.
  prepare(dbo, "grant select on prices to lena grant execute on mark_up to lena");
  prepare(lena, "create table part (price int) exec mark_up");
  prepare(lena, "create proc steal as select price from dbo.part");
  prepare(lena, "create view mine as select price from prices");
  lena.expect({{"select * from mine", "6"},
               {"steal", "!229"},
               {"select p.price from prices, dbo.part p", "!229"},
               {"drop view prices", "!229"},
               {"drop proc mark_up", "!229"}});

  prepare(dbo, "revoke select on prices from lena");
  lena.expect({{"select * from mine", "!229"}});
}

TEST_F(Privileges, ErrorsRevealNoRowsThatAViewLeavesOut) {
  for (const char* batch : {"insert part values (2, 'secret', 50) create index by_name on part (name)",
                            "create view cheap as select id, name from part where price < 10", "create view relay as select * from cheap",
                            "grant select on cheap to lena grant select on relay to lena grant create view to lena"}) {
    prepare(dbo, batch);
  }
  prepare(lena, "create view mine as select name, convert(int, name) n from cheap");

  for (const char* query : {"select id from cheap where name > 'c' and convert(int, name) = 1",
                            "select id from relay where name > 'c' and name = 1", "select name from mine where name > 'c' and n = 1",
                            "select name from cheap where name > 'c' group by name having convert(int, name) = 1",
                            "select 1 where exists (select * from cheap where name > 'c' and name = 1)",
                            "select a.id from cheap a join cheap b on b.name > 'c' and b.name = a.id"}) {
    EXPECT_EQ(lena.run(query), "") << query << ": " << TestClient::lastMessage();
  }
  lena.expect({{"select id from cheap where upper(name) = 'bolt' and name = 'BOLT'", "1"}});

  lena.run("set showplan on select name from cheap where id = 1");
  EXPECT_TRUE(TestClient::lastMessage().starts_with("SEARCH part")) << "a condition that cannot fail still uses the key";
}

TEST_F(Privileges, AccountsStayConsistent) {
  dbo.expect({{"sp_helpuser", "dbo|public|sa, lena|clerks|lena"},
              {"sp_helpgroup", "clerks|16384, public|0"},
              {"sp_addlogin LENA", "!15025"},
              {"sp_addlogin 'guest '", "!40000"},
              {std::string("sp_addgroup 'a") + '\0' + "b'", "!40000"},
              {"sp_addgroup lena", "!15023"},
              {"sp_adduser nobody", "!15007"},
              {"sp_adduser lena, second", "!15063"},
              {"sp_changegroup lena, lena", "!15014"},
              {"sp_dropuser clerks", "!15008"},
              {"sp_droplogin lena", "!15063"},
              {"sp_dropgroup clerks", "!15144"},
              {"sp_droplogin sa", "!15181"},
              {"sp_dropuser dbo", "!15181"},
              {"sp_dropgroup 'public'", "!15181"}});

  // The connection of the dropped login must not become that of the next one.
  prepare(dbo, "exec sp_dropuser lena exec sp_droplogin lena exec sp_addlogin tom exec sp_adduser tom grant all on part to tom");
  lena.expect({{"select name from part", "!916"}});
  EXPECT_FALSE(canLogIn("lena", "pw"));
  EXPECT_TRUE(canLogIn("tom", ""));
}

TEST_F(Privileges, PasswordsAreCheckedAndNeverStored) {
  lena.expect({{"sp_password null, x", "!15211"}, {"sp_password wrong, x", "!15211"}});
  for (const char* mistyped : {"SP_PASSWORD 'pw' 'hush'", "sp_password pw, 'hush", "exec sp_addlogin tom hush", "sp_addlogin tom, @hush"}) {
    EXPECT_TRUE(lena.run(mistyped).starts_with('!')) << mistyped;
    EXPECT_EQ(TestClient::lastMessage().find("hush"), std::string::npos) << TestClient::lastMessage();
  }
  prepare(lena, "sp_password pw, 'it''s mine'");
  EXPECT_FALSE(canLogIn("lena", "pw"));
  EXPECT_TRUE(canLogIn("lena", "it's mine"));

  dbo.expect({{"sp_password 'it''s mine', x, lena", "!15211"}});
  prepare(dbo, "sp_password secret, 'set by dbo', lena");
  EXPECT_TRUE(canLogIn("lena", "set by dbo"));

  for (const char* name : {"master.db", "master.db-wal"}) {
    std::ifstream file(Server::folderOf("") / name, std::ios::binary);
    const std::string bytes(std::istreambuf_iterator<char>(file), {});
    EXPECT_FALSE(bytes.empty());
    EXPECT_EQ(bytes.find("set by dbo"), std::string::npos);
  }
}

TEST(Logins, AddedLoginNeverBecomesTheAdministrator) {
  TestClient owner({.integrated = true}, "master");
  prepare(owner, "sp_addlogin lena, pw");
  EXPECT_FALSE(canLogIn("sa", ""));
  TestClient({.user = "lena", .password = "pw"}, "master").expect({{"create database x", "!262"}});

  prepare(owner, "sp_password null, chosen, sa");
  EXPECT_TRUE(canLogIn("sa", "chosen"));
}

}  // namespace
}  // namespace platform::sqlserver
