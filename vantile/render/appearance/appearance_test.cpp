#include "vantile/render/appearance/appearance.h"

#include <gtest/gtest.h>

#include "vantile/rows/testing/fixtures.h"

namespace vn {

using namespace platform;

namespace {

TEST(Appearance, ResolvesSystemColors) {
  const struct {
    int definitionColor;
    Color expected;
  } cases[] = {
      {255, 0x0000FF},
      {536870912, getSysColor(COLOR_WINDOW)},
      {0x44000000, getSysColor(COLOR_WINDOW)},  // The window color wins over the button face.
      {0x08000000 + 13, getSysColor(COLOR_HIGHLIGHT)},
      {0x08000000 + 128, 0xFF0000},
      {0x08000000 + 255, 0xFFFFFF},
  };
  for (const auto& [definitionColor, expected] : cases) EXPECT_EQ(resolveColor(definitionColor), expected) << definitionColor;
}

TEST(Appearance, DependsOnTargetAndRow) {
  const auto vantile = makeVantile(R"vn(release 8; vantile(units=2) detail(height=200)
    table(column=(type=long name=n dbname="n")) data(1, 2)
    column(id=1 name=n x="1000" y="0" height="100" width="500~tn * 500" color="0~tif(n > 1, 255, 0)" font.face="Arial" font.height="-10"
      background.mode="0" background.color="65535"))vn");
  const VnObject& object = *vantile->findObject("n");
  Evaluation secondRow(*vantile, viewOf(*vantile), 1);
  const auto appearanceOn = [&](const Target& target) { return BandAppearances(*vantile, vantile->detail, target).of(object, secondRow); };

  const Appearance screen = appearanceOn({.scale = {.units = 2}});
  EXPECT_EQ(screen.rect, (Rect{96, 0, 192, 10}));
  EXPECT_EQ(screen.font.logFont().height, -13);
  EXPECT_EQ(screen.color, 0xFFu);
  EXPECT_TRUE(screen.opaque);

  EXPECT_EQ(appearanceOn({.scale = {.units = 2, .zoom = 200}}).font.logFont().height, -26);

  const Appearance paper =
      appearanceOn({.mode = Target::paper, .scale = {.units = 2, .deviceDpiX = 600, .deviceDpiY = 600, .printing = true}});
  EXPECT_EQ(paper.rect, (Rect{600, 0, 1200, 60}));
  EXPECT_EQ(paper.font.logFont().height, -83);
}

TEST(Appearance, FontWithoutHeightFollowsPaperAndZoom) {
  const auto vantile = makeVantile("release 8; detail(height=200) text(band=detail name=t text='a' x='0' y='0' width='99' height='99')");
  Evaluation evaluation(*vantile, viewOf(*vantile));
  const struct {
    Target target;
    int height;
  } cases[] = {{{.mode = Target::paper, .scale = {.deviceDpiX = 600, .deviceDpiY = 600, .printing = true}}, 100},
               {{}, 16},
               {{.scale = {.zoom = 50}}, 8},
               {{.scale = {.zoom = 150}}, 24}};
  for (const auto& [target, height] : cases)
    EXPECT_EQ(BandAppearances(*vantile, vantile->detail, target).of(*vantile->findObject("t"), evaluation).font.logFont().height, height);
}

}  // namespace
}  // namespace vn
