#include "platform/sqlserver/network/variants.h"

#include <gtest/gtest.h>

#include <string>
#include <vector>

namespace platform::sqlserver {
namespace {

TEST(NetworkVariants, AreConvertedInTheSelect) {
  const std::string refused = "";
  const struct {
    std::string sql;
    std::vector<SelectedColumn> columns;
    std::string expected;
  } cases[] = {
      {"select serverproperty('productversion')", {{"", true}}, "select convert(nvarchar(4000), serverproperty('productversion'))"},
      {"select top (5) percent with ties t.id, t.value from t order by id",
       {{"id"}, {"value", true}},
       "select top (5) percent with ties t.id as [id], convert(nvarchar(4000), t.value) as [value] from t order by id"},
      {"select distinct value v, [the value] = isnull(value, 1), f(a, 'b') as c -- all\nfrom t",
       {{"v", true}, {"the value", true}, {"c"}},
       "select distinct convert(nvarchar(4000), value) as [v], convert(nvarchar(4000), isnull(value, 1)) as [the value], f(a, 'b') as [c] "
       "-- "
       "all\nfrom t"},
      {"select a + b from t", {{"", true}}, "select convert(nvarchar(4000), a + b) from t"},
      {"select p.* from p, q", {{"id"}, {"order", true}}, "select p.[id] as [id], convert(nvarchar(4000), p.[order]) as [order] from p, q"},
      {"select * from p, q", {{"id"}, {"ID", true}}, refused},
      {"select id, p.* from p", {{"id"}, {"id"}, {"value", true}}, refused},
      {"select id, * from p", {{"id"}, {"id"}, {"value", true}}, refused},
      {"select value from p union select value from q", {{"value", true}}, refused},
      {"select value into r from p", {{"value", true}}, refused},
  };
  for (const auto& [sql, columns, expected] : cases) EXPECT_EQ(withVariantsAsTexts(sql, columns).value_or(refused), expected) << sql;
}

}  // namespace
}  // namespace platform::sqlserver
