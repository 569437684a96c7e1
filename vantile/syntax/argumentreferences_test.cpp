#include "vantile/syntax/argumentreferences.h"

#include <gtest/gtest.h>

#include <string>
#include <vector>

namespace vn {
namespace {

TEST(ArgumentReferences, AreFoundOutsideQuotesInAnyCase) {
  const std::vector<VnRetrieveArgument> declared{{"x"}, {"low_1"}};
  const std::string sql = "select a from t where b = :X and c = ':y it''s :z' and d>:low_1, e::2 :";
  const auto found = argumentReferences(sql, declared);
  ASSERT_TRUE(found && found->size() == 2);
  EXPECT_EQ(sql.substr((*found)[0].begin, (*found)[0].end - (*found)[0].begin), ":X");
  EXPECT_EQ((*found)[0].argument, 0);
  EXPECT_EQ(sql.substr((*found)[1].begin, (*found)[1].end - (*found)[1].begin), ":low_1");
  EXPECT_EQ((*found)[1].argument, 1);
  EXPECT_EQ(argumentReferences("select \"o'clock :y\", [it's] /* isn't */ from t where a = :x", declared)->size(), 1u);
  EXPECT_FALSE(argumentReferences("select :x, :xy", declared));
  EXPECT_TRUE(argumentReferences("select 'no argument'", {})->empty());
}

}  // namespace
}  // namespace vn
