#include <gtest/gtest.h>

#include <limits>
#include <vector>

#include "platform/draw/dc.h"
#include "platform/draw/metafile.h"
#include "platform/draw/testing/asciiart.h"

namespace platform {
namespace {

constexpr PathPoint pathBox[] = {{1, 1}, {6, 1}, {6, 4}, {1, 4}};
constexpr const char* pathBoxPixels =
    "........\n"
    ".######.\n"
    ".#rrrr#.\n"
    ".#rrrr#.\n"
    ".######.\n"
    "........\n";

TEST(Path, WholeCoordinatesAreSharpAndSlopesAreSmooth) {
  Bitmap bitmap(8, 6);
  Dc dc(bitmap);
  dc.selectObject(Brush(red));
  dc.drawPath(pathBox, PathKind::closed);
  EXPECT_EQ(toAsciiArt(bitmap), pathBoxPixels);

  dc.fillRect({0, 0, 8, 6}, whiteBrush);
  dc.drawPath(pathBox, PathKind::open);
  EXPECT_EQ(toAsciiArt(bitmap), "........\n.######.\n......#.\n......#.\n.######.\n........\n");

  const PathPoint slope[] = {{0, 0}, {7, 3}};
  dc.drawPath(slope, PathKind::open);
  EXPECT_NE(toAsciiArt(bitmap).find('?'), std::string::npos);

  // Other shapes keep their hard edges afterwards.
  dc.fillRect({0, 0, 8, 6}, whiteBrush);
  dc.selectObject(Pen{.width = 3});
  dc.lineTo({7, 3});
  EXPECT_EQ(toAsciiArt(bitmap).find('?'), std::string::npos);
}

TEST(Path, HatchesLineUpWithThoseOfRectangles) {
  const PathPoint everything[] = {{-5, -5}, {30, -5}, {30, 30}, {-5, 30}};
  for (const int mode : {OPAQUE, TRANSPARENT}) {
    Bitmap path(20, 20, green);
    Bitmap rectangle = path;
    for (Bitmap* bitmap : {&path, &rectangle}) {
      Dc dc(*bitmap);
      dc.setBkColor(blue);
      dc.setBkMode(mode);
      dc.selectObject(Brush::hatch(HS_FDIAGONAL, red));
      bitmap == &path ? dc.drawPath(everything, PathKind::closed) : dc.fillRect({0, 0, 20, 20}, dc.brush());
    }
    EXPECT_EQ(toAsciiArt(path), toAsciiArt(rectangle));
  }
}

TEST(Path, RespectsTheClipAndSurvivesWildPoints) {
  Bitmap bitmap(6, 3);
  Dc dc(bitmap);
  dc.intersectClipRect({1, 0, 4, 3});
  const PathPoint endless[] = {{-1e300, 1}, {std::numeric_limits<double>::infinity(), 1}};
  dc.drawPath(endless, PathKind::open);
  EXPECT_EQ(toAsciiArt(bitmap), "......\n.###..\n......\n");
}

TEST(Path, PenGrowsWithTheResolution) {
  struct FineDc : Dc {
    FineDc() : Dc(Device{.technology = DT_RASPRINTER, .logPixelsX = 288, .logPixelsY = 288}) {}
  } dc;
  Bitmap bitmap(1, 7);
  dc.attach(bitmap, {0, 0}, Rect{0, 0, 1, 7});
  const PathPoint line[] = {{-9, 3}, {9, 3}};
  dc.drawPath(line, PathKind::open);
  EXPECT_EQ(toAsciiArt(bitmap), ".\n.\n#\n#\n#\n.\n.\n");
}

TEST(Path, IsRecordedInMetafiles) {
  MetafileDc recording({8, 6});
  EXPECT_FALSE(recording.isScreen());
  recording.selectObject(Brush(red));
  const PathPoint nearlyBox[] = {{0.8, 1.2}, {6.3, 0.6}, {6, 4}, {1, 4}};
  recording.drawPath(nearlyBox, PathKind::closed);

  Bitmap bitmap(8, 6);
  Dc dc(bitmap);
  dc.setMapping({.windowExt = {8, 6}, .viewportExt = {8, 6}});
  recording.closeMetaFile().playMetaFile(dc);
  EXPECT_EQ(toAsciiArt(bitmap), pathBoxPixels);
}

TEST(PolygonRegion, HoldsThePixelsThatTheOutlineWindsAround) {
  const auto pixelsOfPolygon = [](const std::vector<Point>& outline, const Rect& limits) {
    Bitmap bitmap(5, 4);
    Dc(bitmap).invertRgn(Region::fromPolygon(outline, limits));
    return toAsciiArt(bitmap);
  };
  EXPECT_EQ(pixelsOfPolygon({{0, 0}, {5, 0}, {0, 4}}, {0, 0, 5, 4}), "####.\n###..\n##...\n#....\n");
  EXPECT_EQ(pixelsOfPolygon({{0, 0}, {5, 0}, {0, 4}}, {1, 1, 5, 4}), ".....\n.##..\n.#...\n.....\n");

  // This outline goes round twice.
  EXPECT_EQ(pixelsOfPolygon({{1, 1}, {3, 1}, {3, 3}, {1, 3}, {1, 1}, {3, 1}, {3, 3}, {1, 3}}, {0, 0, 5, 4}),
            ".....\n.##..\n.##..\n.....\n");
}

}  // namespace
}  // namespace platform
