#include "vantile/rows/giventext.h"

#include <gtest/gtest.h>

#include <memory>
#include <string>

#include "vantile/rows/cells.h"
#include "vantile/rows/testing/fixtures.h"

namespace vn {
namespace {

TEST(GivenText, IsAPercentageOnlyWithAPercentSign) {
  const struct {
    const char* text;
    double value;
  } cases[] = {{"0.05", 0.05}, {"(0.05)", -0.05}, {"0.05-", -0.05}, {"5%", 0.05}, {"(5%)", -0.05}, {"5%-", -0.05}};
  const std::unique_ptr<VnInstance> vantile = makeVantile(
      "release 8; detail(height=20) table(column=(type=number name=a dbname='a')) "
      "column(id=1 x='0' y='0' width='50' height='18' format='0.0%;(0.0%)') data(1)");
  Evaluation evaluation(*vantile, viewOf(*vantile));
  for (const auto& [text, value] : cases) {
    const std::optional<DbValue> given = parseGivenText(text, vantile->table->columns[0], evaluation);
    ASSERT_TRUE(given) << text;
    EXPECT_DOUBLE_EQ(cellOf(*given).number(), value) << text;
  }
}

}  // namespace
}  // namespace vn
