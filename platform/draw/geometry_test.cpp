#include "platform/draw/geometry.h"

#include <gtest/gtest.h>

namespace platform {
namespace {

TEST(Geometry, MulDivRoundsHalfAwayFromZeroIn64Bits) {
  EXPECT_EQ(mulDiv(5, 1, 2), 3);
  EXPECT_EQ(mulDiv(-5, 1, 2), -3);
  EXPECT_EQ(mulDiv(5, 1, -2), -3);
  EXPECT_EQ(mulDiv(2000000000, 3, 4), 1500000000);
  EXPECT_EQ(mulDiv(1, 1, 0), -1);
}

}  // namespace
}  // namespace platform
