#include "hostapi/database/kqselect.h"

#include "hostapi/database/driver.h"

namespace {

int quotesBlanks(DbTransaction* block) {  // a driver to which names with a blank need quotes
  block->returnCode = std::string_view(reinterpret_cast<const char*>(block->arg2)).find(' ') != std::string_view::npos;
  return 0;
}

}  // namespace

TEST(Kqselect, BecomesSqlOrNothing) {
  vm::dbInterfaceRegister("BLANKS", "Blanks", quotesBlanks);
  const vm::Transaction database({.dbms = "BLANKS"});
  const std::pair<const char*, const char*> cases[] = {
      {R"~(KQSELECT(TABLE(NAME="emp") COLUMN(NAME="emp.id") WHERE(EXP1="(emp.sal" OP=">" EXP2="100)")) ORDER(NAME="emp.id" ASC=no))~",
       "SELECT emp.id FROM emp WHERE (emp.sal > 100) ORDER BY emp.id DESC"},
      {R"~(kqselect ( distinct COLUMN(NAME = "l.unit price") TABLE(NAME="dbo.order lines") COMPUTE(NAME="max(a + 'x, ~"y~"')"))
          ARG(NAME = "since" TYPE = date) ORDER(NAME="2" ASC = yes) ORDER(NAME="l.unit price" ASC=no))~",
       "SELECT DISTINCT l.[unit price], max(a + 'x, \"y\"') FROM dbo.[order lines] ORDER BY 2 ASC, l.[unit price] DESC"},
      {R"~(KQSELECT(TABLE(NAME="a") TABLE(NAME="b") COLUMN(NAME="a.x") WHERE(EXP1="a.y" OP="=" EXP2=":y" LOGIC="or")
          WHERE(EXP1="a.x" OP="in" NEST=KQSELECT(TABLE(NAME="c") COLUMN(NAME="c.x"))) JOIN(LEFT="a.id" OP="=" RIGHT="b.id")
          GROUP(NAME="a.x") HAVING(EXP1="count(*)" OP=">" EXP2="1")) UNION KQSELECT(COMPUTE(NAME="0")))~",
       "SELECT a.x FROM a, b WHERE a.id = b.id and (a.y = :y or a.x in (SELECT c.x FROM c)) GROUP BY a.x HAVING count(*) > 1 UNION SELECT "
       "0"},
      {R"~(KQSELECT(TABLE(NAME="emp; drop table emp") COLUMN(NAME="id")))~", "SELECT id FROM [emp; drop table emp]"},
      {R"~(KQSELECT(TABLE(NAME="emp")))~", "nothing"},
      {R"~(KQSELECT(TABLE(NAME="") COLUMN(NAME="id")))~", "nothing"},
      {R"~(KQSELECT(COLUMN(NAME="id"))~", "nothing"},
      {R"~(KQSELECT(COLUMN(NAME="id)))~", "nothing"},
      {R"~(KQSELECT(COLUMN(NAME="id")) delete emp)~", "nothing"},
      {R"~(KQSELECT(COLUMN(NAME="id")) ORDER(NAME="id" ASC=maybe))~", "nothing"},
      {R"~(KQSELECT(COLUMN(NAME="id") LIMIT(NAME="1")))~", "nothing"},
      {R"~(KQSELECT(COLUMN(NAME="id") WHERE(EXP1="id" OP="=")))~", "nothing"},
      {"SELECT id FROM emp", "nothing"},
  };
  for (const auto& [text, sql] : cases) EXPECT_EQ(vm::kqselectToSql(text, database).value_or("nothing"), sql) << text;

  std::string deep;
  for (int i = 0; i < 100'000; i++) deep += R"~(KQSELECT(COLUMN(NAME="a")WHERE(EXP1="a" OP="in" NEST=)~";
  EXPECT_FALSE(vm::kqselectToSql(deep, database));
  vm::dbInterfaceUnregister("blanks");
}
