// Tests that names with letters beyond ASCII are found whatever their case, in all places that look up names.

#include "platform/sqlserver/values/names.h"

#include <gtest/gtest.h>

#include "platform/sqlserver/testing/testclient.h"

namespace platform::sqlserver {
namespace {

// The names are those of tests in code page 1252: \xDC is "Ü" and \xFC is "ü".
TEST(SqlNames, CaseDoesNotCountInAnyAlphabet) {
  TestClient().expect({
      {"create table one(\xFC int) create table other(\xDC int) insert one values (1) insert one values (2) insert other values (2)",
       "(-1) ; (-1) ; (1) ; (1) ; (1)"},
      {"delete one where \xFC in (select \xFC from other)", "(1)"},
      {"delete one where [\xFC ] in (select [\xFC ] from other)", "(0)"},
      {"create table twice(\xDC int, \xFC int)", "!2705"},
      {"create view v as select \xDC, 1 \xFC from one", "!2705"},

      {"create table parent(\xDC int primary key, n int) insert parent(\xFC, n) values (1, 2) update parent set \xFC = 2",
       "(-1) ; (1) ; (1)"},
      {"create table child(\xDC int references parent(\xFC), check (\xFC > 0))", "(-1)"},
      {"create unique index i on child(\xFC) insert child values (2) insert child values (2)", "(-1) ; (1) ; !2601"},
      {"insert child values (3)", "!547"},
      {"exec sp_rename 'child.\xFC', '\xF6' select \xD6 from child", "2"},

      {"select \xC4.\xFC from parent \xE4 where \xE4.n = 2", "2"},
      {"select n \xC4 from parent order by \xE4", "2"},
      {"declare @\xDC int select @\xFC = 3 select @\xDC", "3"},
      {"declare @\xDC int, @\xFC int", "!134"},
      {"create procedure p @\xDC int as select @\xFC", "(-1)"},
      {"exec p @\xFC = 4", "4"},
      {"begin tran \xDC save tran \xC4 delete child rollback tran \xE4 commit tran \xFC select count(*) from child",
       "(-1) ; (-1) ; (1) ; (1) ; (1) ; 1"},
  });
}

}  // namespace
}  // namespace platform::sqlserver
