#include "vantile/rows/operations.h"

#include <gtest/gtest.h>

#include "vantile/rows/store/view.h"
#include "vantile/rows/testing/fixtures.h"

namespace vn {
namespace {

constexpr const char* letters =
    "release 8; table(column=(type=char(9) name=name dbname=\"n\") column=(type=long name=x dbname=\"x\") filter=\"x > 2\")"
    "data(\"a\", 3, \"b\", 1, \"c\", null, \"d\", 5, \"e\", 2)";

TEST(Arrange, FilteredRowsComeBackBehindTheOthers) {
  const auto vantile = makeVantile(letters);
  EXPECT_EQ(joinFirstColumn(*vantile), "ad");
  const auto rows = viewOf(*vantile).rows;
  rows->set(0, 2, 4, Rows::filtered);
  arrangeRows(*vantile, filterStep);  // the same filter does not look at them again
  EXPECT_EQ(joinFirstColumn(*vantile), "ad");
  EXPECT_FALSE(setFilter(*vantile, "x >"));
  EXPECT_TRUE(setFilter(*vantile, " "));
  arrangeRows(*vantile, filterStep);
  EXPECT_EQ(joinFirstColumn(*vantile), "adecb");  // they left from the last to the first
}

}  // namespace
}  // namespace vn
