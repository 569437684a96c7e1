#include "vantile/record/units.h"

namespace vn {

constexpr Scale host{}, pixels{.units = 1}, inches{.units = 2}, centimetres{.units = 3};

TEST(Units, BecomePixelsWithTheRoundingOfTheirKind) {
  EXPECT_EQ(host.pixelsAcross(32), 7);
  EXPECT_EQ(host.pixelsDown(2), 1);  // half a pixel, away from zero
  EXPECT_EQ(host.pixelsDown(-2), -1);
  EXPECT_EQ(host.pixelsDown(1), 0);
  EXPECT_EQ(inches.pixelsAcross(5), 0);  // (480 + 499) / 1000
  EXPECT_EQ(inches.pixelsAcross(6), 1);
  EXPECT_EQ(inches.pixelsDown(-6), 0);  // the same 499 is added below zero
  EXPECT_EQ(centimetres.pixelsDown(2540), 96);
}

TEST(Units, ComeBackFromPixels) {
  EXPECT_EQ(host.unitsAcross(7), 32);
  EXPECT_EQ(host.unitsAcross(1), 5);  // 4.57
  EXPECT_EQ(host.unitsAcross(-1), -5);
  EXPECT_EQ(host.unitsDown(-1), -4);
  EXPECT_EQ(inches.unitsAcross(1), 10);  // 10.4, cut
}

TEST(Units, FollowTheDeviceAndTheZoom) {
  Scale printer = pixels;
  printer.printing = true;
  printer.deviceX = 600;
  EXPECT_EQ(printer.pixelsAcross(10), 62);
  EXPECT_EQ(printer.unitsAcross(62), 9);
  EXPECT_EQ((Scale{.units = 1, .zoom = 50}.pixelsAcross(15)), 7);
  EXPECT_EQ((Scale{.units = 1, .zoom = 50, .previewZoom = 200}.pixelsAcross(15)), 14);  // cut after each step
  EXPECT_EQ(host.pixelsAcross(1'000'000'000), 218'750'000);
}

}  // namespace vn
