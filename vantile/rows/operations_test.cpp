#include "vantile/rows/operations.h"

#include <gtest/gtest.h>

#include "vantile/rows/store/view.h"
#include "vantile/rows/testing/fixtures.h"

namespace vn {
namespace {

TEST(Filter, RestoredRowsFollowTheOthersInReverseOrder) {
  const auto vantile = makeVantile(
      "release 8; table(column=(type=char(9) name=name dbname=\"n\") column=(type=long name=x dbname=\"x\") filter=\"x > 2\")"
      "data(\"a\", 3, \"b\", 1, \"c\", null, \"d\", 5, \"e\", 2)");
  EXPECT_EQ(joinFirstColumn(*vantile), "ad");

  // A hidden row would pass now, but is not tested again as long as the filter is the same.
  constexpr int xColumn = 2;
  viewOf(*vantile).rows->set(0, xColumn, 4, Rows::filtered);
  arrangeRows(*vantile, filterStep);
  EXPECT_EQ(joinFirstColumn(*vantile), "ad");

  EXPECT_FALSE(setFilter(*vantile, "x >"));
  EXPECT_TRUE(setFilter(*vantile, " "));
  arrangeRows(*vantile, filterStep);
  EXPECT_EQ(joinFirstColumn(*vantile), "adecb");
}

}  // namespace
}  // namespace vn
