#include "vantile/rows/arrange.h"

#include <gtest/gtest.h>

#include "vantile/rows/testing.h"
#include "vantile/rows/view.h"

namespace vn {
namespace {

constexpr const char* letters =
    "release 8; table(column=(type=char(9) name=name dbname=\"n\") column=(type=long name=x dbname=\"x\") filter=\"x > 2\")"
    "data(\"a\", 3, \"b\", 1, \"c\", null, \"d\", 5, \"e\", 2)";

TEST(Arrange, FilteredRowsComeBackBehindTheOthers) {
  const auto vantile = vantileOf(letters);
  EXPECT_EQ(firstColumn(*vantile), "ad");
  const auto rows = viewOf(*vantile).rows;
  rows->set(0, 2, 4, Rows::filtered);
  arrange(*vantile, filtered);  // the same filter does not look at them again
  EXPECT_EQ(firstColumn(*vantile), "ad");
  EXPECT_FALSE(setFilter(*vantile, "x >"));
  EXPECT_TRUE(setFilter(*vantile, " "));
  arrange(*vantile, filtered);
  EXPECT_EQ(firstColumn(*vantile), "adecb");  // they left from the last to the first
}

}  // namespace
}  // namespace vn
