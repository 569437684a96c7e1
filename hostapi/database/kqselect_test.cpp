#include "hostapi/database/kqselect.h"

#include <gtest/gtest.h>

#include <string>
#include <string_view>

#include "hostapi/database/driver.h"

namespace {

// This driver wants quotes around exactly those names that contain a blank.
int driverThatQuotesBlanks(DbTransaction* block) {
  if (block->operation != DbOperation::checkName) return 0;

  const std::string_view name = reinterpret_cast<const char*>(block->arg2);
  block->returnCode = name.find(' ') == name.npos ? dbSuccess : dbNameNeedsQuotes;
  return 0;
}

}  // namespace

TEST(Kqselect, TranslatesValidTextsAndRejectsOthers) {
  vm::dbInterfaceRegister("BLANKS", "Blanks", driverThatQuotesBlanks);
  const vm::Transaction database({.dbms = "BLANKS"});
  const char* const rejected = "(rejected)";
  const struct {
    const char* text;
    const char* sql;
  } cases[] = {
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
      {R"~(KQSELECT(TABLE(NAME="a") TABLE(NAME="b c") TABLE(NAME="d") TABLE(NAME="dbo.e") COLUMN(NAME="a.x")
          JOIN(LEFT="b c.k" OP="=" RIGHT="a.k" PRESERVE="a.k") JOIN(LEFT="a.n" OP=">" RIGHT="e.n") JOIN(LEFT="b c.j" OP="=" RIGHT="d.j" PRESERVE="b c.j")
          WHERE(EXP1="d.x" OP="between" EXP2="1 and 5" LOGIC="and") WHERE(EXP1="a.x" OP="=" EXP2="'d.x'")))~",
       "SELECT a.x FROM a CROSS JOIN dbo.e LEFT OUTER JOIN [b c] ON [b c].k = a.k LEFT OUTER JOIN d ON d.x between 1 and 5 and [b c].j = "
       "d.j "
       "WHERE a.n > e.n and a.x = 'd.x'"},
      {R"~(KQSELECT(TABLE(NAME="a") TABLE(NAME="b") COLUMN(NAME="a.x") JOIN(LEFT="a.k" OP="=" RIGHT="b.k" PRESERVE="a.k")
          JOIN(LEFT="a.k" OP="=" RIGHT="b.k" PRESERVE="b.k")))~",
       rejected},
      {R"~(KQSELECT(TABLE(NAME="a") COLUMN(NAME="a.x") JOIN(LEFT="a.k" OP="=" RIGHT="b.k" PRESERVE="a.k")))~", rejected},
      {R"~(KQSELECT(TABLE(NAME="emp; drop table emp") COLUMN(NAME="id")))~", "SELECT id FROM [emp; drop table emp]"},
      {R"~(KQSELECT(TABLE(NAME="emp")))~", rejected},
      {R"~(KQSELECT(TABLE(NAME="") COLUMN(NAME="id")))~", rejected},
      {R"~(KQSELECT(COLUMN(NAME="id"))~", rejected},
      {R"~(KQSELECT(COLUMN(NAME="id)))~", rejected},
      {R"~(KQSELECT(COLUMN(NAME="id")) delete emp)~", rejected},
      {R"~(KQSELECT(COLUMN(NAME="id")) ORDER(NAME="id" ASC=maybe))~", rejected},
      {R"~(KQSELECT(COLUMN(NAME="id") LIMIT(NAME="1")))~", rejected},
      {R"~(KQSELECT(COLUMN(NAME="id") WHERE(EXP1="id" OP="=")))~", rejected},
      {"SELECT id FROM emp", rejected},
  };
  for (const auto& [text, sql] : cases) EXPECT_EQ(vm::kqselectToSql(text, database).value_or(rejected), sql) << text;

  std::string deeplyNested;
  for (int i = 0; i < 100'000; i++) deeplyNested += R"~(KQSELECT(COLUMN(NAME="a")WHERE(EXP1="a" OP="in" NEST=)~";
  EXPECT_FALSE(vm::kqselectToSql(deeplyNested, database));
  vm::dbInterfaceUnregister("blanks");
}

// In the WHERE clause, such a condition would exclude the customers without orders.
TEST(Kqselect, OuterJoinTakesTheConditionsThatNameItsTable) {
  vm::dbInterfaceRegister("BLANKS", "Blanks", driverThatQuotesBlanks);
  const vm::Transaction database({.dbms = "BLANKS"});
  const std::string join = "SELECT customers.name FROM customers LEFT OUTER JOIN orders ON ";
  const struct {
    std::string condition;
    bool namesOrders;
  } cases[] = {
      {"orders.amount", true},       {"[orders].amount", true},     {"~\"Orders~\".amount", true},
      {"dbo.orders . amount", true}, {"[customers].orders", false}, {"'orders.amount'", false},
  };
  for (const auto& [condition, namesOrders] : cases) {
    const std::string text =
        R"~(KQSELECT(TABLE(NAME="customers") TABLE(NAME="orders") COLUMN(NAME="customers.name")
            JOIN(LEFT="customers.id" OP="=" RIGHT="orders.customer" PRESERVE="customers.id") WHERE(EXP1=")~" +
        condition + R"~(" OP=">" EXP2="1500")))~";
    const std::string sql = vm::kqselectToSql(text, database).value_or("(rejected)");
    EXPECT_EQ(sql.starts_with(join) && sql.find(" WHERE ") == sql.npos, namesOrders) << sql;
  }
  vm::dbInterfaceUnregister("blanks");
}
