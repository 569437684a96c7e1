#include "platform/sqlserver/testing/testclient.h"

namespace platform::sqlserver {
namespace {

constexpr const char* parts =
    "create table part(no int identity primary key, name varchar(40) null, price money null, weight decimal(10,3) null,"
    " made datetime null, code varbinary(8) null, timestamp)"
    " create table n(a int not null)";

TEST(SqlQueries, ValuesComeBackAsTheyWereGiven) {
  TestClient client;
  client.run(parts);
  client.expect({
      {"insert part values ('Bolt, \"M8\"', -12.5, 1.250, '2-29-2000 6:5:4.007', 0x0a00ff, null)", "(1)"},
      {"select * from part", "1|Bolt, \"M8\"|-12.50|1.250|Feb 29 2000  6:05AM|0A00FF|0000000000000001"},
      {"select @@identity select MAX(IDENTITYCOL) from part", "1 ; 1"},
      {"select name, price * 2 total from part where price < 5 and name = \"BOLT, \"\"m8\"\"  \"", "Bolt, \"M8\"|-25.00"},
      {"insert into n values (3) select a from n order by a select count(*) from n", "(1) ; 3 ; 1"},
      {"select no from part where no = null select no from part where no <> null", " ; 1"},
      {"select dateformat from master.dbo.syslanguages where langid = 0", "mdy"},
      {"select object_id('x.y'), object_name(object_id('dbo.part'))", "null|part"},
      {"select convert(varchar(30), made, 9) from part where made > '2000-02-29'", "Feb 29 2000  6:05:04:006AM"},
  });
}

TEST(SqlQueries, CalculationIsExact) {
  TestClient client;
  client.run(
      "create table m(a money null, d decimal(38,10) null, s decimal(10,3) null, i int null)"
      " insert m values (922337203685477.5807, 1234567890123456789012345678.0123456789, 0.125, 7)");
  client.expect({
      {"select a, d, s from m where d = 1234567890123456789012345678.0123456789 and a > 922337203685477.5806",
       "922337203685477.58|1234567890123456789012345678.0123456789|0.125"},
      {"select d - 1234567890123456789012345678.0123456788 from m", "0.000000000"},  // 38 digits: a place gives way,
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

TEST(SqlQueries, TextsCompareWithoutCaseAndTrailingBlanks) {
  TestClient client;
  client.run(
      "create table t(k varchar(20) null, c char(4) not null)"
      " insert t values ('Zebra', 'ab') insert t values ('\xe9tude', 'AB  ') insert t values ('Eta', 'b') insert t values (null, 'a')");
  client.expect({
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

// 5,000 orders of four customers in two cities over 90 days; order n takes n % 7 + 1 pieces at 0.35 and one at 19.99.
TEST(SqlQueries, TotalsByCityAndMonth) {
  TestClient client;
  client.run(
      "create table customer(id int primary key, name varchar(30) not null, city varchar(20) not null)"
      " create table product(id int primary key, name varchar(30) not null, price money not null)"
      " create table orders(id int primary key, customer int not null references customer, ordered datetime not null)"
      " create table line(orderId int not null references orders, product int not null references product, pieces int not null, primary "
      "key (orderId, product))"
      " insert customer select 0, 'Ada', 'Oslo' union select 1, 'Bo', 'rome' union select 2, 'Cy', 'Rome ' union select 3, 'Di', 'Oslo'"
      " insert product select 1, 'Screw', 0.35 union select 2, 'Hammer', 19.99"
      " create table d(n int not null)"
      " insert d select 0 union select 1 union select 2 union select 3 union select 4 union select 5 union select 6 union select 7 union "
      "select 8 union select 9");
  ASSERT_EQ(client.run("begin tran"
                       " insert orders select a.n * 1000 + b.n * 100 + c.n * 10 + e.n, e.n % 4, dateadd(day, (a.n * 1000 + b.n * 100 + c.n "
                       "* 10 + e.n) % 90, '1-1-2000')"
                       " from d a, d b, d c, d e where a.n < 5"
                       " insert line select id, 1, id % 7 + 1 from orders insert line select id, 2, 1 from orders commit tran"),
            "(-1) ; (5000) ; (5000) ; (5000) ; (5000)");

  std::map<std::pair<std::string, int>, std::pair<long, long>> totals;  // orders, and hundredths
  for (int id = 0; id < 5000; id++) {
    const int day = id % 90, month = day < 31 ? 1 : day < 60 ? 2 : 3, customer = id % 10 % 4;
    auto& [orders, sum] = totals[{customer == 0 || customer == 3 ? "Oslo" : "Rome", month}];
    orders++;
    sum += (id % 7 + 1) * 35 + 1999;
  }
  std::string expected;
  for (const auto& [key, total] : totals) {
    const std::string cents = std::to_string(total.second % 100);
    expected += (expected.empty() ? "" : ", ") + key.first + "|" + std::to_string(key.second) + "|" + std::to_string(total.first) + "|" +
                std::to_string(total.second / 100) + "." + (cents.size() < 2 ? "0" : "") + cents;
  }
  EXPECT_EQ(
      client.run("select max(rtrim(upper(substring(city, 1, 1)) + lower(substring(city, 2, 20)))) city, datepart(month, ordered) month,"
                 " count(distinct o.id), sum(pieces * price) total"
                 " from customer c join orders o on o.customer = c.id, line l, product p where l.orderId = o.id and p.id = l.product"
                 " group by city, datepart(month, ordered) order by city, month"),
      expected);
}

TEST(SqlQueries, DatesAreReadWrittenAndCounted) {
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

TEST(SqlQueries, WhatIsWrongOrNotBuiltIsRefusedAndNothingRuns) {
  TestClient client;
  client.run("create table n(a int not null)");
  client.expect({
      {"select a, from n", "!170"},
      {"insert n values (1) selec a from n", "!170"},
      {"insert n values (1) select 'open", "!105"},
      {"select * from nosuch", "!208"},
      {"select b from n", "!207"},
      {"use nosuch ", "!911"},
      {"create trigger t on n for insert as select 1", "!40000"},
      {"insert n values (1) select a from n compute sum(a)", "!40000"},
      {"insert n values (1) select a from n where a *= 1", "!40000"},
      {"insert n values (1) truncate table n", "!40000"},
      {"insert n values (1) set rowcount 5", "!40000"},
      {"insert n values (1) exec sp_who", "!40000"},
      {"insert n values (1) select 0x0a + 'a'", "(1) ; !257"},
      {"select convert(float, 0x0aff) select convert(datetime, 0x0aff)", "!257"},
      {"select count(*) from n", "1"},
      {"select a from n where a = 1 and (select 1)", "!170"},
      {"delete sysobjects", "!259"},
      {"", ""},
      {" \n ", ""},
  });
  EXPECT_EQ(client.run("select a\nfrom n\nwhere from"), "!170");
  EXPECT_EQ(TestClient::lastText(), "Line 3: Incorrect syntax near 'from'.");
}

}  // namespace
}  // namespace platform::sqlserver
