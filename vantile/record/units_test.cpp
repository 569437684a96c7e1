#include "vantile/record/units.h"

#include <gtest/gtest.h>

namespace vn {

constexpr Scale host{.units = hostUnits};
constexpr Scale pixels{.units = pixelUnits};
constexpr Scale inches{.units = inchUnits};
constexpr Scale centimetres{.units = centimetreUnits};

TEST(Units, EachKindHasItsOwnRounding) {
  EXPECT_EQ(host.toPixelsX(32), 7);
  EXPECT_EQ(host.toPixelsY(2), 1);  // Half a pixel is rounded away from zero.
  EXPECT_EQ(host.toPixelsY(-2), -1);
  EXPECT_EQ(host.toPixelsY(1), 0);
  EXPECT_EQ(inches.toPixelsX(5), 0);  // (480 + 499) / 1000
  EXPECT_EQ(inches.toPixelsX(6), 1);
  EXPECT_EQ(inches.toPixelsY(-6), 0);  // The 499 is added to negative lengths too.
  EXPECT_EQ(centimetres.toPixelsY(2540), 96);
}

TEST(Units, ConvertFromPixels) {
  EXPECT_EQ(host.toUnitsX(7), 32);
  EXPECT_EQ(host.toUnitsX(1), 5);  // 4.57
  EXPECT_EQ(host.toUnitsX(-1), -5);
  EXPECT_EQ(host.toUnitsY(-1), -4);
  EXPECT_EQ(inches.toUnitsX(1), 10);  // 10.4 is truncated.
}

TEST(Units, FollowTheDeviceAndTheZoom) {
  Scale printer = pixels;
  printer.printing = true;
  printer.deviceDpiX = 600;
  EXPECT_EQ(printer.toPixelsX(10), 62);
  EXPECT_EQ(printer.toUnitsX(62), 9);
  EXPECT_EQ((Scale{.units = pixelUnits, .zoom = 50}.toPixelsX(15)), 7);
  EXPECT_EQ((Scale{.units = pixelUnits, .zoom = 50, .previewZoom = 200}.toPixelsX(15)), 14);  // Each zoom truncates.
  EXPECT_EQ(host.toPixelsX(1'000'000'000), Scale::maxPixels);
  EXPECT_EQ(host.positionToPixelsY(1'000'000'000), 250'000'000);
}

}  // namespace vn
