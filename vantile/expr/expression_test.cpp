#include "vantile/expr/attributes.h"
#include "vantile/expr/fixture.h"

namespace vn {

namespace {

TEST(Expressions, BindAsDocumented) {
  Sample sample;
  const std::pair<const char*, const char*> cases[] = {
      {"2 + 3 * 2 ^ 2 ^ 3 / 4 - 1", "49"},  // powers from left to right
      {"-2 ^ 2", "4"},                      // the sign binds first
      {"1 + 2 + 'x' + 1 + 2", "3x12"},
      {"mod(-7, 3) * 10 + int(-1.5)", "-12"},
      {"1 = 2 and 1 = 1 or 3 = 3", "true"},  // AND and OR on one level
      {"1 = 1 or 1 = 1 and 1 = 2", "false"},
      {"not 1 = 2 and 1 = 2", "true"},  // NOT over all that follows
      {"5 not < 5", "true"},
      {"5 not between 1 and 2 + 2 and 1 = 1", "true"},  // each bound takes what binds tighter
      {"5 between 1 and 2 + 2", "false"},
      {"5 between 2 * 2 and 10 - 5", "true"},
      {"2 not in (1, 3) or 1 = 2", "true"},
      {"('ab' like 'a%') and 1 = 1", "true"},
      {"case(7 when is < 5, 6 to 8 then 'mid' when is >= 5 then 'high' else 'low')", "mid"},
      {"case(9 when is < 5, 6 to 8 then 'mid' when is >= 5 then 'high' else 'low')", "high"},
      {"case(5.5 when is < 5, 6 to 8 then 'mid' when 5 then 'high' else 'low')", "low"},
      {"case('b' when 'a' then 1 when is <> 'b' then 2)", ""},
  };
  for (const auto& [text, value] : cases) EXPECT_EQ(sample.evaluate(text), value) << text;
}

}  // namespace

}  // namespace vn
