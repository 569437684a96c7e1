#include "hostapi/database/sqltext.h"

#include <gtest/gtest.h>

#include <string>
#include <string_view>

#include "platform/text/testing/scopedcodepage.h"

namespace vm {
namespace {

struct SqlCase {
  const char* sql;
  const char* expected;
};

// Returns the text from `offset` on, or "-" for npos.
std::string textFrom(std::string_view sql, std::size_t offset) { return offset == sql.npos ? "-" : std::string(sql.substr(offset)); }

TEST(SqlText, FindsKeywordsOutsideQuotesAndComments) {
  EXPECT_FALSE(isKeywordAt("order by", 0, "or"));
  EXPECT_FALSE(isKeywordAt("border", 1, "order"));
  EXPECT_TRUE(isKeywordAt("a OR b", 2, "or"));
  EXPECT_TRUE(isKeywordAt("group \r\n\tby x", 0, "group by"));
  EXPECT_TRUE(isKeywordAt("group/* it's */by x", 0, "group by"));
  EXPECT_FALSE(isKeywordAt("grou", 0, "group by"));

  const std::string sql = "select 'where ''x', [where], \"where\" /* where */ -- where\n, (select 1 where 1=1) from t WHERE a=1";
  EXPECT_EQ(textFrom(sql, findKeyword(sql, "where")), "WHERE a=1");
  EXPECT_EQ(textFrom(sql, findKeyword(sql, "where", 0, KeywordScope::includingParentheses)), "where 1=1) from t WHERE a=1");
  EXPECT_EQ(textFrom(sql, findKeyword(sql, "select", 1, KeywordScope::includingParentheses)), "select 1 where 1=1) from t WHERE a=1");
  EXPECT_EQ(textFrom(sql, findKeyword(sql, "having")), "-");

  const std::string nestedComment = "select 1 /* a /* b */ where */ where x";
  EXPECT_EQ(textFrom(nestedComment, findKeyword(nestedComment, "where")), "where x");
}

TEST(SqlText, FindsWhereAConditionCanBeInserted) {
  const SqlCase cases[] = {
      {"select * from emp", "-"},
      {"select * from emp GROUP  BY a order by b", "GROUP  BY a order by b"},
      {"select 'order by' from orders where id in (select id from x group by id) order by 1", "order by 1"},
      {"select a from b union select c from d", "union select c from d"},
      {"select forms, unions from b for browse", "for browse"},
  };
  for (const auto& [sql, rest] : cases) EXPECT_EQ(textFrom(sql, whereInsertPoint(sql)), rest) << sql;
}

TEST(SqlText, ReturnsSelectItemsWithoutAliases) {
  const std::string sql =
      "SELECT DISTINCT emp.id, round(sal, 2) AS pay, a + 'x, y' total, count(*) cnt, case when a = 1 then 2 end, twice = sal * 2, N'text', "
      "[my col], t.*, last FROM emp";
  const char* const expected[] = {"emp.id",  "round(sal, 2)", "a + 'x, y'", "count(*)", "case when a = 1 then 2 end",
                                  "sal * 2", "N'text'",       "[my col]",   "",         ""};
  for (int column = 1; column <= 10; column++) EXPECT_EQ(selectColumnExpr(sql, column), expected[column - 1]) << column;
  EXPECT_EQ(selectColumnExpr("select top (10) percent a from b", 1), "a");
  EXPECT_EQ(selectColumnExpr("select a from b", 2), "");
  for (const char* malformed : {"execute p", "select top", "select top (", "select as x"})
    EXPECT_EQ(selectColumnExpr(malformed, 1), "") << malformed;
}

// Returns "owner:name:alias" for each table.
std::string describeTables(std::string_view sql) {
  std::string all;
  for (const TableRef& table : referencedTables(sql)) all += (all.empty() ? "" : " ") + table.owner + ":" + table.name + ":" + table.alias;
  return all;
}

TEST(SqlText, ListsEachTableOnce) {
  const SqlCase cases[] = {
      {"select * from emp", ":emp:"},
      {"select * from dbo.emp e, dept as d where e.id = d.id, x", "dbo:emp:e :dept:d"},
      {"select a, b from emp inner join [my ]] dept] m on f(a, b) = 1, loc where x in (select y from Emp, city)",
       ":emp: :my ] dept:m :loc: :city:"},
      {"select * from (select a from b) as q, c with (nolock) left outer join d on 1 = 1 order by e, f", ":b: :c: :d:"},
      {"select a from pubs..authors union select b from (x cross join y)", "pubs.:authors: :x: :y:"},
      {"execute dbo.list_emp;1 @from = 1", ""},
  };
  for (const auto& [sql, expected] : cases) EXPECT_EQ(describeTables(sql), expected) << sql;
}

TEST(SqlText, SplitsNamesAndQuotesLiterals) {
  const ColumnNameParts parts = splitColumnName("dbo.[my emp].id");
  EXPECT_EQ(parts.owner + "|" + parts.table + "|" + parts.column, "dbo|my emp|id");
  EXPECT_EQ(splitColumnName("id").column, "id");
  for (const char* name : {"sum(id)", "a + b", "1.5", "", "a.", "id as x", "a.b.c.d"}) EXPECT_FALSE(splitColumnName(name).isPlain) << name;
  EXPECT_EQ(quoteLiteral("it's '"), "it''s ''");
}

TEST(SqlText, TrailBytesAreNotPunctuation) {
  const platform::ScopedCodePage codePage(platform::japaneseCodePage);

  // The bytes 0x95 and "]" form one character.
  EXPECT_EQ(describeTables("select * from [\x95] x] t, \x95] u"), ":\x95] x:t :\x95]:u");
  EXPECT_FALSE(isKeywordAt("\x95]where", 2, "where"));

  // Before a quote, 0x95 is a lone lead byte, and the literal ends normally.
  const std::string sql = "select '\x95' from t where a = ' where '";
  EXPECT_EQ(textFrom(sql, findKeyword(sql, "where")), "where a = ' where '");
}

}  // namespace
}  // namespace vm
