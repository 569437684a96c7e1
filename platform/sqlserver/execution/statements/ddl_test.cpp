// Tests CREATE, ALTER and DROP, and what they leave in the system tables.

#include <gtest/gtest.h>

#include "platform/sqlserver/testing/testclient.h"

namespace platform::sqlserver {
namespace {

constexpr char partsAndLines[] =
    "create table dbo.part(no int identity primary key, name varchar(40) not null default 'new',"
    " price money null check (price >= 0), timestamp)"
    " create table line(a int NOT NULL CONSTRAINT fk\n FOREIGN KEY (a)\n REFERENCES dbo.part,"
    " b int not null, c char(5) not null unique (b, c))"
    " create index by_c on line(c) create unique clustered index first_b on line (b)";

TEST(SqlDefinitions, SystemTablesDescribeTheDatabase) {
  TestClient client;
  ASSERT_EQ(client.run(partsAndLines), "(-1) ; (-1) ; (-1) ; (-1)");

  client.expect({
      {"select name, type from sysobjects where type in ('U','K','F','C','D') order by id",
       "part|U , DF__part__1|D , PK__part__1|K , CK__part__1|C , line|U , fk|F , UQ__line__1|K "},
      {"select name, type, length, colid, prec, scale from dbo.syscolumns where id = OBJECT_ID('dbo.part') and number = 0",
       "no|56|4|1|10|0, name|39|40|2|null|null, price|110|8|3|19|4, timestamp|37|8|4|null|null"},
      {"select x.text, y.cdefault - x.id from syscomments x, syscolumns y where x.id = y.cdefault and y.name = 'name' and y.id = "
       "OBJECT_ID('dbo.part') ",
       "('new')|0"},
      {"select text from syscomments where id = object_id('CK__part__1')", "price >= 0"},
      {"SELECT     DB_NAME(), USER_NAME(o.uid), o.name, INDEX_COL('dbo.part',indid,colid), x.name FROM       sysindexes x, syscolumns c, "
       "sysobjects o"
       " WHERE      x.id = OBJECT_ID('dbo.part') AND      x.id = o.id AND      x.id = c.id AND      x.status & 2050 = 2050 AND      "
       "c.colid <= keycnt AND"
       "       x.indid > 0 ORDER BY  colid ",
       "sales|dbo|part|no|PK__part__1"},
      {"select name, indid, status, keycnt from sysindexes where id = object_id('line') order by indid",
       "first_b|1|18|1, UQ__line__1|2|4098|2, by_c|3|0|1"},
      {"select INDEX_COL('dbo.line',2,1), INDEX_COL('line',2,2), INDEX_COL('line',2,3)", "b|c|null"},
      {"SELECT OBJECT_NAME(constid) FROM sysconstraints x WHERE  x.id = OBJECT_ID('dbo.line') ", "fk, UQ__line__1"},
      {"select o.name from sysconstraints c, sysobjects o, syscolumns s where c.id = OBJECT_ID('dbo.part') and o.id = c.constid and "
       "s.cdefault = o.id"
       " and s.name = 'name' and c.status & 0xf = 5",
       "DF__part__1"},
      {"select keycnt, fkey1, rkey1, fkey2 from sysreferences", "1|1|1|null"},
      {"select name, dbid from master..sysdatabases select db_id('sales'), db_name(1)", "master|1, sales|2 ; 2|master"},
      {"select m.name from master.dbo.syslogins m where m.suid not in  (select sysusers.suid from sysusers where suid is not null) ", ""},
      {"select name, password from master.dbo.syslogins select suser_name(), suser_id('sa'), user_id('public')", "sa|null ; sa|1|0"},
      {"drop index line.by_c select count(*) from sysindexes where name = 'by_c'", "(-1) ; 0"},
  });
}

// A driver stores the display attributes of tables in tables of its own, with statements like these.
TEST(SqlDefinitions, SupportsTheAttributeTablesOfTheDriver) {
  TestClient client;
  client.run(partsAndLines);

  client.expect({
      {"create table dbo.kqcattbl (kqt_tnam char(30) NULL,kqt_tid int NULL,kqt_ownr char(30) NULL,kqd_fhgt smallint NULL,kqd_fitl char(1) "
       "NULL,"
       "kqt_cmnt varchar(254) NULL)create unique index kqcattbl_idx  on dbo.kqcattbl (kqt_tnam, kqt_ownr) ",
       "(-1) ; (-1)"},
      {"INSERT INTO dbo.kqcattbl (kqt_tnam, kqt_tid, kqt_ownr, kqd_fhgt, kqd_fitl, kqt_cmnt) VALUES  ( 'part', OBJECT_ID('dbo.part'),  "
       "'dbo',  -10,  'Y', '')"
       "INSERT INTO dbo.kqcattbl (kqt_tnam, kqt_tid, kqt_ownr) VALUES ('gone', OBJECT_ID('dbo.gone'), 'dbo')",
       "(1) ; (1)"},
      {"SELECT kqd_fhgt, kqd_fitl, kqt_cmnt FROM  dbo.kqcattbl WHERE kqt_ownr = 'dbo' AND kqt_tnam = 'part'", "-10|Y|"},
      {"UPDATE dbo.kqcattbl SET kqd_fhgt = -8, kqd_fitl = 'N', kqt_cmnt = 'x' WHERE kqt_tnam = 'part' AND kqt_ownr = 'dbo'", "(1)"},
      {"DELETE FROM dbo.kqcattbl\r\nWHERE NOT EXISTS \r\n(SELECT * FROM sysobjects \r\nWHERE OBJECT_ID(dbo.kqcattbl.kqt_ownr + '.' + "
       "dbo.kqcattbl.kqt_tnam) = "
       "\r\n      sysobjects.id) ",
       "(1)"},
      {"select kqt_tnam, kqt_cmnt from dbo.kqcattbl", "part|x"},
  });
}

TEST(SqlDefinitions, RefusesContradictoryTables) {
  TestClient().expect({
      {"create table t(a int identity, b int identity)", "!2744"},
      {"create table t(a timestamp, b timestamp)", "!2738"},
      {"create table t(a int primary key, b int primary key nonclustered)", "!8110"},
      {"create table t(a int default nosuch)", "!207"},
      {"create table t(a int, b int default a)", "!207"},
      {"create table t(a int default nosuch())", "!195"},
      {"create table t(a int default 'x')", "!245"},
      {"create table t(a int default 1 default 2)", "!40000"},
      {"create table t(a int identity default 1)", "!40000"},
      {"create table t(a timestamp default 0x01)", "!40000"},
      {"create table t(a int default (select max(id) from sysobjects))", "!40000"},
      {"create table t(a int check (a in (select id from sysobjects)))", "!40000"},
      {"create table t(_rowid_ int)", "!40000"},
      {"create table SQLite_t(a int)", "!40000"},
      {"create table #t(a int)", "!40000"},
      {"create table t(a int default null) alter table t add b int null default nosuch", "(-1) ; !207"},
      {"select name from syscolumns where id = object_id('t')", "a"},
  });
}

TEST(SqlDefinitions, ChecksAcceptNegativeLiterals) {
  TestClient().expect({
      {"create table t(a int check (a - -1 > 0), f float default 0 check (f - -1e0 > 0))", "(-1)"},
      {"insert t(a) values (0) insert t(a) values (-1) insert t values (0, -1)", "(1) ; !547 ; !547"},
  });
}

}  // namespace
}  // namespace platform::sqlserver
