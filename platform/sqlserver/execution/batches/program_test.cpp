// Tests variables, control flow, stored procedures and views.
#include <gtest/gtest.h>

#include <string>

#include "platform/sqlserver/testing/testclient.h"

namespace platform::sqlserver {
namespace {

TEST(SqlPrograms, VariablesHaveTheirDeclaredTypes) {
  TestClient client;
  client.run("create table n (a int null) insert n values (1) insert n values (2) insert n values (null)");
  client.expect({
      {"declare @t varchar(3), @D decimal(5,1) select @T = 'abcdef', @d = 1.26 select @t, @d", "abc|1.3"},
      {"declare @a int select @a = a from n where a > 0 order by a select @a, @@rowcount", "2|2"},
      {"declare @a int set @a = 7 select @a = a from n where a = 9 select @a, @@rowcount", "7|0"},
      {"declare @a int select count(*) from n where a = @a", "1"},
      {"declare @a int select count(*) from n where a = @a + 0", "0"},
      {"declare @a int, @b tinyint select @a = 1, @b = 300 select @a, @b", "!220 ; null|null"},
      {"if 1 = 0 declare @a int select @a", "null"},
      {"declare @t char(1) set @t = 'x' select case when @t = 'x' then 0 else convert(int, @t) end select convert(int, @t)", "0 ; !245"},
      {"declare @a int set @a = 0 select @a = @a + a from n", "!40000"},
      {"select @a", "!137"},
      {"declare @a int, @A int", "!134"},
      {"declare @a int select @a = getdate()", "!257"},
      {"declare @a int select @a = 1, a from n", "!170"},
      {"declare @a int create table c (a int check (a > @a))", "!137"},
  });
}

TEST(SqlPrograms, ControlFlow) {
  TestClient client;
  client.run("create table n (a int not null primary key) insert n values (1)");
  client.expect({
      {"if 1 = 1 if 1 = 0 select 'a' else select 'b' select 'c'", "b ; c"},
      {"if 1 < null select 'a' else begin select 'b' select 'c' end", "b ; c"},
      {"declare @i int set @i = 0 while @i < 3 begin set @i = @i + 1 if @i <> 2 select @i end", "1 ; 3"},
      {"if exists (select * from n) return select 'a'", ""},
      {"if 1 / (select a - 1 from n) = 1 select 'a' else select 'b' select 'c'", "!8134 ; c"},
      {"if 1 = 1 insert n values (1) else select 'b' select @@error", "!2627 ; 2627"},
      {"update n set a = a insert n values (1) select @@rowcount", "(1) ; !2627 ; 0"},
      {"begin begin tran rollback tran end select @@trancount", "(-1) ; (-1) ; 0"},
      {"print 'a' raiserror ('b', 10, 1) select @@error", "!0 !50000 ; 0"},
      {"raiserror ('b', 16, 1) select @@error", "!50000 ; 50000"},
      {"set fmtonly on while 1 = 1 delete n return set fmtonly off select a from n", "(-1) ; 1"},
      {"return 1", "!178"},
      {"while 1 = 1 break", "!40000"},
      {repeated("if 1 = 1 ", 100000) + "select 1", "!40000"},
  });
}

TEST(SqlPrograms, ArgumentsOutputsAndStatus) {
  TestClient client;
  client.expect({
      {"create proc p (@a int, @b varchar(5) = word, @c money = -1.5 out) as select @a, @b, @c set @c = @c * 2 return @a + 1", "(-1)"},
      {"p 1", "1|word|-1.50"},
      {"exec dbo.P;1 '2', default, null", "2|word|null"},
      {"declare @s int, @m int set @m = 4 execute @s = p @C = @m output, @a = -3 select @s, @m", "-3|word|4.00 ; -2|8"},
      {"declare @m int set @m = 4 exec p 1, 'too long', @m select @m", "1|too l|4.00 ; 4"},
      {"exec p", "!201"},
      {"exec p 1, 2, 3, 4", "!8144"},
      {"exec p 1, @d = 1", "!8144"},
      {"exec p 1, @a = 1", "!8143"},
      {"exec p @a = 1, 2", "!119"},
      {"exec p 1, 'b', 3 output", "!179"},
      {"declare @x int exec p @x output", "!8162"},
      {"exec nosuch select 1", "!2812 ; 1"},
      {"select name, type, length, number from syscolumns where id = object_id('p') order by colid", "@a|56|4|1, @b|39|5|1, @c|60|8|1"},
      {"create proc p as select 1", "!2714"},
      {"select 1 create proc q as select 1", "!111"},
      {"drop table p", "!3701"},
      {"drop proc p exec p 1", "(-1) ; !2812"},
  });
}

TEST(SqlPrograms, ProcedureHasItsOwnDatabaseOptionsAndVariables) {
  TestClient other("other");
  other.run("create table n (a int) insert n values (7)");
  other.run("create proc p as set dateformat dmy select a, db_name(), datepart(month, '1/2/2000') from n select * from nosuch");

  TestClient client;
  client.expect({
      {"exec other..p select 'never'", "7|other|2 ; !208"},
      {"select db_name(), datepart(month, '1/2/2000')", "sales|1"},
      {"create proc q as select @outer", "!137"},
      {"create proc q as use other", "!40000"},
      {"create proc deep @n int as if @n > 1 begin set @n = @n - 1 exec deep @n end else select 'bottom'", "(-1)"},
      {"exec deep 16", "bottom"},
      {"exec deep 17 select 'never'", "!217"},
      {"create proc once as drop proc once select 'still here'", "(-1)"},
      {"exec once exec once", "(-1) ; still here ; !2812"},
  });

  // Another session notices that the procedure has been replaced.
  other.run("drop proc p");
  other.run("create proc p as select '" + repeated("\xe4 ", 200) + "'");
  EXPECT_EQ(client.run("exec other..p"), repeated("\xe4 ", 200));
}

TEST(SqlPrograms, ProcedureMustLeaveAsManyTransactionsAsItFound) {
  TestClient client;
  client.run("create table n (a int)");
  client.run("create proc undo as begin tran insert n values (2) rollback tran return 1");
  client.run("create proc leave as begin tran insert n values (3)");
  client.run("create proc outermost as begin tran exec undo commit tran");
  const std::string state = "select @@trancount, count(*) from n";

  client.run("exec undo");
  EXPECT_EQ(client.run(state), "0|0");
  for (const std::string call : {"exec leave", "exec outermost", "begin tran insert n values (1) exec undo"}) {
    EXPECT_NE(client.run(call + " select 'never'").find("!266"), std::string::npos) << call;
    EXPECT_EQ(client.run(state), "0|0") << call;
  }

  // The caller decides about the rest of its transaction.
  EXPECT_NE(client.run("begin tran insert n values (1) exec leave").find("!266"), std::string::npos);
  EXPECT_EQ(client.run(state), "1|2");
  client.run("rollback tran");
  EXPECT_EQ(client.run(state), "0|0");
}

TEST(SqlPrograms, XactAbortRollsBackAtTheFirstFailure) {
  TestClient client;
  client.run("create table n (a int not null primary key) insert n values (1)");
  client.run("create proc insert_twice as insert n values (2) insert n values (2) insert n values (3)");
  client.run("set xact_abort on");
  client.expect({
      {"begin tran insert n values (2) insert n values (1) insert n values (3) commit tran", "(-1) ; (1) ; !2627"},
      {"select @@trancount, count(*) from n", "0|1"},
      {"begin tran begin tran exec insert_twice commit tran commit tran", "(-1) ; (-1) ; (1) ; !2627"},
      {"select @@trancount, count(*) from n", "0|1"},
      {"insert n values (4) insert n values (4) insert n values (5)", "(1) ; !2627"},

      // Neither a batch that cannot be run at all nor RAISERROR is such a failure.
      {"begin tran", "(-1)"},
      {"select from", "!170"},
      {"raiserror ('a', 16, 1) insert n values (6) commit tran", "!50000 ; (1) ; (1)"},
      {"set xact_abort off insert n values (4) insert n values (7)", "!2627 ; (1)"},
      {"select a from n order by a", "1, 4, 6, 7"},
  });
}

TEST(SqlPrograms, SystemPrefixSharesAProcedureOfMaster) {
  TestClient master("master");
  master.run("create table hints (hint varchar(9)) insert hints values ('shared')");
  master.run("create proc sp_hint as select db_name(), hint, (select count(*) from sysobjects where name = 'own') from hints");
  master.run("create proc hint as select 1");

  TestClient client;
  client.run("create table own (a int) create table hints (hint varchar(9)) insert hints values ('own')");
  client.expect({
      {"sp_hint", "sales|shared|1"},
      {"exec master..sp_hint", "master|shared|0"},
      {"exec hint", "!2812"},
      {"create proc sp_hint as select 'mine'", "(-1)"},
      {"sp_hint", "mine"},
  });
}

TEST(SqlPrograms, CheckedUseLeavesTheDatabase) {
  TestClient other("other");
  other.run("create table there (a int)");
  TestClient client;
  client.run("set fmtonly on");
  client.run("use other select a from there");
  client.run("set fmtonly off");
  EXPECT_EQ(client.run("select db_name()"), "sales");
}

TEST(SqlViews, BehaveLikeTheirQueries) {
  TestClient other("other");
  other.run("create table p (id int not null, name char(4) not null) insert p values (1, 'Ab') insert p values (2, 'cd')");
  other.expect({
      {"create view v as select *, upper(name) big from p", "(-1)"},
      {"create view w (k, n) as select id % 1, count(*) from v group by id % 1 union select 5, null", "(-1)"},
      {"create view bad as select id + 1 from p", "!4511"},
      {"create view bad as select id, id from p", "!2705"},
      {"create view bad (a) as select * from p", "!213"},
      {"create view bad as select * from nosuch", "!208"},
      {"update v set id = 1", "!40000"},
      {"drop table v", "!40000"},
      {"drop view p", "!3701"},
      {"create table c (id int references v (id))", "!40000"},
  });

  TestClient client;
  client.expect({
      {"select name + '.', id from other..v where big = 'ab'", "Ab  .|1"},
      {"select * from other..w order by k", "0|2, 5|null"},
      {"update other..p set id = (select max(id) from other..v) + id select id from other..p", "(2) ; 3, 4"},
      {"alter table other..p add more int null select * from other..v where id = 3", "(-1) ; 3|Ab  |AB  "},
      {"drop table other..p select * from other..v", "(-1) ; !208"},
      {"create table other..p (name varchar(2), id decimal(5,2)) insert other..p values ('x', 9) select id from other..v",
       "(-1) ; (1) ; 9"},
  });
}

TEST(SqlViews, KeepTheirTextAndColumnsWhenTheTableHasMore) {
  TestClient client;
  client.run("create table t (a int, note varchar(9)) insert t values (1, 'x')");
  client.run("create view v as select * from t");
  client.run("create view named (x, y) as select * from t");
  client.expect({
      {"select text from syscomments where id = object_id('named')", "create view named (x, y) as select * from t"},
      {"select * from v select * from named", "1|x ; 1|x"},
      {"alter table t add more int null select * from v select * from named", "(-1) ; 1|x ; !213"},
  });
}

TEST(SqlViews, ColumnsOfAnOptionalTableAllowNulls) {
  TestClient client;
  client.run("create table n (a int not null)");
  const BatchCase cases[] = {
      {"n l, n r where l.a *= r.a", "0, 8"},      {"n l, n r where l.a =* r.a", "8, 0"}, {"n l left join n r on l.a = r.a", "0, 8"},
      {"n l full join n r on l.a = r.a", "8, 8"}, {"n l join n r on l.a = r.a", "0, 0"},
  };
  for (const auto& [tables, statuses] : cases) {
    client.run("create view v (l, r) as select l.a, r.a from " + tables);
    EXPECT_EQ(client.run("select status from syscolumns where id = object_id('v') order by colid"), statuses) << tables;
    client.run("drop view v");
  }
}

TEST(SqlViews, NestSixteenLevelsDeep) {
  TestClient client;
  client.run("create view v1 as select 1 a");
  for (int level = 2; level <= 17; level++)
    client.run("create view v" + std::to_string(level) + " as select a + 1 a from v" + std::to_string(level - 1));
  client.expect({{"select a from v16", "16"}, {"select a from v17", "!217"}});
}

}  // namespace
}  // namespace platform::sqlserver
