// Tests SELECT: values, operators, functions, joins, grouping, subqueries and the limits on their size.

#include <gtest/gtest.h>

#include <ctime>
#include <map>
#include <string>

#include "platform/sqlserver/testing/testclient.h"

namespace platform::sqlserver {
namespace {

constexpr char partsSchema[] =
    "create table part(no int identity primary key, name varchar(40) null, price money null, weight decimal(10,3) null,"
    " made datetime null, code varbinary(8) null, timestamp)"
    " create table n(a int not null)";

TEST(SqlQueries, ReturnsStoredValuesUnchanged) {
  TestClient client;
  client.run(partsSchema);

  client.expect({
      {"insert part values ('Bolt, \"M8\"', -12.5, 1.250, '2-29-2000 6:5:4.007', 0x0a00ff, null)", "(1)"},
      {"select * from part", "1|Bolt, \"M8\"|-12.50|1.250|Feb 29 2000  6:05AM|0A00FF|0000000000000001"},
      {"select @@identity select MAX(IDENTITYCOL) from part", "1 ; 1"},
      {"select name, price * 2 total from part where price < 5 and name = \"BOLT, \"\"m8\"\"  \"", "Bolt, \"M8\"|-25.00"},
      {"insert into n values (3) select a from n order by a select count(*) from n", "(1) ; 3 ; 1"},
      {"select no from part where no = null select no from part where no <> null", " ; 1"},
      {"select dateformat from master.dbo.syslanguages where langid = 0", "mdy"},
      {"select object_id('x.y'), object_name(object_id('dbo.part'))", "null|part"},
      {"select convert(varchar(30), made, 9) from part where made > '2000-02-29'", "Feb 29 2000  6:05:04:007AM"},
  });
}

TEST(SqlQueries, ArithmeticIsExact) {
  TestClient client;
  client.run(
      "create table m(a money null, d decimal(38,10) null, s decimal(10,3) null, i int null)"
      " insert m values (922337203685477.5807, 1234567890123456789012345678.0123456789, 0.125, 7)");

  client.expect({
      {"select a, d, s from m where d = 1234567890123456789012345678.0123456789 and a > 922337203685477.5806",
       "922337203685477.58|1234567890123456789012345678.0123456789|0.125"},
      {"select d - 1234567890123456789012345678.0123456788 from m", "0.000000000"},  // One place is lost to the limit of 38 digits.
      {"select 0.1 + 0.2, 1.25 * 1.25, 2.0 / 3, -7 / 2, -7 % 3, 10 - 2 - 3, 2 + 3 * 4", "0.3|1.5625|0.666666|-3|-1|5|14"},
      {"select $10.00 / 3, $0.05 * 0.5, 7 & 3 | 8, 5 ^ 1, ~5", "3.33|0.02500|11|4|-6"},
      {"select sum(s), avg(s), sum(i), avg(i) from m", "0.125|0.125000|7|7"},
      {"select a * 2 from m", "!8115"},
      {"select i * 2000000000 from m", "!8115"},
      {"select i + 2147483647 from m", " ; !8115"},
      {"select 1/0", "!8134"},
      {"select i % (i - 7) from m", "!8134"},
      {"select -2147483648, 5000000000, 1e2, .5, 0x0aff", "-2147483648|5000000000|100|0.5|0AFF"},
  });
}

TEST(SqlQueries, TextComparisonIgnoresCaseAndTrailingBlanks) {
  TestClient client;
  client.run(
      "create table t(k varchar(20) null, c char(4) not null)"
      " insert t values ('Zebra', 'ab') insert t values ('\xe9tude', 'AB  ') insert t values ('Eta', 'b') insert t values (null, 'a')");

  client.expect({
      {"select count(*) from t a, t b where a.k + ' ' = b.k", "3"},
      {"select k from t order by k", "null, Eta, \xe9tude, Zebra"},
      {"select count(*) from t where c = 'Ab' group by c", "2"},
      {"select distinct upper(c) from t order by 1 desc", "B   , AB  , A   "},
      {"select k from t where k like '[a-e]t%' and k not like '_tude'", "Eta"},
      {"select k from t where k like '\xc9t%'", "\xe9tude"},
      {"select '<' + c + '>' + null from t where k = 'ZEBRA'", "<ab  >"},
      {"select substring(k, 1, 2), right(k, 3), charindex('TUD', k), stuff(k, 2, 1, '--') from t where k like '%e'",
       "\xe9t|ude|2|\xe9--ude"},
      {"select '10%' where '10%' like '10!%' escape '!' select 1 where '100' like '10!%' escape '!'", "10% ; "},
      {"select str(2.345, 6, 2), replicate('ab', 2), space(2) + '.', ltrim('  a') + rtrim('b  ') + '.'", "  2.35|abab|  .|ab."},
      {"select datalength(replicate('ab', 400))", "800"},
      {"select str(2.675, 5, 2), str(convert(money, 1.005), 5, 2), str(999999999999999999, 18), str(2.5e0, 2)",
       " 2.68| 1.01|999999999999999999| 3"},
  });
}

TEST(SqlQueries, JoinsGroupsAndSubqueries) {
  TestClient client;
  client.run(
      "create table a(k int not null, x varchar(9) null) create table b(k int not null, y int null)"
      " insert a values (1, 'one') insert a values (2, 'two') insert a values (3, null)"
      " insert b values (1, 10) insert b values (1, 20) insert b values (3, null)");

  client.expect({
      {"select a.x, sum(y) s from a, b where a.k = b.k group by a.x order by s desc", "one|30, null|null"},
      {"select a.k, b.y from a left join b on a.k = b.k order by a.k, y", "1|10, 1|20, 2|null, 3|null"},
      {"select b.y, a.x from b right outer join a on a.k = b.k and y > 15 order by a.k", "20|one, null|two, null|null"},
      {"select k from a where exists (select * from b where b.k = a.k and y is not null)", "1"},
      {"select k from a where k not in (select k from b) or k in (5, 3.0)", "2, 3"},
      {"select k, (select max(y) from b where b.k = a.k) from a", "1|20, 2|null, 3|null"},
      {"select k from a where k = (select k from b)", "!512"},
      {"select k from a union select y from b order by k desc", "20, 10, 3, 2, 1, null"},
      {"select k from a union all select 1.5 order by 1", "1.0, 1.5, 2.0, 3.0"},
      {"select case when k > 2 then 'big' when k = 1 then x else 'some' end from a", "one, some, big"},
      {"select case k when 1 then 1 else 2.5 end from a", "1.0, 2.5, 2.5"},
      {"select isnull(x, '-'), coalesce(null, x, 'c'), nullif(k, 2) from a", "one|one|1, two|two|null, -|c|3"},
      {"select k % 2, count(*) from a group by k % 2 having count(*) > 1", "1|2"},
      {"select count(distinct k), count(y), count(*) from b", "2|2|3"},
      {"select * from a x join b y on x.k = y.k where x.k between 2 and 3", "3|null|3|null"},
      {"select k from a, b", "!209"},
      {"select x, count(*) from a", "!8120"},
      {"select distinct x from a order by k", "!145"},
      {"select a.nosuch from a", "!207"},
      {"select nosuch(k) from a", "!195"},
      {"select substring('abc', 1)", "!174"},
      {"select @x", "!137"},
  });
}

// Four customers in two cities place 5,000 orders over 90 days. Order n is for n % 7 + 1 screws at 0.35 and one hammer at 19.99.
TEST(SqlQueries, TotalsByCityAndMonth) {
  TestClient client;
  client.run(
      "create table customer(id int primary key, name varchar(30) not null, city varchar(20) not null)"
      " create table product(id int primary key, name varchar(30) not null, price money not null)"
      " create table orders(id int primary key, customer int not null references customer, ordered datetime not null)"
      " create table line(orderId int not null references orders, product int not null references product, pieces int not null,"
      " primary key (orderId, product))"
      " insert customer select 0, 'Ada', 'Oslo' union select 1, 'Bo', 'rome' union select 2, 'Cy', 'Rome ' union select 3, 'Di', 'Oslo'"
      " insert product select 1, 'Screw', 0.35 union select 2, 'Hammer', 19.99"
      " create table d(n int not null)"
      " insert d select 0 union select 1 union select 2 union select 3 union select 4 union select 5 union select 6 union select 7 union "
      "select 8 union select 9");
  ASSERT_EQ(client.run("begin tran"
                       " insert orders select a.n * 1000 + b.n * 100 + c.n * 10 + e.n, e.n % 4,"
                       " dateadd(day, (a.n * 1000 + b.n * 100 + c.n * 10 + e.n) % 90, '1-1-2000')"
                       " from d a, d b, d c, d e where a.n < 5"
                       " insert line select id, 1, id % 7 + 1 from orders insert line select id, 2, 1 from orders commit tran"),
            "(-1) ; (5000) ; (5000) ; (5000) ; (5000)");

  struct Total {
    long orders = 0;
    long cents = 0;
  };
  std::map<std::string, Total> totalsByCityAndMonth;
  for (int id = 0; id < 5000; id++) {
    const int day = id % 90;
    const int month = day < 31 ? 1 : day < 60 ? 2 : 3;
    const int customer = id % 10 % 4;
    Total& total = totalsByCityAndMonth[(customer == 0 || customer == 3 ? "Oslo|" : "Rome|") + std::to_string(month)];
    total.orders++;
    total.cents += (id % 7 + 1) * 35 + 1999;
  }

  std::string expected;
  for (const auto& [cityAndMonth, total] : totalsByCityAndMonth) {
    if (!expected.empty()) expected += ", ";
    expected += cityAndMonth + "|" + std::to_string(total.orders) + "|" + std::to_string(total.cents / 100) + "." +
                std::to_string(100 + total.cents % 100).substr(1);
  }
  EXPECT_EQ(
      client.run("select max(rtrim(upper(substring(city, 1, 1)) + lower(substring(city, 2, 20)))) city, datepart(month, ordered) month,"
                 " count(distinct o.id), sum(pieces * price) total"
                 " from customer c join orders o on o.customer = c.id, line l, product p where l.orderId = o.id and p.id = l.product"
                 " group by city, datepart(month, ordered) order by city, month"),
      expected);
}

TEST(SqlQueries, ParsesFormatsAndCalculatesDates) {
  TestClient client;
  client.expect({
      {"select convert(datetime, 'Feb 29 2000 6:05PM'), convert(datetime, '20000229'), convert(datetime, '6:30')",
       "Feb 29 2000  6:05PM|Feb 29 2000 12:00AM|Jan  1 1900  6:30AM"},
      {"set dateformat dmy select convert(varchar(20), convert(datetime, '3-4-99'), 111) set dateformat mdy", "1999/04/03"},
      {"select dateadd(month, 1, '1-31-2000'), dateadd(dd, -1, '3-1-1900'), datediff(year, '12-31-1999', '1-1-2000')",
       "Feb 29 2000 12:00AM|Feb 28 1900 12:00AM|1"},
      {"select datepart(weekday, '2-29-2000'), datename(dw, '2-29-2000'), datename(month, '2-29-2000'), datepart(wk, '1-2-2000')",
       "3|Tuesday|February|2"},
      {"select convert(datetime, '2-29-2000 23:59:59.999') + 1", "Mar  2 2000 12:00AM"},
      {"select convert(varchar(30), convert(datetime, '1-1-1753 0:0:1'), 109)", "Jan  1 1753 12:00:01:000AM"},
      {"select convert(datetime, '2-30-2000')", "!242"},
      {"select convert(datetime, 'soon')", "!241"},
      {"select convert(smalldatetime, '1-1-1899')", "!242"},
  });
}

TEST(SqlQueries, RefusesWrongAndUnsupportedStatements) {
  TestClient client;
  client.run("create table n(a int not null)");

  client.expect({
      {"select a, from n", "!170"},
      {"insert n values (1) selec a from n", "!170"},
      {"insert n values (1) select 'open", "!105"},
      {"select * from nosuch", "!208"},
      {"select b from n", "!207"},
      {"select a b from n order by \"b\"", "!40000"},
      {"delete n where \"a\" <> 'open'", "!40000"},  // which is the column for newer servers
      {"select (select count(*) from n where \"A\" = \"b\") from n", "!40000"},
      {"use nosuch ", "!911"},
      {"create trigger t on n for insert as select 1", "!40000"},
      {"insert n values (1) select a from n compute sum(a)", "!40000"},
      {"select a from n except select 1", "!40000"},
      {"select a from n x where a > 0 intersect (select 1)", "!40000"},
      {"select 1 minus select 1", "!40000"},
      {"select except.a from n except where 1 = 0", ""},
      {"insert n values (1) truncate table n", "!40000"},
      {"insert n values (1) set rowcount 5", "!40000"},
      {"insert n values (1) exec ('select 1')", "!40000"},
      {"insert n values (1) select 0x0a + 'a'", "(1) ; !257"},
      {"select convert(float, 0x0aff) select convert(datetime, 0x0aff)", "!257"},
      {"select count(*) from n", "1"},
      {"select a from n where a = 1 and (select 1)", "!170"},
      {"delete sysobjects", "!259"},
      {"", ""},
      {" \n ", ""},
  });
  EXPECT_EQ(client.run("select a\nfrom n\nwhere from"), "!170");
  EXPECT_EQ(TestClient::lastMessage(), "Line 3: Incorrect syntax near 'from'.");
}

constexpr char smallTables[] =
    "create table r(k int, a int) insert r select 1, 10 union select 2, 20 union select 3, 30 union select 4, 40"
    " create table p(name char(10), a decimal(12,2), b decimal(12,2)) insert p values ('Hansen', 30.55, 100) insert p values ('x', 10, 50)";

TEST(SqlQueries, WideResultsKeepTheirPlacesOrReportOverflow) {
  TestClient client;
  client.run(smallTables);
  const std::string largest = repeated("9", 38);

  client.expect({
      {"select sum(a) * 1.19, sum(a) / sum(b), sum(a) + sum(b) from p", "48.2545|0.270333|190.55"},
      {"select 1 from p having sum(a) < 40.551", "1"},
      {"select (a * 100000 / b) * (a * 100000 / b) from p where name = 'x'", "400000000.000000"},
      {"select (1 + a * 1000) * 1.5 from r where k = 1", "15001.5"},
      {"select ceiling(9.5), floor(-9.5), round(9.95, 1), round(1250, -2), sign(.5)", "10.0|-10.0|10.00|1300|1.0"},

      // The doubles of these halves are slightly less, and 36.5 * 1.19 is 43.434999999999995.
      {"select round(1.005e0, 2), round(-10.075e0, 2), round(2.674999e0, 2), round(1e300, 2), round(1250e0, -2)",
       "1.01|-10.08|2.67|1e+300|1300"},
      {"select convert(decimal(9,2), 2.675e0), convert(decimal(9,4), -0.00005e0), convert(decimal(9,2), 36.5 * 1.19e0)",
       "2.68|-0.0001|43.44"},
      {"select convert(decimal(15,0), 12345678901234.45e0), convert(decimal(18,0), 123456789012345678e0)",
       "12345678901234|123456789012345680"},

      // The digits of a float are those of its shortest text.
      {"select convert(decimal(38,18), 1e10), convert(decimal(38,20), -0.1e0), convert(decimal(38,0), 1e23)",
       "10000000000.000000000000000000|-0.10000000000000000000|100000000000000000000000"},
      {"select convert(float, convert(decimal(38,18), '86045.15')), convert(float, convert(decimal(38,30), '-0.7'))", "86045.15|-0.7"},
      {"select round(12345678901234.567e0, 2), round(5e22, -22), str(1e15, 20, 3)", "12345678901234.57|5e+22|1000000000000000.000"},
      {"select " + largest + " + " + largest, "!8115"},
      {"select -" + largest + " - " + largest, "!8115"},
      {"select sum(" + largest + ") from r", "!8115"},
      {"select round(" + largest + ", -38)", "!8115"},
      {"select convert(decimal(38,38), getdate())", "!8115"},
      {"select 0." + repeated("0", 100) + "1", "0." + repeated("0", 38)},
      {"select datalength('" + repeated("a", 300) + "' + 'b'), datalength(convert(text, 'a') + convert(text, 'b'))", "301|2"},
  });
}

TEST(SqlQueries, LikeIgnoresTrailingBlanksOfTheText) {
  TestClient client;
  client.run(smallTables);

  client.expect({
      {"select a from p where name like '%sen' and name like 'Hansen'", "30.55"},
      {"select a from p where name like 'x_' or name like '% %'", ""},
      {"select count(*) from p where name like name", "2"},
      {"select 1 where 'ab  ' like 'ab ' and 'ab' not like 'ab '", "1"},
  });
}

TEST(SqlQueries, OnlyTheWordNullMakesAComparisonANullTest) {
  TestClient client;
  client.run(smallTables);

  client.expect({
      {"select count(*) + null from r", "null"},
      {"select k from r where k <> k + null or k <> convert(int, null) or k <> -null", ""},
      {"select count(*) from r where k <> null and k <> @@identity", "4"},
      {"select getdate() + null, null * 1.5, null + 'a', 0x01 + null", "null|null|a|01"},
      {"create table b(x varbinary(2) null, timestamp) insert b select null, null", "(-1) ; (1)"},
  });
}

TEST(SqlQueries, GroupingAppliesInsideSubqueries) {
  TestClient client;
  client.run(smallTables);

  client.expect({
      {"select k, (select count(*) from r x where x.a < r.a) from r group by k", "!8120"},
      {"select k from r group by k having exists (select * from r x where x.a = r.a)", "!8120"},
      {"select k from r group by k order by (select max(x.k) from r x where x.a < r.a)", "!8120"},
      {"select k, (select count(*) from r x where x.k < r.k) from r where k < 3 group by k", "1|0, 2|1"},
      {"select sum((select count(*) from r x where x.a < r.a)) from r", "6"},
      {"select k + a + count(*) from r where k = 1 group by k + a", "12"},
      {"select (select max(r.a) from p) from r", "!40000"},
  });
}

TEST(SqlQueries, ConvertAppliesOrRefusesItsStyle) {
  TestClient().expect({
      {"select convert(varchar, $1234.5, 1), convert(varchar, -$123456.5, 1), convert(varchar, $1234.5, 2)",
       "1,234.50|-123,456.50|1234.5000"},
      {"select convert(varchar, 1234.5e0, 1), convert(varchar, -5e-1, 2)", "1.2345000e+003|-5.000000000000000e-001"},
      {"select convert(datetime, '3/4/1999', 103)", "Apr  3 1999 12:00AM"},
      {"select convert(varchar, $1, 3)", "!40000"},
      {"select convert(varchar, 1e0, 3)", "!40000"},
      {"select convert(varchar, $1, null)", "!40000"},
      {"select convert(datetime, '1/257/2000')", "!242"},
  });
}

TEST(SqlQueries, BitwiseNotStaysWithinItsType) {
  EXPECT_EQ(TestClient().run("select ~convert(tinyint, 5), ~convert(bit, 1), ~convert(smallint, 5)"), "250|0|-6");
}

TEST(SqlLimits, RefusesDeepNestingWithoutCrashing) {
  TestClient client;
  client.run(smallTables);
  constexpr int many = 20000;
  client.expect({
      {"select 1 where " + repeated("not ", many) + "1 = 1", "!40000"},
      {"select " + repeated("+ ", many) + "1", "!40000"},
      {"select 1 from " + repeated("(", many) + "r", "!40000"},
      {"select 1 from r" + repeated(" cross join r", many), "!40000"},
      {repeated("select 1 where exists (", many), "!40000"},
      {"select " + repeated("(", 150) + "k" + repeated(repeated(" + k", 200) + ")", 150) + " from r", "!40000"},
      {"select " + repeated("case ", 19) + "k" + repeated(" when 1 then 2 when 2 then 1 end", 19) + " from r", "!40000"},
      {"select " + repeated("nullif(", 60) + "k" + repeated(", 1)", 60) + " from r", "!40000"},
      {"select " + repeated("abs(", 190) + "k" + repeated(")", 190) + " from r", "!40000"},
  });
}

TEST(SqlLimits, CalculatesLongChains) {
  TestClient client;
  client.run("create table t(m money, s varchar(1), i int, d datetime) insert t values (1.5, 'a', 3, '1-1-2000')");

  client.expect({
      {"select m" + repeated(" + m", 499) + " from t", "750.00"},
      {"select m" + repeated(" + m - i", 100) + " from t", "-148.50"},
      {"select s" + repeated(" + s", 199) + " from t", repeated("a", 200)},
      {"select i" + repeated(" + i", 499) + ", i" + repeated(" ^ i", 100) + " from t", "1500|3"},
      {"select d" + repeated(" + 1", 60) + " from t", "Mar  1 2000 12:00AM"},
      {"select i + 1 & 6 + 1 | 8, i * 5 / 2 % 4 - 1 from t", "13|2"},
  });
}

TEST(SqlLimits, TimeForAnInListGrowsLinearly) {
  TestClient client;
  client.run(smallTables);
  const auto processorTimeFor = [&](const std::string& testedValue, int count) {
    std::string batch = "select k from r where " + testedValue + " in (20";
    for (int i = 1; i < count; i++) batch += "," + std::to_string(-i);

    const std::clock_t start = std::clock();
    EXPECT_EQ(client.run(batch + ", 40)"), "2, 4");
    return std::clock() - start;
  };

  // Ten times the values would take a hundred times as long if the growth were quadratic. A busy machine can slow a single
  // run several times over, so the best of a few counts.
  constexpr int maxAttempts = 5;
  for (const std::string testedValue : {"a", "convert(float, a)"}) {
    bool isWithinLimit = false;
    for (int attempt = 0; attempt < maxAttempts && !isWithinLimit; attempt++)
      isWithinLimit = processorTimeFor(testedValue, 40000) < 40 * processorTimeFor(testedValue, 4000);
    EXPECT_TRUE(isWithinLimit) << testedValue;
  }
}

}  // namespace
}  // namespace platform::sqlserver
