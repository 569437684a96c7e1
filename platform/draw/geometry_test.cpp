#include "platform/draw/geometry.h"

#include <gtest/gtest.h>

namespace platform {
namespace {

TEST(Geometry, SubtractionCutsOnlyWhereAWholeSideIsSpanned) {
  const Rect box{0, 0, 10, 10};
  EXPECT_EQ(box.subtractRect({-5, -5, 4, 20}), (Rect{4, 0, 10, 10}));
  EXPECT_EQ(box.subtractRect({0, 7, 10, 10}), (Rect{0, 0, 10, 7}));
  EXPECT_EQ(box.subtractRect({0, 0, 4, 4}), box) << "a corner";
  EXPECT_EQ(box.subtractRect({3, 0, 6, 10}), box) << "a strip in the middle";
  EXPECT_TRUE(box.subtractRect({-1, -1, 11, 11}).isRectEmpty());
}

TEST(Geometry, MulDivRoundsHalfAwayFromZeroIn64Bits) {
  EXPECT_EQ(mulDiv(5, 1, 2), 3);
  EXPECT_EQ(mulDiv(-5, 1, 2), -3);
  EXPECT_EQ(mulDiv(5, 1, -2), -3);
  EXPECT_EQ(mulDiv(2000000000, 3, 4), 1500000000);
  EXPECT_EQ(mulDiv(1, 1, 0), -1);
}

}  // namespace
}  // namespace platform
