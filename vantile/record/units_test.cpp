#include "vantile/record/units.h"

namespace vn {

constexpr Scale host{}, pixels{.units = 1}, inches{.units = 2}, centimetres{.units = 3};

TEST(Units, BecomePixelsWithTheRoundingOfTheirKind) {
  EXPECT_EQ(host.toPixelsX(32), 7);
  EXPECT_EQ(host.toPixelsY(2), 1);  // half a pixel, away from zero
  EXPECT_EQ(host.toPixelsY(-2), -1);
  EXPECT_EQ(host.toPixelsY(1), 0);
  EXPECT_EQ(inches.toPixelsX(5), 0);  // (480 + 499) / 1000
  EXPECT_EQ(inches.toPixelsX(6), 1);
  EXPECT_EQ(inches.toPixelsY(-6), 0);  // the same 499 is added below zero
  EXPECT_EQ(centimetres.toPixelsY(2540), 96);
}

TEST(Units, ComeBackFromPixels) {
  EXPECT_EQ(host.toUnitsX(7), 32);
  EXPECT_EQ(host.toUnitsX(1), 5);  // 4.57
  EXPECT_EQ(host.toUnitsX(-1), -5);
  EXPECT_EQ(host.toUnitsY(-1), -4);
  EXPECT_EQ(inches.toUnitsX(1), 10);  // 10.4, cut
}

TEST(Units, FollowTheDeviceAndTheZoom) {
  Scale printer = pixels;
  printer.printing = true;
  printer.deviceDpiX = 600;
  EXPECT_EQ(printer.toPixelsX(10), 62);
  EXPECT_EQ(printer.toUnitsX(62), 9);
  EXPECT_EQ((Scale{.units = 1, .zoom = 50}.toPixelsX(15)), 7);
  EXPECT_EQ((Scale{.units = 1, .zoom = 50, .previewZoom = 200}.toPixelsX(15)), 14);  // cut after each step
  EXPECT_EQ(host.toPixelsX(1'000'000'000), Scale::maxPixels);
  EXPECT_EQ(host.positionToPixelsY(1'000'000'000), 250'000'000);
}

}  // namespace vn
